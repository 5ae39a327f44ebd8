import { expect, it, vi } from 'vitest'
import { eulerToMatrix } from '../../src/components/tabs/sensors/magnetometer/matrix'
import { motorSpeed } from './messages/liveData'
import { wiredBoard } from './wired'

const minors = [44, 45, 46, 47, 48, 49]
const everyVersion = () =>
  Promise.all(
    minors.map(async (minor) => ({ minor, ...(await wiredBoard({ api: `1.${minor}` })) })),
  )

it.each<[code: number, lengths: number[]]>([
  [5, [26, 26, 60, 60, 60, 60]],
  [61, [3, 3, 3, 4, 4, 4]],
  [96, [3, 3, 4, 5, 5, 6]],
  [106, [16, 16, 18, 18, 18, 18]],
  [116, [494, 494, 494, 528, 528, 528]],
  [126, [7, 7, 7, 11, 11, 11]],
  [131, [10, 10, 10, 10, 10, 12]],
  [150, [25, 25, 27, 28, 30, 30]],
  [12298, [4, 4, 5, 6, 6, 7]],
])('sends MSP %i as long as the version has it', async (code, lengths) => {
  const boards = await everyVersion()
  expect(boards.map(({ ask }) => ask(code)?.length)).toEqual(lengths)
})

/** How many bytes a set command brings by version, and which of the reply's it leaves out. */
it.each<[set: number, reply: number, lengths: number | number[], gaps?: number[]]>([
  [33, 32, 13],
  [37, 36, 4],
  [39, 38, 6],
  [43, 42, 2],
  [45, 44, [32, 38, 38, 39, 39, 39]],
  [47, 46, 64],
  [51, 50, 1],
  [62, 61, [3, 3, 3, 4, 4, 4]],
  [76, 75, 8],
  [81, 80, [6, 10, 10, 10, 10, 10], [0]],
  [91, 90, 19],
  [93, 92, [49, 49, 49, 49, 56, 56]],
  [95, 94, 61],
  [97, 96, [3, 3, 3, 5, 5, 6]],
  [141, 140, 53],
  [185, 184, 9],
  [202, 112, 15],
  [203, 169, 52],
  [204, 111, [23, 23, 23, 24, 24, 24]],
  [217, 124, 6],
  [218, 125, 5],
  [220, 126, [6, 6, 6, 10, 10, 10], [3]],
  [222, 131, [8, 8, 8, 8, 8, 10], [6, 9]],
  [223, 132, 6],
  [225, 135, 26],
  [239, 240, 4],
])('shows what MSP %i sets in MSP %i', async (set, reply, lengths, gaps = []) => {
  for (const { minor, ask } of await everyVersion()) {
    const length = typeof lengths === 'number' ? lengths : lengths[minor - 44]
    const bytes = Array.from({ length: length ?? 0 }, (_, i) => 101 + i)
    const expected = ask(reply) ?? []
    let position = 0
    for (const byte of bytes) {
      while (gaps.includes(position)) position++
      expected[position++] = byte
    }
    expect(ask(set, ...bytes.slice(1)), 'a byte too few').toBeUndefined()
    expect(ask(set, ...bytes)).toEqual([])
    expect(ask(reply)).toEqual(expected)
  }
})

it.each<[what: string, set: number, bytes: number[], reply: number, from: number, shown: number[]]>(
  [
    ['a servo', 212, [1, ...Array(12).fill(7)], 120, 12, Array(12).fill(7)],
    [
      'an adjustment',
      53,
      [2, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10],
      52,
      20,
      [1, 2, 3, 4, 5, 6, 7, 8, 9, 10],
    ],
    ['a failsafe channel', 78, [5, 2, 8, 7], 77, 15, [2, 8, 7]],
    ['an LED', 49, [255, 1, 2, 3, 4], 48, 1020, [1, 2, 3, 4]],
    ['a mode colour', 221, [6, 7, 9], 127, 126, [6, 7, 9]],
    ['a mode range', 35, [2, 36, 5, 10, 20, 1, 46], 34, 8, [36, 5, 10, 20]],
    ['a link between modes', 35, [2, 36, 5, 10, 20, 1, 46], 238, 7, [36, 1, 46]],
    ['a voltage meter', 57, [20, 90, 11, 2], 56, 7, [5, 20, 2, 90, 11, 2]],
    ['a current meter', 41, [80, 1, 2, 3, 4], 40, 8, [6, 80, 2, 1, 2, 3, 4]],
    ['the channel map', 65, [7, 6, 5], 64, 0, [7, 6, 5]],
    ['motor outputs', 12290, [2, 1, 0], 12289, 0, [2, 1, 0]],
    ['motors', 214, [8, 7], 104, 0, [8, 7, 232, 3]],
    [
      'the video transmitter',
      89,
      [1, 2, 3, 1, 4, 5, 6, 7, 8, 1, 2, 9, 10, 11, 0],
      88,
      1,
      [7, 8, 3, 1, 1, 2, 1, 4, 5, 6, 1, 9, 10, 11],
    ],
  ],
)('sets %s', async (_, set, bytes, reply, from, shown) => {
  const { ask } = await wiredBoard()
  expect(ask(set, ...bytes)).toEqual([])
  expect(ask(reply)?.slice(from, from + shown.length)).toEqual(shown)
})

it('keeps texts and the rows of the transmitter table by their number', async () => {
  const { ask } = await wiredBoard()
  ask(12295, 1, 2, 72, 105)
  expect(ask(12294, 1)).toEqual([1, 2, 72, 105])
  expect(ask(12294, 2)).toEqual([2, 3, 79, 119, 108])
  expect(ask(12294, 6)).toBeUndefined()
  const band = [2, 1, 88, 88, 0, 1, 1, 23]
  ask(227, ...band)
  expect(ask(137, 2)).toEqual(band)
  expect(ask(137, 5)?.slice(0, 6)).toEqual([5, 4, 82, 65, 67, 69])
})

