/*
 * Turns rows of numbers into the bytes of a flight log. The constructor writes the settings and
 * field definitions as header lines, and each later call appends one frame. A field is stored as
 * its difference from a prediction, which comes from earlier frames, the settings or the same row.
 * Frames must therefore be written in the order in which they will be read.
 */
import { encoded, groupSize } from './encodings'

/** What a field is predicted from, and how the difference is written. */
export type Coding = readonly [predictor: number, encoding: number]

/** The fields of each type of frame. */
export type Definitions = Record<'I' | 'P' | 'S' | 'G' | 'H', { name: string; coding: Coding }[]>

export const startMarker = 'H Product:Blackbox flight data recorder by Evander Whitlocke\n'

const INCREMENT = 6
const NO_BYTES = 9

export const textBytes = (text: string) => Array.from(text, (letter) => letter.charCodeAt(0))

function headerText(settings: Record<string, string | number>, definitions: Definitions): string {
  const lines = Object.entries(settings)
  for (const [type, fields] of Object.entries(definitions)) {
    // Without these lines a reader finds no definition for the type.
    if (fields.length === 0) continue
    // P-frames have the names of the I-frames.
    if (type !== 'P') lines.push([`Field ${type} name`, fields.map(({ name }) => name).join()])
    lines.push([`Field ${type} signed`, fields.map(() => 1).join()])
    lines.push([`Field ${type} predictor`, fields.map(({ coding }) => coding[0]).join()])
    lines.push([`Field ${type} encoding`, fields.map(({ coding }) => coding[1]).join()])
  }
  return startMarker + lines.map(([name, value]) => `H ${name}:${value}\n`).join('')
}

/** Writes a header and then frame after frame, and knows what each is predicted from. */
export class Recorder {
  readonly bytes: number[]
  /** Where each frame begins. */
  readonly frames: { type: string; offset: number }[] = []
  /**
   * These hold the caller's own arrays, not copies, so a row must not be changed once it is
   * written.
   */
  private previous: number[] = []
  private beforePrevious: number[] = []
  private home: number[] = []

  constructor(
    private readonly settings: Record<string, string | number>,
    private readonly definitions: Definitions,
  ) {
    this.bytes = textBytes(headerText(settings, definitions))
  }

  /** Fields that take no bytes get the value that they are predicted to have, in `values` too. */
  write(type: keyof Definitions, values: number[]) {
    const codings = this.definitions[type].map(({ coding }) => coding)
    const encodings = codings.map(([, encoding]) => encoding)
    const content: number[] = []
    for (let first = 0; first < codings.length;) {
      const [predictor, encoding] = codings[first] ?? [0, 0]
      if (predictor === INCREMENT || encoding === NO_BYTES) {
        // Filled in field by field, so that later fields can be predicted from this one.
        values[first] = this.predicted(codings, first, values)
        first++
        continue
      }
      // A group may reach past the last field; a reader drops what stands there.
      const group = Array.from({ length: groupSize(encodings.slice(first)) }, (_, i) => {
        const value = values[first + i]
        return value === undefined ? 1 : value - this.predicted(codings, first + i, values)
      })
      content.push(...encoded(encoding, group, Number(this.settings['Data version'] ?? 2)))
      first += group.length
    }
    this.append(type, content)

    if (type === 'H') this.home = values
    if (type !== 'I' && type !== 'P') return
    // An I-frame starts the history afresh. With both rows equal, predictor 2 gives 2v - v = v,
    // and so does the average.
    this.beforePrevious = type === 'I' ? values : this.previous
    this.previous = values
  }

  writeEvent(code: number, payload: number[]) {
    this.append('E', [code, ...payload])
  }

  private append(type: string, content: number[]) {
    // Taken before the marker is added, so the offset points at the marker itself.
    this.frames.push({ type, offset: this.bytes.length })
    this.bytes.push(...textBytes(type), ...content)
  }

  private predicted(codings: Coding[], field: number, values: number[]): number {
    const { previous, beforePrevious, settings } = this
    const [last = 0, secondLast = 0] = [previous[field], beforePrevious[field]]
    switch (codings[field]?.[0]) {
      case 1:
        return last
      case 2:
        return 2 * last - secondLast
      case 3:
        // Rounds towards zero: -3 and -2 give -2.
        return Math.trunc((last + secondLast) / 2)
      case 4:
        return Number(settings.minthrottle)
      case 5:
        // P-frames share the I-frame's field order, so the index found there fits both.
        return values[this.definitions.I.findIndex(({ name }) => name === 'motor[0]')] ?? 0
      case INCREMENT:
        // Grows by as much as the first field did: from 32 to 34 adds 2. For the first field
        // itself this returns the value passed in.
        return last + (values[0] ?? 0) - (previous[0] ?? 0)
      case 7:
        // Of two neighbouring fields with this predictor, the first takes home value 0 and the
        // second value 1.
        return this.home[codings[field - 1]?.[0] === 7 ? 1 : 0] ?? 0
      case 8:
        return 1500
      case 9:
        return Number(settings.vbatref)
      case 10:
        return previous[1] ?? 0
      case 11:
        // Keeps the first number of a list: "48,2047" gives 48.
        return parseInt(String(settings.motorOutput))
      default:
        return 0
    }
  }
}
