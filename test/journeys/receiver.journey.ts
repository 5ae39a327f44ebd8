import { createHash } from 'node:crypto'
import type { Page } from '@playwright/test'
import { busyRadio } from '../board/radio'
import { choose, codesOf, expect, logLines, openTab, test } from './boards'

type Board = Parameters<typeof codesOf>[0]

const saveButton = (page: Page) => page.getByRole('button', { name: 'Save', exact: true })
const stored = ({ settings }: Board, code: number) => [...(settings.stored[code] ?? [])]

const features = 36
const rxConfig = 44
const rxMap = 64
const setRawRx = 200
const bind = 12288
const uidAt = -7 // before the model, at the end of MSP_RX_CONFIG

/** Sets features by their bits, among them which receiver the board has. */
const withFeatures = (board: Board, ...bits: number[]) => {
  const mask = new Uint8Array(4)
  for (const bit of bits) mask[bit >> 3] = (mask[bit >> 3] ?? 0) | (1 << (bit & 7))
  board.settings.live[features] = mask
}

async function save(page: Page, board: Board) {
  await saveButton(page).click()
  await board.waitFor(250)
  await expect(saveButton(page)).toBeDisabled()
}

test('the channel map goes to the board, unless it is none', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'receiver')
  const map = page.getByRole('textbox', { name: 'Channel map' })
  await expect(map).toHaveValue('TAER1234')

  await map.fill('aetr12345')
  await expect(map).toHaveValue('AETR1234')
  await map.blur()
  await save(page, board)
  expect(stored(board, rxMap)).toEqual([0, 1, 3, 2, 4, 5, 6, 7])

  await map.fill('AETR1233')
  await map.blur()
  await expect(map).toHaveValue('AETR1234')
  await expect(saveButton(page)).toBeDisabled()
})

test('only a phrase that was typed binds the receiver anew', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  withFeatures(board, 25)
  const config = board.settings.live[rxConfig]
  const protocolAt = 16
  config?.set([19], protocolAt)
  const uid = () => stored(board, rxConfig).slice(uidAt, -1)

  await openTab(page, board, 'receiver')
  const phrase = page.getByRole('textbox', { name: 'Binding phrase' })
  await expect(phrase).toHaveValue('')
  await expect(page.getByText('(31,32,33,34,36,37)')).toBeVisible()
  await phrase.fill('x')
  await phrase.fill('')
  await page.getByRole('spinbutton', { name: 'Yaw deadband' }).fill('7')
  await save(page, board)
  expect(uid()).toEqual([31, 32, 33, 34, 36, 37])

  const secret = 'grüße "42"'
  const digest = createHash('md5').update(`-DMY_BINDING_PHRASE="${secret}"`).digest()
  await phrase.fill(secret)
  await expect(page.getByText(`(${[...digest.subarray(0, 6)].join(',')})`)).toBeVisible()
  await save(page, board)
  expect(uid()).toEqual([...digest.subarray(0, 6)])
  expect((await logLines(page)).join()).not.toContain(secret)
  await phrase.fill('x')
  await phrase.fill(secret)
  await expect(saveButton(page)).toBeDisabled()

  // This browser remembers it; emptied by hand, it binds the receiver to nothing, if that is meant.
  await page.getByRole('button', { name: 'Ports', exact: true }).click()
  await page.getByRole('button', { name: 'Receiver', exact: true }).click()
  await expect(phrase).toHaveValue(secret)
  await phrase.fill('')
  const unbind = page.getByRole('button', { name: 'Unbind and save' })
  await saveButton(page).click()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect(unbind).toHaveCount(0)
  expect(uid()).toEqual([...digest.subarray(0, 6)])
  await saveButton(page).click()
  await unbind.click()
  await expect.poll(uid).toEqual([0, 0, 0, 0, 0, 0])
})

