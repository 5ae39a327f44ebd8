/** Bits of `config.targetCapabilities`. */
export const TARGET_CAPABILITIES_FLAGS = {
  HAS_VCP: 0,
  HAS_SOFTSERIAL: 1,
  IS_UNIFIED: 2,
  HAS_FLASH_BOOTLOADER: 3,
  SUPPORTS_CUSTOM_DEFAULTS: 4,
  HAS_CUSTOM_DEFAULTS: 5,
  SUPPORTS_RX_BIND: 6,
} as const

export const CONFIGURATION_STATES = {
  DEFAULTS_BARE: 0,
  DEFAULTS_CUSTOM: 1,
  CONFIGURED: 2,
} as const

/** Bits of `config.configurationProblems`. */
export const CONFIGURATION_PROBLEM_FLAGS = {
  ACC_NEEDS_CALIBRATION: 0,
  MOTOR_PROTOCOL_DISABLED: 1,
} as const

export const FILTER_TYPE_FLAGS = { PT1: 0, BIQUAD: 1 } as const

export const RATES_TYPE = {
  DRAVOLINEX: 0,
  RACEFLIGHT: 1,
  KISS: 2,
  ACTUAL: 3,
  QUICKRATES: 4,
} as const

/** The argument of MSP_REBOOT. */
export const REBOOT_TYPES = {
  FIRMWARE: 0,
  BOOTLOADER: 1,
  /** The board comes back as a drive. */
  MSC: 2,
  /** The same for hosts that take the times of its files for UTC. */
  MSC_UTC: 3,
  BOOTLOADER_FLASH: 4,
} as const

/** The argument of MSP_RESET_CONF. */
export const RESET_TYPES = { BASE_DEFAULTS: 0, CUSTOM_DEFAULTS: 1 } as const

/** Bytes of the signature in MSP_BOARD_INFO. */
export const SIGNATURE_LENGTH = 32
