import type { MainField, Moment } from './generator'
import type { Coding } from './recorder'

/**
 * Fields that make a log use each encoding in each of its layouts, and each predictor. Their values
 * jump about without sense.
 */

/** Whole numbers of up to so many bits, of which the small ones are as frequent as the large. */
const jumping =
  (bits: number) =>
  ({ random }: Moment) => {
    const size = 2 ** (bits * random() ** 2)
    return Math.trunc((2 * random() - 1) * size)
  }

const ANY = 99

/** Of a group, only the first field's encoding is asked; the others then name one that no reader has. */
const groups: { encodings: number[]; bits: number; predictors: number[] }[] = [
  { encodings: [1], bits: 10, predictors: [11] },
  { encodings: [0], bits: 28, predictors: [0, 1, 2, 3, 4, 5, 8, 9, 10] },
  { encodings: [1], bits: 28, predictors: [4, 11] },
  { encodings: [3], bits: 10, predictors: [0, 1, 2, 3, 5, 8, 9] },
  { encodings: [6], bits: 20, predictors: [0, 0, 1, 2, 3, 4, 5, 8, 9] },
  { encodings: [9], bits: 0, predictors: [1, 8] },
  { encodings: [6], bits: 20, predictors: [0] },
  { encodings: [7, ANY, ANY], bits: 28, predictors: [0, 0, 0, 1, 2, 3, 4, 5, 8] },
  { encodings: [8, ANY, ANY, ANY], bits: 12, predictors: [0, 0, 0, 0, 1, 2, 3, 4] },
  { encodings: [0], bits: 0, predictors: [6] },
  // The last field's group reaches two places past the end of the frame.
  { encodings: [10, ANY, ANY], bits: 28, predictors: [0, 0, 0, 3, 1, 9, 0] },
]

/** I-frames stand alone: whatever leans on earlier frames is written whole there. */
const standingAlone = [0, 4, 5, 8, 9, 11]

const named = ['motor[0]', 'rcCommand[0]', 'rcCommand[1]', 'rcCommand[2]']

export const everyCoding: MainField[] = groups
  .flatMap(({ encodings, bits, predictors }) =>
    predictors.map((predictor, i) => {
      const inter: Coding = [predictor, encodings[i % encodings.length] ?? 0]
      const intra: Coding = [standingAlone.includes(predictor) ? predictor : 0, inter[1]]
      return { intra, inter, value: jumping(bits) }
    }),
  )
  .map((field, i) => ({ ...field, name: named[i] ?? `debug[${i}]` }))
