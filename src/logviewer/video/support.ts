import { errorText } from '@/shell/errorText'
import { hasDesktopFileAccess, isAndroidShell } from '@/shell/platform'
import { VIDEO_CODEC_FORMATS, type FilmCodec, type FilmSize } from './plan'

type Format = (typeof VIDEO_CODEC_FORMATS)[FilmCodec]

export interface Encodable extends Pick<Format, 'container' | 'extension' | 'description'> {
  canEncode: true
  codec: FilmCodec
  /** A film that is "buffered" stays in memory until it is whole. */
  saveMode: 'stream' | 'buffered'
  androidBridge: boolean
}
export type VideoExportCapability = Encodable | { canEncode: false; reason: string }

const refuse = (reason: string) => ({ canEncode: false, reason }) as const

const noCodec =
  'No supported video codec found — on Linux, install the GStreamer H.264 or VP9 plugins'

/** The codecs in their plainest forms, as browsers call them. */
const plainCodecs = ['avc1.42001f', 'vp09.00.31.08', 'vp8', 'av01.0.05M.08']

/**
 * Why this browser makes no film of any kind. Only the browser itself is asked, so that the encoder need
 * not be loaded before the pilot wants a film.
 */
export async function findObstacle(): Promise<string | undefined> {
  if (!window.isSecureContext)
    return 'Browsers encode video only on secure pages. Open this page by https.'
  if (!('VideoEncoder' in window)) return 'This browser cannot encode video (WebCodecs unavailable)'
  for (const codec of plainCodecs) {
    const config = { codec, width: 1280, height: 720 }
    // A browser that does not know a codec's name may throw.
    const answer = await VideoEncoder.isConfigSupported(config).catch(() => undefined)
    if (answer?.supported) return undefined
  }
  return noCodec
}

async function probe(size: FilmSize): Promise<VideoExportCapability> {
  const obstacle = await findObstacle()
  if (obstacle) return refuse(obstacle)
  try {
    const { findCodec } = await import('./encoder')
    const codec = await findCodec(size)
    if (!codec) return refuse(noCodec)
    const canStream = isAndroidShell() || hasDesktopFileAccess() || 'showSaveFilePicker' in window
    return {
      canEncode: true,
      codec,
      ...VIDEO_CODEC_FORMATS[codec],
      saveMode: canStream ? 'stream' : 'buffered',
      androidBridge: isAndroidShell(),
    }
  } catch (error) {
    return refuse(`Video codec detection failed: ${errorText(error)}`)
  }
}

const probeCache = new Map<string, Promise<VideoExportCapability>>()

/** Whether this browser can make a film of some size, and how. Asks again only after a no. */
export function probeVideoExportSupport(size: FilmSize): Promise<VideoExportCapability> {
  const key = `${size.width}x${size.height}`
  const known = probeCache.get(key)
  if (known) return known
  const probing = probe(size).then((capability) => {
    if (!capability.canEncode) probeCache.delete(key)
    return capability
  })
  probeCache.set(key, probing)
  return probing
}
