// Models the crafts that the 3D views show.
//
//   node scripts/craft-models.js
//
// The nose points to -z, the right wing to +x, up is +y. Nothing reaches further than 4 from the
// centre: the views have room for no more in every attitude.
import { mkdirSync, writeFileSync } from 'node:fs'
import { format } from 'prettier'

const folder = new URL('../public/resources/models/', import.meta.url)

// Front and rear differ, or a turned model would say nothing. All stand out on light and on dark.
const colours = {
  front: '#f0921e',
  rear: '#3f83d0',
  frame: '#7d8892',
  dark: '#56616b',
  light: '#dfe5e9',
}

/**
 * A solid is a skin over sections that follow one another, closed at both ends. Seen from the last
 * section, their points run anticlockwise.
 * @typedef {[x: number, y: number, z: number]} Point
 * @typedef {keyof typeof colours} Colour
 * @typedef {{ colour: Colour, sections: Point[][] }} Solid
 */

/** @param {number} corners @param {(cos: number, sin: number) => Point} point */
const around = (corners, point) =>
  Array.from({ length: corners }, (_, i) => {
    const angle = ((i + 0.5) * 2 * Math.PI) / corners
    return point(Math.cos(angle), Math.sin(angle))
  })

/**
 * A round body, upright on the origin.
 * @param {Colour} colour @param {[height: number, radius: number][]} levels @returns {Solid}
 */
const turned = (colour, levels, corners = 12) => ({
  colour,
  sections: levels.map(([y, radius]) =>
    around(corners, (cos, sin) => [radius * cos, y, -radius * sin]),
  ),
})

/**
 * Takes what is drawn around the origin to a point of a line, with its z along the line.
 * @param {Point} from @param {Point} to @returns {(at: Point) => (point: Point) => Point}
 */
function along([fromX, fromY, fromZ], [toX, toY, toZ]) {
  const length = Math.hypot(toX - fromX, toY - fromY, toZ - fromZ)
  const [x, y, z] = [(toX - fromX) / length, (toY - fromY) / length, (toZ - fromZ) / length]
  const level = Math.hypot(x, z)
  return ([atX, atY, atZ]) =>
    ([u, v, w]) => [
      atX + (z * u - x * y * v) / level + x * w,
      atY + level * v + y * w,
      atZ - (x * u + z * y * v) / level + z * w,
    ]
}

/**
 * A body along a line. Its sections are rectangles, or rounder with more corners.
 * @typedef {[at: Point, width: number, height: number, twist?: number]} Station
 * @param {Colour} colour @param {[Station, Station, ...Station[]]} stations @returns {Solid}
 */
function beam(colour, stations, corners = 4) {
  const place = along(stations[0][0], stations[1][0])
  const reach = 0.5 / Math.cos(Math.PI / corners)
  return {
    colour,
    sections: stations.map(([at, width, height, twist = 0]) =>
      around(corners, (cos, sin) => {
        const [x, y] = [reach * width * cos, reach * height * sin]
        const [c, s] = [Math.cos(twist), Math.sin(twist)]
        return [x * c - y * s, x * s + y * c, 0]
      }).map(place(at)),
    ),
  }
}

/** @param {Solid[]} solids @param {(point: Point) => Point} move @returns {Solid[]} */
const moved = (solids, move) =>
  solids.map(({ colour, sections }) => ({
    colour,
    sections: sections.map((section) => section.map(move)),
  }))

/** Two blades on the origin. @param {Colour} colour @param {number} radius */
function propeller(colour, radius) {
  /** @param {number} x @param {number} width @param {number} twist @returns {Station} */
  const station = (x, width, twist) => [[x * radius, 0, 0], width * radius, 0.06, twist]
  return beam(colour, [
    station(-1, 0.1, 0.1),
    station(-0.85, 0.22, 0.15),
    station(-0.35, 0.25, 0.3),
    station(-0.12, 0.12, 0.2),
    station(0.12, 0.12, -0.2),
    station(0.35, 0.25, -0.3),
    station(0.85, 0.22, -0.15),
    station(1, 0.1, -0.1),
  ])
}

/** @param {Colour} colour @param {number} radius @returns {Solid[]} */
const motor = (colour, radius) => [
  turned(colour, [
    [-0.1, 0.33],
    [0.1, 0.33],
  ]),
  turned('dark', [
    [0.1, 0.27],
    [0.42, 0.27],
    [0.5, 0.2],
  ]),
  turned(
    'light',
    [
      [0.5, 0.08],
      [0.68, 0.08],
    ],
    6,
  ),
  ...moved([propeller(colour, radius)], ([x, y, z]) => [x, y + 0.59, z]),
]

