/*
 * Checks that the sink writes strictly in sequence and shares one closing. The file access is
 * mocked, so no real file is needed.
 */
import { expect, it, vi } from 'vitest'
import { fileAccess } from '@/shell/files'
import { FileSink } from './fileSink'

const write = (position: number, length: number) =>
  ({ type: 'write', position, data: new Uint8Array(length) }) as const

it('takes bytes only where the file ends, and closes it once', async () => {
  vi.spyOn(fileAccess, 'writeChunck').mockResolvedValue()
  const closeFile = vi.spyOn(fileAccess, 'closeFile').mockResolvedValue()
  const sink = new FileSink('file')
  const writer = sink.stream.getWriter()
  await writer.write(write(0, 10))
  await writer.write(write(10, 5))
  expect(sink.written).toBe(15)
  const fault = 'Non-sequential write at offset 4 (expected 15)'
  // The position is compared before anything is written, so the refused byte is not counted.
  await expect(writer.write(write(4, 1))).rejects.toThrow(fault)
  expect(sink.written).toBe(15)
  // Both calls get the same promise, hence one closeFile.
  await Promise.all([sink.close(), sink.close()])
  expect(closeFile).toHaveBeenCalledOnce()
})
