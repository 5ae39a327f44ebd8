/** What a film of the graphs will be, before its first frame is drawn. */

const webm = { container: 'webm', extension: 'webm', description: 'WebM video' } as const

export const VIDEO_CODEC_FORMATS = {
  avc: { container: 'mp4', extension: 'mp4', description: 'MP4 video' },
  vp9: webm,
  vp8: webm,
  av1: webm,
} as const

export type FilmCodec = keyof typeof VIDEO_CODEC_FORMATS

/** The first that the browser can encode is taken. */
export const VIDEO_CODEC_ORDER: readonly FilmCodec[] = ['avc', 'vp9', 'vp8', 'av1']

export interface FilmSize {
  /** In pixels. */
  width: number
  height: number
}

/** A stretch of the log, in microseconds. */
export interface FilmRange {
  start: number
  end: number
}

/** One second of the film shows one second of the log. */
export const frameInterval = (frameRate: number) => 1_000_000 / frameRate

export const countExportFrames = ({ start, end }: FilmRange, frameRate: number): number =>
  Math.round(Math.max(0, end - start) / frameInterval(frameRate))

const ESTIMATE_BITS_PER_PIXEL = 0.12

/** In bytes. */
export function estimateVideoSize(
  frameCount: number,
  { width, height }: FilmSize,
  codec?: FilmCodec,
): number {
  const factor = codec === 'vp8' || codec === 'vp9' ? 1.6 : 1
  return Math.ceil((frameCount * width * height * ESTIMATE_BITS_PER_PIXEL * factor) / 8)
}

/** A file's name with another ending. */
export const withExtension = (name: string, extension: string) =>
  `${(name || 'blackbox').replace(/\.[^.]*$/, '')}.${extension}`

export function sizeText(bytes: number): string {
  const megabytes = bytes / 2 ** 20
  if (!bytes) return '0 MB'
  return megabytes >= 1 ? `${megabytes.toFixed(1)} MB` : `${(bytes / 1024).toFixed(0)} KB`
}

export function timeLeftText(seconds: number): string {
  const left = Math.max(0, Math.ceil(seconds))
  return `${Math.floor(left / 60)}:${String(left % 60).padStart(2, '0')}`
}
