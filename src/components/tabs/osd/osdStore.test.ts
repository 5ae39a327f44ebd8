// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it } from 'vitest'
import type { Options } from '../../../../test/board/core'
import { connectMsp } from '../../../../test/board/connectMsp'
import { i18n } from '@/shell/i18n'
import { packPosition, unpackPosition } from './osdConfig'
import type { DisplayItem } from './osdConfig'
import { useOsdStore } from './osdStore'

i18n.addResources({ osdTextElementUnknown: 'Unknown element {{1}}' })

type Board = Awaited<ReturnType<typeof connectMsp>>

/**
 * Connects a board and fetches its OSD into the store. Changes to the board's replies belong in
 * prepare, which runs before the fetch; made later, the store would not have seen them.
 */
async function read(options: Partial<Options> = {}, prepare?: (board: Board) => void) {
  const board = await connectMsp(options)
  board.store.config.buildOptions = [...board.options.buildOptions]
  prepare?.(board)
  const osd = useOsdStore()
  await osd.fetchOsdConfig()
  const item = (name: string) => {
    const found = osd.displayItems.find((each) => each.name === name)
    if (!found) throw new Error(`The board has no ${name}`)
    return found
  }
  return { board, osd, item }
}

const names = (list: { name: string }[]) => list.map(({ name }) => name)

it.each([
  { api: '1.44', elements: 62, last: 'OSD_TX_UPLINK_POWER', statistics: 24, warnings: 17 },
  { api: '1.45', elements: 77, last: 'SYS_FAN_SPEED', statistics: 26, warnings: 18 },
  { api: '1.46', elements: 80, last: 'GPS_LAP_TIME_BEST3', statistics: 31, warnings: 19 },
  { api: '1.47', elements: 86, last: 'OSD_LIDAR_DIST', statistics: 31, warnings: 19 },
  { api: '1.48', elements: 97, last: 'NAV_MAP', statistics: 31, warnings: 20 },
  { api: '1.49', elements: 97, last: 'NAV_MAP', statistics: 31, warnings: 20 },
])('what API $api tells is known, and comes back to it as it was', async (expected) => {
  const { board, osd } = await read({ api: expected.api })
  expect(osd.displayItems).toHaveLength(expected.elements)
  expect(osd.displayItems.at(-1)?.name).toBe(expected.last)
  expect(osd.statItems).toHaveLength(expected.statistics)
  expect(osd.warnings).toHaveLength(expected.warnings)
  for (const list of [osd.displayItems, osd.statItems, osd.warnings]) {
    expect(names(list)).not.toContain('UNKNOWN')
  }
  // A failure here gives the index of the first element without a preview.
  expect(osd.previews.findIndex((preview) => !preview)).toBe(-1)

  // A copy, because the tests change the board's bytes in place through read: without it, the
  // comparison after sending could be one of an array with itself.
  const before = board.settings.read(84).slice()
  board.requests.length = 0
  await osd.sendOsdConfig()
  // One general payload, then one for each element, each of the two timers and each statistic: 1 +
  // 62 + 2 + 24 = 89 for API 1.44. Warnings travel in the general one.
  expect(board.requests).toHaveLength(1 + expected.elements + 2 + expected.statistics)
  expect(board.settings.read(84)).toEqual(before)
})

it.each([
  { api: '1.44', place: 50, name: 'DISPLAY_NAME', warning: 'RC_SMOOTHING_FAILURE' },
  { api: '1.47', place: 50, name: 'PILOT_NAME', warning: 'FAILSAFE' },
])('API $api has its own meaning for some numbers', async ({ api, place, name, warning }) => {
  const { osd } = await read({ api })
  expect(osd.displayItems[place]?.name).toBe(name)
  expect(osd.warnings[8]?.name).toBe(warning)
})

// In the first word, column 40 is split: 8 stays in the low five bits and 32 moves to bit 10
// (0x400). Row 5 gives 0xa0, profiles one and three give 0x2800, and variant 1 gives 0x4000.
// Together that is 0x6ca8.
it.each([
  { column: 40, row: 5, columns: 53, isVisible: [true, false, true], variant: 1, word: 0x6ca8 },
  { column: 3, row: 2, columns: 30, isVisible: [true], variant: 0, word: 2115 },
])('packs column $column and row $row', ({ column, row, columns, isVisible, variant, word }) => {
  const size = { x: columns, y: 20 }
  const item = { position: row * columns + column, isVisible, variant }
  expect(packPosition(item, size, true)).toBe(word)
  expect(unpackPosition(word, size, isVisible.length)).toMatchObject(item)
})

// Wide layouts on a narrow screen, and profiles that the board does not tell of.
it('sends back every element as it was until somebody moves it', async () => {
  const { board, osd, item } = await read({}, ({ settings }) => {
    const reply = settings.read(84)
    // The element words start at byte 10, low byte first. The first becomes 0x7de6, which is
    // column 38 and row 15, so it lies beyond a screen of 30 columns.
    for (let i = 10; i < 10 + 97 * 2; i++) reply[i] = (i * 151) & 255
    // Counted from the end: four single bytes and two 16-bit alarms follow the profile count. With
    // two profiles, the third one's bit has to survive in otherProfiles.
    reply[reply.length - 9] = 2
    // Warnings that nobody has a name for.
    reply[reply.length - 10] = 0xa5
  })
  const { total } = osd.displaySize
  expect(osd.displayItems.filter(({ position }) => position >= total)).toEqual([])
  const before = board.settings.read(84).slice()
  // The round must end in the format that was read, since packPosition returns the board's own row
  // and column only then. In another format it would send the place fitted to the screen.
  for (const format of [3, 2, 0, 1]) osd.setVideoSystem(format)
  await osd.sendOsdConfig()
  expect(board.settings.read(84)).toEqual(before)

  // The new position no longer equals shownAt, so the remembered place is dropped and the word is
  // packed from the position. Only the two bytes of this first element may differ.
  osd.moveItem(item('RSSI_VALUE'), 31)
  await osd.sendOsdConfig()
  const changed = [...board.settings.read(84).keys()].filter(
    (i) => board.settings.read(84)[i] !== before[i],
  )
  expect(changed).toEqual([10, 11])
})

