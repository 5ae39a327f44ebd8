import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import { chromium } from '@playwright/test'

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome']

/** The browser's program: the setting CHROMIUM, the first one on the PATH, or Playwright's own. */
export function findChromium() {
  const onPath = (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => names.map((name) => join(folder, name)))
  return [process.env.CHROMIUM ?? '', ...onPath, chromium.executablePath()].find((program) => {
    try {
      accessSync(program, constants.X_OK)
      return program !== ''
    } catch {
      return false
    }
  })
}
