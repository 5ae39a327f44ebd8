import { writeLog, type LogPlan, type MainField } from './generator'

/**
 * A craft whose rate loop is known by its formula: an integrator that crosses 1 at `crossoverHz`,
 * behind a dead time. Its phase margin is 90 degrees less what the dead time turns at the crossover.
 */
export const loop = { crossoverHz: 20, deadTimeMs: 4 }
export const phaseMargin = 90 - (360 * loop.crossoverHz * loop.deadTimeMs) / 1000

const axisSeconds = 4
const stepsPerMs = 8

/** Degrees per second: a tone that climbs from 2 to 150 Hz. */
const chirp = (seconds: number) => {
  const climb = (150 - 2) / axisSeconds
  return 200 * Math.sin(2 * Math.PI * (2 * seconds + (climb / 2) * seconds * seconds))
}

/** What the setpoint asks for, and what the craft does, for each millisecond. */
export function fly(wish: (seconds: number) => number, seconds = axisSeconds) {
  const dt = 1 / (1000 * stepsPerMs)
  const delay = loop.deadTimeMs * stepsPerMs
  const errors: number[] = []
  const setpoint: number[] = []
  const gyro: number[] = []
  let rate = 0
  for (let i = 0; i < seconds * 1000 * stepsPerMs; i++) {
    const wanted = wish(i * dt)
    if (i % stepsPerMs === 0) {
      setpoint.push(wanted)
      gyro.push(rate)
    }
    errors.push(wanted - rate)
    rate += 2 * Math.PI * loop.crossoverHz * dt * (errors[i - delay] ?? 0)
  }
  return { setpoint, gyro }
}

/** A flight in which one axis after the other is shaken, with a second of peace before each. */
export function chirpLog(plan: Partial<LogPlan> = {}, shaken = [0, 1, 2]) {
  const flight = fly(chirp)
  const { looptime = 1000 } = plan
  const period = axisSeconds + 1
  const phaseOf = (iteration: number) => {
    const millisecond = Math.floor((iteration * looptime) / 1000)
    return {
      axis: shaken[Math.floor(millisecond / (1000 * period))] ?? -1,
      millisecond: (millisecond % (1000 * period)) - 1000,
    }
  }
  const signal = (name: string, values: number[]) =>
    [0, 1, 2].map((axis): MainField => {
      const value = ({ iteration }: { iteration: number }) => {
        const phase = phaseOf(iteration)
        return phase.axis === axis ? Math.round((values[phase.millisecond] ?? 0) * 10) : 0
      }
      return { name: `${name}[${axis}]`, intra: [0, 0], inter: [1, 0], value }
    })
  const debug = [0, 1, 2, 3].map((n): MainField => {
    const value = ({ iteration }: { iteration: number }) => (n === 1 ? phaseOf(iteration).axis : 0)
    return { name: `debug[${n}]`, intra: [0, 0], inter: [1, 0], value }
  })
  return writeLog({
    seconds: shaken.length * period,
    looptime,
    fields: [...signal('setpoint', flight.setpoint), ...signal('gyroADC', flight.gyro), ...debug],
    slow: {
      fields: [
        {
          name: 'flightModeFlags',
          coding: [0, 1],
          value: ({ iteration }) => (phaseOf(iteration).millisecond >= 0 ? 64 : 0),
        },
      ],
      every: 0,
    },
    ...plan,
    headers: {
      blackbox_high_resolution: 1,
      'Firmware API version': '1.47.0',
      debug_mode_name: 'CHIRP',
      rollPID: '45,80,40',
      pitchPID: '47,84,46',
      yawPID: '45,80,0',
      simplified_pi_gain: 110,
      chirp_frequency_start_deci_hz: 20,
      chirp_frequency_end_deci_hz: 1500,
      ...plan.headers,
    },
  }).bytes
}
