import { resolutionOf, type SysConfig } from './settings'

/** Turns a logged stick command into microseconds: value × gain + offset. */
export interface RcCommandScale {
  /** The field's main field index. */
  index: number
  gain: number
  offset: number
}

/** The scales of the stick commands; none when the log holds microseconds already. */
export function rcCommandScales(
  config: SysConfig,
  fieldIndexes: ReadonlyMap<string, number>,
): RcCommandScale[] {
  const scale = config.rc_command_scale ?? 0
  if (!(scale > 0)) return []
  return [0, 1, 2, 3].flatMap((axis) => {
    const index = fieldIndexes.get(`rcCommand[${axis}]`)
    if (index === undefined) return []
    if (axis < 3) return [{ index, gain: 500 / scale, offset: 0 }]
    return [{ index, gain: 1000 / scale, offset: 1000 * resolutionOf(config) }]
  })
}
