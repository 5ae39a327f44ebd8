/**
 * The drawing objects of the graph view, as far as the stores use them; the classes themselves know
 * far more.
 */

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

export interface GraphConfig {
  selectedFieldName: string | null
  selectedGraphIndex: number
  selectedFieldIndex: number
  highlightGraphIndex: number | null
  highlightFieldIndex: number | null
  getGraphs(): GraphEntry[]
  isGraphFieldHidden(graphIndex: number, fieldIndex: number): boolean
  toggleGraphField(graphIndex: number, fieldIndex: number): void
}

/** Shows the part of the log that becomes a video. */
export interface MarkedRegion {
  setInTime(time: number | null): void
  setOutTime(time: number | null): void
}

export interface Grapher extends MarkedRegion {
  setDrawAnalyser(shown: boolean, forComparison?: boolean): void
  hasMultiSpectrumAnalyser(): boolean
  setAnalyser(fullscreen: boolean): void
}

export type SeekBar = MarkedRegion

export interface MapGrapher {
  initialize(): void
}
