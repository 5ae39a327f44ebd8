// Draws where the motors of each craft type sit, which is which, and how they turn.
//
//   node scripts/motor-order.js
import { mkdirSync, writeFileSync } from 'node:fs'

const folder = new URL('../public/resources/motor_order/', import.meta.url)

const clockwise = 1
const anticlockwise = -1
// These crafts yaw by servos or tilted motors, so their mixer does not tell how the motors turn.
const unmarked = 0

/**
 * Seen from above, nose up, on a square from -50 to 50. Motors stand in the order of the board.
 * `hub` is the height of the body, `tail` that of the point where the rear arms part; `outline`
 * takes the place of body and arms.
 * @typedef {[x: number, y: number, turn: number, place?: 'below']} Motor
 * @typedef {{ propeller: number, motors: Motor[], hub?: number, tail?: number, outline?: string }} Craft
 */

/** Eight motors on a circle. @param {number} angle of the first, in degrees @returns {Craft} */
const flatOcto = (angle) => ({
  propeller: 12,
  motors: [0, 90, 180, 270, 45, 135, 225, 315].map((step, i) => {
    const radians = ((angle + step) * Math.PI) / 180
    return [36 * Math.cos(radians), 36 * Math.sin(radians), i < 4 ? anticlockwise : clockwise]
  }),
})

/** @type {Record<string, Craft>} */
const crafts = {
  tri: {
    propeller: 16,
    motors: [
      [0, 30, unmarked],
      [30, -28, unmarked],
      [-30, -28, unmarked],
    ],
  },
  quad_p: {
    propeller: 16,
    motors: [
      [0, 32, clockwise],
      [32, 0, anticlockwise],
      [-32, 0, anticlockwise],
      [0, -32, clockwise],
    ],
  },
  quad_x: {
    propeller: 19,
    motors: [
      [28, 28, clockwise],
      [28, -28, anticlockwise],
      [-28, 28, anticlockwise],
      [-28, -28, clockwise],
    ],
  },
  quad_x_1234: {
    propeller: 19,
    motors: [
      [-28, -28, clockwise],
      [28, -28, anticlockwise],
      [28, 28, clockwise],
      [-28, 28, anticlockwise],
    ],
  },
  vtail_quad: {
    propeller: 16,
    tail: 34,
    motors: [
      [20, 24, unmarked],
      [30, -30, unmarked],
      [-20, 24, unmarked],
      [-30, -30, unmarked],
    ],
  },
  atail_quad: {
    propeller: 16,
    tail: 14,
    motors: [
      [-20, 28, unmarked],
      [30, -30, unmarked],
      [20, 28, unmarked],
      [-30, -30, unmarked],
    ],
  },
  y4: {
    propeller: 12,
    hub: -8,
    motors: [
      [0, 12, clockwise],
      [32, -32, anticlockwise],
      [0, 37, anticlockwise, 'below'],
      [-32, -32, clockwise],
    ],
  },
  y6: {
    propeller: 12,
    hub: -6,
    motors: [
      [0, 13, anticlockwise],
      [17, -17, clockwise],
      [-17, -17, clockwise],
      [0, 37, clockwise, 'below'],
      [35, -34, anticlockwise, 'below'],
      [-35, -34, anticlockwise, 'below'],
    ],
  },
  hex_p: {
    propeller: 14,
    motors: [
      [30, 17, anticlockwise],
      [30, -17, clockwise],
      [-30, 17, anticlockwise],
      [-30, -17, clockwise],
      [0, -35, anticlockwise],
      [0, 35, clockwise],
    ],
  },
  hex_x: {
    propeller: 14,
    motors: [
      [17, 30, anticlockwise],
      [17, -30, anticlockwise],
      [-17, 30, clockwise],
      [-17, -30, clockwise],
      [35, 0, clockwise],
      [-35, 0, anticlockwise],
    ],
  },
  octo_x8: {
    propeller: 12,
    motors: [
      [16, 16, clockwise],
      [16, -16, anticlockwise],
      [-16, 16, anticlockwise],
      [-16, -16, clockwise],
      [34, 34, anticlockwise, 'below'],
      [34, -34, clockwise, 'below'],
      [-34, 34, clockwise, 'below'],
      [-34, -34, anticlockwise, 'below'],
    ],
  },
  octo_flat_p: flatOcto(-135),
  octo_flat_x: flatOcto(-157.5),
  bicopter: {
    propeller: 17,
    motors: [
      [-31, 0, unmarked],
      [31, 0, unmarked],
    ],
  },
  airplane: {
    propeller: 11,
    outline: 'M0 -26V34M-42 -8H42M-16 34H16',
    motors: [[0, -34, unmarked]],
  },
  flying_wing: {
    propeller: 11,
    outline: 'M0 -24L44 16H-44Z',
    motors: [[0, 30, unmarked]],
  },
  custom: { propeller: 0, outline: 'M-12 -14A12 12 0 1 1 0 -2V8M0 23V23.1', motors: [] },
}

