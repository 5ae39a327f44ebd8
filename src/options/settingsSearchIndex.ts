/*
 * Builds the search's fixed list of settings once, while the module loads. `box` turns a group of
 * labels into entries, `searchId` gives each the mark that ties it to its row, and `openersOf`
 * follows the `hidden` table to the settings that have to be on before it shows. The entries hold
 * text keys rather than words, so the list does not depend on the language. `hidden` and
 * `searchId` have to be defined above `settingsSearchIndex`, because its `box` calls need them
 * during loading, and a `const` cannot be read before its own line has run.
 */
import type { TextKeyWith } from '@/shell/i18n'
import type { SettingPlace } from '@/window/jumpToSetting'

/** One setting that the search can find. */
export interface SearchEntry extends SettingPlace {
  /**
   * Does not identify a setting by itself: `dronecanCanDevice` stands in both `gps` and `sensors`,
   * and `pidTuningIdleMinRpm` in both `motors` and `pid_tuning`. Whoever needs one certain entry
   * has to go by `searchId`; a lookup by label finds the first one only. The key is also searched
   * as text, after the label, the section and the tab's name, so a pilot who types part of a key
   * still finds the setting, though far down the list.
   */
  labelKey: TextKeyWith
  /** The title of the box that holds it. One of several alike has its number in the title. */
  sectionKey: TextKeyWith | TextKeyWith<1> | null
  /** Offered in expert mode only. */
  expert?: boolean
}

/** Settings that show only when another one of their tab is on, or chosen so. */
// prettier-ignore
const hidden: readonly [tab: string, opener: TextKeyWith, settings: readonly TextKeyWith[]][] = [
  ['failsafe', 'failsafeGpsRescueItemAltitudeMode', [
    'failsafeGpsRescueItemReturnAltitude', 'failsafeGpsRescueInitialClimb',
    'failsafeGpsRescueItemAscendRate', 'failsafeGpsRescueItemGroundSpeed',
    'failsafeGpsRescueItemAngle', 'failsafeGpsRescueItemDescentDistance',
    'failsafeGpsRescueItemDescendRate', 'failsafeGpsRescueItemThrottleMin',
    'failsafeGpsRescueItemThrottleMax', 'failsafeGpsRescueItemThrottleHover',
    'failsafeGpsRescueItemMinDth', 'failsafeGpsRescueItemMinSats',
    'failsafeGpsRescueItemAllowArmingWithoutFix', 'failsafeGpsRescueItemSanityChecks',
  ]],
  ['gps', 'configurationGPSProtocol', [
    'gpsSerialPort', 'gpsSerialBaud', 'dronecanCanDevice', 'configurationGPSAutoBaud',
    'configurationGPSAutoConfig',
  ]],
  ['gps', 'configurationGPSAutoConfig', ['configurationGPSGalileo', 'configurationGPSubxSbas']],
  ['motors', 'configurationEscProtocol', [
    'configurationunsyndePwm', 'configurationDshotBidir', 'configurationMotorIdle',
    'configurationMotorPolesLong', 'configurationThrottleMinimumCommand',
    'configurationThrottleMinimum', 'configurationThrottleMaximum',
  ]],
  ['motors', 'configurationunsyndePwm', ['configurationUnsyncedPWMFreq']],
  ['motors', 'featureESC_SENSOR', ['escSensorSerialPort']],
  ['motors', 'configurationDshotBidir', ['pidTuningIdleMinRpm']],
  ['motors', 'feature3D', [
    'configuration3dDeadbandLow', 'configuration3dDeadbandHigh', 'configuration3dNeutral',
  ]],
  ['onboard_logging', 'onboardLoggingBlackbox', [
    'onboardLoggingSerialPort', 'onboardLoggingSerialBaud', 'onboardLoggingRateOfLogging',
    'onboardLoggingDebugMode',
  ]],
  ['receiver', 'configurationReceiverMode', [
    'configurationSerialRX', 'receiverSerialPort', 'configurationSpiRX',
  ]],
  ['receiver', 'featureTELEMETRY', [
    'telemetryInstanceProtocol', 'telemetryInstancePort', 'telemetryInstanceBaud',
  ]],
  ['receiver', 'receiverRcSmoothing', [
    'receiverRcSetpointTypeSelect', 'receiverThrottleTypeSelect', 'receiverRcFeedforwardTypeSelect',
  ]],
  ['receiver', 'receiverRcSetpointTypeSelect', [
    'receiverRcSmoothingSetpointHz', 'receiverRcSmoothingAutoFactor',
  ]],
  ['receiver', 'receiverThrottleTypeSelect', [
    'receiverRcSmoothingThrottleCutoffHz', 'receiverRcSmoothingAutoFactorThrottle',
  ]],
  ['receiver', 'receiverRcFeedforwardTypeSelect', ['receiverRcSmoothingFeedforwardCutoff']],
  ['vtx', 'vtxFrequencyChannel', ['vtxBand', 'vtxChannel', 'vtxFrequency']],
]

