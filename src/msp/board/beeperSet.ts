import { bitCheck, bitClear, bitSet } from './bits'

/** What a board beeps for; the place of each is its bit. */
const conditions = [
  'GYRO_CALIBRATED',
  'RX_LOST',
  'RX_LOST_LANDING',
  'DISARMING',
  'ARMING',
  'ARMING_GPS_FIX',
  'BAT_CRIT_LOW',
  'BAT_LOW',
  'GPS_STATUS',
  'RX_SET',
  'ACC_CALIBRATION',
  'ACC_CALIBRATION_FAIL',
  'READY_BEEP',
  'MULTI_BEEPS',
  'DISARM_REPEAT',
  'ARMED',
  'SYSTEM_INIT',
  'USB',
  'BLACKBOX_ERASE',
  'CRASH_FLIP',
  'CAM_CONNECTION_OPEN',
  'CAM_CONNECTION_CLOSE',
  'RC_SMOOTHING_INIT_FAIL',
] as const

export type BeeperName = (typeof conditions)[number]

export interface Beeper {
  bit: number
  name: BeeperName
  /** The others are not the pilot's to switch. */
  visible: boolean
}

const allBeepers: Beeper[] = conditions.map((name, bit) => ({
  bit,
  name,
  visible: name !== 'MULTI_BEEPS',
}))

export const dshotBeaconNames: BeeperName[] = ['RX_LOST', 'RX_SET']

/** Beepers and which of them are off: all, or those named. */
export class BeeperSet {
  readonly items: Beeper[]
  /** Unsigned. */
  disabledMask = 0

  constructor(names?: BeeperName[]) {
    this.items = allBeepers.filter(({ name }) => names?.includes(name) ?? true)
  }

  /** For a tab to edit, while everybody else goes by what the board has. */
  copy(): BeeperSet {
    const copy: BeeperSet = Object.create(BeeperSet.prototype)
    return Object.assign(copy, this)
  }

  /** Two sets of the same beepers differ in what is off. */
  toJSON() {
    return this.disabledMask
  }

  getDisabledMask(): number {
    return this.disabledMask
  }

  setDisabledMask(mask: number) {
    this.disabledMask = mask >>> 0
  }

  isEnabled(name: BeeperName): boolean {
    return this.items.some((item) => item.name === name && !bitCheck(this.disabledMask, item.bit))
  }

  setEnabled(name: BeeperName, on: boolean) {
    const item = this.items.find((item) => item.name === name)
    if (item) this.setDisabledMask((on ? bitClear : bitSet)(this.disabledMask, item.bit))
  }
}
