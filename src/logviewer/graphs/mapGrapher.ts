/*
 * Keeps a track map in step with the opened log, the current time and the pilot's settings. The
 * map's module is imported only on `initialize`; until it is there, the setters just remember the
 * log and the time, and the end of loading draws what they left. All of them go through `redraw`,
 * which lays the track anew only when the log or its colouring changed, but places the craft on
 * each call.
 */
import { getFrameNumber } from '@/logviewer/model/frame'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { findHome, findTrack, toPoint } from './flightTrack'
import type { TrackMap } from './trackMap'
import { shareOf } from './view'

/** The map over the graphs. It is loaded when the pilot first shows it. */
export class MapGrapher {
  private readonly settings = useSettingsStore().userSettings
  private loading: Promise<void> | undefined
  private map: TrackMap | undefined
  private log: FlightLog | undefined
  private time = NaN
  /** How the track on the map is coloured; undefined while it is not this log's. */
  private shownByAltitude?: boolean
  private isDestroyed = false

  initialize() {
    // Repeated calls share one load. A failed one is forgotten, so that the next call tries again.
    this.loading ??= this.load().catch((error: unknown) => {
      console.error('The map could not be loaded:', error)
      this.loading = undefined
    })
  }

  private async load() {
    const { createTrackMap } = await import('./trackMap')
    const element = document.getElementById('mapContainer')
    // `destroy` may have run during the import; a map made after it would never be destroyed.
    if (!element || this.isDestroyed) return
    this.map = createTrackMap(element)
    this.redraw()
  }

  /** Takes every log that is opened, also one without GPS: its map is empty. */
  setFlightLog(log: FlightLog) {
    this.log = log
    // Undefined equals neither colouring, so the next `redraw` with a map lays the new log's
    // track.
    this.shownByAltitude = undefined
    this.redraw()
  }

  setCurrentTime(time: number) {
    this.time = time
    this.redraw()
  }

  /** Places the map over graphs of this size, in pixels. */
  resize(width: number, height: number) {
    const { left, top, size } = this.settings.map
    const element = document.getElementById('mapContainer')
    if (!element) return
    // The height too is a share of the width, which keeps the map square: a share of 0.2 in graphs
    // 1000 wide gives 200 by 200.
    Object.assign(element.style, {
      left: `${width * shareOf(left)}px`,
      top: `${height * shareOf(top)}px`,
      width: `${width * shareOf(size)}px`,
      height: `${height * shareOf(size)}px`,
    })
    this.map?.updateSize()
  }

  reset() {
    this.log = undefined
    this.shownByAltitude = undefined
    this.time = NaN
    // Emptied here directly, since `redraw` does nothing without a log.
    this.map?.showTrack([], undefined, false)
    this.map?.placeCraft(undefined)
  }

  destroy() {
    this.isDestroyed = true
    this.map?.destroy()
    this.map = undefined
  }

  private redraw() {
    const { log, map, settings, time } = this
    if (!log || !map) return
    // An unset setting must become false: left undefined, it would equal the mark for "not drawn
    // yet" and the track would not be laid.
    const isByAltitude = settings.mapTrailAltitudeColored === true
    if (isByAltitude !== this.shownByAltitude) {
      const track = findTrack(log)
      map.showTrack(track, findHome(log), isByAltitude)
      document.getElementById('mapContainer')?.classList.toggle('no-gps-data', track.length === 0)
      this.shownByAltitude = isByAltitude
    }

    const frame = log.getCurrentFrameAtTime(time)?.current
    const value = (name: string) =>
      frame ? getFrameNumber(frame, log.getMainFieldIndexByName(name)) : 0
    const craft = toPoint(value('GPS_coord[0]'), value('GPS_coord[1]'))
    // Tenths of a degree, so 1234 is 123.4; NaN becomes 0.
    map.placeCraft(craft, value('GPS_ground_course') / 10 || 0)
  }
}