it('gives each profile its own settings', async () => {
  const { ask } = await wiredBoard()
  const asNew = ask(112) ?? []
  const edited = asNew.map((gain) => gain + 1)
  ask(202, ...edited)
  ask(210, 2)
  expect([ask(112), ask(101)?.[10]]).toEqual([asNew, 2])
  ask(210, 0)
  expect([ask(112), ask(101)?.[10]]).toEqual([edited, 0])
  // From the first profile, which is in use, to the second.
  ask(183, 0, 1, 0)
  ask(219)
  expect(ask(112)).toEqual(asNew)
  ask(210, 1)
  expect(ask(112)).toEqual(edited)

  ask(33, ...Array(13).fill(9))
  ask(210, 64 + 1)
  expect([ask(32)?.[0], ask(150)?.at(-1)]).toEqual([33, 1])
  ask(210, 128 + 3)
  expect([ask(150)?.[14], ask(101)?.[10]]).toEqual([3, 1])
})

const all100 = (mode: number, master: number) => [mode, master, ...Array(7).fill(100), ...Array(8)]
const cutoffs = (...hertz: number[]) => hertz.flatMap((hz) => [hz & 255, hz >> 8])

it.each<[what: string, code: number, sliders: number[], result: number[]]>([
  ['no gains', 142, all100(0, 110), []],
  ['gains of two axes', 142, all100(1, 110), [49, 88, 33, 44, 132, 0, 51, 92, 37, 50, 137, 0]],
  [
    'gains of three axes',
    142,
    all100(2, 100),
    [45, 80, 30, 40, 120, 0, 47, 84, 34, 46, 125, 0, 45, 80, 0, 0, 120, 0],
  ],
  [
    'gyro cutoffs, but for a filter that is off',
    143,
    [1, 45, ...cutoffs(250, 0, 250, 500, 0, 0, 0, 0)],
    [1, 45, ...cutoffs(112, 0, 112, 225, 0, 0, 0, 0)],
  ],
  [
    'D cutoffs',
    144,
    [1, 100, ...cutoffs(1, 1, 0, 7, 0, 0, 0, 0)],
    [1, 100, ...cutoffs(75, 150, 0, 7, 0, 0, 0, 0)],
  ],
])('works out %s from the sliders', async (_, code, sliders, result) => {
  const { ask } = await wiredBoard()
  expect(ask(code, ...sliders)).toEqual(result)
})

it('starts with gains that its sliders give', async () => {
  const { ask } = await wiredBoard()
  const gains = ask(142, ...(ask(140) ?? []).slice(0, 17)) ?? []
  expect(ask(112)?.slice(0, 6)).toEqual([0, 1, 2, 6, 7, 8].map((at) => gains[at]))
  expect(ask(94)?.slice(32, 36)).toEqual([4, 5, 10, 11].map((at) => gains[at]))
  expect(ask(94)?.slice(39, 41)).toEqual([3, 9].map((at) => gains[at]))
})

it('moves with time, and holds still when a test lays bytes in the place of that', async () => {
  const { board, ask } = await wiredBoard()
  vi.spyOn(board, 'now', 'get').mockReturnValue(1250)
  expect(ask(108)).toEqual([200, 0, 90, 0, 7, 0])
  ask(214, 0xdc, 5)
  expect(ask(139)?.slice(1, 5)).toEqual([...cutoffs(motorSpeed(1500, 1250)), 0, 0])
  board.settings.live[108] = Uint8Array.of(1, 2)
  expect(ask(108)).toEqual([1, 2])
})

it('follows its radio, and switches modes by it', async () => {
  const channels = [1500, 1500, 1500, 1000, 1800, 1300, 1000, 1000]
  const { ask, board } = await wiredBoard({ radio: () => channels })
  const modes = () => ask(101)?.slice(6, 10)
  // HORIZON goes with ANGLE, which AUX 2 switches. AUX 1 would arm, but for a reason not to.
  ask(35, 4, 2, 0, 0, 0, 0, 1)
  expect(modes()).toEqual([6, 0, 0, 0])
  board.settings.read(150).fill(0, 20, 24)
  channels[5] = 1500
  expect(modes()).toEqual([1, 0, 0, 0])
  expect(ask(105)?.slice(10, 12)).toEqual([220, 5])
})

it('feels what its place on the craft and its alignment make of a movement', async () => {
  const { board, ask } = await wiredBoard({
    mounting: { roll: 0, pitch: 0, yaw: 90 },
    attitude: () => ({ roll: 0, pitch: 30, heading: 0 }),
    compass: {
      mounting: eulerToMatrix(0, 0, -90),
      hardIron: { x: 100, y: 0, z: 0 },
      softIron: { x: 1, y: 1, z: 1 },
      inclination: 90,
      strength: 400,
    },
  })
  const feel = () => {
    const view = new DataView(Uint8Array.from(ask(102) ?? []).buffer)
    return [0, 1, 2, 6, 7, 8].map((at) => view.getInt16(2 * at, true))
  }
  const align = (yaw: number) => ask(39, 0, 0, 0, 0, yaw, 0)
  align(90)
  board.settings.read('mag_calibration').fill(0)
  board.settings.read(126)[2] = 2
  // Nose down: the floor pushes from behind, and the field comes from before.
  expect(feel()).toEqual([-1024, 0, 1774, 200, -100, 346])
  expect(ask(108)).toEqual([0, 0, 44, 1, 0, 0])
  align(0)
  expect(feel().slice(0, 3)).toEqual([0, -1024, 1774])
})
