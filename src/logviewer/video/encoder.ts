import {
  canEncodeVideo,
  CanvasSource,
  Mp4OutputFormat,
  Output,
  QUALITY_HIGH,
  StreamTarget,
  WebMOutputFormat,
  type StreamTargetChunk,
} from 'mediabunny'
import { VIDEO_CODEC_FORMATS, VIDEO_CODEC_ORDER, type FilmCodec, type FilmSize } from './plan'

/** The browser's encoder and the writer of video files. Both are large: import this on first use. */

const encoding = {
  quality: QUALITY_HIGH,
  // Made for moving pictures, encoders smear thin lines and leave shadows of numbers that have changed.
  contentHint: 'text',
}

export async function findCodec({ width, height }: FilmSize): Promise<FilmCodec | undefined> {
  for (const codec of VIDEO_CODEC_ORDER)
    if (await canEncodeVideo(codec, { width, height, ...encoding })) return codec
  return undefined
}

/** A film of what is on a canvas. Its file is written from front to back, so that nothing is kept. */
export function createFilm(
  canvas: HTMLCanvasElement,
  codec: FilmCodec,
  frameRate: number,
  stream: WritableStream<StreamTargetChunk>,
  chunkSize: number,
) {
  const output = new Output({
    format:
      VIDEO_CODEC_FORMATS[codec].container === 'mp4'
        ? new Mp4OutputFormat({ fastStart: 'fragmented' })
        : new WebMOutputFormat({ appendOnly: true }),
    target: new StreamTarget(stream, { chunked: true, chunkSize }),
  })
  const source = new CanvasSource(canvas, {
    ...encoding,
    codec,
    keyFrameInterval: 2,
    sizeChangeBehavior: 'deny',
  })
  output.addVideoTrack(source, { frameRate })
  return { output, source }
}
