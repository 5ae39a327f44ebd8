import type { TextKeyWith } from '@/shell/i18n'
import type { Calibration } from './calibrationCommands'
import type { CraftLocation } from './localField'

/** What the samples of a guided calibration have come to. */
export type Outcome =
  | { is: 'refused'; reason: string }
  /** Nobody should fly with it: its mean error, in degrees. */
  | { is: 'misfit'; degrees: number; place: CraftLocation }
  /** A wrong place can look right: where the field only dips alike, north is elsewhere. */
  | { is: 'found'; result: Calibration; place: CraftLocation; isPlaceSure: boolean }

/** Where a calibration stands, from its first moment to its last. Its panel is drawn from this. */
export type CalibrationState =
  | { is: 'idle' }
  /** The board tells what it does, and what it takes off. */
  | { is: 'starting' }
  /** It still calibrates from before. */
  | { is: 'busy' }
  /** It was told to calibrate itself, and nothing has been felt yet. */
  | { is: 'waiting' }
  /** The craft is turned about, also after an outcome that is no result. */
  | { is: 'collecting'; outcome?: Outcome }
  /** A result ends it. Another place can show later that the samples are no good. */
  | { is: 'complete'; outcome?: Outcome; isDoubtful: boolean }
  | { is: 'error'; text: TextKeyWith }
