import { defineStore } from 'pinia'
import { reactive, toRaw } from 'vue'
import { isRecord } from '@/shell/unknown'
import { PreferenceStorage } from './preferenceStorage'

/** How the log viewer shows things. Positions and sizes are percentages of the graph area. */
export const defaultUserSettings = () => ({
  /** The craft type's number in `mixerList`. */
  mixerConfiguration: 3,
  /** The pilot's own motor layout, in place of the craft type's. */
  customMix: null as { motorOrder: number[]; yawOffset: number } | null,
  stickMode: 2,
  stickUnits: false,
  stickTrails: false,
  stickInvertYaw: false,
  /** Legend values with units, else as recorded. */
  legendUnits: true,
  /** 1 metres per second, 2 kilometres per hour, 3 miles per hour */
  speedUnits: 1,
  /** 1 metres, 2 feet */
  altitudeUnits: 1,
  darkMode: 2,
  gapless: false,
  drawCraft: '3D' as string | boolean,
  hasCraft: true,
  drawPidTable: true,
  drawSticks: true,
  drawTime: true,
  drawEvents: true,
  drawAnalyser: true,
  drawWatermark: false,
  drawLapTimer: false,
  drawGradient: false,
  drawVerticalBar: true,
  /** Every pen unsmoothed. */
  graphSmoothOverride: true,
  /** Every pen linear. */
  graphExpoOverride: true,
  /** No grid. */
  graphGridOverride: true,
  /** In hertz. */
  analyserSampleRate: 2000,
  analyserHanning: true,
  eraseBackground: true,
  spectrumType: 0,
  overdrawSpectrumType: 0,
  /** In dB. */
  psdHeatmapMin: -40,
  psdHeatmapMax: 10,
  mapTrailAltitudeColored: undefined as boolean | undefined,
  craft: { left: '75%', top: '60%', size: '40%' },
  sticks: { left: '75%', top: '20%', size: '30%' },
  analyser: { left: '2%', top: '60%', size: '35%' },
  analyser_legend: { left: '88%', top: '7%', width: '10%' },
  map: { left: '2%', top: '5%', size: '35%' },
  flight3d: { left: '2%', top: '5%', width: '35%', height: '45%' },
  watermark: {
    left: '3%',
    top: '90%',
    size: '100%',
    transparency: '100%',
    /** A data URL. */
    logo: null as string | null,
  },
  laptimer: { left: '38%', top: '5%', transparency: '40%' },
})

export type UserSettings = ReturnType<typeof defaultUserSettings>

/** Stored settings over the defaults. Positions are merged, so that a new part of one is not missing. */
function withDefaults(stored: Record<string, unknown>): UserSettings {
  const defaults: Record<string, unknown> = defaultUserSettings()
  const merged = Object.entries(stored).map(([key, value]) => {
    const fallback = defaults[key]
    return [key, isRecord(value) && isRecord(fallback) ? { ...fallback, ...value } : value]
  })
  return { ...defaults, ...Object.fromEntries(merged) }
}

/** What is stored, with what has changed here. Of a position, that may be one part. */
function withChanges(
  stored: Record<string, unknown>,
  before: Record<string, unknown>,
  after: Record<string, unknown>,
): Record<string, unknown> {
  const changes = Object.entries(after).flatMap(([key, value]) => {
    const { [key]: old } = before
    const { [key]: there } = stored
    if (JSON.stringify(value) === JSON.stringify(old)) return []
    const hasParts = isRecord(there) && isRecord(old) && isRecord(value)
    return [[key, hasParts ? withChanges(there, old, value) : value]]
  })
  return { ...stored, ...Object.fromEntries(changes) }
}

export const useSettingsStore = defineStore('settings', () => {
  const preferences = new PreferenceStorage()
  const userSettings = reactive(defaultUserSettings())

  function load() {
    preferences.get('userSettings', (stored) => {
      if (isRecord(stored)) Object.assign(userSettings, withDefaults(stored))
    })
  }

  /** What is as it was stays as it is stored: another window may have changed it. */
  function saveAll(settings: Partial<UserSettings>) {
    const before = { ...toRaw(userSettings) }
    Object.assign(userSettings, settings)
    const { mixerConfiguration, customMix } = userSettings
    const craft = { mixerConfiguration, customMix }
    // Written together: another window may have stored another craft type with its motors.
    const isChanged = JSON.stringify({ ...before, ...craft }) !== JSON.stringify(before)
    preferences.change('userSettings', (stored) =>
      isRecord(stored)
        ? { ...withChanges(stored, before, settings), ...(isChanged && craft) }
        : toRaw(userSettings),
    )
  }

  function saveSetting<K extends keyof UserSettings>(key: K, value: UserSettings[K]) {
    saveAll({ [key]: value } as Partial<UserSettings>)
  }

  load()
  return { userSettings, load, saveAll, saveSetting }
})
