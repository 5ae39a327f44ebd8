import { shortPause, toPoint } from '@/logviewer/graphs/flightTrack'

/** The files that a log is exported to, each as what stands before its frames, their text, and its end. */

/** Frames as one block of numbers, one behind the other. */
export interface FrameBlock {
  values: Float64Array
  /** The numbers of one frame. */
  width: number
}

const quoted = (value: unknown) => `"${cellText(value).replaceAll('"', '""')}"`

function cellText(value: unknown): string {
  if (value === undefined || value === null || value === false) return ''
  if (Array.isArray(value)) return value.map(cellText).join()
  return typeof value === 'object' ? Object.values(value).map(cellText).join(':') : String(value)
}

/** The settings of the flight, and the names of the columns. */
export function csvHead(settings: object, fieldNames: readonly string[]): string {
  const lines = Object.entries(settings).map(
    ([name, value]) => `${quoted(name)},${typeof value === 'number' ? value : quoted(value)}`,
  )
  return `${lines.join('\n')}\n${fieldNames.map(quoted).join()}`
}

/** Each frame in a line of its own, behind the line before. */
export function csvRows({ values, width }: FrameBlock): string {
  const rows: string[] = []
  for (let start = 0; start < values.length; start += width) {
    rows.push(`\n${values.subarray(start, start + width).join()}`)
  }
  return rows.join('')
}

const gpx = 'http://www.topografix.com/GPX'

export const gpxHead = `<?xml version="1.0" encoding="UTF-8"?>
<gpx xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance" xmlns="${gpx}/1/1" xsi:schemaLocation="${gpx}/1/1 ${gpx}/1/1/gpx.xsd ${gpx}/gpx_style/0/2 ${gpx}/gpx_style/0/2/gpx_style.xsd" xmlns:gpx_style="${gpx}/gpx_style/0/2"${' '}
  version="1.1"${' '}
  creator="Dravolinex App">
  <metadata>
    <author>
      <name>Dravolinex App</name>
    </author>
  </metadata>
  <trk>
    <trkseg>
      `
export const gpxEnd = `
    </trkseg>
  </trk>
</gpx>`

/** The fields that a track is made of, in the order of its block. */
export const gpxFields = ['time', 'GPS_coord[0]', 'GPS_coord[1]', 'GPS_altitude']

export interface TrackBlock extends FrameBlock {
  /** When the recorder's clock started, in milliseconds since 1970: long before the flight. */
  clockStart: number
}

export function gpxPoints({ values, width, clockStart }: TrackBlock): string {
  const points: string[] = []
  let last = Infinity
  for (let start = 0; start < values.length; start += width) {
    const [time = 0, latitude = 0, longitude = 0, altitude = 0] = values.subarray(start, start + 4)
    // Nobody knows which way the craft flew while the recorder paused.
    if (time - last > shortPause) points.push('</trkseg>\n<trkseg>')
    last = time
    const point = toPoint(latitude, longitude, altitude)
    // Before the first fix there is no position.
    if (!latitude || !longitude || !point) continue
    const moment = new Date(Math.floor(clockStart + time / 1000)).toISOString()
    points.push(
      `<trkpt lat="${point.latitude}" lon="${point.longitude}">` +
        `<ele>${point.altitude}</ele><time>${moment}</time></trkpt>\n`,
    )
  }
  return points.join('')
}
