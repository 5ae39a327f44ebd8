import type { Page } from '@playwright/test'
import { scriptedBluetooth } from '../board/page/bluetooth'
import { scriptedSerial } from '../board/page/serial'
import { startBoard } from '../board/startBoard'
import { expect, test } from './app'

/** The log window takes no devices, as the main window would. */
async function openLogWindow(page: Page) {
  await page.goto('log-window.html')
  // Choosers open for a click only.
  await page.mouse.click(200, 200)
}

test('a cable leads to the board, also after a reboot', async ({ page }) => {
  const board = await startBoard({ bootMs: 200 })
  await page.addInitScript(scriptedSerial, { url: board.url, granted: false, busy: 1 })
  await openLogWindow(page)

  const answers = await page.evaluate(async () => {
    const { serial } = navigator
    const ask = async (port: SerialPort, request: number[]) => {
      const writer = port.writable?.getWriter()
      await writer?.write(Uint8Array.from(request))
      writer?.releaseLock()
      const reader = port.readable?.getReader()
      const { value } = (await reader?.read()) ?? {}
      reader?.releaseLock()
      return String.fromCharCode(...(value ?? []).slice(5, 9))
    }
    const next = (event: string) =>
      new Promise<unknown>((resolve) => {
        serial.addEventListener(event, ({ target }) => resolve(target), { once: true })
      })
    const failure = (error: Error) => error.name

    const before = await serial.getPorts()
    const other = await serial.requestPort({ filters: [{ usbVendorId: 1 }] }).catch(failure)
    const port = await serial.requestPort({ filters: [{ usbVendorId: 0x0483 }] })
    const busy = await port.open({ baudRate: 115200 }).catch(failure)
    await port.open({ baudRate: 115200 })
    const variant = await ask(port, [36, 77, 60, 0, 2, 2])

    const [gone, back] = [next('disconnect'), next('connect')]
    await ask(port, [36, 77, 60, 0, 68, 68])
    const lost = await port.readable?.getReader().read().catch(failure)
    const same = [
      (await gone) === port,
      (await back) === port,
      (await serial.getPorts())[0] === port,
    ]
    return { before, other, busy, variant, lost, same }
  })
  expect(answers).toEqual({
    before: [],
    other: 'NotFoundError',
    busy: 'NetworkError',
    variant: 'DRVL',
    lost: 'NetworkError',
    same: [true, true, true],
  })
  expect(board.portCalls.map(({ call }) => call)).toEqual([
    'requestPort',
    'requestPort',
    'open',
    'open',
  ])
  board.check()
  await board.close()
})

test('a Bluetooth module leads to the board', async ({ page }) => {
  const board = await startBoard({ faults: { checksumFF: {} } })
  await page.addInitScript(scriptedBluetooth, { url: board.url })
  await openLogWindow(page)

  const heard = await page.evaluate(async () => {
    const service = '0000ffe0-0000-1000-8000-00805f9b34fb'
    const device = await navigator.bluetooth.requestDevice({
      acceptAllDevices: true,
      optionalServices: [service],
    })
    const server = await device.gatt?.connect()
    const [only] = (await server?.getPrimaryServices()) ?? []
    const [write, read] = (await only?.getCharacteristics()) ?? []
    const values: number[][] = []
    const whole = new Promise((resolve) =>
      read?.addEventListener('characteristicvaluechanged', () => {
        const { buffer, byteOffset, byteLength } = read.value as DataView<ArrayBuffer>
        values.push([...new Uint8Array(buffer, byteOffset, byteLength)])
        if (values.length === 2) resolve(undefined)
      }),
    )
    await read?.startNotifications()
    await write?.writeValue(Uint8Array.of(36, 77, 60, 0, 0x75, 0x75))
    await whole
    const dropped = new Promise((resolve) =>
      navigator.bluetooth.addEventListener('gattserverdisconnected' as never, resolve),
    )
    device.gatt?.disconnect()
    await dropped
    return values
  })
  expect(heard.map((value) => value.length)).toEqual([20, 11])
  expect(heard[1]?.at(-1)).toBe(255)
  board.check()
  await board.close()
})
