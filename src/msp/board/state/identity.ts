/** Who the board is and how it is doing. */
export const identity = () => ({
  config: {
    apiVersion: '0.0.0',
    flightControllerIdentifier: '',
    flightControllerVersion: '0.0.0',
    buildInfo: '',
    gitRevision: '',
    /** Names of `BUILD_OPTION_CODES`. Empty when the board does not say what it was built with. */
    buildOptions: [] as string[],
    buildKey: '',

    boardIdentifier: '',
    boardVersion: 0,
    boardType: 0,
    targetCapabilities: 0,
    targetName: '',
    boardName: '',
    manufacturerId: '',
    hardwareName: '',
    configurationState: 0,
    sampleRateHz: 0,
    configurationProblems: 0,
    uid: [0, 0, 0],
    deviceIdentifier: '',

    cycleTime: 0,
    i2cError: 0,
    activeSensors: 0,
    mode: 0,
    cpuload: 0,
    cpuTemp: 0,
    armingDisableCount: 0,
    armingDisableFlags: 0,
    configStateFlag: 0,

    profile: 0,
    numProfiles: 3,
    pidProfileNames: ['', '', '', ''],
    rateProfile: 0,
    numberOfRateProfiles: 0,
    rateProfileNames: ['', '', '', ''],
    batteryProfile: 0,
    numberOfBatteryProfiles: 0,
    batteryProfileNames: ['', '', ''],

    /** The craft name of firmware before API 1.45; newer firmware fills `craftName`. */
    name: '',
    craftName: '',
    pilotName: '',
    displayName: '',
    /** Pitch, roll. */
    accelerometerTrims: [0, 0],

    armingDisabled: false,
    runawayTakeoffPreventionDisabled: false,
  },
  mcuInfo: { id: 0, name: '' },
})
