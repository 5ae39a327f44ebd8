// Draws the layers of the flight instruments. Each fills the whole instrument; `flightIndicator.ts`
// stacks, turns and shifts them, so the scales here are its scales.
//
//   node scripts/instruments.js
import { mkdirSync, writeFileSync } from 'node:fs'

const folder = new URL('../public/images/flightindicators/', import.meta.url)

// Dark faces, as in a cockpit: they look the same on light and dark pages.
const face = '#1b2126'
const rim = '#7d8892'
const line = '#e6eaed'
const faint = '#8f99a2'
const accent = '#ffc933'
const sky = '#4577a6'
const ground = '#67503d'

/** @param {number} radius @param {string} colour */
const disc = (radius, colour) => `<circle r="${radius}" fill="${colour}"/>`

/** @param {string} path @param {number} width */
const stroke = (path, width, colour = line) =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`

/** @param {number} value */
const short = (value) => String(Math.round(value * 100) / 100)

/** A point of the dial; angles run clockwise from the top. @param {number} angle @param {number} radius */
const at = (angle, radius) => {
  const radians = (angle * Math.PI) / 180
  return [short(radius * Math.sin(radians)), short(-radius * Math.cos(radians))]
}

/** Marks from the rim inwards. @param {number[]} angles @param {number} length @param {number} width */
const ticks = (angles, length, width, colour = line) =>
  stroke(angles.map((a) => `M${at(a, 86)}L${at(a, 86 - length)}`).join(''), width, colour)

/** @param {number} count @param {number} step */
const steps = (count, step, from = 0) => Array.from({ length: count }, (_, i) => from + i * step)

/** Text on the dial. @param {string | number} text @param {number} angle @param {number} radius */
const label = (text, angle, radius, size = 24, colour = line) => {
  const [x, y] = at(angle, radius)
  return `<text x="${x}" y="${y}" dy=".35em" font-size="${size}" fill="${colour}">${text}</text>`
}

const dial = disc(94, face)
const horizon =
  `<path d="M-100 -100H100V0H-100Z" fill="${sky}"/>` +
  `<path d="M-100 0H100V100H-100Z" fill="${ground}"/>`
const pointer = `<path d="M0 -70L10 -88H-10Z" fill="${accent}"/>`

/** @type {Record<string, string[]>} */
const layers = {
  fi_box: [
    `<rect x="-99" y="-99" width="198" height="198" rx="20" fill="#2e353b" stroke="#414b53" stroke-width="2"/>`,
  ],
  fi_circle: [`<circle r="95" fill="none" stroke="${rim}" stroke-width="6"/>`],
  fi_needle: [
    // Points to the left, where the variometer has its zero.
    `<path d="M-80 -1L0 -6L24 -4V4L0 6L-80 1Z" fill="${accent}"/>`,
    disc(10, accent),
    disc(4, face),
  ],
  fi_needle_small: [`<path d="M0 -48L9 -34L4 0V16H-4V0L-9 -34Z" fill="${line}"/>`],

  horizon_back: [horizon],
  // 1.4 to a degree of pitch.
  horizon_ball: [
    horizon,
    stroke('M-100 0H100', 3),
    stroke(
      [-20, -10, 10, 20]
        .map((d) => `M${d % 20 ? -18 : -30} ${short(d * 1.4)}H${d % 20 ? 18 : 30}`)
        .join(''),
      3,
    ),
  ],
  horizon_circle: [ticks([-60, -30, 0, 30, 60], 14, 4), ticks([-45, -20, -10, 10, 20, 45], 8, 3)],
  horizon_mechanics: [
    pointer,
    stroke('M-62 0H-28L-18 10M62 0H28L18 10', 7, accent),
    disc(4.5, accent),
  ],

  heading_yaw: [
    dial,
    ticks(steps(36, 10), 8, 2.5, faint),
    ticks(steps(12, 30), 12, 4),
    ...['N', 'E', 'S', 'W'].map(
      (point, i) =>
        `<g transform="rotate(${i * 90})"><text y="-46" font-size="30" fill="${i ? line : accent}">${point}</text></g>`,
    ),
  ],
  heading_mechanics: [pointer, `<path d="M0 -26L18 22L0 12L-18 22Z" fill="${accent}"/>`],

  vertical_mechanics: [
    dial,
    ticks(steps(39, 9, -90 - 19 * 9), 8, 2.5, faint),
    ticks(steps(8, 45), 14, 4),
    label(0, -90, 56),
    label(1, 0, 56),
    label(2, 90, 56),
    label(1, 180, 56),
  ],
  turn_coordinator: [
    dial,
    ticks([-110, -90, 90, 110], 16, 6),
    label('L', -125, 62),
    label('R', 125, 62),
  ],
  fi_tc_airplane: [stroke('M-62 0H62M0 0V-26M-14 -22H14', 7, accent), disc(13, accent)],
  speed_mechanics: [
    dial,
    ticks(steps(33, 10), 8, 2.5, faint),
    ticks(steps(9, 40), 14, 4),
    ...steps(9, 20).map((speed) => label(speed, speed * 2, 58, 18)),
  ],
  // Two degrees to a unit; a window in the layer above shows the one on the right.
  altitude_pressure: [
    disc(72, '#0c0f11'),
    ...steps(12, 10, 940).map(
      (pressure) =>
        `<g transform="rotate(${1980 - 2 * pressure})"><text x="40" dy=".35em" font-size="11" fill="${faint}">${pressure}</text></g>`,
    ),
  ],
  altitude_ticks: [
    `<path d="M-94 0A94 94 0 0 1 94 0A94 94 0 0 1 -94 0M25 -7V7H55V-7Z" fill="${face}" fill-rule="evenodd"/>`,
    ticks(steps(50, 7.2), 8, 2.5, faint),
    ticks(steps(10, 36), 14, 4),
    ...steps(10, 1).map((digit) => label(digit, digit * 36, 60, 22)),
    label('m', 180, 32, 18, faint),
  ],
}

mkdirSync(folder, { recursive: true })
for (const [name, shapes] of Object.entries(layers)) {
  const drawing = [
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="-100 -100 200 200" text-anchor="middle" font-family="sans-serif" font-weight="600">',
    ...shapes,
    '</svg>',
  ]
  writeFileSync(new URL(`${name}.svg`, folder), `${drawing.join('\n')}\n`)
}
