/*
 * Answers each track block sent to this worker with its GPX points.
 */
import { answerExport } from './exportWorker'
import { gpxPoints } from './logTexts'

answerExport(gpxPoints)