test('another receiver needs a restart', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'receiver')
  // The board takes up another protocol only when it starts, too.
  await page.getByLabel('Serial receiver protocol').click()
  await page.getByRole('option', { name: 'SBUS' }).click()
  await expect(page.getByRole('button', { name: 'Save and Reboot' })).toBeEnabled()
  await choose(page, 'Receiver mode', 'MSP')
  await page.getByRole('button', { name: 'Save and Reboot' }).click()
  await board.waitFor(68)
  expect(((stored(board, features)[1] ?? 0) >> 6) & 1).toBe(1)
  expect((stored(board, features)[0] ?? 0) & 8).toBe(0)
})

test('binding is reported as it went', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'receiver')
  const button = page.getByRole('button', { name: 'Bind receiver' })
  await button.click()
  await board.waitFor(bind)
  await expect.poll(() => logLines(page)).toContainEqual(expect.stringMatching(/Start binding/))
  board.faults.unsupported = { codes: [bind] }
  await button.click()
  await expect(page.getByText('Binding did not start').first()).toBeVisible()
})

test('the radio emulator flies until the command line opens', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  withFeatures(board, 14)
  await openTab(page, board, 'receiver', { expertMode: true })
  const button = page.getByRole('button', { name: 'Radio emulator' })
  const opened = page.waitForEvent('popup')
  await button.click()
  const emulator = await opened
  const sent = () => board.requests.filter(({ code }) => code === setRawRx)
  const newest = () => {
    const { payload = new Uint8Array() } = sent().at(-1) ?? {}
    return [...new Uint16Array(Uint8Array.from(payload).buffer)]
  }

  const left = emulator.getByRole('img', { name: 'Throttle' })
  await left.click({ position: { x: 0, y: 60 } })
  await page.waitForTimeout(300)
  expect(sent()).toEqual([])
  // Another button than the main one moves no switch.
  const aux = await emulator.getByRole('slider', { name: 'AUX 1' }).boundingBox()
  await emulator.mouse.click((aux?.x ?? 0) + 100, (aux?.y ?? 0) + 8, { button: 'right' })

  await emulator.getByRole('button', { name: 'Switch the sticks on' }).click()
  await expect.poll(newest).toEqual([1500, 1500, 1500, 1000, 1000, 1000, 1000, 1000])
  // A busy machine is late now and then, and catches up.
  await expect(async () => {
    const before = sent().length
    await page.waitForTimeout(1000)
    const times = sent()
      .slice(before)
      .map(({ time }) => time)
    const period = ((times.at(-1) ?? 0) - (times[0] ?? 0)) / (times.length - 1)
    expect(period).toBeGreaterThan(45)
    expect(period).toBeLessThan(100)
  }).toPass()

  // Beyond the edge a stick stays at its end, and where it is left.
  const right = await emulator.getByRole('img', { name: 'Pitch' }).boundingBox()
  if (!right) throw new Error('There is no right stick.')
  await emulator.mouse.move(right.x + 60, right.y + 60)
  await emulator.mouse.down()
  await emulator.mouse.move(right.x + 30, right.y + 200)
  await emulator.mouse.up()
  await emulator.mouse.move(right.x, right.y)
  await expect.poll(() => newest().slice(0, 2)).toEqual([1250, 1000])

  await button.click()
  const afterwards = sent().length
  await expect.poll(() => sent().length).toBeGreaterThan(afterwards + 5)

  const closed = emulator.waitForEvent('close')
  await page.getByRole('button', { name: 'CLI', exact: true }).click()
  await closed
})

test('the graph of the channels is only drawn where it is seen', async ({ page, makeBoard }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  const board = await makeBoard({ radio: busyRadio })
  await openTab(page, board, 'receiver')
  const graph = page.getByRole('img', { name: 'Channels over time' })
  const top = page.getByRole('heading', { name: 'Receiver', exact: true })
  const picture = () => graph.evaluate((canvas: HTMLCanvasElement) => canvas.toDataURL())
  const changes = async () => {
    const before = await picture()
    await page.waitForTimeout(500)
    return (await picture()) !== before
  }
  for (const isSeen of [true, false, true]) {
    await (isSeen ? graph : top).scrollIntoViewIfNeeded()
    await expect.poll(changes).toBe(isSeen)
  }
})
