import { computeFlightWindow } from '@/components/tabs/preflight/flightWindow'
import { type Bench, milliseconds } from './measure'

const days = 50

/** Each day at another place, as nothing is kept from one to the next but the clock of the zone. */
const light = () => {
  for (let i = 0; i < days; i++) computeFlightWindow(i, 13.4, '2026-06-21', 'Europe/Berlin')
}

const bench: Bench = {
  title: 'The light of a day',
  unit: 'ms',
  bar: 10,
  run: async () => (await milliseconds(light)) / days,
}
export default bench
