// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { Grapher } from '@/logviewer/graphs/grapher'
import { FlightLog } from '@/logviewer/model/flightLog'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import { usePlaybackStore } from '@/logviewer/stores/playback'
import { frame, smallLog } from '@/logviewer/../../test/logs/smallLog'
import * as playback from './playback'

// Checks where the playhead goes, with and without a video, by calling the playback functions and
// reading the stores afterwards. The tests start from new stores, a log of five frames between 10
// and 13 seconds and a stub for the grapher. Animation frames are faked, so nothing is drawn until
// a test advances the clock. The flags inside the playback module outlive a test, so one that
// borrows the viewer must give it back.
vi.useFakeTimers({ toFake: ['requestAnimationFrame', 'performance', 'setTimeout'] })

const second = 1_000_000
const render = vi.fn()

beforeEach(() => {
  setActivePinia(createPinia())
  render.mockReset()
  const log = useBlackboxLogStore()
  // The gaps are uneven, so a step by frame lands elsewhere than a step by a fixed time.
  const times = [10, 10.5, 11, 12, 13].map((seconds) => seconds * second)
  const file = smallLog(
    { I: ['loopIteration', 'time'] },
    times.map((time, i) => frame('I', i, time)),
  )
  const flightLog = new FlightLog(file)
  flightLog.openLog(0)
  Object.assign(log, { flightLog, hasLog: true, currentBlackboxTime: log.minTime })
  log.currentBlackboxTime = 10 * second
  // Without a graph in the store playbackTick returns before it moves the playhead, so tests of
  // time need this stub, too.
  useGraphStore().graph = {
    render,
    // A fraction of 0.25 thus jumps 250,000 microseconds.
    getWindowWidthTime: () => second,
    setGraphZoom: vi.fn(),
  } as unknown as Grapher
})

const playhead = () => useBlackboxLogStore().currentBlackboxTime / second

it.each([
  [100, 11],
  [50, 10.5],
  [300, 13],
])('at %i % a second of playing leads to %f s, and never beyond the end', (rate, expected) => {
  // applyPlaybackRate also sets the rate of the video element, so there must be one even for a log
  // that plays alone.
  usePlaybackStore().videoElement = document.createElement('video')
  playback.applyPlaybackRate(rate)
  playback.logPlayPause()
  // The first picture starts the clock.
  vi.advanceTimersToNextFrame()
  // These are 62 frames of 16 ms. A tick adds passed * 10 * rate microseconds, so 100 % leads to
  // 10.992 s and 300 % to 12.976 s, both within the 0.05 that toBeCloseTo allows here.
  vi.advanceTimersByTime(992)
  expect(playhead()).toBeCloseTo(expected, 1)
  vi.advanceTimersByTime(9000)
  expect(playhead()).toBe(13)
  expect(usePlaybackStore().isPlaying).toBe(false)
})

it('draws on after a picture that failed', () => {
  render.mockImplementationOnce(() => {
    throw new Error('No such curve')
  })
  playback.invalidateGraph()
  // The tick clears redrawPending before it renders. Cleared afterwards, it would stay set here
  // and swallow the requests below.
  expect(() => vi.advanceTimersToNextFrame()).toThrow('No such curve')
  playback.invalidateGraph()
  playback.invalidateGraph()
  vi.advanceTimersToNextFrame()
  // One call threw and one drew, as the two later requests share a frame.
  expect(render).toHaveBeenCalledTimes(2)
})

it('rests while a film is drawn', () => {
  playback.setViewerBorrowed(true)
  playback.invalidateGraph()
  vi.advanceTimersToNextFrame()
  expect(render).not.toHaveBeenCalled()
  playback.setViewerBorrowed(false)
  playback.invalidateGraph()
  vi.advanceTimersToNextFrame()
  expect(render).toHaveBeenCalledOnce()
})

