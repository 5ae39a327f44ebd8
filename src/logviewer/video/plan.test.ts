/*
 * Checks the figures and texts worked out before a film is drawn, at their edges: rounding, empty
 * names and reversed ranges.
 */
import { expect, it } from 'vitest'
import { countExportFrames, estimateVideoSize, sizeText, timeLeftText, withExtension } from './plan'

// 0.016 s at 30 frames a second is 0.48 of a frame, which rounds to 0.
it.each([
  [10, 30, 300],
  [90, 30, 2700],
  // Less than half a frame.
  [0.016, 30, 0],
  // The marks the wrong way round.
  [-5, 60, 0],
])('%d s at %d frames a second are %d frames', (seconds, frameRate, frames) => {
  const start = 3_000_000
  expect(countExportFrames({ start, end: start + seconds * 1e6 }, frameRate)).toBe(frames)
})

it('expects larger files of the codecs that need more', () => {
  const size = { width: 1280, height: 720 }
  // 300 * 1280 * 720 pixels at 0.12 bits each, divided by 8.
  expect(estimateVideoSize(300, size, 'avc')).toBe(4_147_200)
  expect(estimateVideoSize(300, size, 'vp9')).toBe(1.6 * 4_147_200)
})

// Only the last ending is replaced.
it.each([
  ['flight.01.bbl', 'flight.01.mp4'],
  ['flight', 'flight.mp4'],
  ['', 'blackbox.mp4'],
])('names the film of "%s" %s', (log, film) => expect(withExtension(log, 'mp4')).toBe(film))

it('says sizes and times as people do', () => {
  expect([0, 2048, 2 ** 20 - 1, 1.25 * 2 ** 20].map(sizeText)).toEqual([
    '0 MB',
    '2 KB',
    '1024 KB',
    '1.3 MB',
  ])
  // Seconds round up before they are split, so 3599.5 becomes 3600.
  expect([-1, 4.2, 60, 3599.5].map(timeLeftText)).toEqual(['0:00', '0:05', '1:00', '60:00'])
})
