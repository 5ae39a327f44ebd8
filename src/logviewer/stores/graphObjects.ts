import type { ExpoLookupCurve } from '@/logviewer/graphs/expoLookupCurve'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { AnalyserController } from '@/logviewer/spectrum/analyserController'

/** One drawn field. */
export interface Pen {
  name: string
  /** −1 asks for a colour of the palette. */
  color?: string | number
  curve?: { power?: number; steps?: number; MinMax?: { min: number; max: number } }
  /** In microseconds. */
  smoothing?: number
  lineWidth?: number
  default?: { smoothing?: number; power?: number; MinMax?: { min: number; max: number } }
  friendlyName?: string
}

/** One pane of the graph view. */
export interface GraphEntry {
  label: string
  height?: number
  fields: Pen[]
}

/** Shows the part of the log that becomes a video. */
export interface MarkedRegion {
  setInTime(time: number | null): void
  setOutTime(time: number | null): void
}

/** The spectrum analyser, as far as the graphs drive it. */
export interface Analyser extends MarkedRegion {
  plotSpectrum(fieldIndex: number, curve: ExpoLookupCurve, fieldName: string | null): void
  prepareSpectrumForComparison(): void
  removeImportedSpectrums(): void
  isMultiSpectrum(): boolean
  setFullscreen(fullscreen: boolean): void
  resize(): void
  destroy(): void
}

/** Makes the analyser of an open log; without one, the graphs do without. */
export function createAnalyser(
  log: FlightLog,
  graphCanvas: HTMLCanvasElement,
  analyserCanvas: HTMLCanvasElement,
): Analyser | undefined {
  try {
    return new AnalyserController(log, graphCanvas, analyserCanvas)
  } catch (error) {
    console.error('Failed to create analyser... error:', error)
    return undefined
  }
}