/**
 * An arm that carries a motor, or two with one of them hanging.
 * @typedef {{ from?: Point, propeller?: number, coaxial?: boolean }} ArmOptions
 * @param {Point} end @param {ArmOptions} [options]
 */
function arm(end, { from = [0, 0, 0], propeller = 1.8, coaxial = false } = {}) {
  const colour = end[2] < -0.1 ? 'front' : end[2] > 0.1 ? 'rear' : 'frame'
  const upper = motor(colour, propeller)
  const lower = coaxial ? moved(upper, ([x, y, z]) => [x, -y, -z]) : []
  return [
    beam(colour, [
      [from, 0.55, 0.18],
      [end, 0.38, 0.18],
    ]),
    ...moved([...upper, ...lower], along(from, end)(end)),
  ]
}

const body = [
  beam(
    'frame',
    [
      [[0, 0.1, -1.4], 0.5, 0.45],
      [[0, 0.15, -0.9], 1, 0.65],
      [[0, 0.15, 0.9], 1, 0.65],
      [[0, 0.1, 1.3], 0.65, 0.45],
    ],
    8,
  ),
  beam('dark', [
    [[0, 0.6, -0.75], 0.6, 0.34],
    [[0, 0.6, 0.85], 0.6, 0.34],
  ]),
  beam(
    'light',
    [
      [[0, 0.1, -1.55], 0.28, 0.28],
      [[0, 0.1, -1.3], 0.28, 0.28],
    ],
    8,
  ),
]

/**
 * A body with arms at these angles, clockwise from the nose.
 * @param {number[]} angles @param {ArmOptions} [options]
 */
const star = (angles, options) => [
  ...body,
  ...angles.flatMap((degrees) => {
    const angle = (degrees * Math.PI) / 180
    return arm([3.2 * Math.sin(angle), 0, -3.2 * Math.cos(angle)], options)
  }),
]

/** Two level arms in front, and a boom whose two arms rise or fall. @param {number} rise */
const slantedTail = (rise) => [
  ...star([55, 305]),
  beam('rear', [
    [[0, 0, 0], 0.5, 0.3],
    [[0, 0, 2], 0.4, 0.3],
  ]),
  ...[-1.5, 1.5].flatMap((x) => arm([x, rise, 2.4], { from: [0, 0, 1.8], propeller: 1.1 })),
]

const airplane = [
  beam(
    'frame',
    [
      [[0, 0, -2.6], 0.5, 0.5],
      [[0, 0, -1.9], 0.85, 0.85],
      [[0, 0.05, 0.2], 0.85, 0.9],
      [[0, 0.15, 3.2], 0.25, 0.3],
    ],
    8,
  ),
  beam(
    'dark',
    [
      [[0, 0.45, -1.5], 0.3, 0.1],
      [[0, 0.45, -0.9], 0.55, 0.55],
      [[0, 0.45, 0.3], 0.3, 0.2],
    ],
    8,
  ),
  // Wings, tailplane and fin.
  beam('front', [
    [[-3.8, 0.35, -0.55], 0.8, 0.06],
    [[0, 0.05, -0.7], 1.4, 0.2],
    [[3.8, 0.35, -0.55], 0.8, 0.06],
  ]),
  beam('rear', [
    [[-1.4, 0.2, 2.9], 0.5, 0.05],
    [[0, 0.2, 2.8], 0.85, 0.1],
    [[1.4, 0.2, 2.9], 0.5, 0.05],
  ]),
  beam('rear', [
    [[0, 0.2, 2], 0.05, 0.1],
    [[0, 0.2, 2.1], 0.08, 0.1],
    [[0, 0.75, 3], 0.08, 1.1],
    [[0, 0.8, 3.4], 0.05, 1.2],
  ]),
  ...moved(
    [
      propeller('dark', 1.2),
      turned('light', [
        [-0.1, 0.24],
        [0.3, 0.06],
      ]),
    ],
    ([x, y, z]) => [x, z, -2.7 - y],
  ),
]