/**
 * The id has four places: tab, part, label and a closing 1, which is the same for all. A place
 * without a part gets a second colon to keep the count, so `vtx` and `vtxPower` give
 * `vtx::vtxPower:1`, while `pid_tuning:filter` and `pidTuningGyroLowpass` give
 * `pid_tuning:filter:pidTuningGyroLowpass:1`. The section is not in it, so a label may stand only
 * once in a place, even across different boxes. The rows in the tabs carry the same text, so a
 * change of its form has to reach them too.
 */
const searchId = (place: string, label: string) =>
  `${place.includes(':') ? place : `${place}:`}:${label}:1`

/** What makes a setting appear, then what makes that appear. */
function openersOf(tab: string, label: TextKeyWith): string[] {
  // The tab has to match as well as the label: `pidTuningIdleMinRpm` waits for
  // `configurationDshotBidir` in `motors`, but has no opener in `pid_tuning`. Only the first
  // matching row counts, so a setting has one direct opener per tab, and a second row for it would
  // have no effect. Without a match the empty list leaves `opener` undefined, which means that the
  // setting does not wait for another. The box plays no part: `telemetryInstanceBaud` is opened by
  // `featureTELEMETRY` from a different box.
  const [, opener] = hidden.find((one) => one[0] === tab && one[2].includes(label)) ?? []
  // The nearest opener comes first and the outermost last. For `configurationGPSGalileo` that is
  // `gps::configurationGPSAutoConfig:1`, then `gps::configurationGPSProtocol:1`, where the chain
  // ends because the protocol has no opener. The rows of `hidden` must not form a circle, or this
  // would call itself until the stack is full, and the module would not load. The id is made from
  // the tab alone, which fits because no tab in `hidden` is divided into parts here. For one that
  // is, such as `pid_tuning`, the result would match no entry.
  return opener ? [searchId(tab, opener), ...openersOf(tab, opener)] : []
}

/** The settings of one box, by their labels. The place is a tab, or a tab and a part of it. */
function box(
  place: string,
  sectionKey: SearchEntry['sectionKey'],
  labels: TextKeyWith[],
  more?: { expert: true },
): SearchEntry[] {
  // `pid_tuning:filter` gives the tab `pid_tuning` and the part `filter`; `vtx` gives `vtx` and an
  // undefined part. Splitting a text always yields a first piece, so the empty default never comes
  // into use and only settles the type. The tab has to stand alone because `filterSearchEntries`
  // looks it up among the allowed tabs, where a name with its part attached would not be found. A
  // place can hold one colon at most: anything after a second one would be missing from `subtab`
  // but still be in the id.
  const [tab = '', subtab] = place.split(':')
  // `searchId` takes the whole place, but `openersOf` only the tab, as `hidden` knows no parts. A
  // setting that is always visible gets an empty `openers` list, not a missing one. Spreading an
  // undefined `more` adds nothing, so `expert` is absent from ordinary entries, and
  // `filterSearchEntries` reads that as meant for everybody. The flag covers a whole box; to make
  // a single setting expert only, it needs a `box` call of its own, which may repeat the place and
  // the section.
  return labels.map((labelKey) => ({
    tab,
    subtab,
    searchId: searchId(place, labelKey),
    openers: openersOf(tab, labelKey),
    labelKey,
    sectionKey,
    ...more,
  }))
}

