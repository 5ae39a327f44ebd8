/*
 * Answers each export request with the CSV text of its spectrum.
 */
import { answerExport } from '@/logviewer/exports/exportWorker'
import { writeSpectrumCsv } from './spectrumCsv'

answerExport(writeSpectrumCsv)
