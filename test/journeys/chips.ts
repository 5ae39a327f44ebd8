import type { Page } from '@playwright/test'
import { bundle } from '../bundle'

/** The scripted USB devices of a page, for `evaluate` to work with. */
declare const chips: typeof import('../board/page/usb').chips

let code: Promise<string> | undefined

/** Before the application starts: its USB devices are scripted from then on. */
export async function scriptUsb(page: Page) {
  await page.addInitScript(await (code ??= bundle('test/board/page/usb.ts', 'scriptedUsb')))
  // Without the browser's pickers, files come through an input and go as downloads, as a test can see.
  await page.addInitScript(() => {
    Reflect.deleteProperty(window, 'showOpenFilePicker')
    Reflect.deleteProperty(window, 'showSaveFilePicker')
  })
}

type Options = ConstructorParameters<typeof chips.DfuChip>[0]

/** The chip of a board, which stays the same whatever happens to its cable. */
export async function makeChip(
  page: Page,
  options: Options = {},
  plug: Parameters<typeof chips.usb.plugIn>[1] = {},
) {
  const chip = await page.evaluateHandle((options) => new chips.DfuChip(options), options)
  const plugIn = () => chip.evaluate((chip, plug) => void chips.usb.plugIn(chip, plug), plug)
  return {
    plugIn,
    unplug: () => chip.evaluate((chip) => chip.onGone()),
    read: async (address: number, length: number) =>
      Uint8Array.from(
        await chip.evaluate(
          (chip, [at = 0, n = 0]) => [...chip.flash.read(at, n)],
          [address, length],
        ),
      ),
    /** Where its firmware was started. */
    started: () => chip.evaluate(({ started }) => started),
  }
}