/** The flight controller itself, which tells the attitude of whatever carries it. */
const board = [
  beam('frame', [
    [[0, 0, -2.3], 4.6, 0.2],
    [[0, 0, 2.3], 4.6, 0.2],
  ]),
  // An arrow to the nose, and the socket behind.
  beam('front', [
    [[0, 0.2, 1.3], 0.6, 0.2],
    [[0, 0.2, -0.3], 0.6, 0.2],
    [[0, 0.2, -0.3], 2, 0.2],
    [[0, 0.2, -1.9], 0.05, 0.2],
  ]),
  beam('rear', [
    [[0, 0.3, 1.7], 1.2, 0.5],
    [[0, 0.3, 2.5], 1.2, 0.5],
  ]),
  ...[-1.9, 1.9].flatMap((atX) =>
    [-1.9, 1.9].flatMap((atZ) =>
      moved(
        [
          turned('dark', [
            [-0.6, 0.25],
            [0.3, 0.25],
          ]),
        ],
        ([x, y, z]) => [x + atX, y, z + atZ],
      ),
    ),
  ),
]

/** @type {Record<string, Solid[]>} */
const crafts = {
  airplane,
  fallback: board,
  hex_plus: star([0, 60, 120, 180, 240, 300], { propeller: 1.45 }),
  hex_x: star([30, 90, 150, 210, 270, 330], { propeller: 1.45 }),
  quad_atail: slantedTail(-1),
  quad_vtail: slantedTail(1),
  quad_x: star([45, 135, 225, 315]),
  tricopter: star([60, 180, 300]),
  y4: [...star([50, 310]), ...arm([0, 0, 3.2], { coaxial: true })],
  y6: star([60, 180, 300], { coaxial: true }),
}

/** The corners of all triangles, as places in the list of points. @param {Solid} solid */
function skin({ sections }) {
  const points = sections.flat().length
  const corners = points / sections.length
  const last = points - corners
  const triangles = []
  for (let i = 1; i < corners - 1; i++) {
    triangles.push([0, i + 1, i], [last, last + i, last + i + 1])
  }
  for (let start = 0; start < last; start += corners) {
    for (let i = 0; i < corners; i++) {
      const [a, b] = [start + i, start + ((i + 1) % corners)]
      triangles.push([a, b, b + corners], [a, b + corners, a + corners])
    }
  }
  return triangles.flat()
}

/** The file format wants light, not what a screen is told. @param {Colour} colour */
const linear = (colour) =>
  [1, 3, 5].map((at) => {
    const share = parseInt(colours[colour].slice(at, at + 2), 16) / 255
    return Number((((share + 0.055) / 1.055) ** 2.4).toFixed(3))
  })

/** One mesh with a part for each colour, in the terms of glTF. @param {Solid[]} solids */
function encode(solids) {
  const used = [...new Set(solids.map(({ colour }) => colour))]
  /** @type {Point[]} */
  const points = []
  const parts = used.map(() => /** @type {number[]} */ ([]))
  for (const solid of solids) {
    const first = points.length
    parts[used.indexOf(solid.colour)]?.push(...skin(solid).map((corner) => first + corner))
    points.push(...solid.sections.flat())
  }
  const positions = new Float32Array(points.flat())
  const corners = new Uint16Array(parts.flat())
  const data = Buffer.concat([positions, corners].map(({ buffer }) => Buffer.from(buffer)))
  /** @param {(...values: number[]) => number} pick */
  const bound = (pick) =>
    [0, 1, 2].map((axis) => pick(...positions.filter((_, i) => i % 3 === axis)))
  return {
    asset: { version: '2.0' },
    scene: 0,
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0 }],
    meshes: [
      {
        primitives: parts.map((_, i) => ({
          attributes: { POSITION: 0 },
          indices: i + 1,
          material: i,
        })),
      },
    ],
    materials: used.map((colour) => ({
      name: colour,
      pbrMetallicRoughness: { baseColorFactor: [...linear(colour), 1], metallicFactor: 0 },
    })),
    accessors: [
      {
        bufferView: 0,
        componentType: 5126,
        type: 'VEC3',
        count: points.length,
        min: bound(Math.min),
        max: bound(Math.max),
      },
      ...parts.map((part, i) => ({
        bufferView: 1,
        byteOffset: 2 * parts.slice(0, i).flat().length,
        componentType: 5123,
        type: 'SCALAR',
        count: part.length,
      })),
    ],
    bufferViews: [
      { buffer: 0, byteLength: positions.byteLength },
      { buffer: 0, byteOffset: positions.byteLength, byteLength: corners.byteLength },
    ],
    buffers: [
      {
        byteLength: data.length,
        uri: `data:application/octet-stream;base64,${data.toString('base64')}`,
      },
    ],
  }
}

mkdirSync(folder, { recursive: true })
for (const [name, solids] of Object.entries(crafts)) {
  const model = JSON.stringify(encode(solids))
  writeFileSync(new URL(`${name}.gltf`, folder), await format(model, { parser: 'json' }))
}
