import { onScopeDispose } from 'vue'
import { steadyTimeout } from './pause'

/**
 * Named timers. A name lets anybody stop a job that somebody else started: the tab switch ends all
 * repeating jobs, the connection layer ends everything.
 */
export interface Interval {
  name: string
  timer: ReturnType<typeof setInterval> | null
  code: () => unknown
  interval: number
  fired: number
  paused: boolean
  /** On time in a hidden page, too. */
  isSteady: boolean
}

export interface Timeout {
  name: string
  timer: ReturnType<typeof setTimeout>
  timeout: number
}

const intervals: Interval[] = []
const timeouts: Timeout[] = []

/** Takes the first record that fits out of a list. */
function take<T>(list: T[], fits: (record: T) => boolean): T | undefined {
  const at = list.findIndex(fits)
  return at < 0 ? undefined : list.splice(at, 1)[0]
}

function run(job: Interval) {
  job.code()
  job.fired++
}

function stop(job: Interval) {
  clearInterval(job.timer ?? undefined)
  job.timer = null
}

function start(job: Interval) {
  if (job.isSteady) startSteady(job, performance.now())
  else job.timer = setInterval(() => run(job), job.interval)
}

/** Keeps the pace, and drops what fell due while the page was held up. */
function startSteady(job: Interval, last: number) {
  const now = performance.now()
  const next = last + job.interval
  const due = next > now ? next : now + job.interval
  const timer = steadyTimeout(() => {
    if (job.timer !== timer) return
    startSteady(job, due)
    run(job)
  }, due - now)
  job.timer = timer
}

/** Starts a repeating job, in place of the one that has its name. */
export function addInterval(
  name: string,
  code: () => unknown,
  interval: number,
  runFirst = false,
  pace: 'usual' | 'steady' = 'usual',
): Interval {
  removeInterval(name)
  const isSteady = pace === 'steady'
  const job: Interval = { name, timer: null, code, interval, fired: 0, paused: false, isSteady }
  if (runFirst === true) run(job)
  start(job)
  intervals.push(job)
  return job
}

export function removeInterval(name: string): boolean {
  const job = take(intervals, (job) => job.name === name)
  if (job) stop(job)
  return job !== undefined
}

export function pauseInterval(name: string): boolean {
  const job = intervals.find((job) => job.name === name)
  if (!job) return false
  stop(job)
  job.paused = true
  return true
}

export function resumeInterval(name: string): boolean {
  const job = intervals.find((job) => job.name === name && job.paused)
  if (!job) return false
  job.paused = false
  start(job)
  return true
}

/** Ends all repeating jobs but those named; gives how many. */
export function removeAllIntervals(keep: readonly string[] = []): number {
  const ended = intervals.filter((job) => !keep.includes(job.name))
  return ended.filter((job) => removeInterval(job.name)).length
}

/** Starts a one-shot timer. Two may share a name, and both run. */
export function addTimeout(name: string, code: () => unknown, timeout: number): Timeout {
  const record: Timeout = {
    name,
    timeout,
    timer: setTimeout(() => {
      try {
        code()
      } finally {
        take(timeouts, (other) => other === record)
      }
    }, timeout),
  }
  timeouts.push(record)
  return record
}

export function removeTimeout(name: string): boolean {
  const record = take(timeouts, (record) => record.name === name)
  if (record) clearTimeout(record.timer)
  return record !== undefined
}

export function removeAllTimeouts(): number {
  const ended = timeouts.splice(0)
  for (const record of ended) clearTimeout(record.timer)
  return ended.length
}

/** The repeating jobs of one component; they end with it. */
export function useIntervals() {
  const names = new Set<string>()
  const scoped = {
    addInterval(...job: Parameters<typeof addInterval>) {
      names.add(job[0])
      return addInterval(...job)
    },
    removeInterval(name: string) {
      names.delete(name)
      return removeInterval(name)
    },
    pauseInterval,
    resumeInterval,
    removeAllIntervals() {
      for (const name of names) removeInterval(name)
      names.clear()
    },
  }
  onScopeDispose(scoped.removeAllIntervals)
  return scoped
}

/** The one-shot timers of one component; they end with it. */
export function useTimeouts() {
  const names = new Set<string>()
  const scoped = {
    addTimeout(...timer: Parameters<typeof addTimeout>) {
      names.add(timer[0])
      return addTimeout(...timer)
    },
    removeTimeout(name: string) {
      names.delete(name)
      return removeTimeout(name)
    },
    removeAllTimeouts() {
      for (const name of names) while (removeTimeout(name));
      names.clear()
    },
  }
  onScopeDispose(scoped.removeAllTimeouts)
  return scoped
}
