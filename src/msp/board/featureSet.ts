import { EVENT_CATEGORIES, getAnalytics } from '@/shell/analytics'
import { isAtLeast } from '@/shell/versions'
import { bitCheck, bitClear, bitSet } from './bits'
import type { BoardConfig } from './state'
import { API_VERSION_1_45, API_VERSION_1_46, API_VERSION_1_47 } from './versions'

interface FeatureRow {
  bit: number
  name: string
  group: string
  /** Of the features of a group marked so, one is on at a time. */
  mode?: 'select'
  /** It is explained by the text `feature<NAME>Tip`. */
  haveTip?: boolean
  /** The feature is there when this word is part of the name of any build option. */
  dependsOn?: string
}

const allFeatures = [
  { bit: 0, name: 'RX_PPM', group: 'rxMode', mode: 'select', dependsOn: 'RX_PPM' },
  { bit: 2, name: 'INFLIGHT_ACC_CAL', group: 'other' },
  { bit: 3, name: 'RX_SERIAL', group: 'rxMode', mode: 'select' },
  { bit: 4, name: 'MOTOR_STOP', group: 'escMotorStop', haveTip: true },
  { bit: 5, name: 'SERVO_TILT', group: 'other', haveTip: true, dependsOn: 'SERVOS' },
  { bit: 6, name: 'SOFTSERIAL', group: 'other', haveTip: true, dependsOn: 'SOFTSERIAL' },
  { bit: 7, name: 'GPS', group: 'gps', dependsOn: 'GPS' },
  { bit: 9, name: 'SONAR', group: 'other', haveTip: true, dependsOn: 'RANGEFINDER' },
  { bit: 10, name: 'TELEMETRY', group: 'telemetry', haveTip: true, dependsOn: 'TELEMETRY' },
  { bit: 12, name: '3D', group: '3D', haveTip: true },
  { bit: 13, name: 'RX_PARALLEL_PWM', group: 'rxMode', mode: 'select' },
  { bit: 14, name: 'RX_MSP', group: 'rxMode', mode: 'select' },
  { bit: 15, name: 'RSSI_ADC', group: 'rssi' },
  { bit: 16, name: 'LED_STRIP', group: 'other', haveTip: true, dependsOn: 'LED_STRIP' },
  { bit: 17, name: 'DISPLAY', group: 'other', haveTip: true, dependsOn: 'DASHBOARD' },
  { bit: 18, name: 'OSD', group: 'other', haveTip: true, dependsOn: 'OSD' },
  { bit: 20, name: 'CHANNEL_FORWARDING', group: 'other', dependsOn: 'SERVOS' },
  { bit: 21, name: 'TRANSPONDER', group: 'other', haveTip: true },
  { bit: 22, name: 'AIRMODE', group: 'other', haveTip: true },
  { bit: 25, name: 'RX_SPI', group: 'rxMode', mode: 'select' },
  { bit: 27, name: 'ESC_SENSOR', group: 'escSensor' },
  { bit: 28, name: 'ANTI_GRAVITY', group: 'antiGravity', haveTip: true },
] as const satisfies FeatureRow[]

export type FeatureName = (typeof allFeatures)[number]['name']
export type Feature = FeatureRow & { name: FeatureName }

/** Their build options bring telemetry without naming it. */
const receiversWithTelemetry = ['CRSF', 'GHST', 'FPORT', 'JETI']

const byName = new Intl.Collator(undefined, { ignorePunctuation: true })

type Build = Pick<BoardConfig, 'apiVersion' | 'buildOptions'>

function isBuiltIn({ name, dependsOn }: Feature, { apiVersion, buildOptions }: Build): boolean {
  const brings = (word: string) => buildOptions.some((option) => option.includes(word))
  if (!isAtLeast(apiVersion, API_VERSION_1_45) || buildOptions.length === 0) return true
  if (!dependsOn || brings(dependsOn)) return true
  if (name === 'SOFTSERIAL') return !isAtLeast(apiVersion, API_VERSION_1_47)
  if (name === 'TELEMETRY') {
    return isAtLeast(apiVersion, API_VERSION_1_46) && receiversWithTelemetry.some(brings)
  }
  return false
}

function changeMask({ features, mask }: FeatureSet, name: FeatureName, change: typeof bitSet) {
  const feature = features.find((feature) => feature.name === name)
  return feature ? change(mask, feature.bit) : mask
}

/** The features that a board was built with, and which of them are on. */
export class FeatureSet {
  // The store is observable, which `#private` members would not survive.
  readonly features: Feature[]
  /** Unsigned; bits of features that the board does not have stay as the board sent them. */
  mask = 0
  /** What the pilot switched since the last save, for the usage statistics. */
  changes: Record<string, 'On' | 'Off'> = {}

  constructor(build: Build) {
    this.features = allFeatures
      .filter((feature) => isBuiltIn(feature, build))
      .sort((a, b) => byName.compare(a.name, b.name))
  }

  /** For a tab to edit, while everybody else goes by what the board has. */
  copy(): FeatureSet {
    const copy: FeatureSet = Object.create(FeatureSet.prototype)
    return Object.assign(copy, this, { changes: { ...this.changes } })
  }

  /** Two sets of one board differ in what is on. */
  toJSON() {
    return this.mask
  }

  getFeatures() {
    return this.features
  }

  findFeatureByBit(bit: number) {
    return this.features.find((feature) => feature.bit === bit)
  }

  /** The mask to save; what has changed is then reported. */
  getMask(): number {
    if (Object.keys(this.changes).length > 0) {
      getAnalytics()?.sendChangeEvents(EVENT_CATEGORIES.FLIGHT_CONTROLLER, this.changes)
      this.changes = {}
    }
    return this.mask
  }

  peekMask(): number {
    return this.mask
  }

  setMask(mask: number) {
    this.mask = mask >>> 0
  }

  isEnabled(name: FeatureName): boolean {
    return this.features.some(
      (feature) => feature.name === name && bitCheck(this.mask, feature.bit),
    )
  }

  /** Switches a feature as the pilot wants it. */
  updateData({ name, checked }: { name: FeatureName; checked: boolean }) {
    if (checked) this.enable(name)
    else this.disable(name)
    this.changes[`Feature${name}`] = checked ? 'On' : 'Off'
  }

  enable(name: FeatureName) {
    this.setMask(changeMask(this, name, bitSet))
  }

  disable(name: FeatureName) {
    this.setMask(changeMask(this, name, bitClear))
  }
}
