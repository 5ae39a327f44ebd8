import { defineStore } from 'pinia'
import { computed, reactive, ref, toRefs } from 'vue'
import { isAtLeast } from '@/shell/versions'
import { bitCheck } from './bits'
import { BUILD_OPTION_CODES, SERIAL_RX_BUILD_OPTIONS } from './buildOptions'
import { FILTER_TYPE_FLAGS, TARGET_CAPABILITIES_FLAGS } from './firmwareTables'
import { createBoardState } from './state'
import type { SlotList } from './state'
import { API_VERSION_1_45, API_VERSION_1_46, API_VERSION_1_47 } from './versions'

/** One reason why the board may refuse to arm; its place in the list is its bit. */
export interface ArmingFlag {
  id: string
  name: string
  tooltip: string
  visible: boolean
}

/** FAILSAFE, RX_FAILSAFE and BOXFAILSAFE among the arming-disable flags. */
const failsafeMask = 0b10110

export type FlightController = ReturnType<typeof useFlightControllerStore>

/** Everything the application knows about the connected board. */
export const useFlightControllerStore = defineStore('flightController', () => {
  const state = reactive(createBoardState())
  const armingFlags = ref<ArmingFlag[]>([])
  /** The messages by which it tells nothing. */
  const refusedToTell = reactive(new Set<string>())
  const unreadable = reactive(new Set<SlotList>())

  const apiVersion = computed(() => state.config.apiVersion)
  const isApiVersionSupported = (version: string) => isAtLeast(state.config.apiVersion, version)

  const hasCapability = (capability: keyof typeof TARGET_CAPABILITIES_FLAGS) =>
    bitCheck(state.config.targetCapabilities, TARGET_CAPABILITIES_FLAGS[capability])

  /** Receiver protocols; the place of each is the `serialrx_provider` that selects it. */
  function getSerialRxTypes(): string[] {
    const names = [
      isApiVersionSupported(API_VERSION_1_46) ? 'NONE' : 'SPEKTRUM1024',
      'SPEKTRUM2048',
      'SBUS',
      'SUMD',
      'SUMH',
      'XBUS_MODE_B',
      'XBUS_MODE_B_RJ01',
      'IBUS',
      'JETIEXBUS',
      'CRSF',
      'SPEKTRUM2048/SRXL',
      'TARGET_CUSTOM',
      'FPORT',
      'SPEKTRUM SRXL2',
      'IRC GHOST',
    ]
    if (isApiVersionSupported(API_VERSION_1_46)) names.push('SPEKTRUM1024')
    if (isApiVersionSupported(API_VERSION_1_47)) names.push('MAVLINK')
    return names
  }

  return {
    ...toRefs(state),

    /** Forgets the board. The new groups are new objects: a group kept in a variable is the old board's. */
    resetState() {
      Object.assign(state, createBoardState(), { ledConfigValues: state.ledConfigValues })
      refusedToTell.clear()
      unreadable.clear()
    },

    /**
     * Whether the board has what this message tells: firmware that was built without a feature refuses
     * it. What it does not tell is not shown, and is never written.
     */
    tells: (code: number, argument?: number) => !refusedToTell.has(`${code}/${argument}`),
    noteTold(code: number, isTold: boolean, argument?: number) {
      refusedToTell[isTold ? 'delete' : 'add'](`${code}/${argument}`)
    },

    /** Newer firmware may keep a list in a form that only newer applications know. It is empty then. */
    isReadable: (list: SlotList) => !unreadable.has(list),
    noteSlots(list: SlotList, isReadable: boolean) {
      unreadable[isReadable ? 'delete' : 'add'](list)
      if (!isReadable) state[list].length = 0
    },

    apiVersion,
    isApiVersionSupported,
    isApiVersionLessThan: (version: string) => !isApiVersionSupported(version),

    armingFlags,
    setArmingFlags(flags: ArmingFlag[]) {
      armingFlags.value = flags
    },
    updateArmingFlags(mask: number) {
      armingFlags.value.forEach((flag, bit) => (flag.visible = bitCheck(mask, bit)))
    },
    /** The board has told what keeps the motors from starting, and it is nothing but the switch itself. */
    isReadyToArm: computed(
      () =>
        armingFlags.value.length > 0 &&
        !armingFlags.value.some(({ name, visible }) => visible && name !== 'ARM_SWITCH'),
    ),
    activeFlagNames: computed(() =>
      armingFlags.value.filter(({ visible }) => visible).map(({ name }) => name),
    ),
    failsafeActive: computed(() => (state.config.armingDisableFlags & failsafeMask) !== 0),

    boardHasVcp: () => hasCapability('HAS_VCP'),
    boardHasSoftSerial: () => hasCapability('HAS_SOFTSERIAL'),
    boardHasFlashBootloader: () => hasCapability('HAS_FLASH_BOOTLOADER'),

    /** MAKER/Board(TARGET), as far as the board names them. */
    calculateHardwareName() {
      const { targetName, boardIdentifier, boardName, manufacturerId } = state.config
      const target = targetName || boardIdentifier
      const board = boardName && boardName !== target ? `${boardName}(${target})` : target
      state.config.hardwareName = manufacturerId ? `${manufacturerId}/${board}` : board
    },

    /** Takes the codes that the board reports; those without a name are dropped. */
    processBuildOptions(codes: number[]) {
      state.config.buildOptions = Object.entries(BUILD_OPTION_CODES)
        .filter(([, code]) => codes.includes(code))
        .map(([name]) => name)
    },
    checkBuildOption: (option: string) =>
      state.config.buildOptions.length === 0 || state.config.buildOptions.includes(option),

    getSerialRxTypes,
    /** Those of `getSerialRxTypes` that the firmware was built with. */
    getSupportedSerialRxTypes(): string[] {
      const { buildOptions } = state.config
      if (buildOptions.length === 0) return getSerialRxTypes()
      const brought = Object.entries(SERIAL_RX_BUILD_OPTIONS)
        .filter(([option]) => buildOptions.includes(option))
        .flatMap(([, names]) => names)
      return ['NONE', ...brought]
    },

    getFilterDefaults: () =>
      Object.assign(state.filterDefaults, {
        gyro_lowpass_hz: 250,
        gyro_lowpass_dyn_min_hz: 250,
        gyro_lowpass_dyn_max_hz: 500,
        gyro_lowpass_type: FILTER_TYPE_FLAGS.PT1,
        gyro_lowpass2_hz: 500,
        gyro_lowpass2_type: FILTER_TYPE_FLAGS.PT1,
        dterm_lowpass_hz: 75,
        dterm_lowpass_dyn_min_hz: 75,
        dterm_lowpass_dyn_max_hz: 150,
        dterm_lowpass_type: FILTER_TYPE_FLAGS.PT1,
        dterm_lowpass2_hz: 150,
        dterm_lowpass2_type: FILTER_TYPE_FLAGS.PT1,
        dyn_notch_q: 300,
        ...(isApiVersionSupported(API_VERSION_1_45) && { dyn_notch_min_hz: 100 }),
      }),
    /** P, I, D, a fourth gain and feedforward of roll, pitch and yaw. */
    getPidDefaults: () => [45, 80, 30, 40, 120, 47, 84, 34, 46, 125, 45, 80, 0, 0, 120],
    getSliderDefaults: () => state.defaultTuningSliders,
  }
})
