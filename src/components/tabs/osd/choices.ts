/*
 * Gives the OSD tab its lists of choices, built from text keys on each call, and the unit that
 * belongs to an alarm.
 */
import { choices } from '../shared/choices'

/** The board keeps each choice as its place in these lists. */
export const videoFormats = () =>
  choices(
    'osdSetupVideoFormatOptionAuto',
    'osdSetupVideoFormatOptionPal',
    'osdSetupVideoFormatOptionNtsc',
    'osdSetupVideoFormatOptionHd',
  )
/**
 * Imperial has to stay first: alarmUnit reads mode 0 as feet and anything else, null included, as
 * metres.
 */
export const units = () =>
  choices('osdSetupUnitsOptionImperial', 'osdSetupUnitsOptionMetric', 'osdSetupUnitsOptionBritish')
export const timerSources = () =>
  choices(
    'osdTimerSourceOptionOnTime',
    'osdTimerSourceOptionTotalArmedTime',
    'osdTimerSourceOptionLastArmedTime',
    'osdTimerSourceOptionOnArmTime',
  )
/**
 * Not in order of fineness; sorting them would change what a stored number means.
 */
export const timerPrecisions = () =>
  choices(
    'osdTimerPrecisionOptionSecond',
    'osdTimerPrecisionOptionHundredth',
    'osdTimerPrecisionOptionTenth',
  )

/** What an alarm counts in. */
export const alarmUnit = (alarm: string, unitMode: number | null) =>
  ({
    rssi: '%',
    cap: 'mAh',
    alt: unitMode === 0 ? 'ft' : 'm',
    time: 'min',
    link_quality: '%',
    rssi_dbm: 'dBm',
  })[alarm]
