/*
 * Answers each block of frames sent to this worker with its CSV rows.
 */
import { answerExport } from './exportWorker'
import { csvRows } from './logTexts'

answerExport(csvRows)
