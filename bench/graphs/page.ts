/*
 * Draws a generated flight log on a canvas as large as the window and times it. open must run
 * before play, since it makes the grapher that play draws with. play sets the zoom and hands
 * measure a function that draws one round; measure returns the medians of 15 rounds.
 */
import { createPinia, setActivePinia } from 'pinia'
import { GraphConfig } from '@/logviewer/graphs/graphConfig'
import { Grapher } from '@/logviewer/graphs/grapher'
import { FlightLog } from '@/logviewer/model/flightLog'
import { longLog } from '../../test/logs/longLog'

/** What the graphs benchmark runs in its page. */

const panes = [
  { label: 'Gyros', names: ['gyroADC', 'gyroUnfilt'], max: 200 },
  { label: 'PIDs', names: ['axisP'], max: 150 },
  { label: 'Setpoint', names: ['setpoint'], max: 500 },
]

const canvas = document.createElement('canvas')
let grapher: Grapher

/** Opens a log of so many megabytes in three panes with twelve pens. */
export function open(megabytes: number) {
  setActivePinia(createPinia())
  document.body.append(canvas)
  const log = new FlightLog(longLog(megabytes))
  log.openLog(0)
  const config = new GraphConfig()
  grapher = new Grapher(log, config, canvas)
  grapher.resize(innerWidth, innerHeight)
  // gyroADC and gyroUnfilt give six curves, axisP and setpoint three each: twelve in all.
  config.adaptGraphs(
    log,
    panes.map(({ label, names, max }) => ({
      label,
      fields: names.flatMap((name) =>
        [0, 1, 2].map((axis) => ({
          name: `${name}[${axis}]`,
          curve: { power: 1, MinMax: { min: -max, max } },
        })),
      ),
    })),
  )
}

/**
 * A frame's callbacks run before it is painted. The message sent from there arrives as a task of
 * its own, after that frame's rendering.
 */
const afterPaint = () =>
  new Promise((done) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = done
    requestAnimationFrame(() => port2.postMessage(undefined))
  })

const median = (values: number[]) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? NaN

/** The milliseconds that a drawing's script takes, and until its picture is there. */
async function measure(draw: (round: number) => void) {
  const script: number[] = []
  const picture: number[] = []
  for (let round = 0; round < 15; round++) {
    // Each round starts from a frame callback, so that all have the same distance to the next
    // frame.
    await new Promise(requestAnimationFrame)
    const start = performance.now()
    draw(round)
    script.push(performance.now() - start)
    await afterPaint()
    picture.push(performance.now() - start)
  }
  return { script: median(script), picture: median(picture) }
}

/** Plays a window of so many seconds. */
export function play(seconds: number) {
  grapher.setGraphZoom(1 / seconds)
  // In microseconds: one second starts at 3.5e6, 100 seconds at 53e6. Each round then moves on by
  // 16 ms, so no two ask for the same moment.
  const start = 3e6 + (seconds / 2) * 1e6
  return measure((round) => grapher.render(start + round * 16_000))
}
