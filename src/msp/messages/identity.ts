/*
 * Describes how the messages about identity, status, names and time are read into the board's
 * store or written from it. Plain payloads are given as lists of fields for group, while those
 * with a condition or a check of their own have a read or write function. Steps wrapped in
 * afterwards work on values that the fields before them have just stored. The only state outside
 * the store is the last known count of I2C errors, which both status replies share.
 */
import { toRef } from 'vue'
import type { Ref } from 'vue'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { MspCode } from '../protocol/codes'
import { SIGNATURE_LENGTH } from '../board/firmwareTables'
import { characters, counted, flag, restOfText, shortText, uint16, uint32, uint8 } from './kinds'
import { afterwards, group, inOrder, reserved } from './layout'
import type { Message } from './layout'
import type { BoardConfig } from '../board/state'
import { getText, MspTextType, readCharacters, setText } from '../protocol/textField'
import { API_VERSION_1_46, API_VERSION_1_47, API_VERSION_1_48 } from '../board/versions'

/** Who the board is, how it is doing, and what it is told about itself. */

let knownI2cErrors = Infinity

/** The count of a board that restarts, or of another board, begins lower. */
const reportI2cErrors = afterwards(({ config }) => {
  // Before the first count the known value is Infinity, so the difference is negative infinity and
  // errors from before the connection aren't reported. After 3, a count of 5 gives 2.
  const delta = config.i2cError - knownI2cErrors
  if (delta > 0) {
    const text = i18n.getMessage('i2cErrorDetected', { delta, total: config.i2cError })
    writeAppLog(text, { quiet: true })
  }
  // The count is taken over even when it has fallen, or a restarted board would stay silent until
  // it passed its old total. A reply too short to hold a count gives null, and the next count then
  // serves as a fresh start.
  knownI2cErrors = config.i2cError ?? Infinity
})

/**
 * Both status replies begin with these fields. The report has to follow the group because it reads
 * the i2cError that the group stores.
 */
const status = inOrder(
  group('config', [
    [uint16, 'cycleTime'],
    [uint16, 'i2cError'],
    [uint16, 'activeSensors'],
    [uint32, 'mode'],
    [uint8, 'profile'],
  ]),
  reportI2cErrors,
)

/**
 * One entry serves both directions: a reply assigns to the ref and a request reads from it.
 */
interface BoardText {
  /**
   * Called anew for each message, so that it follows the profile in use at that moment.
   */
  find: (config: BoardConfig) => Ref<string>
  /** How much of it the board takes; without it, none. */
  room?: number
}

/** Names of profiles belong to the profile in use. */
const boardTexts: Record<number, BoardText | undefined> = {
  [MspTextType.PILOT_NAME]: { find: (config) => toRef(config, 'pilotName'), room: 16 },
  [MspTextType.CRAFT_NAME]: { find: (config) => toRef(config, 'craftName'), room: 16 },
  [MspTextType.PID_PROFILE_NAME]: {
    // With profile 2 the ref stands for pidProfileNames[2]. The default makes a slot that doesn't
    // exist read as an empty name, and assigning to it fills the slot.
    find: ({ pidProfileNames, profile }) => toRef(pidProfileNames, profile, ''),
    room: 8,
  },
  [MspTextType.RATE_PROFILE_NAME]: {
    find: ({ rateProfileNames, rateProfile }) => toRef(rateProfileNames, rateProfile, ''),
    room: 8,
  },
  [MspTextType.BATTERY_PROFILE_NAME]: {
    // The slots of this list are topped up by the extended status reply, at the end of its read.
    find: ({ batteryProfileNames, batteryProfile }) =>
      toRef(batteryProfileNames, batteryProfile, ''),
    room: 8,
  },
  [MspTextType.BUILDKEY]: { find: (config) => toRef(config, 'buildKey') },
}

/**
 * The index module turns these entries into maps by code. An entry with both reply and request
 * also tells which reply shows the effect of that request.
 */
