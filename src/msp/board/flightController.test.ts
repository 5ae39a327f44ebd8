/*
 * Exercises the store that holds what is known of the connected board: resetting it, comparing
 * versions, and deriving names, options, protocols and arming state from its config. Each test
 * writes raw values into the store and reads the derived ones back.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { useFlightControllerStore } from './flightController'

let board: ReturnType<typeof useFlightControllerStore>
// A new Pinia for each test, as the store would otherwise carry one test's board into the next.
beforeEach(() => {
  setActivePinia(createPinia())
  board = useFlightControllerStore()
})

test('a reset leaves nothing of the old board but the LED strip values', () => {
  // This reference is taken before the reset on purpose; the end of the test writes through it.
  const { config } = board
  config.craftName = 'Wren'
  // A nested value, which would survive if the defaults shared their arrays with the live config.
  config.uid[0] = 7
  board.rcTuning.throttle_HOVER = 0.3
  board.pids[0] = [45, 80, 30]
  board.modeRanges.push({ id: 0, auxChannelIndex: 0, range: { start: 1700, end: 2100 } })
  board.ledConfigValues = { brightness: 50 }
  board.setArmingFlags([{ id: '0', name: 'NO_GYRO', tooltip: '', visible: true }])

  board.resetState()

  expect(board.config).toMatchObject({ craftName: '', uid: [0, 0, 0], numProfiles: 3 })
  expect(board.rcTuning).toMatchObject({ throttle_HOVER: 0.5, roll_rate_limit: 1998 })
  expect(board.pids).toEqual(Array(10).fill([null, null, null]))
  expect(board.modeRanges).toEqual([])
  expect(board.ledConfigValues).toEqual({ brightness: 50 })
  // The flag definitions outlive the reset, too.
  expect(board.armingFlags).toHaveLength(1)

  // The reset puts a new config object in place, so whoever still holds the old one cannot write
  // into the new state.
  config.craftName = 'written by a late reply'
  expect(board.config.craftName).toBe('')
})

test('versions compare number by number', () => {
  // No version is set yet, which counts as older than any asked for here.
  expect(board.isApiVersionSupported('1.44.0')).toBe(false)
  board.config.apiVersion = '1.46.0'
  expect(board.apiVersion).toBe('1.46.0')
  expect(board.isApiVersionSupported('1.46.0')).toBe(true)
  // Compared as text, '1.46.0' would come before '1.5.0'; as numbers, 46 is above 5.
  expect(board.isApiVersionSupported('1.5.0')).toBe(true)
  expect(board.isApiVersionLessThan('1.47.0')).toBe(true)
})

test.each([
  { targetName: 'T1', boardName: 'B1', manufacturerId: 'M1', hardwareName: 'M1/B1(T1)' },
  { targetName: 'T1', boardName: 'T1', manufacturerId: 'M1', hardwareName: 'M1/T1' },
  { boardName: 'B1', hardwareName: 'B1(ABCD)' },
  { hardwareName: 'ABCD' },
])('the hardware is called $hardwareName', ({ hardwareName, ...names }) => {
  // Names missing from a row stay at their defaults. The board identifier stands in for a missing
  // target name, and a board name equal to the target is not repeated.
  Object.assign(board.config, { boardIdentifier: 'ABCD' }, names)
  board.calculateHardwareName()
  expect(board.config.hardwareName).toBe(hardwareName)
})

test('build options get their names, in the order of the table', () => {
  // Nothing is reported yet, so the board is taken to have the option.
  expect(board.checkBuildOption('USE_GPS')).toBe(true)
  // 99 has no name and is dropped, and the repeated 4097 yields one entry.
  board.processBuildOptions([16413, 4097, 99, 4097])
  expect(board.config.buildOptions).toEqual(['USE_SERIALRX_CRSF', 'USE_LED_STRIP'])
  expect(board.checkBuildOption('USE_GPS')).toBe(false)
})

test.each([
  { apiVersion: '1.45.0', length: 15, first: 'SPEKTRUM1024', last: 'IRC GHOST' },
  { apiVersion: '1.46.0', length: 16, first: 'NONE', last: 'SPEKTRUM1024' },
  { apiVersion: '1.47.0', length: 17, first: 'NONE', last: 'MAVLINK' },
])('receiver protocols of API $apiVersion', ({ apiVersion, length, first, last }) => {
  board.config.apiVersion = apiVersion
  const types = board.getSerialRxTypes()
  // CRSF must keep position 9 in every version, even though the name at position 0 changes with
  // 1.46.
  expect([types.length, types[0], types[9], types.at(-1)]).toEqual([length, first, 'CRSF', last])
  expect(board.getSupportedSerialRxTypes()).toEqual(types)

  board.config.buildOptions = ['USE_SERIALRX_CRSF', 'USE_SERIALRX_SBUS']
  // The order is that of the protocol list, not of the build options, and 'NONE' needs no option.
  expect(board.getSupportedSerialRxTypes()).toEqual(['NONE', 'SBUS', 'CRSF'])
})

test('the arming switch alone does not keep a board from being ready', () => {
  const flag = (name: string) => ({ id: name, name, tooltip: '', visible: false })
  // A flag's place in this list is its bit: A is 0, B is 1 and ARM_SWITCH is 2.
  board.setArmingFlags(['A', 'B', 'ARM_SWITCH'].map(flag))
  board.updateArmingFlags(0b100)
  expect([board.isReadyToArm, board.activeFlagNames]).toEqual([true, ['ARM_SWITCH']])
  board.updateArmingFlags(0b001)
  expect([board.isReadyToArm, board.activeFlagNames]).toEqual([false, ['A']])
})

test.each([
  [2, true],
  [4, true],
  [16, true],
  [8, false],
])('arming-disable flags %i: failsafe %s', (armingDisableFlags, active) => {
  // Each row sets a single bit, so 1, 2 and 4 must each suffice alone, while bit 3 must not.
  board.config.armingDisableFlags = armingDisableFlags
  expect(board.failsafeActive).toBe(active)
})

// The version is changed on the same store, so the defaults must be worked out at each call.
test('filter defaults depend on the firmware', () => {
  board.config.apiVersion = '1.44.0'
  expect(board.getFilterDefaults()).toMatchObject({ dyn_notch_min_hz: 150, dyn_notch_q: 300 })
  board.config.apiVersion = '1.45.0'
  expect(board.getFilterDefaults()).toMatchObject({ dyn_notch_min_hz: 100, dyn_notch_count: 3 })
})
