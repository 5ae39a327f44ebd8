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
