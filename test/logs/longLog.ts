import { flightState, gpsFix, gpsHome, quadFields } from './craft'
import { unsigned } from './encodings'
import { writeLog } from './generator'

const megabyte = 2 ** 20

/** A log of so many megabytes: ten seconds of flight again and again, each time later. */
export function longLog(megabytes: number): Uint8Array {
  const lap = { seconds: 10, looptime: 500, intraInterval: 32 }
  const { bytes, frames, rows } = writeLog({
    ...lap,
    fields: quadFields,
    slow: flightState,
    gps: gpsFix,
    home: gpsHome,
    ended: false,
  })
  const starts = frames.filter(({ type }) => type === 'I').map(({ offset }) => offset)
  // Only an I-frame says how late it is; all up to the next one can be used again as it is.
  const stretches = rows
    .filter(([iteration = 0]) => iteration % lap.intraInterval === 0)
    .map(([iteration = 0, time = 0], i) => {
      const start = (starts[i] ?? 0) + 1 + unsigned(iteration).length + unsigned(time).length
      return { iteration, time, rest: bytes.subarray(start, starts[i + 1]) }
    })

  const file = new Uint8Array(megabytes * megabyte)
  file.set(bytes.subarray(0, starts[0]))
  let end = starts[0] ?? 0
  for (let laps = 0; ; laps++) {
    const later = laps * lap.seconds * 1e6
    for (const { iteration, time, rest } of stretches) {
      const start = [73, ...unsigned(iteration + later / lap.looptime), ...unsigned(time + later)]
      if (end + start.length + rest.length > file.length) return file.subarray(0, end)
      file.set(start, end)
      file.set(rest, end + start.length)
      end += start.length + rest.length
    }
  }
}
