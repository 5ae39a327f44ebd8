import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import { chromium } from '@playwright/test'

/** @param {string} program */
const canRun = (program) => {
  try {
    accessSync(program, constants.X_OK)
    return program !== ''
  } catch {
    return false
  }
}

/** The first one on the PATH that has one of these names. @param {string[]} names */
export const findProgram = (names) =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => names.map((name) => join(folder, name)))
    .find(canRun)

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome']

/** The browser's program: the setting CHROMIUM, the first one on the PATH, or Playwright's own. */
export const findChromium = () =>
  [process.env.CHROMIUM ?? '', findProgram(names) ?? '', chromium.executablePath()].find(canRun)
