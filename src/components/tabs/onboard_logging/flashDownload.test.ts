// @vitest-environment jsdom
import '@/shell/storeRoot'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import { expectErrors } from '../../../../test/console'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { useConnectionStore } from '@/shell/connection'
import { fileAccess } from '@/shell/files'
import { useLogStore } from '@/shell/log/store'
import { useFlashDownload } from './flashDownload'

/**
 * The bytes wrap around at 256; it is the length of 10,000 that the tests count on.
 */
const flash = Uint8Array.from({ length: 10_000 }, (_, i) => i)
let written: number

beforeEach(() => {
  useLogStore().clear()
  written = 0
  // The picked file has no `_download` field, so a finished save counts as certain to stay.
  vi.spyOn(fileAccess, 'pickSaveFile').mockResolvedValue({
    name: 'log.bbl',
    _desktopPath: 'log.bbl',
  })
  vi.spyOn(fileAccess, 'openFile').mockResolvedValue('')
  vi.spyOn(fileAccess, 'closeFile').mockResolvedValue()
  vi.spyOn(fileAccess, 'writeChunck').mockImplementation(async (_, chunk) => {
    written += (chunk as Uint8Array).length
  })
})

/**
 * Each test gets its own board, with the state and functions of the download merged into it.
 */
async function connect() {
  const board = await connectMsp({ flash })
  useConnectionStore().link = { is: 'CONNECTED', path: 'board' }
  // Any number but 0 will do: with 0, `save` would return before it asks the board. The summary it
  // then reads brings the real size.
  board.store.dataflash.usedSize = 1
  return Object.assign(board, effectScope().run(useFlashDownload))
}
const failures = () =>
  useLogStore()
    .entries.filter(({ failure }) => failure)
    .map(({ message }) => message)

test('a log of which the board gives only a part is not called saved', async () => {
  const board = await connect()
  // The flash shrinks only once reading has begun, so the summary has already promised 10,000
  // bytes. The 5,000 that arrive fall short of that, and the save ends with a warning.
  board.on('request', ({ code }) => {
    if (code === MspCode.MSP_DATAFLASH_READ) board.options.flash = flash.subarray(0, 5000)
  })
  expect(await board.save(false)).toBeUndefined()
  expect(written).toBe(5000)
  expect(board.state.saveDone).toBe(false)
  expect(failures()).toEqual(['dataflashSaveIncompleteWarning'])
})

test('a log that the cable has cut off is told as such', async () => {
  const board = await connect()
  // The link drops while a block is awaited. The cancelled request closes the dialog and leaves a
  // single entry in the log.
  board.on('request', ({ code }) => {
    if (code === MspCode.MSP_DATAFLASH_READ) MSP.disconnect_cleanup()
  })
  expect(await board.save(false)).toBeUndefined()
  expect(board.state.saveOpen).toBe(false)
  expect(failures()).toHaveLength(1)
})

test('of a full disk, the pilot reads just that', async () => {
  expectErrors(/The disk is full/)
  const board = await connect()
  vi.mocked(fileAccess.writeChunck).mockRejectedValue(new Error('The disk is full'))
  // Closing fails as well, but that is only a warning on the console. The error of the write must
  // come through, as it names the cause.
  vi.mocked(fileAccess.closeFile).mockRejectedValue(new Error('The stream has failed'))
  expect(await board.save(true)).toBeUndefined()
})

test('what the board has recorded meanwhile must not be erased', async () => {
  const board = await connect()
  board.on('request', ({ code }) => {
    // All 10,000 promised bytes arrive, but the second summary, read only when erasing is
    // intended, says 12,000. The file is whole by the first count and not by the second, hence the
    // other warning.
    if (code === MspCode.MSP_DATAFLASH_READ) board.options.flash = new Uint8Array(12_000)
  })
  expect(await board.save(true)).toBeUndefined()
  expect(failures()).toEqual(['dataflashGrownWarning'])
})

test('the whole log may be erased once it is in a file, while no polls slow the link', async () => {
  const board = await connect()
  const connection = useConnectionStore()
  // Collects the pause state seen at each read: a lone `true` proves that live data was paused
  // during all of them, and the `false` beside it that it resumed afterwards.
  const isPaused = new Set<boolean>()
  board.on('request', ({ code }) => {
    if (code === MspCode.MSP_DATAFLASH_READ) isPaused.add(connection.liveDataPaused)
  })
  expect(await board.save(true)).toEqual({ isCertain: true })
  expect([[...isPaused], connection.liveDataPaused]).toEqual([[true], false])
  expect(written).toBe(flash.length)
  expect(failures()).toEqual([])
})