const frame = '#7d8892'
// Readable on light and dark surfaces, and apart for those who do not tell red from green.
/** @type {Record<number, string>} */
const colours = { [clockwise]: '#2f74c9', [anticlockwise]: '#b85410', [unmarked]: '#66717b' }

/** @param {number} value */
const short = (value) => String(Math.round(value * 100) / 100)

/** An arrow around the number, clockwise. @param {number} radius */
function arrow(radius) {
  const end = radius * Math.SQRT1_2
  const head = radius * 0.38
  return (
    `<path d="M${short(-end)} ${short(end)}A${short(radius)} ${short(radius)} 0 1 1 ${short(end)} ${short(end)}"/>` +
    `<path d="M${short(end + head)} ${short(end)}H${short(end)}V${short(end - head)}"/>`
  )
}

/** @param {Motor} motor @param {number} index @param {number} radius @param {boolean} reversed */
function drawMotor([x, y, turn, place], index, radius, reversed) {
  const colour = colours[reversed ? -turn : turn]
  const [disc, ink] = place === 'below' ? ['#fff', colour] : [colour, '#fff']
  const mirrored = (reversed ? -turn : turn) === anticlockwise
  return [
    `<g transform="translate(${short(x)} ${short(y)})">`,
    `<circle r="${short(radius - 0.75)}" fill="${disc}" stroke="${colour}" stroke-width="1.5"/>`,
    turn === unmarked
      ? ''
      : `<g fill="none" stroke="${ink}" stroke-width="${short(radius / 9)}" stroke-linecap="round"` +
        `${mirrored ? ' transform="scale(-1 1)"' : ''}>${arrow(radius * 0.72)}</g>`,
    `<text y="${short(radius * 0.28)}" font-size="${short(radius * 0.8)}" fill="${ink}">${index + 1}</text>`,
    '</g>',
  ].join('')
}

/** @param {Craft} craft @param {boolean} reversed */
function draw({ propeller, motors, hub = 0, tail = hub, outline }, reversed) {
  const arms = motors.map(([x, y]) => `M0 ${hub}${y > 0 ? `V${tail}` : ''}L${short(x)} ${short(y)}`)
  const body =
    `<g transform="translate(0 ${hub})"><circle r="7" fill="${frame}"/>` +
    '<path d="M0 -5L4 4L0 2L-4 4Z" fill="#fff"/></g>'
  return [
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="-50 -50 100 100" text-anchor="middle" font-family="sans-serif" font-weight="bold">',
    `<path d="${outline ?? arms.join('')}" fill="none" stroke="${frame}" stroke-width="5" stroke-linecap="round" stroke-linejoin="round"/>`,
    outline ? '' : body,
    ...motors.map((motor, i) => drawMotor(motor, i, propeller, reversed)),
    '</svg>',
  ]
    .filter(Boolean)
    .join('\n')
}

mkdirSync(folder, { recursive: true })
for (const [name, craft] of Object.entries(crafts)) {
  writeFileSync(new URL(`${name}.svg`, folder), `${draw(craft, false)}\n`)
  writeFileSync(new URL(`${name}_reversed.svg`, folder), `${draw(craft, true)}\n`)
}
