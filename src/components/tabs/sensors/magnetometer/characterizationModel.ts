/*
 * Builds the plain object that describes a calibration for export. `buildCharacterizationModel`
 * copies the fit, the alignment and the place under fixed keys, and `downstreamFusion` adds what
 * needs the strength of the local field: the size of a corrected unit, the noise and the quality
 * bounds. A missing field or position runs through these steps as null, so keys stay in place and
 * no number is made up.
 */
import { degToRad } from '@/shell/utilities'
import type { GeomagneticField } from '../../shared/geomagneticField'
import { ALIGNMENT_CUSTOM, solutionMatrix } from './alignment'
import type { Calibration } from './calibrationCommands'
import type { EllipsoidFit } from './ellipsoid'
import { matrixToEuler, type Angles, type Matrix, type Vector } from './matrix'
import type { Position } from './position'

/**
 * The file by which other programs take over a calibration. Whoever reads it relies on every key being
 * there: what is unknown is null.
 */

interface Inputs {
  result: Calibration
  field: GeomagneticField | null
  /** Only as the board's own receiver has found it. */
  fix: Position | null
  /** What the board went by while it was turned about. */
  alignment: number
  /**
   * Written out when `alignment` is custom; with a preset they have no effect and become null.
   */
  customAngles: Angles
  offsets: Vector | null
}

/**
 * Null instead of a huge or infinite ratio when the divisor is practically zero.
 */
const ratioOf = (above: number, below: number) => (below > 1e-12 ? above / below : null)
const isBelow = (value: number | null, limit: number) => (value === null ? null : value < limit)

/**
 * Judges the soft iron matrix by its shape, not its scale: both ratios stay the same if the matrix
 * is multiplied by a number. With a diagonal of 1, 1 and 2 and 0.4 as the largest element beside
 * it, the off-diagonal ratio is 0.4 / (4/3) = 0.3 and the anisotropy is 2, within both limits.
 */
export function assessQualityBounds(matrix: Matrix, fieldStrength: number | null) {
  const [[xx, xy, xz], [yx, yy, yz], [zx, zy, zz]] = matrix
  const diagonal = [xx, yy, zz].map(Math.abs)
  const beside = Math.max(...[xy, xz, yx, yz, zx, zy].map(Math.abs))
  const offDiagonal = ratioOf(beside, diagonal.reduce((sum, value) => sum + value) / 3)
  const anisotropy = ratioOf(Math.max(...diagonal), Math.min(...diagonal))
  // From nanotesla: 48,000 nT are 480 mG. Below, the field's limits count as fine themselves,
  // while the ratios must stay under theirs.
  const milligauss = fieldStrength === null ? null : fieldStrength / 100
  const bounds = {
    field_strength_ok: milligauss === null ? null : milligauss >= 150 && milligauss <= 950,
    soft_iron_offdiag_ok: isBelow(offDiagonal, 1),
    soft_iron_anisotropy_ok: isBelow(anisotropy, 2.24),
  }
  // An unknown bound stays null in its own key, but makes `bounds_ok` false, as that asks for true
  // throughout.
  return {
    field_strength_mg: milligauss,
    field_strength_ok: bounds.field_strength_ok,
    soft_iron_offdiag_ratio: offDiagonal,
    soft_iron_offdiag_ok: bounds.soft_iron_offdiag_ok,
    soft_iron_anisotropy: anisotropy,
    soft_iron_anisotropy_ok: bounds.soft_iron_anisotropy_ok,
    bounds_ok: Object.values(bounds).every((ok) => ok === true),
  }
}

/** North, east and down, in gauss. */
function earthField({ declination, inclination, fieldStrength }: GeomagneticField) {
  // Declination turns the level part from north towards east, and a positive inclination points
  // down. At 48,000 nT, 0° and 64° this gives about 0.21 north, 0 east and 0.43 down.
  const [d, i] = [degToRad(declination), degToRad(inclination)]
  const gauss = fieldStrength / 100_000
  return {
    n: gauss * Math.cos(i) * Math.cos(d),
    e: gauss * Math.cos(i) * Math.sin(d),
    d: gauss * Math.sin(i),
  }
}

function downstreamFusion(ellipsoid: EllipsoidFit, field: GeomagneticField | null) {
  // How many nanotesla one corrected unit stands for. With 48,000 nT and a radius of 1 that is
  // 48,000 nT, or 0.48 gauss, and a residual of 0.01 becomes a sigma of 0.0048 gauss. A radius
  // near zero gives null, as does an unknown field.
  const nanotesla =
    field && Math.abs(ellipsoid.radius) > 1e-9 ? field.fieldStrength / ellipsoid.radius : null
  const gauss = nanotesla === null ? null : nanotesla / 100_000
  return {
    frame: 'FRD',
    nt_per_corrected_unit: nanotesla,
    gauss_per_corrected_unit: gauss,
    earth_field_ned_gauss: field && earthField(field),
    mag_noise_gauss: {
      sigma: gauss === null ? null : Math.abs(ellipsoid.residual) * gauss,
      sigma_xy: null,
      sigma_z: null,
    },
    quality_bounds: assessQualityBounds(ellipsoid.W_inv, field?.fieldStrength ?? null),
  }
}

export function buildCharacterizationModel(inputs: Inputs) {
  const { result, field, fix, alignment, customAngles, offsets } = inputs
  const { ellipsoid, quality, preset, label } = result
  return {
    // The name of the format, which no server has to know.
    $schema: 'https://dravolinex.example/blackbox/mag-characterization-model/2.2',
    version: '2.2',
    captured_under: {
      alignment,
      custom_angles: alignment === ALIGNMENT_CUSTOM ? customAngles : null,
      mag_zero: offsets,
      mag_zero_known: offsets !== null,
    },
    ellipsoid_correction: {
      center: ellipsoid.center,
      soft_iron: ellipsoid.W_inv,
      radius: ellipsoid.radius,
      residual_rms: ellipsoid.residual,
    },
    geo_reference: {
      latitude_deg: fix?.lat ?? null,
      longitude_deg: fix?.lon ?? null,
      declination_deg: field?.declination ?? null,
      inclination_deg: field?.inclination ?? null,
      field_strength_nt: field?.fieldStrength ?? null,
    },
    alignment: {
      preset,
      label,
      euler_zyx_deg:
        preset === ALIGNMENT_CUSTOM ? result.euler_zyx_deg : matrixToEuler(solutionMatrix(result)),
    },
    hard_iron: result.offsets,
    quality: {
      mean_residual_deg: quality.meanResidualDeg,
      sample_count: quality.sampleCount,
      frob_norm: quality.frobNorm,
      cost: quality.cost,
    },
    quality_assessment: null,
    downstream_fusion: downstreamFusion(ellipsoid, field),
  }
}
