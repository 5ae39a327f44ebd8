export interface MixerType {
  name: string
  /** Its place in the table; the board counts from 1. */
  pos: number
  /** The craft model of the 3D views. */
  model: string
  /** The drawing of motor positions and directions. */
  image: string
  motors: number
  servos: boolean
}

const rows: [name: string, model: string, image: string, motors: number, servos: boolean][] = [
  ['Tricopter', 'tricopter', 'tri', 3, true],
  ['Quad +', 'quad_x', 'quad_p', 4, false],
  ['Quad X', 'quad_x', 'quad_x', 4, false],
  ['Bicopter', 'custom', 'bicopter', 2, true],
  ['Gimbal', 'custom', 'custom', 0, true],
  ['Y6', 'y6', 'y6', 6, false],
  ['Hex +', 'hex_plus', 'hex_p', 6, false],
  ['Flying Wing', 'custom', 'flying_wing', 1, true],
  ['Y4', 'y4', 'y4', 4, false],
  ['Hex X', 'hex_x', 'hex_x', 6, false],
  ['Octo X8', 'custom', 'octo_x8', 8, false],
  ['Octo Flat +', 'custom', 'octo_flat_p', 8, false],
  ['Octo Flat X', 'custom', 'octo_flat_x', 8, false],
  ['Airplane', 'airplane', 'airplane', 1, true],
  ['Heli 120', 'custom', 'custom', 1, true],
  ['Heli 90', 'custom', 'custom', 0, true],
  ['V-tail Quad', 'quad_vtail', 'vtail_quad', 4, false],
  ['Hex H', 'custom', 'custom', 6, false],
  ['PPM to SERVO', 'custom', 'custom', 0, true],
  ['Dualcopter', 'custom', 'custom', 2, true],
  ['Singlecopter', 'custom', 'custom', 1, true],
  ['A-tail Quad', 'quad_atail', 'atail_quad', 4, false],
  ['Custom', 'custom', 'custom', 0, false],
  ['Custom Airplane', 'custom', 'custom', 1, true],
  ['Custom Tricopter', 'custom', 'custom', 3, true],
  ['Quad X 1234', 'quad_x', 'quad_x_1234', 4, false],
  ['Octo X8 +', 'custom', 'custom', 8, false],
]

export const MIXER_TYPES: MixerType[] = rows.map(([name, model, image, motors, servos], pos) => ({
  name,
  pos,
  model,
  image,
  motors,
  servos,
}))

/** Their motors are whatever the pilot has made outputs for. */
const customMixers = ['Custom', 'Custom Airplane', 'Custom Tricopter']

/** How many motors a mixer drives, on a board that reports so many. */
export function motorsOfMixer(mixer: number, motorCount: number): number {
  const type = MIXER_TYPES[mixer - 1]
  if (!type) return 0
  return customMixers.includes(type.name) ? motorCount : type.motors
}

/** The drawing for a mixer as the board numbers them, or "" when there is none. */
export function getMotorOrderImagePath(mixer: number, reversed: boolean): string {
  const type = MIXER_TYPES[mixer - 1]
  return type ? `./resources/motor_order/${type.image}${reversed ? '_reversed' : ''}.svg` : ''
}