it.each([
  ['a tenth of a second', undefined, false, 10.1],
  ['a share of the window', 0.25, false, 10.25],
  ['a frame', undefined, true, 10.5],
])('jumps by %s, and pauses', (_, fraction, byFrame, expected) => {
  // Set in the store directly, so the pause expected below comes from the jump.
  usePlaybackStore().graphState = 1
  playback.logJumpForward(fraction, byFrame)
  expect(playhead()).toBe(expected)
  playback.logJumpBack(fraction, byFrame)
  expect(playhead()).toBe(10)
  expect(usePlaybackStore().isPlaying).toBe(false)
})

it('jumps no further than to the ends of the log', () => {
  playback.logJumpBack()
  expect(playhead()).toBe(10)
  playback.logJumpEnd()
  playback.logJumpForward(0.25)
  expect(playhead()).toBe(13)
})

it('steps through all frames of the log, and not beyond them', () => {
  const walk = (step: typeof playback.logJumpBack) =>
    Array.from({ length: 5 }, () => {
      step(undefined, true)
      return playhead()
    })
  // Four gaps take four steps; the fifth finds no later frame and moves by 0.
  expect(walk(playback.logJumpForward)).toEqual([10.5, 11, 12, 13, 13])
  expect(walk(playback.logJumpBack)).toEqual([12, 11, 10.5, 10, 10])
})

it('goes back to the zoom before, and refuses what is no zoom', () => {
  const graph = useGraphStore()
  // The rows build on each other: 250 remembers 100, and each undefined swaps the two. A refused
  // value leaves both as they were, and 0 is refused, not taken for a missing one.
  for (const [percent, expected] of [
    [250, 250],
    [undefined, 100],
    [undefined, 250],
    [0, 250],
    [1001, 250],
  ] as const) {
    playback.setGraphZoom(percent)
    expect(graph.graphZoom).toBe(expected)
  }
})

describe('with a video', () => {
  /** Five seconds long, and as strict about its ends as a real one. */
  const video = {
    position: 0,
    get currentTime() {
      return this.position
    },
    set currentTime(seconds: number) {
      this.position = Math.min(Math.max(seconds, 0), 5)
    },
    pause: vi.fn(),
    play: vi.fn(async () => {}),
  }
  beforeEach(() => {
    // The object is shared by the tests below, so its position is put back.
    video.position = 4
    Object.assign(usePlaybackStore(), { videoElement: video, videoOffset: 3 })
    useBlackboxLogStore().isVideoLoaded = true
  })

  it('a hidden one holds nothing back, and goes where the log is when it is shown again', () => {
    playback.toggleVideo()
    playback.logJumpEnd()
    // With the video hidden, the log reaches 13 s, which the video could not follow.
    expect([video.position, playhead()]).toEqual([4, 13])
    playback.setCurrentBlackboxTime(11.5 * second)
    playback.toggleVideo()
    expect([video.position, playhead()]).toEqual([4.5, 11.5])
  })

  it('the playhead goes only where the video can go', () => {
    playback.setCurrentBlackboxTime(11.5 * second)
    expect(video.position).toBe(4.5)
    playback.logJumpEnd()
    // 13 s would need position 3 + 3 = 6. The video stops at 5, and the playhead is read back from
    // it: 10 + 5 - 3 = 12.
    expect([video.position, playhead()]).toEqual([5, 12])
  })

  it('a marked moment is brought to the picture', () => {
    const graph = useGraphStore()
    playback.setCurrentBlackboxTime(11 * second)
    playback.logSmartSync()
    expect(graph).toMatchObject({ hasMarker: true, markerTime: 11 * second })
    playback.setCurrentBlackboxTime(11.5 * second)
    playback.logSmartSync()
    // The playhead is 0.5 s past the marker, which is added to the offset of 3.
    expect(usePlaybackStore().videoOffset).toBe(3.5)
    expect(graph.hasMarker).toBe(false)
  })
})
