/*
 * Holds the identity and status messages to exact payloads, written as hex with the low byte of a
 * number first. The table pairs reply bytes with the state they should leave, for some rows within
 * a range of API versions, and names the request that sends a value back. The tests after it cover
 * what a single row can't show: replies cut short, error counts that build on earlier replies,
 * names that depend on the profile in use, and payloads made from the clock.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { expectErrors } from '../../../test/console'
import { checkRows, connectedBoard, receive, requests } from '../../../test/payloads'
import { i18n } from '@/shell/i18n'
import { useLogStore } from '@/shell/log/store'
import { MspTextType } from '../protocol/textField'

afterEach(() => vi.useRealTimers())

/**
 * Gives two hex digits per character, which suits only characters up to 0xff.
 */
const hex = (text: string) =>
  [...text].map((character) => character.charCodeAt(0).toString(16).padStart(2, '0')).join('')

/**
 * The payload is the run of bytes 80 to 8a, so each value shows which bytes it took and in what
 * order: 80 81 becomes 0x8180. The high bits are set so that a signed read would come out
 * negative.
 */
const status = {
  cycleTime: 0x8180,
  i2cError: 0x8382,
  activeSensors: 0x8584,
  mode: 0x89888786,
  profile: 0x8a,
}
const statusBytes = '8081 8283 8485 86878889 8a'
const extendedStatus = {
  ...status,
  cpuload: 12,
  numProfiles: 4,
  rateProfile: 1,
  armingDisableCount: 26,
  armingDisableFlags: 0x80000004,
}
/**
 * After the plain status come 12 as 0c00, 4 profiles and rate profile 1. Then 03 announces three
 * bytes to be passed over, 1a is 26, and 04000080 is 0x80000004. The next ff is reserved, 2a00 is
 * the temperature 42, and 06 05 02 are the counts and the battery profile that later API versions
 * read.
 */
const extendedStatusBytes = `${statusBytes} 0c00 04 01 03 ffffff 1a 04000080 ff 2a00 06 05 02`

// Rows with the same bytes but other versions show where reading stops: the build options 0110 are
// ignored before 1.46, and from 1.46 on the list ends at 0000, so the 1c40 behind it isn't taken.
// A version reply that starts with 1a, which is 26, is read as text, one that starts with 04 as
// numbers. A name of 70 characters is stored whole but only 64 go back.
checkRows([
  { reply: 'MSP_API_VERSION', bytes: '00 01 2f', state: { config: { apiVersion: '1.47.0' } } },
  {
    reply: 'MSP_FC_VARIANT',
    bytes: hex('DRVL'),
    state: { config: { flightControllerIdentifier: 'DRVL' } },
  },
  {
    reply: 'MSP_FC_VERSION',
    bytes: '04 05 01',
    state: { config: { flightControllerVersion: '4.5.1' } },
  },
  {
    reply: 'MSP_FC_VERSION',
    bytes: `1a 0600 08 ${hex('2026.6.0')}`,
    state: { config: { flightControllerVersion: '2026.6.0' } },
  },
  {
    reply: 'MSP_BOARD_INFO',
    bytes: `${hex('WREN')} 0300 02 37 06 ${hex('TGT_Q9')} 06 ${hex('Wren 7')} 04 ${hex('WRNL')}
      ${'ff'.repeat(32)} ff 02 401f 01000080`,
    state: {
      config: {
        boardIdentifier: 'WREN',
        boardVersion: 3,
        boardType: 2,
        targetCapabilities: 0x37,
        targetName: 'TGT_Q9',
        boardName: 'Wren 7',
        manufacturerId: 'WRNL',
        configurationState: 2,
        sampleRateHz: 8000,
        configurationProblems: 0x80000001,
        hardwareName: 'WRNL/Wren 7(TGT_Q9)',
      },
    },
  },
  {
    reply: 'MSP_BUILD_INFO',
    api: ['1.44.0', '1.45.0'],
    bytes: `${hex('Dec 23 202507:08:09abcdef0')} 0110`,
    state: {
      config: { buildInfo: 'Dec 23 2025 07:08:09', gitRevision: 'abcdef0', buildOptions: [] },
    },
  },
  {
    reply: 'MSP_BUILD_INFO',
    api: ['1.46.0', '1.49.0'],
    bytes: `${hex('Dec 23 202507:08:09abcdef0')} 1d40 0110 0000 1c40`,
    state: { config: { buildOptions: ['USE_SERIALRX_CRSF', 'USE_LED_STRIP'] } },
  },
  {
    reply: 'MSP_NAME',
    bytes: hex('Wren'),
    state: { config: { name: 'Wren' } },
    request: 'MSP_SET_NAME',
  },
  {
    reply: 'MSP_NAME',
    bytes: '61'.repeat(70),
    state: { config: { name: 'a'.repeat(70) } },
    request: 'MSP_SET_NAME',
    sent: '61'.repeat(64),
  },
  {
    reply: 'MSP_UID',
    bytes: '01000000 20000000 bc0a0000',
    state: { config: { uid: [1, 0x20, 0xabc], deviceIdentifier: '120abc' } },
  },
  {
    reply: 'MSP2_MCU_INFO',
    api: ['1.44.0', '1.46.0'],
    bytes: `01 02 ${hex('F7')}`,
    state: { mcuInfo: { id: 0, name: '' } },
  },
  {
    reply: 'MSP2_MCU_INFO',
    api: ['1.47.0', '1.49.0'],
    bytes: `01 02 ${hex('F7')}`,
    state: { mcuInfo: { id: 1, name: 'F7' } },
  },
  { reply: 'MSP_STATUS', bytes: statusBytes, state: { config: status } },
  {
    reply: 'MSP_STATUS_EX',
    api: ['1.44.0', '1.45.0'],
    bytes: extendedStatusBytes,
    state: { config: { ...extendedStatus, cpuTemp: 0 } },
  },
  {
    reply: 'MSP_STATUS_EX',
    api: ['1.46.0'],
    bytes: extendedStatusBytes,
    state: { config: { ...extendedStatus, cpuTemp: 42, numberOfRateProfiles: 0 } },
  },
  {
    reply: 'MSP_STATUS_EX',
    api: ['1.47.0'],
    bytes: extendedStatusBytes,
    state: { config: { cpuTemp: 42, numberOfRateProfiles: 6, numberOfBatteryProfiles: 0 } },
  },
  {
    reply: 'MSP_STATUS_EX',
    api: ['1.48.0', '1.49.0'],
    bytes: extendedStatusBytes,
    state: {
      config: {
        numberOfRateProfiles: 6,
        numberOfBatteryProfiles: 5,
        batteryProfile: 2,
        batteryProfileNames: ['', '', '', '', ''],
      },
    },
  },
])

