import type { JSHandle, Page } from '@playwright/test'
import type { Flash } from '../board/chip/flash'
import { bundle } from '../bundle'

/** The scripted USB devices and the serial port of a page, for `evaluate` to work with. */
declare const chips: typeof import('../board/page/usb').chips
declare const uart: typeof import('../board/page/uart').uart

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

/** Before the application starts: there is one more serial port from then on. */
export const scriptUart = async (page: Page) =>
  page.addInitScript(await bundle('test/board/page/uart.ts', 'scriptedUart'))

interface Chip {
  flash: Flash
  onGone: () => void
  started?: number
}

/** The chip of a board, which stays the same whatever happens to its cable. */
const handle = (chip: JSHandle<Chip>, plugIn: () => Promise<void>) => ({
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
})

export async function makeChip(
  page: Page,
  options: ConstructorParameters<typeof chips.DfuChip>[0] = {},
  plug: Parameters<typeof chips.usb.plugIn>[1] = {},
) {
  const chip = await page.evaluateHandle((options) => new chips.DfuChip(options), options)
  return handle(chip, () => chip.evaluate((chip, plug) => void chips.usb.plugIn(chip, plug), plug))
}

export async function makeUartChip(
  page: Page,
  options: ConstructorParameters<typeof uart.UartChip>[0] = {},
) {
  const chip = await page.evaluateHandle((options) => new uart.UartChip(options), options)
  return handle(chip, () => chip.evaluate((chip) => void uart.port.plugIn(chip)))
}
