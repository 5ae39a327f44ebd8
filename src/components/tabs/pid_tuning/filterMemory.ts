import type { Filter, FilterConfig, FilterField, Lowpass } from './filterSettings'

/**
 * A filter is off when its frequencies are 0. This remembers what they were, so that a pilot can
 * compare how it flies without, and begins with what suits most craft.
 */
export function createFilterMemory() {
  const last: Partial<Record<FilterField, number>> = {
    gyro_lowpass_hz: 100,
    gyro_lowpass_dyn_min_hz: 200,
    gyro_lowpass_dyn_max_hz: 500,
    gyro_lowpass2_hz: 250,
    gyro_notch_hz: 400,
    gyro_notch_cutoff: 300,
    gyro_notch2_hz: 400,
    gyro_notch2_cutoff: 300,
    gyro_rpm_notch_harmonics: 1,
    dyn_notch_count: 3,
    dterm_lowpass_hz: 100,
    dterm_lowpass_dyn_min_hz: 100,
    dterm_lowpass_dyn_max_hz: 250,
    dterm_lowpass2_hz: 250,
    dterm_notch_hz: 260,
    dterm_notch_cutoff: 160,
    yaw_lowpass_hz: 100,
  }
  const first = { ...last }
  /** Those lowpasses that had a fixed cutoff when they were switched off. */
  const wereFixed = new Set<FilterField>()

  const remember = (config: FilterConfig, ...fields: FilterField[]) => {
    for (const field of fields) last[field] = config[field]
  }
  const clear = (config: FilterConfig, ...fields: readonly FilterField[]) => {
    for (const field of fields) config[field] = 0
  }
  const giveBack = (config: FilterConfig, ...fields: readonly FilterField[]) => {
    for (const field of fields) config[field] = last[field] || (first[field] ?? 0)
  }

  function switchLowpass(config: FilterConfig, { fixed, min, max }: Lowpass, on: boolean) {
    if (!on && config[min] > 0) {
      wereFixed.delete(fixed)
      remember(config, min, max)
    } else if (!on) {
      wereFixed.add(fixed)
      remember(config, fixed)
    }
    clear(config, fixed, min, max)
    if (on) giveBack(config, ...(wereFixed.has(fixed) ? [fixed] : [min, max]))
  }

  return {
    switchFilter(config: FilterConfig, { fields, lowpass }: Filter, on: boolean): void {
      if (lowpass) return switchLowpass(config, lowpass, on)
      if (on) return giveBack(config, ...fields)
      remember(config, ...fields.filter((field) => config[field] > 0))
      clear(config, ...fields)
    },

    /** Only says how the cutoff is set from now on: the filter stays on. */
    setDynamic(config: FilterConfig, { fixed, min, max }: Lowpass, dynamic: boolean): void {
      const ways = [[fixed], [min, max]] as const
      const [from, to] = dynamic ? ways : ([ways[1], ways[0]] as const)
      if (config[from[0]] > 0) remember(config, ...from)
      clear(config, ...from)
      // A board may hold both.
      if (config[to[0]] === 0) giveBack(config, ...to)
    },
  }
}

export type FilterMemory = ReturnType<typeof createFilterMemory>

export const isOn = (config: FilterConfig, { fields, lowpass }: Filter) =>
  (lowpass ? [lowpass.fixed, lowpass.min] : fields.slice(0, 1)).some((field) => config[field] > 0)
