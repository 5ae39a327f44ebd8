/*
 * Pins the exact text of the CSV and GPX exports for tiny blocks of frames, including the line
 * breaks by which head, rows and end fit together.
 */
import { expect, test } from 'vitest'
import { csvHead, csvRows, gpxEnd, gpxHead, gpxPoints } from './logTexts'

test('a CSV file keeps what a name holds, and says NaN where nothing was recorded', () => {
  const settings = { 'Craft name': '5" Racer', looptime: 125, rates: [1, 2], empty: '' }
  const values = Float64Array.of(1, 0.5, 2, NaN, 1e21, 1e-7)
  expect(csvHead(settings, ['time', 'gyroADC[0]']) + csvRows({ values, width: 2 })).toBe(
    `"Craft name","5"" Racer"
"looptime",125
"rates","1,2"
"empty",""
"time","gyroADC[0]"
1,0.5
2,NaN
1e+21,1e-7`,
  )
})

test('a GPX track leaves out what is no position yet', () => {
  const clockStart = Date.parse('2024-05-01T12:00:00.000+00:00')
  // Four numbers make a frame. The first has zero coordinates and the second is turned down by
  // toPoint, so one point remains. Its 250,999 microseconds are 250.999 ms, rounded down to .250.
  const values = Float64Array.of(
    1,
    0,
    0,
    0,
    2,
    5000,
    -3000,
    255,
    250_999,
    -338_567_844,
    1_512_152_967,
    255,
  )
  const point = gpxPoints({ values, width: 4, clockStart })
  expect(point).toBe(
    '<trkpt lat="-33.8567844" lon="151.2152967"><ele>25.5</ele>' +
      '<time>2024-05-01T12:00:00.250Z</time></trkpt>\n',
  )
  const lines = (gpxHead + gpxEnd).split('\n')
  expect(lines.slice(-4)).toEqual(['      ', '    </trkseg>', '  </trk>', '</gpx>'])
})

test('a GPX track is cut where the recorder paused', () => {
  const place = [-338_567_844, 1_512_152_967, 255]
  // The steps of one second keep the track whole, while the three seconds between 1 and 4 cut it.
  const values = Float64Array.of(...[0, 1, 4, 5].flatMap((second) => [second * 1e6, ...place]))
  const text = gpxPoints({ values, width: 4, clockStart: 0 })
  expect(text.replaceAll(/<trkpt.*<\/trkpt>/g, '*')).toBe('*\n*\n</trkseg>\n<trkseg>*\n*\n')
})
