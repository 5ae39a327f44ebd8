import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { ExpoLookupCurve } from '@/logviewer/graphs/expoLookupCurve'
import { FlightLog } from '@/logviewer/model/flightLog'
import { spectrumTypes } from '@/logviewer/spectrum/spectrumData'
import { SpectrumDataLoader } from '@/logviewer/spectrum/spectrumDataLoader'
import { longLog } from '../test/logs/longLog'
import { type Bench, milliseconds } from './measure'

// 300 s at 2 kHz, which is as much as the analyser takes.
const log = new FlightLog(longLog(50))
log.openLog(0)
setFlagsFromString('--expose-gc')
const collectGarbage: () => void = runInNewContext('gc')

const shown = [
  ...[0, 1, 2].flatMap((i) => [`gyroADC[${i}]`, `gyroUnfilt[${i}]`, `axisD[${i}]`]),
  ...[0, 1, 2, 3].map((i) => `motor[${i}]`),
]
const fields = shown.map((name) => log.getMainFieldIndexByName(name) ?? NaN)
const loader = new SpectrumDataLoader(
  log,
  () => true,
  () => fields,
)
const curve = new ExpoLookupCurve(0, 1, 500, 1)
function analyse(pen: number, type: (typeof spectrumTypes)[keyof typeof spectrumTypes]) {
  loader.setDataBuffer(fields[pen] ?? NaN, curve, shown[pen] ?? '')
  return loader.load(type)
}

const used = () => {
  collectGarbage()
  const { heapUsed, external } = process.memoryUsage()
  return (heapUsed + external) / 2 ** 20
}
const before = used()
const benches: Bench[] = [
  {
    title: 'First spectrum of 300 s',
    unit: 'ms',
    bar: 2500,
    run: () => milliseconds(() => analyse(0, spectrumTypes.FREQUENCY)),
  },
  {
    title: 'Memory that it keeps',
    unit: 'MB',
    bar: 200,
    run: () => used() - before,
  },
  {
    title: 'Spectrum of another pen',
    unit: 'ms',
    bar: 500,
    run: () => milliseconds(() => analyse(4, spectrumTypes.FREQUENCY)),
  },
  {
    title: 'Heat map against throttle',
    unit: 'ms',
    bar: 700,
    run: () => milliseconds(() => analyse(4, spectrumTypes.FREQ_VS_THROTTLE)),
  },
  {
    title: 'Density map against throttle',
    unit: 'ms',
    bar: 700,
    run: () => milliseconds(() => analyse(4, spectrumTypes.PSD_VS_THROTTLE)),
  },
]
export default benches