test('what is cut short keeps the old version and identifier', () => {
  expectErrors(/^MSP_API_VERSION: received invalid version/)
  const board = connectedBoard('1.48.0')
  // The minor version is missing, so the decoder logs an error and leaves the version alone.
  receive('MSP_API_VERSION', '00 01')
  expect(board.apiVersion).toBe('1.48.0')

  receive('MSP_UID', '01000000 20000000 bc0a0000')
  // The last word has two of its four bytes. Nothing is stored, not even the first word, which did
  // arrive whole and differs.
  receive('MSP_UID', '02000000 20000000 bc0a')
  expect(board.config.deviceIdentifier).toBe('120abc')
})

test('I2C errors are reported once, and a restarted board begins anew', () => {
  i18n.addResources({ i2cErrorDetected: '+{{delta}}, total {{total}}' })
  connectedBoard('1.48.0')
  // The payload ends after the error count, and the digit goes in as its low byte, so counts must
  // stay below 10.
  const count = (errors: number) => receive('MSP_STATUS', `0000 0${errors}00`)
  // The last known count lives in the module and outlasts a test. A first reply with 0 sets it to
  // a known value whatever ran before.
  count(0)
  useLogStore().clear()
  // The repeated 3 adds nothing. The fall from 5 to 1 is silent but becomes the new base, so the 2
  // after it is reported as +1.
  for (const errors of [0, 3, 3, 5, 1, 2]) count(errors)
  expect(useLogStore().entries.map(({ message }) => message)).toEqual([
    '+3, total 3',
    '+2, total 5',
    '+1, total 2',
  ])
})

test('names of profiles belong to the profile in use', () => {
  const board = connectedBoard('1.48.0')
  // The replies carry no profile number, so these indexes decide the slot: profile 2 puts the name
  // third in its list.
  Object.assign(board.config, { profile: 2, rateProfile: 1, batteryProfile: 0 })
  const texts = {
    PILOT_NAME: 'Ada',
    CRAFT_NAME: 'Wren',
    PID_PROFILE_NAME: 'race',
    RATE_PROFILE_NAME: 'calm',
    BATTERY_PROFILE_NAME: '6S',
    BUILDKEY: 'abc',
    RELEASENAME: 'spring',
  }
  // RELEASENAME has no entry among the texts that are kept; its reply must simply pass without
  // harm to the others.
  for (const [name, text] of Object.entries(texts)) {
    const type = MspTextType[name as keyof typeof texts]
    receive('MSP2_GET_TEXT', [type, text.length, ...Buffer.from(text)])
  }
  expect(board.config).toMatchObject({
    pilotName: 'Ada',
    craftName: 'Wren',
    pidProfileNames: ['', '', 'race', ''],
    rateProfileNames: ['', 'calm', '', ''],
    batteryProfileNames: ['6S', '', ''],
    buildKey: 'abc',
  })
})

test('texts are cut to their room', () => {
  const { config } = connectedBoard('1.48.0')
  // Profile 7 has no name in the list, so its request below goes out with length 0.
  Object.assign(config, { craftName: 'x'.repeat(20), profile: 7 })
  config.rateProfileNames = ['123456789']
  const sent = (type: MspTextType) => requests('MSP2_SET_TEXT', type)[0]
  // 02 is the type and 10 the length in hex, so 16 of the 20 characters are sent.
  expect(sent(MspTextType.CRAFT_NAME)).toBe(`0210${'78'.repeat(16)}`)
  expect(sent(MspTextType.PILOT_NAME)).toBe('0100')
  expect(sent(MspTextType.RATE_PROFILE_NAME)).toBe(`0408${hex('12345678')}`)
  expect(sent(MspTextType.PID_PROFILE_NAME)).toBe('0300')
  // The build key can be read but not set, so nothing is written, not even the type.
  expect(sent(MspTextType.BUILDKEY)).toBe('')
  expect(requests('MSP2_GET_TEXT', MspTextType.CRAFT_NAME)).toEqual(['02'])
})

test('the board gets the time and whether it may arm', () => {
  const { config } = connectedBoard('1.48.0')
  vi.useFakeTimers({ now: 1_700_000_000_123 })
  // 1700000000 seconds are 0x6553f100, sent as 00f15365, and the remaining 123 milliseconds are
  // 7b00.
  expect(requests('MSP_SET_RTC')).toEqual(['00f153657b00'])
  config.runawayTakeoffPreventionDisabled = true
  expect(requests('MSP_SET_ARMING_DISABLED')).toEqual(['0001'])
  expect(requests('MSP_EEPROM_WRITE')).toEqual([''])
})
