/*
 * Pairs each spectrum type and each filter choice with the key of its text, and turns the pairs
 * into objects of value and label. The order of the pairs is the order of the choices returned.
 */
import { t, type TextKeyWith } from '@/shell/i18n'
import {
  filterOverdrawTypes,
  spectrumTypes,
  type FilterOverdrawType,
  type SpectrumType,
} from './spectrumData'

const typeLabels: [SpectrumType, TextKeyWith][] = [
  [spectrumTypes.FREQUENCY, 'spectrumFrequency'],
  [spectrumTypes.FREQ_VS_THROTTLE, 'spectrumFrequencyVsThrottle'],
  [spectrumTypes.FREQ_VS_RPM, 'spectrumFrequencyVsRpm'],
  [spectrumTypes.POWER_SPECTRAL_DENSITY, 'spectrumDensity'],
  [spectrumTypes.PSD_VS_THROTTLE, 'spectrumDensityVsThrottle'],
  [spectrumTypes.PSD_VS_RPM, 'spectrumDensityVsRpm'],
  [spectrumTypes.PIDERROR_VS_SETPOINT, 'spectrumErrorVsSetpoint'],
]

const filterLabels: [FilterOverdrawType, TextKeyWith][] = [
  [filterOverdrawTypes.ALL_FILTERS, 'spectrumFiltersAll'],
  [filterOverdrawTypes.GYRO_FILTERS, 'spectrumFiltersGyro'],
  [filterOverdrawTypes.DTERM_FILTERS, 'spectrumFiltersDterm'],
  [filterOverdrawTypes.YAW_FILTERS, 'spectrumFiltersYaw'],
  [filterOverdrawTypes.HIDE_FILTERS, 'spectrumFiltersNone'],
  [filterOverdrawTypes.AUTO, 'spectrumFiltersAuto'],
]

/**
 * A function rather than a constant, so that `t` runs on each call and not once when the module
 * loads. Callers get a fresh array each time and may change it without touching the pairs.
 */
export const typeChoices = () => typeLabels.map(([value, label]) => ({ value, label: t(label) }))
export const filterChoices = () =>
  filterLabels.map(([value, label]) => ({ value, label: t(label) }))

/** For the pointer and for screen readers. */
export const named = (title: string) => ({ title, 'aria-label': title })