export const identityMessages: Message[] = [
  {
    reply: MspCode.MSP_API_VERSION,
    // The first byte is passed over, so 00 01 2f gives 1.47.0. Whether the payload was long enough
    // is known only after the reads, hence the check before anything is stored.
    read(view, { config }) {
      view.readU8()
      const version = `${view.readU8()}.${view.readU8()}.0`
      if (!view.exhausted) config.apiVersion = version
      else {
        console.error(
          `MSP_API_VERSION: received invalid version "${version}" - possible MSP corruption / firmware issue`,
        )
      }
    },
  },
  {
    reply: MspCode.MSP_FC_VARIANT,
    ...group('config', [[characters(4), 'flightControllerIdentifier']]),
  },
  {
    reply: MspCode.MSP_FC_VERSION,
    // The first byte tells two formats apart. Below 10 it is itself the major version, so 04 05 01
    // gives 4.5.1. From 10 on it and the next two bytes are dropped, and a text with its length
    // follows.
    read(view, { config }) {
      const first = view.readU8() ?? 0
      const isText = first >= 10
      if (isText) view.readU16()
      config.flightControllerVersion = isText
        ? getText(view)
        : `${first}.${view.readU8() ?? 0}.${view.readU8() ?? 0}`
    },
  },
  {
    reply: MspCode.MSP_BOARD_INFO,
    ...inOrder(
      group('config', [
        [characters(4), 'boardIdentifier'],
        [uint16, 'boardVersion'],
        [uint8, 'boardType'],
        [uint8, 'targetCapabilities'],
        [shortText, 'targetName'],
        [shortText, 'boardName'],
        [shortText, 'manufacturerId'],
        reserved(SIGNATURE_LENGTH),
        reserved(1),
        [uint8, 'configurationState'],
        [uint16, 'sampleRateHz'],
        [uint32, 'configurationProblems'],
      ]),
      afterwards((board) => board.calculateHardwareName()),
    ),
  },
  {
    reply: MspCode.MSP_BUILD_INFO,
    // Date, time and revision have fixed widths of 11, 8 and 7 characters without separators, so
    // they must be read in this order.
    read(view, { config, isApiVersionSupported, processBuildOptions }) {
      config.buildInfo = `${readCharacters(view, 11)} ${readCharacters(view, 8)}`
      config.gitRevision = readCharacters(view, 7)
      console.log(`Fw git rev: ${config.gitRevision}`)
      if (!isApiVersionSupported(API_VERSION_1_46)) return
      const codes: number[] = []
      // A code of 0 ends the list, and so does the null that comes when the payload runs out.
      for (let code = view.readU16(); code; code = view.readU16()) codes.push(code)
      processBuildOptions(codes)
    },
  },
  {
    reply: MspCode.MSP_NAME,
    request: MspCode.MSP_SET_NAME,
    ...group('config', [[restOfText(64), 'name']]),
  },
  {
    reply: MspCode.MSP_UID,
    read(view, { config }) {
      // All three words are read before anything is stored, so a short reply can't mix two
      // identifiers.
      const words = [view.readU32() ?? 0, view.readU32() ?? 0, view.readU32() ?? 0]
      if (view.exhausted) return
      config.uid = words
      // The words are joined without leading zeros: 1, 0x20 and 0xabc give 120abc. Padding them
      // would change the identifier of a known board.
      config.deviceIdentifier = words.map((word) => word.toString(16)).join('')
    },
  },
  {
    reply: MspCode.MSP2_GET_TEXT,
    // The type byte must be read first, as getText goes on from the length behind it. A profile
    // name lands under the profile the store holds now, so the status has to be up to date by
    // then.
    read(view, { config }) {
      const text = boardTexts[view.readU8() ?? 0]
      if (text) text.find(config).value = getText(view)
      else console.log('Unsupport text type')
    },
  },
  {
    request: MspCode.MSP2_GET_TEXT,
    write: (buffer, _, type = 0) => buffer.push8(type),
  },
  {
    request: MspCode.MSP2_SET_TEXT,
    // A type without room, such as the build key, leaves the payload empty. Otherwise the text is
    // cut to its room, as with a craft name of 20 characters, of which 16 go out.
    write(buffer, { config }, type = 0) {
      const text = boardTexts[type]
      if (text?.room) setText(buffer, type, text.find(config).value, text.room)
      else console.log('Unsupported text type')
    },
  },
  {
    reply: MspCode.MSP2_MCU_INFO,
    ...group('mcuInfo', [
      [uint8, 'id', { from: API_VERSION_1_47 }],
      [shortText, 'name', { from: API_VERSION_1_47 }],
    ]),
  },
  { reply: MspCode.MSP_STATUS, ...status },
  {
    reply: MspCode.MSP_STATUS_EX,
    ...inOrder(
      status,
      group('config', [
        [uint16, 'cpuload'],
        [uint8, 'numProfiles'],
        [uint8, 'rateProfile'],
        [counted(uint8), undefined],
        [uint8, 'armingDisableCount'],
        [uint32, 'armingDisableFlags'],
        reserved(1),
        [uint16, 'cpuTemp', { from: API_VERSION_1_46 }],
        [uint8, 'numberOfRateProfiles', { from: API_VERSION_1_47 }],
        [uint8, 'numberOfBatteryProfiles', { from: API_VERSION_1_48 }],
        [uint8, 'batteryProfile', { from: API_VERSION_1_48 }],
      ]),
      afterwards(({ config: { batteryProfileNames, numberOfBatteryProfiles } }) => {
        // The list only grows, so names already received stay. A missing count is null, which
        // compares as 0 and adds nothing.
        while (batteryProfileNames.length < numberOfBatteryProfiles) batteryProfileNames.push('')
      }),
    ),
  },
  {
    request: MspCode.MSP_SET_ARMING_DISABLED,
    ...group('config', [
      [flag, 'armingDisabled'],
      [flag, 'runawayTakeoffPreventionDisabled'],
    ]),
  },
  {
    request: MspCode.MSP_SET_RTC,
    write(buffer) {
      // The clock is read once so that the seconds and milliseconds belong to the same instant.
      const now = Date.now()
      buffer.push32(Math.floor(now / 1000)).push16(now % 1000)
    },
  },
]