it('keeps what newer firmware has', async () => {
  // Three elements more than API 1.46 has, as an application older than this one would see them.
  const { osd } = await read({ api: '1.46' }, ({ settings }) => {
    const reply = [...settings.read(84)]
    reply[7] = 83
    // Each pair is the word 0x0800: the top left corner, shown in the first profile. They go in
    // right behind the 80 known words, and byte 7 holds the raised count.
    reply.splice(10 + 80 * 2, 0, 0, 8, 0, 8, 0, 8)
    settings.live[84] = Uint8Array.from(reply)
  })
  const newer = osd.displayItems.slice(80)
  expect(newer.map((item) => item.label())).toEqual([1, 2, 3].map((n) => `Unknown element ${n}`))
  expect(newer.every(({ ignoreSize, isVisible }) => ignoreSize && isVisible[0])).toBe(true)
  // Would be wrong if the extra words were not consumed, as the statistics are read straight after
  // them.
  expect(osd.statItems).toHaveLength(31)
})

it('hides nothing on a board that reports no profiles', async () => {
  const { board, osd, item } = await read({}, ({ settings }) => {
    const reply = settings.read(84)
    reply[reply.length - 9] = 0
  })
  expect(osd.osdProfiles.number).toBe(0)
  // With a count of 0, profileCount still takes one profile, so the first visibility bit is read
  // and sent back.
  expect(item('RSSI_VALUE').isVisible).toEqual([true])
  const before = board.settings.read(84).slice()
  await osd.sendOsdConfig()
  expect(board.settings.read(84)).toEqual(before)
})

it('takes a refusal for a board without OSD', async () => {
  const { osd } = await read({ faults: { unsupported: { codes: [84] } } })
  expect(osd.isSupported).toBe(false)
})

// A refused read only marks the OSD as unsupported, but a refused write must reach the caller.
it('fails when an element is refused', async () => {
  const { osd } = await read({ faults: { unsupported: { codes: [85], after: 20 } } })
  await expect(osd.sendOsdConfig()).rejects.toThrow('refused')
})

it('keeps rows and columns when the format changes, and has them back with it', async () => {
  const { osd, item } = await read()
  const place = ({ position }: DisplayItem) => [
    position % osd.displaySize.x,
    Math.floor(position / osd.displaySize.x),
  ]
  const timer = item('TIMER_1')
  const rssi = item('RSSI_VALUE')
  expect(place(timer)).toEqual([22, 1])
  osd.setVideoSystem(3)
  expect(osd.displaySize).toEqual({ x: 53, y: 20, total: 1060 })
  expect(place(timer)).toEqual([22, 1])

  osd.moveItem(timer, 18 * 53 + 45)
  osd.setVideoSystem(1)
  // Column 45 and row 18 are cut to the last of 30 columns and 16 rows, while wanted keeps the
  // original pair for the return to format 3.
  expect(place(timer)).toEqual([29, 15])
  // Position 40 on 30 columns is column 10, row 1. This move replaces whatever place was
  // remembered, so the wide format shows the same pair later.
  osd.moveItem(rssi, 40)
  osd.setVideoSystem(2)
  expect(place(timer)).toEqual([29, 12])
  osd.setVideoSystem(3)
  expect(place(timer)).toEqual([45, 18])
  expect(place(rssi)).toEqual([10, 1])
})

it('a frame buffer keeps its canvas in every format', async () => {
  const { osd } = await read({}, ({ settings }) => {
    // Bits 0 and 2: the OSD feature, and a frame buffer. The second makes screenSize use the
    // canvas whatever the format is.
    settings.read(84)[0] = 0b101
    settings.read(189).set([60, 22])
  })
  for (const format of [0, 1, 2, 3]) {
    osd.setVideoSystem(format)
    expect(osd.displaySize).toEqual({ x: 60, y: 22, total: 1320 })
  }
})

it('shows units and variants in the previews', async () => {
  const { osd, item } = await read()
  // Characters outside the range from space to underscore are written as their code in braces, so
  // that the font's icons can be read in the expected text.
  const text = (name: string) =>
    String(osd.previews[item(name).index]).replace(/[^ -_]/gu, (icon) => `{${icon.codePointAt(0)}}`)
  expect(text('ALTITUDE')).toBe('{127}399.7{12}')
  expect(text('CORE_TEMPERATURE')).toBe('C{122}33{14}')
  osd.unitMode = 0
  osd.setVariant(item('ALTITUDE'), 1)
  expect(text('ALTITUDE')).toBe('{127}399{15}')
  // The temperature is converted, 33 × 9 / 5 + 32 = 91.4, and loses its fraction. The altitude
  // above keeps its 399 and changes only the icon and the decimals.
  expect(text('CORE_TEMPERATURE')).toBe('C{122}91{13}')
  expect(text('GPS_SPEED')).toBe('{112}40{157}')
  expect(text('PID_ROLL')).toBe('ROL  45  80  30 120')
  osd.setVariant(item('GPS_LAT'), 2)
  expect(text('GPS_LAT')).toBe(`{137}00{8}00'00.0"N `)
})
