// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import type { SeekBar } from '@/logviewer/graphs/seekBar'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { useAppStore } from './app'
import { useBlackboxLogStore } from './blackboxLog'
import { useGraphStore } from './graph'
import { usePlaybackStore } from './playback'
import * as videoSync from './videoSync'

/**
 * All tests share this element, so its currentTime carries over from one to the next; the store is
 * new each time and has to be given it again.
 */
const video = document.createElement('video')

beforeEach(() => {
  setActivePinia(createPinia())
  usePlaybackStore().videoElement = video
})

it('moves the playhead with the video', () => {
  const log = useBlackboxLogStore()
  videoSync.seekVideo(5)
  expect(video.currentTime).toBe(5)
  // Without a log the video still moves, but the playhead stays. The hasLog check keeps seekVideo
  // from running into the error expected on the next line.
  expect(log.currentBlackboxTime).toBe(0)
  expect(videoSync.videoTimeToLogTime).toThrow('No flight log is loaded')

  // The conversion asks the log for nothing but its first time, in microseconds.
  log.flightLog = { getMinTime: () => 3_000_000 } as FlightLog
  log.hasLog = true
  videoSync.applyVideoOffset(1.5, false)
  videoSync.seekVideo(10)
  // (10 - 1.5) * 1,000,000 + 3,000,000 = 11,500,000.
  expect(log.currentBlackboxTime).toBe(11_500_000)

  usePlaybackStore().videoElement = undefined
  expect(videoSync.getVideoElement).toThrow('The video element is not mounted')
})

// Only the plus is added by hand, as toFixed writes a minus itself. It also rounds to three
// places: -0.0667 becomes -0.067.
it.each([
  [0.5, false, '+0.500'],
  [-0.0667, true, '-0.067'],
])('shows the offset %d', (offset, redraw, text) => {
  const invalidateGraph = vi.fn()
  useGraphStore().invalidateGraph = invalidateGraph
  videoSync.applyVideoOffset(offset, redraw)
  expect(useAppStore().videoOffsetDisplay).toBe(text)
  expect(invalidateGraph).toHaveBeenCalledTimes(redraw ? 1 : 0)
})

it('keeps where each log begins in each video', () => {
  const playback = usePlaybackStore()
  const open = (log: string, index: number, video: string) => {
    // The key of the open pair must be set first, because recallVideoOffset looks up the kept
    // offsets by it.
    playback.currentOffsetCache = { log, index, video }
    videoSync.recallVideoOffset()
    return playback.videoOffset
  }
  playback.offsetCache = [{ log: 'a.bbl', index: 1, video: 'x.mp4', offset: 3 }]
  // Same log file and video, but another index, so the kept 3 does not apply and the offset falls
  // back to 0.
  expect(open('a.bbl', 0, 'x.mp4')).toBe(0)
  videoSync.applyVideoOffset(7.5, false)
  expect(open('a.bbl', 1, 'x.mp4')).toBe(3)
  expect(open('a.bbl', 1, 'y.mp4')).toBe(0)
  // Recalling stores an entry too, so the 0 from the first opening was kept until 7.5 replaced it.
  // The openings in between must not disturb that entry.
  expect(open('a.bbl', 0, 'x.mp4')).toBe(7.5)
})

it('passes the export marks to seek bar and graphs', () => {
  const seekBar = { setInTime: vi.fn(), setOutTime: vi.fn() }
  useGraphStore().seekBar = seekBar as unknown as SeekBar
  videoSync.setVideoInTime(5)
  videoSync.setVideoOutTime(null)
  // A null mark is in order with any other, so clearing the end leaves the begin at 5.
  expect(usePlaybackStore()).toMatchObject({ videoExportInTime: 5, videoExportOutTime: null })
  expect(seekBar.setInTime).toHaveBeenCalledWith(5)
  expect(seekBar.setOutTime).toHaveBeenCalledWith(null)
})

it('drops the older of two marks that have crossed', () => {
  const marks = () => {
    const { videoExportInTime, videoExportOutTime } = usePlaybackStore()
    return [videoExportInTime, videoExportOutTime]
  }
  videoSync.setVideoOutTime(10)
  // 20 is not before 10, so the older end is cleared. That calls the setter of the other mark, and
  // it stops there, because a null mark cannot be crossed.
  videoSync.setVideoInTime(20)
  expect(marks()).toEqual([20, null])
  videoSync.setVideoOutTime(5)
  expect(marks()).toEqual([null, 5])
})

it.each([
  [{ code: 4, message: 'no codec' }, ' ERROR (4): no codec'],
  [null, ''],
])('tells why a video does not load', (error, reason) => {
  const alert = vi.spyOn(window, 'alert').mockImplementation(() => {})
  const element = document.createElement('video')
  // The element's error is normally read-only and null until loading fails; an own property hides
  // it, so no real video has to fail.
  Object.defineProperty(element, 'error', { value: error })
  element.addEventListener('error', videoSync.onVideoError)
  element.dispatchEvent(new Event('error'))
  expect(alert).toHaveBeenLastCalledWith(`Error while loading the video.${reason}`)
})
