/*
 * Turns a finished calibration into the lines for the board's command line. The alignment comes
 * first, as a preset's name or as three custom angles, then the offsets and, where the field is
 * known, the declination; `save` ends the list.
 */
import type { GeomagneticField } from '../../shared/geomagneticField'
import { ALIGNMENT_CUSTOM } from './alignment'
import {
  CUSTOM_MAG_ALIGNMENT_MIN_FIRMWARE,
  supportsCustomMagAlignment,
  type CalibrationResult,
} from './calibration'

export type Calibration = Extract<CalibrationResult, { ok: true }>

/**
 * The order matters: a preset's number less one is its place in `presets`, so 7 gives CW180FLIP.
 */
const turns = ['CW0', 'CW90', 'CW180', 'CW270']
const presets = [...turns, ...turns.map((turn) => `${turn}FLIP`)]

const warning = (firmware: string) =>
  `# WARNING: firmware ${firmware || '?'} predates dravolinex#14849 (${CUSTOM_MAG_ALIGNMENT_MIN_FIRMWARE}+): ` +
  'it would apply the INVERSE of these angles. Update the firmware before using CUSTOM alignment.'

/** What one would type to set a calibration by hand. */
export function calibrationCommands(
  { preset, euler_zyx_deg: angles, offsets: { x, y, z } }: Calibration,
  field: GeomagneticField | null,
  firmware: string,
): string[] {
  // The board counts in tenths of a degree.
  const set = (name: string, degrees: number) => `set ${name} = ${Math.round(degrees * 10)}`
  const alignment =
    preset === ALIGNMENT_CUSTOM
      ? [
          ...(supportsCustomMagAlignment(firmware) ? [] : [warning(firmware)]),
          'set align_mag = CUSTOM',
          set('mag_align_roll', angles.roll),
          set('mag_align_pitch', angles.pitch),
          set('mag_align_yaw', angles.yaw),
        ]
      : [`set align_mag = ${presets[preset - 1]}`]
  // Without a field the declination is left out rather than set to 0. One of 3.46 degrees is
  // written as 35.
  return [
    ...alignment,
    `set mag_calibration = ${x},${y},${z}`,
    ...(field ? [set('mag_declination', field.declination)] : []),
    'save',
  ]
}