/** Every setting that does not depend on the board. Its row in the tab carries the `searchId`. */
// prettier-ignore
export const settingsSearchIndex: readonly SearchEntry[] = [
  ...box('auxiliary', null, ['auxiliaryToggleUnused']),
  ...box('configuration', 'configurationSystem', [
    'configurationGyroFrequency', 'configurationPidProcessDenom',
  ]),
  ...box('configuration', 'configurationPersonalization', ['craftName', 'configurationPilotName']),
  ...box('configuration', 'configurationCamera', ['configurationFpvCamAngleDegrees']),
  ...box('configuration', 'configurationArming', [
    'configurationSmallAngle', 'configurationGyroCalOnFirstArm', 'configurationAutoDisarmDelay',
  ]),
  ...box('configuration', 'configurationDshotBeeper', ['configurationDshotBeaconTone']),
  ...box('failsafe', 'failsafePulsrangeTitle', ['failsafeRxMinUsecItem', 'failsafeRxMaxUsecItem']),
  ...box('failsafe', 'failsafeSwitchTitle', ['failsafeSwitchModeItem']),
  ...box('failsafe', 'failsafeStageTwoSettingsTitle', [
    'failsafeDelayItem', 'failsafeThrottleLowItem', 'failsafeThrottleItem', 'failsafeOffDelayItem',
    'failsafeGpsRescueItemAltitudeMode', 'failsafeGpsRescueItemReturnAltitude',
    'failsafeGpsRescueInitialClimb', 'failsafeGpsRescueItemAscendRate',
    'failsafeGpsRescueItemGroundSpeed', 'failsafeGpsRescueItemAngle',
    'failsafeGpsRescueItemDescentDistance', 'failsafeGpsRescueItemDescendRate',
    'failsafeGpsRescueItemThrottleMin', 'failsafeGpsRescueItemThrottleMax',
    'failsafeGpsRescueItemThrottleHover', 'failsafeGpsRescueItemMinDth',
    'failsafeGpsRescueItemMinSats', 'failsafeGpsRescueItemAllowArmingWithoutFix',
    'failsafeGpsRescueItemSanityChecks',
  ]),
  ...box('gps', 'configurationGPS', [
    'featureGPS', 'configurationGPSProtocol', 'gpsSerialPort', 'gpsSerialBaud', 'dronecanCanDevice',
    'configurationGPSAutoBaud', 'configurationGPSAutoConfig', 'configurationGPSGalileo',
    'configurationGPSHomeOnce', 'configurationGPSubxSbas',
  ]),
  ...box('logging', null, ['loggingSamplingInterval']),
  ...box('motors', 'configurationMixer', ['configurationReverseMotorSwitch']),
  ...box('motors', 'configurationEscFeatures', [
    'configurationEscProtocol', 'configurationunsyndePwm', 'configurationUnsyncedPWMFreq',
    'featureMOTOR_STOP', 'featureESC_SENSOR', 'escSensorSerialPort', 'configurationDshotBidir',
    'configurationMotorPolesLong', 'configurationMotorIdle', 'pidTuningIdleMinRpm',
    'configurationThrottleMinimumCommand', 'configurationThrottleMinimum',
    'configurationThrottleMaximum', 'configurationMotorKv',
  ]),
  ...box('motors', 'configuration3d', [
    'feature3D', 'configuration3dDeadbandLow', 'configuration3dDeadbandHigh',
    'configuration3dNeutral',
  ]),
  ...box('motors', null, ['motorsEnableControl']),
  ...box('onboard_logging', 'blackboxConfiguration', [
    'onboardLoggingBlackbox', 'onboardLoggingSerialPort', 'onboardLoggingSerialBaud',
    'onboardLoggingRateOfLogging', 'onboardLoggingDebugMode',
  ]),
  ...box('osd', 'osdSetupSelectedProfileTitle', [
    'osdSetupSelectedProfileTitle', 'osdSetupPreviewSelectFont',
  ]),
  ...box('osd', 'osdSetupVideoFormatTitle', [
    'osdSetupVideoFormatTitle', 'osdProtocol', 'osdSerialPort', 'osdCustomTextSerialPort',
    'osdCustomTextSerialBaud',
  ]),
  ...box('osd', 'osdSetupUnitsTitle', ['osdSetupUnitsTitle']),
  ...box('osd', 'osdSetupTimersTitle', ['osdTimerSource', 'osdTimerPrecision', 'osdTimerAlarm']),
  ...box('pid_tuning:pid', null, ['pidTuningProfile', 'pidProfileName']),
  ...box('pid_tuning:pid', 'pidTuningPidSettings', [
    'pidTuningItermRelax', 'pidTuningAntiGravity', 'pidTuningItermRotation',
  ]),
  ...box('pid_tuning:pid', 'pidTuningMotorSettings', [
    'pidTuningThrottleBoost', 'pidTuningMotorOutputLimit', 'pidTuningIdleMinRpm',
    'pidTuningVbatSagCompensation', 'pidTuningThrustLinearization',
  ]),
  ...box('pid_tuning:pid', 'pidTuningMiscSettings', [
    'pidTuningCellCount', 'pidTuningAcroTrainerAngleLimit', 'pidTuningIntegratedYaw',
    'pidTuningAbsoluteControlGain',
  ]),
  ...box('pid_tuning:pid', 'pidTuningWingTPA', [
    'pidTuningWingTpaCurveType', 'pidTuningWingTpaSpeedType', 'pidTuningWingTpaBasicSpeedDelay',
    'pidTuningWingTpaBasicSpeedGravity', 'pidTuningWingTpaAdvSpeedPropPitch',
    'pidTuningWingTpaAdvSpeedMass', 'pidTuningWingTpaAdvSpeedDragK',
    'pidTuningWingTpaAdvSpeedThrust', 'pidTuningWingTpaAdvSpeedMotorKv',
    'pidTuningWingTpaAdvSpeedMaxVoltage', 'pidTuningWingTpaAdvSpeedPitchOffset',
    'pidTuningWingTpaMaxPitotSpeed',
  ]),
  ...box('pid_tuning:pid', 'pidTuningWingTpaAdvSpeedCurveSettings', [
    'speedCurvesReferenceSpeed', 'speedCurvesPower', 'speedCurvesCurveMin', 'speedCurvesCurveMax',
    'pidTuningWingTpaAdvSpeedCurveStallSpeed', 'pidTuningWingTpaAdvSpeedCurvePidThr0',
    'pidTuningWingTpaAdvSpeedCurvePidThr100', 'pidTuningWingTpaAdvSpeedCurveExpo',
  ]),
  ...box('pid_tuning:pid', 'pidTuningWingMiscSettings', [
    'pidTuningWingMiscYawType', 'pidTuningWingMiscPitchOffset',
  ]),
  ...box('pid_tuning:rates', null, [
    'pidTuningRateProfile', 'rateProfileName', 'pidTuningRatesType',
  ]),
  ...box('power', 'powerBatteryProfile', ['powerBatteryProfile', 'powerBatteryProfileNameLabel']),
  ...box('power', 'powerBatteryHead', [
    'powerBatteryVoltageMeterSource', 'powerBatteryCurrentMeterSource', 'powerBatteryMinimum',
    'powerBatteryMaximum', 'powerBatteryWarning', 'powerBatteryCapacity',
  ]),
  ...box('power', 'powerVoltageHead', [
    'powerVoltageScale', 'powerVoltageDivider', 'powerVoltageMultiplier',
  ]),
  ...box('power', 'powerAmperageHead', ['powerAmperageScale', 'powerAmperageOffset']),
  ...box('power', null, ['powerVoltageCalibration', 'powerAmperageCalibration']),
  ...box('receiver', 'configurationReceiver', [
    'configurationReceiverMode', 'configurationSerialRX', 'receiverSerialPort',
    'configurationSpiRX', 'receiverButtonBindingPhrase', 'receiverModelId',
  ]),
  ...box('receiver', 'configurationRSSI', ['featureRSSI_ADC', 'receiverRssiChannel']),
  ...box('receiver', 'receiverChannelMap', ['receiverChannelMap']),
  ...box('receiver', 'rcdeviceSectionTitle', ['rcdeviceSerialPort']),
  ...box('receiver', 'configurationTelemetry', ['featureTELEMETRY']),
  ...box('receiver', 'telemetryInstanceTitle', [
    'telemetryInstanceProtocol', 'telemetryInstancePort', 'telemetryInstanceBaud',
  ]),
  ...box('receiver', 'receiverStickRange', [
    'receiverStickMin', 'receiverStickCenter', 'receiverStickMax',
  ]),
  ...box('receiver', 'receiverDeadband', [
    'receiverDeadband', 'receiverYawDeadband', 'recevier3dDeadbandThrottle',
  ]),
  ...box('receiver', 'receiverRcSmoothing', [
    'receiverRcSmoothing', 'receiverRcSetpointTypeSelect', 'receiverRcSmoothingSetpointHz',
    'receiverRcSmoothingAutoFactor', 'receiverThrottleTypeSelect',
    'receiverRcSmoothingThrottleCutoffHz', 'receiverRcSmoothingAutoFactorThrottle',
    'receiverRcFeedforwardTypeSelect', 'receiverRcSmoothingFeedforwardCutoff',
  ]),
  ...box('sensors', 'sensorConfigHardware', [
    'sensorConfigActiveGyros', 'configurationSensorGyroToUse', 'configurationAccHardware',
    'configurationMagHardware', 'dronecanCanDevice', 'configurationBaroHardware',
    'configurationRangefinder', 'rangefinderSerialPort', 'configurationOpticalflow',
    'opticalflowSerialPort', 'configurationPitot', 'configurationBoardAlignment',
    'configurationSensorAlignmentGyro1', 'configurationSensorAlignmentGyro2',
  ]),
  ...box('sensors', 'sensorConfigAccelerometer', [
    'sensorConfigCalibrate', 'configurationAccelTrimRoll', 'configurationAccelTrimPitch',
  ]),
  ...box('sensors', 'sensorConfigMagnetometer', [
    'configurationMagAlignment', 'configurationMagDeclination', 'configurationMagInclination',
    'configurationMagFieldStrengthLabel',
  ]),
  ...box('vtx', 'vtxSelectedMode', [
    'vtxFrequencyChannel', 'vtxBand', 'vtxChannel', 'vtxFrequency', 'vtxPower', 'vtxPitMode',
    'vtxPitModeFrequency', 'vtxLowPowerDisarm',
  ]),
  ...box('vtx', 'vtxDeviceSetup', ['vtxProtocol', 'vtxSerialPort']),
  ...box('pid_tuning:filter', 'pidTuningNonProfileFilterSettings', [
    'pidTuningGyroLowpass', 'pidTuningGyroLowpass2', 'pidTuningGyroNotchFilter',
    'pidTuningGyroNotchFilter2', 'pidTuningRpmFilterGroup', 'pidTuningDynamicNotchFilterGroup',
  ]),
  ...box('pid_tuning:filter', 'pidTuningFilterSettings', [
    'pidTuningDTermLowpass', 'pidTuningDTermLowpass2', 'pidTuningDTermNotchFiltersGroup',
    'pidTuningYawLowpassFiltersGroup',
  ]),
  ...box('firmware_flasher:board-build', 'firmwareFlasherBoardSelectionHead', [
    'expertMode', 'firmwareFlasherShowReleaseOptions', 'firmwareFlasherBuildTypeLabel',
    'firmwareFlasherBoardLabel', 'versionLabelFirmware', 'firmwareFlasherFlashOnConnect',
  ]),
  ...box('firmware_flasher:board-build', 'firmwareFlasherBuildConfigurationHead', [
    'coreBuild', 'firmwareFlasherBuildRadioProtocols', 'firmwareFlasherBuildTelemetryProtocols',
    'firmwareFlasherBuildOsdProtocols', 'firmwareFlasherBuildMotorProtocols',
    'firmwareFlasherBuildOptions', 'firmwareFlasherBuildCustomDefines', 'firmwareFlasherBranch',
  ]),
  ...box('firmware_flasher:flash', 'firmwareFlasherAdvancedTitle', [
    'firmwareFlasherNoReboot', 'firmwareFlasherFullChipErase', 'firmwareFlasherManualBaud',
    'firmwareBackupOnFlash',
  ], { expert: true }),
]
