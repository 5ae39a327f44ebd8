/*
 * Holds the tables of OSD elements, statistics and warnings and cuts them down to what one board
 * has. The rows are built once, when the module loads; those that some boards lack carry a test,
 * which runs only when a board is handed in. For elements, the list of variants is then shortened
 * for the same board. Since a row's place after this filtering is its number on the board, a new
 * row must go exactly where the firmware has it. Sorting for display works on a copy and comes
 * after the numbers have been taken.
 */
import type { FlightController } from '@/msp/board/flightController'
import { hasSensor, isBuildOptionReported } from '@/msp/board/boardParts'
import type { BuildOption } from '@/msp/board/buildOptions'
import {
  API_VERSION_1_45,
  API_VERSION_1_46,
  API_VERSION_1_47,
  API_VERSION_1_48,
  API_VERSION_1_49,
} from '@/msp/board/versions'
import { i18n, t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import * as previews from './previews'
import type { Draw } from './previews'

/**
 * All that an OSD may show, in the order of the firmware. It knows its elements, statistics and
 * warnings only by their places in these lists, after what the connected board lacks has been left out.
 */

type Label = TextKeyWith & `osd${string}`

/** Something that can be switched on or off. */
export interface Entry {
  /** The firmware's, for the search. */
  name: string
  /**
   * A function and not a string, because the tables are built at load time; the text is looked up
   * at each call, in the language of that moment.
   */
  label: () => string
  /**
   * Gives an empty string where no description exists, so a caller can test it for truth.
   */
  help: () => string
}

export interface Element extends Entry {
  /** Where two elements meet, the one with the higher number shows. */
  drawOrder?: number
  /**
   * The rows below use three forms: one string, a list of strings, or a function that gets the
   * chosen variant as its second argument. Names in braces stand for symbols of the font.
   */
  draw: Draw
  /**
   * The place in this list is the variant's number, which the draw functions compare with:
   * ALTITUDE shows its decimal for variant 0 only. New variants therefore go at the end.
   */
  variants?: readonly Label[]
}

/** Whether a board has it. */
type Test = (board: FlightController) => boolean
/**
 * A row without isOn belongs to every board.
 */
type Listed<Kind> = Kind & { isOn?: Test }

/**
 * Takes the version first and the board later, so that the result can be put into a table before
 * any board is connected.
 */
const from =
  (version: string): Test =>
  (board) =>
    board.isApiVersionSupported(version)
/**
 * The exact opposite of from. A pair with the same version fills one place with one of two rows:
 * DISPLAY_NAME before 1.45, PILOT_NAME from 1.45 on, and what follows keeps its number.
 */
const until =
  (version: string): Test =>
  (board) =>
    !board.isApiVersionSupported(version)
/**
 * These are tests, not answers: nothing is asked of a board until one is passed in, so they stay
 * valid when another board is connected.
 */
const from145 = from(API_VERSION_1_45)
const from146 = from(API_VERSION_1_46)
const from147 = from(API_VERSION_1_47)
const from148 = from(API_VERSION_1_48)
const from149 = from(API_VERSION_1_49)
/**
 * All the options named must be reported. Where one of several is enough, as with the two kinds of
 * OSD in hasNavMap, it takes separate calls joined by an or.
 */
const builtWith = ({ config }: FlightController, ...options: BuildOption[]) =>
  options.every((option) => isBuildOptionReported(config, option))

/**
 * Decides over the eight waypoint rows as a block. With them, all rows behind them, such as
 * POS_HOLD_READY, move eight places up, so a wrong answer here would shift the later elements too.
 */
const hasFlightPlan: Test = (board) =>
  from148(board) && builtWith(board, 'USE_GPS', 'USE_FLIGHT_PLAN')
/**
 * Starts from hasFlightPlan, so the map never appears without the waypoint rows before it. A wing
 * build rules it out, and either of the two OSD options is enough.
 */
const hasNavMap: Test = (board) =>
  hasFlightPlan(board) &&
  !builtWith(board, 'USE_WING') &&
  (builtWith(board, 'USE_OSD_SD') || builtWith(board, 'USE_OSD_HD'))

/** The description has the same key as the label, unless it is given. */
function entry(name: string, text: Label, description?: Label): Entry {
  // From osdTextElementTimer1 comes osdDescElementTimer1. A key without osdText in it would come
  // through unchanged and show the label as its own help, which is why the warnings, with keys
  // such as osdWarningTextLoad, pass their description as the third argument.
  const key = description ?? text.replace('osdText', 'osdDesc')
  // The derived key is not checked by the compiler, so its existence is tested at run time.
  return { name, label: () => t(text), help: () => (i18n.existsMessage(key) ? t(key) : '') }
}

/**
 * The rarely needed parts of a row. Without help, the key of the description is derived from the
 * label's; without variants, the element has just one form.
 */
interface More {
  help?: Label
  variants?: readonly Label[]
}
/**
 * The drawOrder is independent of the place in the list: CROSSHAIRS with 40 lies over
 * ARTIFICIAL_HORIZON with 10, though it comes first. Changing it affects only what covers what,
 * while moving the row changes the element's number.
 */
function element(name: string, text: Label, drawOrder: number, draw: Draw, more: More = {}) {
  const { help, variants } = more
  return { ...entry(name, text, help), drawOrder, draw, variants }
}

/** Of these, boards that fail the test know nothing. */
const only = <Kind>(isOn: Test, list: readonly Kind[]): Listed<Kind>[] =>
  list.map((one) => ({ ...one, isOn }))

/**
 * Shared by longitude and latitude. The order must match that of the four texts which both rows
 * pass to byVariant. The const assertion keeps the literal keys, as plain strings would not fit
 * the type Label.
 */
const gpsVariants = [
  'osdTextElementGPSVariant7Decimals',
  'osdTextElementGPSVariant4Decimals',
  'osdTextElementGPSVariantDegMinSec',
  'osdTextElementGPSVariantOpenLocation',
] as const
/**
 * Sample values used for both ESC_RPM and ESC_RPM_FREQ, one string for each of four motors.
 */
const motors = ['22600', '22600', '22600', '22600']
/**
 * A sprite of the stick overlay serves as the degree sign in the third form of the coordinates.
 */
const degree = '{STICK_OVERLAY_SPRITE_HIGH}'
/**
 * Longitude and latitude show the same text in this variant, because a single plus code holds
 * both.
 */
const plusCode = '{GPS_SAT_L}{GPS_SAT_R}000000AA+BBB'

// prettier-ignore
const elements: Listed<Element>[] = [
  element('RSSI_VALUE', 'osdTextElementRssiValue', 30, '{RSSI}99'),
  element('MAIN_BATT_VOLTAGE', 'osdTextElementMainBattVoltage', 20, '{BATTERY}16.8{VOLT}'),
  element('CROSSHAIRS', 'osdTextElementCrosshairs', 40, '{AH_CENTER_LINE}{AH_CENTER}{AH_CENTER_LINE_RIGHT}'),
  element('ARTIFICIAL_HORIZON', 'osdTextElementArtificialHorizon', 10, previews.artificialHorizon),
  element('HORIZON_SIDEBARS', 'osdTextElementHorizonSidebars', 50, previews.horizonSidebars),
  element('TIMER_1', 'osdTextElementTimer1', 60, previews.timer(0)),
  element('TIMER_2', 'osdTextElementTimer2', 70, previews.timer(1)),
  element('FLYMODE', 'osdTextElementFlyMode', 90, 'ANGL'),
  element('CRAFT_NAME', 'osdTextElementCraftName', 150, previews.craftName),
  element('THROTTLE_POSITION', 'osdTextElementThrottlePosition', 110, '{THR} 69'),
  element('VTX_CHANNEL', 'osdTextElementVtxChannel', 120, previews.byVariant('R:2:200:P', '200'), {
    variants: ['osdTextElementVTXchannelVariantFull', 'osdTextElementVTXchannelVariantPower'],
  }),
  element('CURRENT_DRAW', 'osdTextElementCurrentDraw', 130, ' 42.00{AMP}'),
  element('MAH_DRAWN', 'osdTextElementMahDrawn', 140, ' 690{MAH}'),
  element('GPS_SPEED', 'osdTextElementGPSSpeed', 810, '{SPEED}40{MPH/KPH/MPH}'),
  element('GPS_SATS', 'osdTextElementGPSSats', 800, '{GPS_SAT_L}{GPS_SAT_R}14'),
  element('ALTITUDE', 'osdTextElementAltitude', 160, (_, variant) => `{ALTITUDE}399${variant === 0 ? '.7' : ''}{FEET/METRE}`, {
    variants: [
      'osdTextElementAltitudeVariant1DecimalAGL', 'osdTextElementAltitudeVariantNoDecimalAGL',
      'osdTextElementAltitudeVariant1DecimalASL', 'osdTextElementAltitudeVariantNoDecimalASL',
    ],
  }),
  element('PID_ROLL', 'osdTextElementPIDRoll', 170, previews.pidGains('ROL', 0)),
  element('PID_PITCH', 'osdTextElementPIDPitch', 180, previews.pidGains('PIT', 1)),
  element('PID_YAW', 'osdTextElementPIDYaw', 190, previews.pidGains('YAW', 2)),
  element('POWER', 'osdTextElementPower', 200, ' 142W'),
  element('PID_RATE_PROFILE', 'osdTextElementPIDRateProfile', 210, '1-2'),
  element('WARNINGS', 'osdTextElementWarnings', 220, 'LOW VOLTAGE'),
  element('AVG_CELL_VOLTAGE', 'osdTextElementAvgCellVoltage', 230, '{BATTERY}3.98{VOLT}'),
  element('GPS_LON', 'osdTextElementGPSLon', 830, previews.byVariant(
    '{GPS_LON}-000.0000000', '{GPS_LON}-000.0000', `{GPS_LON}000${degree}00'00.0"E`, plusCode,
  ), { variants: gpsVariants }),
  element('GPS_LAT', 'osdTextElementGPSLat', 820, previews.byVariant(
    '{GPS_LAT}-00.0000000 ', '{GPS_LAT}-00.0000 ', `{GPS_LAT}00${degree}00'00.0"N `, plusCode,
  ), { variants: gpsVariants }),
  element('DEBUG', 'osdTextElementDebug', 240, 'DBG     0     0     0     0'),
  element('PITCH_ANGLE', 'osdTextElementPitchAngle', 250, '{PITCH}-00.0'),
  element('ROLL_ANGLE', 'osdTextElementRollAngle', 260, '{ROLL}-00.0'),
  element('MAIN_BATT_USAGE', 'osdTextElementMainBattUsage', 270, previews.byVariant(
    `{PB_START}${'{PB_FULL}'.repeat(9)}{PB_END}{PB_EMPTY}{PB_CLOSE}`,
    `{PB_START}${'{PB_FULL}'.repeat(5)}{PB_END}${'{PB_EMPTY}'.repeat(5)}{PB_CLOSE}`,
    '{MAH}67%', '{MAH}33%',
  ), {
    variants: [
      'osdTextElementMainBattUsageVariantGraphrRemain', 'osdTextElementMainBattUsageVariantGraphUsage',
      'osdTextElementMainBattUsageVariantValueRemain', 'osdTextElementMainBattUsageVariantValueUsage',
    ],
  }),
  element('DISARMED', 'osdTextElementDisarmed', 280, 'DISARMED'),
  element('HOME_DIRECTION', 'osdTextElementHomeDirection', 850, '{98}'),
  element('HOME_DISTANCE', 'osdTextElementHomeDistance', 840, '{HOMEFLAG}432{FEET/METRE}'),
  element('NUMERICAL_HEADING', 'osdTextElementNumericalHeading', 290, '{ARROW_EAST}90'),
  element('NUMERICAL_VARIO', 'osdTextElementNumericalVario', 300, '{ARROW_SMALL_UP}8.7{FTPS/MPS}'),
  element('COMPASS_BAR', 'osdTextElementCompassBar', 310,
    '{HEADING_W}{HEADING_LINE}{HEADING_DIVIDED_LINE}{HEADING_LINE}{HEADING_N}{HEADING_LINE}{HEADING_DIVIDED_LINE}{HEADING_LINE}{HEADING_E}'),
  element('ESC_TEMPERATURE', 'osdTextElementEscTemperature', 900, previews.temperature('E', 45)),
  element('ESC_RPM', 'osdTextElementEscRpm', 1000, motors),
  element('REMAINING_TIME_ESTIMATE', 'osdTextElementRemainingTimeEstimate', 80, '01:13'),
  element('RTC_DATE_TIME', 'osdTextElementRtcDateTime', 360, previews.byVariant('2025-11-11 16:20:00', '11-11 16:20', '16:20:00'), {
    variants: [
      'osdTextElementRtcDateTimeVariantFullDate', 'osdTextElementRtcDateTimeVariantShortDate',
      'osdTextElementRtcDateTimeVariantTimeOnly',
    ],
  }),
  element('ADJUSTMENT_RANGE', 'osdTextElementAdjustmentRange', 370, 'PITCH/ROLL P: 42'),
  element('CORE_TEMPERATURE', 'osdTextElementCoreTemperature', 380, previews.temperature('C', 33)),
  element('ANTI_GRAVITY', 'osdTextAntiGravity', 320, 'AG'),
  element('G_FORCE', 'osdTextGForce', 15, '1.0G'),
  element('MOTOR_DIAGNOSTICS', 'osdTextElementMotorDiag', 335, '{132}{133}{132}{131}'),
  element('LOG_STATUS', 'osdTextElementLogStatus', 330, '{BBLOG}16'),
  element('FLIP_ARROW', 'osdTextElementFlipArrow', 340, '{ARROW_EAST}'),
  element('LINK_QUALITY', 'osdTextElementLinkQuality', 390, previews.linkQuality, {
    variants: ['osdTextElementLinkQualityVariantRfMode', 'osdTextElementLinkQualityVariantQualityOnly'],
  }),
  element('FLIGHT_DISTANCE', 'osdTextElementFlightDist', 860, '{TOTAL_DIST}653{FEET/METRE}'),
  element('STICK_OVERLAY_LEFT', 'osdTextElementStickOverlayLeft', 400, previews.stickOverlay),
  element('STICK_OVERLAY_RIGHT', 'osdTextElementStickOverlayRight', 410, previews.stickOverlay),
  ...only(until(API_VERSION_1_45), [element('DISPLAY_NAME', 'osdTextElementDisplayName', 350, previews.displayName)]),
  ...only(from145, [element('PILOT_NAME', 'osdTextElementPilotName', 350, previews.pilotName)]),
  element('ESC_RPM_FREQ', 'osdTextElementEscRpmFreq', 1010, motors),
  element('RATE_PROFILE_NAME', 'osdTextElementRateProfileName', 420, 'RATE_1'),
  element('PID_PROFILE_NAME', 'osdTextElementPidProfileName', 430, 'PID_1'),
  element('OSD_PROFILE_NAME', 'osdTextElementOsdProfileName', 440, 'OSD_1'),
  element('RSSI_DBM_VALUE', 'osdTextElementRssiDbmValue', 395, '{RSSI}-130'),
  element('OSD_RC_CHANNELS', 'osdTextElementRcChannels', 445, ['-1000', '  545', '  689', ' 1000']),
  element('OSD_CAMERA_FRAME', 'osdTextElementCameraFrame', 450, previews.cameraFrame),
  element('OSD_EFFICIENCY', 'osdTextElementEfficiency', 455, '1234{MAH}/{MILES/KM}'),
  element('OSD_TOTAL_FLIGHTS', 'osdTextTotalFlights', 460, '#9876'),
  element('OSD_UP_DOWN_REFERENCE', 'osdTextElementUpDownReference', 465, 'U', { help: 'osdDescUpDownReference' }),
  element('OSD_TX_UPLINK_POWER', 'osdTextElementTxUplinkPower', 470, '{RSSI}250MW', { help: 'osdDescTxUplinkPower' }),

  ...only(from145, [
    element('WH_DRAWN', 'osdTextElementWhDrawn', 475, '1.10 WH'),
    element('AUX_VALUE', 'osdTextElementAuxValue', 480, 'AUX'),
    element('READY_MODE', 'osdTextElementReadyMode', 485, 'READY'),
    element('RSNR_VALUE', 'osdTextElementRSNRValue', 490, '{RSSI}15'),
    element('SYS_GOGGLE_VOLTAGE', 'osdTextElementSysGoggleVoltage', 485, 'G 16.8V'),
    element('SYS_VTX_VOLTAGE', 'osdTextElementSysVtxVoltage', 490, 'A 12.6V'),
    element('SYS_BITRATE', 'osdTextElementSysBitrate', 495, '50MBPS'),
    element('SYS_DELAY', 'osdTextElementSysDelay', 500, '24.5MS'),
    element('SYS_DISTANCE', 'osdTextElementSysDistance', 505, '10{METRE}'),
    element('SYS_LQ', 'osdTextElementSysLQ', 510, 'G{LINK_QUALITY}100'),
    element('SYS_GOGGLE_DVR', 'osdTextElementSysGoggleDVR', 515, '{ARROW_SMALL_RIGHT}G DVR 8.4G'),
    element('SYS_VTX_DVR', 'osdTextElementSysVtxDVR', 520, '{ARROW_SMALL_RIGHT}A DVR 1.6G'),
    element('SYS_WARNINGS', 'osdTextElementSysWarnings', 525, 'VTX WARNINGS'),
    element('SYS_VTX_TEMP', 'osdTextElementSysVtxTemp', 530, previews.temperature('V', 45)),
    element('SYS_FAN_SPEED', 'osdTextElementSysFanSpeed', 535, 'F{TEMPERATURE}5'),
  ]),

  ...only(from146, [
    element('GPS_LAP_TIME_CURRENT', 'osdTextElementLapTimeCurrent', 540, '1:23.456'),
    element('GPS_LAP_TIME_PREVIOUS', 'osdTextElementLapTimePrevious', 545, '1:23.456'),
    element('GPS_LAP_TIME_BEST3', 'osdTextElementLapTimeBest3', 550, '1:23.456'),
  ]),

  ...only(from147, [
    element('DEBUG2', 'osdTextElementDebug2', 560, 'DBG2     0     0     0     0'),
    element('CUSTOM_MSG1', 'osdTextElementCustomMsg0', 570, 'CUSTOM MSG1'),
    element('CUSTOM_MSG2', 'osdTextElementCustomMsg1', 580, 'CUSTOM MSG2'),
    element('CUSTOM_MSG3', 'osdTextElementCustomMsg2', 590, 'CUSTOM MSG3'),
    element('CUSTOM_MSG4', 'osdTextElementCustomMsg3', 600, 'CUSTOM MSG4'),
    element('OSD_LIDAR_DIST', 'osdTextElementLidar', 610, 'RF:---'),
  ]),

  ...only(from148, [
    element('OSD_CUSTOM_SERIAL_TEXT', 'osdTextElementCustomSerialText', 615, '---'),
    element('BATTERY_PROFILE_NAME', 'osdTextElementBatteryProfileName', 620, 'BAT1'),
  ]),
  ...only(hasFlightPlan, [
    element('WP_NUMBER', 'osdTextElementWpNumber', 625, 'WP1/12'),
    element('WP_CURRENT_LAT', 'osdTextElementWpCurrentLat', 630, '{GPS_LAT}-00.0000000'),
    element('WP_CURRENT_LON', 'osdTextElementWpCurrentLon', 635, '{GPS_LON}-000.0000000'),
    element('WP_CURRENT_ALT', 'osdTextElementWpCurrentAlt', 640, '{ALTITUDE}88{FEET/METRE}'),
    element('WP_DISTANCE', 'osdTextElementWpDistance', 645, '120{FEET/METRE}'),
    element('WP_DIRECTION', 'osdTextElementWpDirection', 650, '{98}'),
    element('WP_NEXT_NUMBER', 'osdTextElementWpNextNumber', 655, 'NEXT4'),
    element('WP_ETA', 'osdTextElementWpEta', 660, '05:30'),
  ]),
  ...only(hasNavMap, [element('NAV_MAP', 'osdTextElementNavMap', 665, previews.frame(14, 8))]),
  ...only((board) => from148(board) && builtWith(board, 'USE_POSITION_HOLD'), [
    element('POS_HOLD_READY', 'osdTextElementPosHoldReady', 670, 'POSH RDY'),
  ]),
  ...only((board) => from149(board) && builtWith(board, 'USE_PITOT'), [
    // The small letter is no letter in these fonts but an arrow.
    element('PITOT_AIRSPEED', 'osdPitotAirSpeed', 675, '{SPEED}a30{MPH/KPH/MPH}'),
  ]),
]

/** How many variants of an element a board knows, where that depends on the board. */
const variantCounts: Record<string, (board: FlightController) => number> = {
  // A count of 2 keeps the first two variants, those above ground level; the two above sea level
  // need both 1.47 and a GPS.
  ALTITUDE: (board) => (from147(board) && hasSensor(board.config.activeSensors, 'gps') ? 4 : 2),
  // The newer version has to be asked first: a board with 1.48 passes the test for 1.47 as well
  // and would lose its third variant.
  RTC_DATE_TIME: (board) => (from148(board) ? 3 : from147(board) ? 2 : 0),
  // The receiver matters besides the version. A count of 0 leaves an empty list and not undefined,
  // so whoever offers the choice has to look at the length.
  LINK_QUALITY: (board) => (from149(board) && previews.isCrsfReceiver() ? 2 : 0),
}

// prettier-ignore
const statistics: Listed<Entry>[] = [
  entry('RTC_DATE_TIME', 'osdTextStatRtcDateTime'),
  entry('TIMER_1', 'osdTextStatTimer1'),
  entry('TIMER_2', 'osdTextStatTimer2'),
  entry('MAX_SPEED', 'osdTextStatMaxSpeed'),
  entry('MAX_DISTANCE', 'osdTextStatMaxDistance'),
  entry('MIN_BATTERY', 'osdTextStatMinBattery'),
  entry('END_BATTERY', 'osdTextStatEndBattery'),
  entry('BATTERY_VOLTAGE', 'osdTextStatBattery'),
  entry('MIN_RSSI', 'osdTextStatMinRssi'),
  entry('MAX_CURRENT', 'osdTextStatMaxCurrent'),
  entry('USED_MAH', 'osdTextStatUsedMah'),
  entry('MAX_ALTITUDE', 'osdTextStatMaxAltitude'),
  entry('BLACKBOX', 'osdTextStatBlackbox'),
  entry('BLACKBOX_LOG_NUMBER', 'osdTextStatBlackboxLogNumber'),
  entry('MAX_G_FORCE', 'osdTextStatGForce'),
  entry('MAX_ESC_TEMP', 'osdTextStatEscTemperature'),
  entry('MAX_ESC_RPM', 'osdTextStatEscRpm'),
  entry('MIN_LINK_QUALITY', 'osdTextStatMinLinkQuality'),
  entry('FLIGHT_DISTANCE', 'osdTextStatFlightDistance'),
  entry('MAX_FFT', 'osdTextStatMaxFFT'),
  entry('STAT_TOTAL_FLIGHTS', 'osdTextStatTotalFlights'),
  entry('STAT_TOTAL_FLIGHT_TIME', 'osdTextStatTotalFlightTime'),
  entry('STAT_TOTAL_FLIGHT_DIST', 'osdTextStatTotalFlightDistance'),
  entry('MIN_RSSI_DBM', 'osdTextStatMinRssiDbm'),
  ...only(from145, [
    entry('USED_WH', 'osdTextStatUsedWh'),
    entry('MIN_RSNR', 'osdTextStatMinRSNR'),
  ]),
  ...only(from146, [
    entry('STAT_BEST_3_CONSEC_LAPS', 'osdTextStatBest3ConsecLaps'),
    entry('STAT_BEST_LAP', 'osdTextStatBestLap'),
    entry('STAT_FULL_THROTTLE_TIME', 'osdTextStatFullThrottleTime'),
    entry('STAT_FULL_THROTTLE_COUNTER', 'osdTextStatFullThrottleCounter'),
    entry('STAT_AVG_THROTTLE', 'osdTextStatAvgThrottle'),
  ]),
]

// prettier-ignore
const warnings: Listed<Entry>[] = [
  entry('ARMING_DISABLED', 'osdWarningTextArmingDisabled', 'osdWarningArmingDisabled'),
  entry('BATTERY_NOT_FULL', 'osdWarningTextBatteryNotFull', 'osdWarningBatteryNotFull'),
  entry('BATTERY_WARNING', 'osdWarningTextBatteryWarning', 'osdWarningBatteryWarning'),
  entry('BATTERY_CRITICAL', 'osdWarningTextBatteryCritical', 'osdWarningBatteryCritical'),
  entry('VISUAL_BEEPER', 'osdWarningTextVisualBeeper', 'osdWarningVisualBeeper'),
  entry('CRASH_FLIP_MODE', 'osdWarningTextCrashFlipMode', 'osdWarningCrashFlipMode'),
  entry('ESC_FAIL', 'osdWarningTextEscFail', 'osdWarningEscFail'),
  entry('CORE_TEMPERATURE', 'osdWarningTextCoreTemperature', 'osdWarningCoreTemperature'),
  // Gone from 1.47 on, which takes all that follow one place down.
  ...only(until(API_VERSION_1_47), [
    entry('RC_SMOOTHING_FAILURE', 'osdWarningTextRcSmoothingFailure', 'osdWarningRcSmoothingFailure'),
  ]),
  entry('FAILSAFE', 'osdWarningTextFailsafe', 'osdWarningFailsafe'),
  entry('LAUNCH_CONTROL', 'osdWarningTextLaunchControl', 'osdWarningLaunchControl'),
  entry('GPS_RESCUE_UNAVAILABLE', 'osdWarningTextGpsRescueUnavailable', 'osdWarningGpsRescueUnavailable'),
  entry('GPS_RESCUE_DISABLED', 'osdWarningTextGpsRescueDisabled', 'osdWarningGpsRescueDisabled'),
  entry('RSSI', 'osdWarningTextRSSI', 'osdWarningRSSI'),
  entry('LINK_QUALITY', 'osdWarningTextLinkQuality', 'osdWarningLinkQuality'),
  entry('RSSI_DBM', 'osdWarningTextRssiDbm', 'osdWarningRssiDbm'),
  entry('OVER_CAP', 'osdWarningTextOverCap', 'osdWarningOverCap'),
  ...only(from145, [entry('RSNR', 'osdWarningTextRSNR', 'osdWarningRSNR')]),
  ...only(from146, [entry('LOAD', 'osdWarningTextLoad', 'osdWarningLoad')]),
  ...only(from147, [entry('POSHOLD_FAILED', 'osdWarningTextPosHoldFailed', 'osdWarningPosHoldFailed')]),
  ...only(from148, [entry('AUTOPILOT_ABORT', 'osdWarningTextAutopilotAbort', 'osdWarningAutopilotAbort')]),
]

/** Those that the board has; the place of each is the firmware's number for it. */
const on = <Kind>(board: FlightController, list: readonly Listed<Kind>[]): readonly Kind[] =>
  list.filter(({ isOn }) => !isOn || isOn(board))

/**
 * Rows that depend on the version stand at the end here, so the earlier numbers hold for every
 * board: 24 statistics before 1.45, 26 with 1.45 and 31 from 1.46 on.
 */
export const statisticsOf = (board: FlightController) => on(board, statistics)
/**
 * Here a number does depend on the board: FAILSAFE is 9 up to 1.46 and 8 from 1.47 on, counted
 * from 0. Look a warning up by its name, not by a fixed number.
 */
export const warningsOf = (board: FlightController) => on(board, warnings)
/**
 * Each call makes new objects, so the shared table keeps its full lists of variants, and elements
 * from two calls are never identical. An element that variantCounts does not name gets undefined
 * as the end of the slice, which keeps all its variants.
 */
export const elementsOf = (board: FlightController): readonly Element[] =>
  on(board, elements).map((element) => ({
    ...element,
    variants: element.variants?.slice(0, variantCounts[element.name]?.(board)),
  }))

/** What newer firmware has beyond these lists still has a place and a switch. `number` counts them from 1. */
export const unknown = {
  // The name is the same for all of them and is what byLabel goes by, so it cannot serve as a key;
  // only the number tells two apart.
  element: (number: number): Element => ({
    name: 'UNKNOWN',
    // The number goes into the text as its argument, so the label agrees with the number in the
    // preview.
    label: () => t('osdTextElementUnknown', number),
    // One general description for all, as nothing more is known of the element.
    help: () => t('osdDescElementUnknown'),
    draw: `UNKNOWN ${number}`,
  }),
  statistic: (number: number): Entry => ({
    name: 'UNKNOWN',
    label: () => t('osdTextStatUnknown', number),
    help: () => t('osdDescStatUnknown'),
  }),
  // Has the same shape as a listed warning, so a list may mix both and still go through byLabel.
  warning: (number: number): Entry => ({
    name: 'UNKNOWN',
    label: () => t('osdWarningTextUnknown', number),
    help: () => t('osdWarningUnknown'),
  }),
}

/** As the pilot reads them; what has no name of its own comes last. */
export function byLabel<Kind extends Entry>(entries: readonly Kind[]): Kind[] {
  // Intl wants a hyphen in language tags and throws a RangeError for an underscore, so a locale
  // like pt_BR is turned into pt-BR. With base sensitivity, upper and lower case and accents make
  // no difference to the order.
  const { compare } = new Intl.Collator(i18n.getCurrentLocale().replace('_', '-'), {
    sensitivity: 'base',
  })
  // The first map makes a new array, so the sort leaves the caller's list alone, whose places are
  // the firmware's numbers. It also fetches each label once instead of in every comparison. Known
  // entries come before unknown ones, and labels are compared only within the same group; equal
  // labels keep the order they came in.
  return entries
    .map((entry) => ({ entry, label: entry.label(), isUnknown: entry.name === 'UNKNOWN' }))
    .sort((a, b) => Number(a.isUnknown) - Number(b.isUnknown) || compare(a.label, b.label))
    .map(({ entry }) => entry)
}
