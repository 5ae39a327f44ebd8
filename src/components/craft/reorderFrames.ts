import { degToRad } from '@/shell/utilities'

/**
 * The frames whose motor outputs can be put in order on a drawing. Lengths are parts of its size; x
 * runs to the right and y backwards from its centre.
 */

export interface MotorPosition {
  x: number
  y: number
  /** It shares its arm with another one. */
  side?: 'top' | 'bottom'
}
type Point = readonly [x: number, y: number]

export interface ReorderFrame {
  PropRadius: number
  /** In the firmware's order. */
  Motors: MotorPosition[]
  /** Each a line through these points. */
  arms: Point[][]
}

export const ArmWidth = 0.1

const at = (...points: Point[]): MotorPosition[] => points.map(([x, y]) => ({ x, y }))
const top = (x: number, y: number): MotorPosition => ({ x, y, side: 'top' })
const bottom = (x: number, y: number): MotorPosition => ({ x, y, side: 'bottom' })

const radius = 0.35
const onCircle = (...degrees: number[]) =>
  at(
    ...degrees.map((angle): Point => {
      const radians = degToRad(angle)
      return [radius * Math.cos(radians), radius * Math.sin(radians)]
    }),
  )
const flatOcto = (offset: number) =>
  onCircle(...[-90, 0, 90, 180, -45, 45, 135, -135].map((angle) => offset + angle))

/** Arms from motor to motor, by their numbers. */
const between =
  (...pairs: [from: number, to: number][]) =>
  (motors: MotorPosition[]) =>
    pairs.map((pair) => pair.map((number) => pointOf(motors, number)))

function pointOf(motors: MotorPosition[], number: number): Point {
  const { x, y } = motors[number - 1] ?? { x: 0, y: 0 }
  return [x, y]
}

/** The tail runs straight to the line between the two motors in front. */
const withTail =
  (front: [from: number, to: number]) =>
  (motors: MotorPosition[]): Point[][] => {
    const [x, y] = pointOf(motors, 1)
    const [, frontY] = pointOf(motors, front[1])
    return [
      ...between(front)(motors),
      [
        [x, y],
        [x, frontY],
      ],
    ]
  }

/** Two motors at the tail, on arms that meet before or behind them. */
const splitTail =
  (meeting: number) =>
  (motors: MotorPosition[]): Point[][] => {
    const joint: Point = [0, meeting * pointOf(motors, 1)[1]]
    return [
      [pointOf(motors, 1), joint, pointOf(motors, 3)],
      [joint, [0, pointOf(motors, 2)[1]]],
      [pointOf(motors, 2), pointOf(motors, 4)],
    ]
  }

const frame = (
  PropRadius: number,
  Motors: MotorPosition[],
  arms: (motors: MotorPosition[]) => Point[][],
): ReorderFrame => ({ PropRadius, Motors, arms: arms(Motors) })

const cross = between([1, 4], [2, 3])
const star = between([1, 4], [2, 3], [5, 6])
const eight = between([1, 3], [2, 4], [5, 7], [6, 8])
const [a, b] = [0.28, 0.3]

export const reorderFrames: Readonly<Record<string, ReorderFrame>> = {
  'Quad X': frame(0.2, at([a, a], [a, -a], [-a, a], [-a, -a]), cross),
  'Quad X 1234': frame(0.2, at([-a, -a], [a, -a], [a, a], [-a, a]), between([1, 3], [4, 2])),
  'Quad +': frame(0.15, at([0, 0.32], [0.32, 0], [-0.32, 0], [0, -0.32]), cross),
  Tricopter: frame(0.15, at([0, b], [b, -b], [-b, -b]), withTail([2, 3])),
  'Hex +': frame(0.14, onCircle(30, -30, 150, -150, -90, 90), star),
  'Hex X': frame(0.14, onCircle(60, -60, 120, -120, 0, 180), star),
  'Octo Flat +': frame(0.1, flatOcto(-45), eight),
  'Octo Flat X': frame(0.1, flatOcto(-67.5), eight),
  'Octo X8': frame(
    0.12,
    [
      top(0.2, 0.2),
      top(0.2, -0.2),
      top(-0.2, 0.2),
      top(-0.2, -0.2),
      bottom(a, a),
      bottom(a, -a),
      bottom(-a, a),
      bottom(-a, -a),
    ],
    cross,
  ),
  Bicopter: frame(0.2, at([-0.35, 0], [0.35, 0]), between([1, 2])),
  'V-tail Quad': frame(0.15, at([0.21, 0.21], [b, -b], [-0.21, 0.21], [-b, -b]), splitTail(1.3)),
  'A-tail Quad': frame(0.15, at([-0.21, 0.21], [b, -b], [0.21, 0.21], [-b, -b]), splitTail(0.7)),
  Y4: frame(
    0.15,
    [top(0, 0.21), { x: b, y: -b }, bottom(0, 0.33), { x: -b, y: -b }],
    withTail([2, 4]),
  ),
  Y6: frame(
    0.15,
    [
      top(0, 0.21),
      top(0.21, -0.21),
      top(-0.21, -0.21),
      bottom(0, 0.33),
      bottom(0.33, -0.33),
      bottom(-0.33, -0.33),
    ],
    withTail([2, 3]),
  ),
}

/** The motor at a point; of a pair, the upper one. -1 where there is none. */
export function motorAt({ Motors, PropRadius }: ReorderFrame, x: number, y: number): number {
  const near = Motors.map((motor, index) => ({
    index,
    side: motor.side,
    distance: Math.hypot(motor.x - x, motor.y - y),
  }))
    .filter(({ distance }) => distance < PropRadius)
    .sort((one, other) => one.distance - other.distance)
  return (near.find(({ side }) => side === 'top') ?? near[0])?.index ?? -1
}

/**
 * The outputs in their new order. `seen` tells at which position each motor was seen to turn, by the
 * order that holds now.
 */
export const newOutputOrder = (seen: readonly number[], order: readonly number[]): number[] =>
  seen.map((_, position) => order[seen.indexOf(position)] ?? position)
