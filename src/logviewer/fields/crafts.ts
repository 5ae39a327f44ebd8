/** A craft type of the firmware's mixer. */
export interface Craft {
  name: string
  /** Of the 3D models; "custom" where there is none. */
  model: string
  /** Of the motor-order drawings. */
  image: string
  /** Motor numbers from 0, one for each drawn position. */
  defaultMotorOrder: readonly number[]
  /** In radians. */
  defaultYawOffset: number
}

const craft = (
  name: string,
  model: string,
  image: string,
  defaultMotorOrder: readonly number[],
  defaultYawOffset = 0,
): Craft => ({ name, model, image, defaultMotorOrder, defaultYawOffset })

const tri = [0, 1, 2]
const quad = [1, 3, 2, 0]
const hex = [4, 1, 3, 5, 2, 0]
const octo = [5, 1, 4, 0, 7, 3, 6, 2]

const quadX = craft('Quad X', 'quad_x', 'quad_x', quad, Math.PI / 4)

/** In the firmware's order, which numbers them from 1. */
export const mixerList: readonly Craft[] = [
  craft('Tricopter', 'tricopter', 'tri', tri, -Math.PI / 2),
  craft('Quad +', 'quad_x', 'quad_p', quad),
  quadX,
  craft('Bicopter', 'custom', 'bicopter', [0, 1]),
  craft('Gimbal', 'custom', 'custom', [0, 1, 2]),
  craft('Y6', 'y6', 'y6', hex),
  craft('Hex +', 'hex_plus', 'hex_p', hex),
  craft('Flying Wing', 'custom', 'flying_wing', [0]),
  craft('Y4', 'y4', 'y4', quad, Math.PI / 4),
  craft('Hex X', 'hex_x', 'hex_x', hex, Math.PI / 6),
  craft('Octo X8', 'custom', 'octo_x8', octo, Math.PI / 8),
  craft('Octo Flat +', 'custom', 'octo_flat_p', octo),
  craft('Octo Flat X', 'custom', 'octo_flat_x', octo, Math.PI / 8),
  craft('Airplane', 'custom', 'airplane', [0]),
  craft('Heli 120', 'custom', 'custom', [0]),
  craft('Heli 90', 'custom', 'custom', [0]),
  craft('V-tail Quad', 'quad_vtail', 'vtail_quad', quad, Math.PI / 4),
  craft('Hex H', 'custom', 'custom', hex),
  craft('PPM to SERVO', 'custom', 'custom', [0]),
  craft('Dualcopter', 'custom', 'custom', [0, 1]),
  craft('Singlecopter', 'custom', 'custom', [0]),
  craft('A-tail Quad', 'quad_atail', 'atail_quad', quad, Math.PI / 4),
  craft('Custom', 'custom', 'custom', [0]),
  craft('Custom Airplane', 'custom', 'custom', [0]),
  craft('Custom Tricopter', 'custom', 'custom', tri, -Math.PI / 2),
]

/** The craft that the setting `mixerConfiguration` names. An unknown one flies like a Quad X. */
export const getCraft = (mixerConfiguration?: number): Craft =>
  mixerList[(mixerConfiguration || 3) - 1] ?? { ...quadX, name: 'Custom', image: 'custom' }

/** A craft's own layout, to be edited as the setting `customMix`. */
export function getDefaultMix(mixerConfiguration?: number) {
  const { defaultMotorOrder, defaultYawOffset } = getCraft(mixerConfiguration)
  return { motorOrder: [...defaultMotorOrder], yawOffset: defaultYawOffset }
}
