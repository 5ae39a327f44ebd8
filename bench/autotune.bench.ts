import { analyzeChirpLog } from '@/autotune/analysis'
import { splitLogSegments } from '@/autotune/chirpLog'
import { chirpLog } from '../test/logs/chirp'
import { joined } from '../test/logs/generator'
import { longLog } from '../test/logs/longLog'
import { type Bench, milliseconds } from './measure'

/** Thirteen chirps of 4 s at 4 kHz, with a second between them. */
const log = chirpLog({ looptime: 250 }, [0, 1, 2, 0, 1, 2, 0, 1, 2, 0, 1, 2, 0])

/** Seconds to find the chirps in a file, and to analyse them. */
async function analysing(file: Uint8Array): Promise<number> {
  const analyse = () => {
    for (const segment of splitLogSegments(file)) {
      try {
        analyzeChirpLog(file, segment, 60)
      } catch {
        // A log without a chirp is passed over.
      }
    }
  }
  return (await milliseconds(analyse)) / 1000
}

const benches: Bench[] = [
  {
    title: 'Autotune: 65 s at 4 kHz read and analysed',
    unit: 's',
    bar: 1.5,
    run: () => analysing(log),
  },
  {
    title: 'Autotune: the same behind 90 MB of other logs',
    unit: 's',
    bar: 3,
    run: () => analysing(joined([longLog(90), log])),
  },
]
export default benches
