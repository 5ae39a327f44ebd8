/**
 * The values of one main frame by main field index: 0 is the loop iteration, 1 the time in
 * microseconds. Slow and GPS values that the log had not given yet are NaN.
 */
export type Frame = Float64Array

/** The value of a field: null before the log gave one, undefined when the log lacks the field. */
export function getFrameValue(frame: Frame, index: number | undefined): number | null | undefined {
  const value = index === undefined ? undefined : frame[index]
  return Number.isNaN(value) ? null : value
}

/** The same as a number to calculate with: 0 before the log gave one. */
export const getFrameNumber = (frame: Frame, index: number | undefined): number =>
  Number(getFrameValue(frame, index))

/** `name[0]`, `name[1]` ..., or from another number on. */
export const numbered = (name: string, count: number, first = 0): string[] =>
  Array.from({ length: count }, (_, i) => `${name}[${first + i}]`)

/** Indexes of those of `name[0]`, `name[1]` ... that a log has. */
export function findFields(
  indexes: ReadonlyMap<string, number>,
  name: string,
  count: number,
): number[] {
  const found = numbered(name, count).map((field) => indexes.get(field))
  return found.filter((index) => index !== undefined)
}

/** Roll, pitch and yaw, or X, Y and Z. */
export type Triple = readonly [number, number, number]

/** Indexes of the three fields of a name, when the log has them all. */
export function findTriple(indexes: ReadonlyMap<string, number>, name: string): Triple | undefined {
  const [x, y, z] = findFields(indexes, name, 3)
  return x === undefined || y === undefined || z === undefined ? undefined : [x, y, z]
}

export const readTriple = (frame: Frame, [x, y, z]: Triple): Triple => [
  frame[x] ?? 0,
  frame[y] ?? 0,
  frame[z] ?? 0,
]
