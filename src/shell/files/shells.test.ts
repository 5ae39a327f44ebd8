import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { expectErrors } from '../../../test/console'
import { fileAccess, unlessClosed } from '.'

/** What the shells' disks hold, and what was asked of their pickers. */
let disk: Map<string, Buffer>
let asked: unknown[]
/** The path that the pilot chooses next; null when he closes the dialog. */
let choice: string | null

/** A desktop shell as far as files go. */
const desktopShell = {
  async invoke(command: string, values: Record<string, unknown>) {
    const path = String(values.path)
    // A function, because the dialogs send no data, and `Buffer.from(undefined)` would throw
    // before the switch is reached.
    const data = () => Buffer.from(values.data as Uint8Array)
    switch (command) {
      case 'file_save_dialog':
      case 'file_open_dialog':
        asked.push(values)
        return choice
      case 'file_read':
        // A path that is not on the disk reads as an empty file.
        return new Uint8Array(disk.get(path) ?? [])
      case 'file_write':
        disk.set(
          path,
          Buffer.concat([...(values.append ? [disk.get(path) ?? data()] : []), data()]),
        )
    }
  },
}

interface Write {
  fileId: string
  data: string
  encoding: 'utf8' | 'hex'
}
/**
 * The chosen path serves as the file's id too, so the tests find Android's files on the disk under
 * the same key as the desktop's. A closed picker is an answer here, not a failure.
 */
const pick = async (request: unknown) => {
  asked.push(request)
  return choice ? { cancelled: false, fileId: choice, name: 'log.bbl' } : { cancelled: true }
}
const content = (fileId: string) => disk.get(fileId) ?? Buffer.alloc(0)
const androidFiles = {
  saveFile: pick,
  openFile: pick,
  readFile: async ({ fileId }: Write) => ({ data: content(fileId).toString('utf8') }),
  // Bytes cross to the plugin as hexadecimal text: 0, 128, 255 travel as `0080ff`. Read as UTF-8,
  // the last two would be lost.
  readFileAsBlob: async ({ fileId }: Write) => ({ data: content(fileId).toString('hex') }),
  writeFile: async ({ fileId, data, encoding }: Write) => {
    disk.set(fileId, Buffer.from(data, encoding))
  },
  // Adds to the end, where `writeFile` replaces the whole content.
  writeChunk: async ({ fileId, data, encoding }: Write) => {
    disk.set(fileId, Buffer.concat([content(fileId), Buffer.from(data, encoding)]))
  },
  closeFile: async () => {},
}

const shells = {
  desktop: () => vi.stubGlobal('dravolinexDesktop', desktopShell),
  android: () =>
    vi.stubGlobal('dravolinexNative', {
      platform: 'android',
      plugin: (name: string) => (name === 'DravolinexFile' ? androidFiles : undefined),
    }),
}

// Disk, requests and stored settings are new for every test; a folder remembered in one would
// otherwise change the `defaultPath` that another expects.
beforeEach(() => {
  disk = new Map()
  asked = []
  choice = '/logs/log.bbl'
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

async function chosen() {
  const file = await fileAccess.pickSaveFile('log', 'Logs', '.bbl', 'blackbox-dump-file')
  if (!file) throw new Error('Nothing was chosen')
  return file
}

describe.each(['desktop', 'android'] as const)('in the %s shell', (shell) => {
  beforeEach(() => void shells[shell]())

  // The view starts at offset 1 of a five-byte buffer. A 9 on the disk would show that the whole
  // buffer was written and not the view.
  const view = new Uint8Array([9, 0, 128, 255, 9]).subarray(1, 4)
  it.each([
    ['text', 'Grüße', Buffer.from('Grüße')],
    ['a view of a larger buffer', view, Buffer.from([0, 128, 255])],
    ['a buffer', view.slice().buffer, Buffer.from([0, 128, 255])],
    ['a blob', new Blob(['ab', view]), Buffer.from([97, 98, 0, 128, 255])],
    ['nothing', '', Buffer.alloc(0)],
  ])('replaces a longer file by %s, whole or in chunks', async (_, data, expected) => {
    const file = await chosen()
    const onDisk = () => disk.get('/logs/log.bbl')
    disk.set('/logs/log.bbl', Buffer.from('much longer than before'))
    await fileAccess.writeFile(file, data)
    expect(onDisk()).toEqual(expected)

    // The longer content is put back, so that writing in chunks has to replace it as well. The
    // same data is then written twice: the first chunk must drop the old text, and the second must
    // keep the first.
    disk.set('/logs/log.bbl', Buffer.from('much longer than before'))
    const writer = await fileAccess.openFile(file)
    await fileAccess.writeChunck(writer, data)
    await fileAccess.writeChunck(writer, data)
    await fileAccess.closeFile(writer)
    expect(onDisk()).toEqual(Buffer.concat([expected, expected]))
  })

  // No write comes that could replace `old`, so opening and closing must empty the file by
  // themselves.
  it('leaves an empty file when no chunk came', async () => {
    disk.set('/logs/log.bbl', Buffer.from('old'))
    await fileAccess.closeFile(await fileAccess.openFile(await chosen()))
    expect(disk.get('/logs/log.bbl')).toHaveLength(0)
  })

  it('reads a file as text and as bytes', async () => {
    disk.set('/logs/log.bbl', Buffer.from('Grüße'))
    const file = await fileAccess.pickOpenFile('Logs', '.bbl')
    if (!file) throw new Error('Nothing was chosen')
    expect(file.name).toBe('log.bbl')
    expect(await fileAccess.readFile(file)).toBe('Grüße')
    const blob = await fileAccess.readFileAsBlob(file)
    expect(blob.type).toBe('application/octet-stream')
    expect(await blob.text()).toBe('Grüße')
  })

  // The first id is one character over the limit of 32. An empty id fails too, though leaving the
  // id out is allowed.
  it.each(['a'.repeat(33), 'my file', 'a.b', ''])(
    'shows no dialog for the picker id "%s"',
    async (id) => {
      await expect(fileAccess.pickOpenFile('Logs', '.bbl', id)).rejects.toThrow(
        new TypeError(`Invalid pickerId "${id}": must be 1-32 ASCII letters, digits, "_" or "-".`),
      )
      // The id is checked before a platform is asked, so no request got as far as the shell.
      expect(asked).toEqual([])
    },
  )
})

// Folders are kept per picker id: `cli-file` starts without one, although `blackbox-dump-file` has
// `/logs` by then. Opening passes the bare folder, and saving joins the suggested name to it, with
// a backslash after `D:\flights`. The save filters leave out the upper case, which the open
// filters keep.
it('remembers the last folder of each picker in the desktop shell', async () => {
  shells.desktop()
  await chosen()
  await fileAccess.pickSaveFile('dump.txt', 'Text', '.txt', 'cli-file')
  choice = 'D:\\flights\\log.bbl'
  await fileAccess.pickOpenFile('Logs', '.bbl', 'blackbox-dump-file')
  await chosen()
  expect(asked).toEqual([
    { defaultPath: 'log.bbl', filters: [{ name: 'Logs', extensions: ['bbl'] }] },
    { defaultPath: 'dump.txt', filters: [{ name: 'Text', extensions: ['txt'] }] },
    { defaultPath: '/logs', filters: [{ name: 'Logs', extensions: ['bbl', 'BBL'] }] },
    { defaultPath: 'D:\\flights\\log.bbl', filters: [{ name: 'Logs', extensions: ['bbl'] }] },
  ])
})

it('fails as the browser does when a desktop dialog is closed', async () => {
  shells.desktop()
  choice = null
  const failure = { name: 'AbortError', message: 'The user aborted a request.' }
  // The shell answers a closed dialog with null; callers still see the browser's failure, which
  // `unlessClosed` turns into no file.
  await expect(chosen()).rejects.toMatchObject(failure)
  await expect(fileAccess.pickOpenFile('Logs', '.bbl')).rejects.toMatchObject(failure)
  expect(await unlessClosed(chosen())).toBeUndefined()
})

describe('on Android', () => {
  it('asks by type and extensions; a closed picker gives no file', async () => {
    shells.android()
    choice = null
    expect(await fileAccess.pickSaveFile('log', 'Logs', '.bbl')).toBeUndefined()
    expect(await fileAccess.pickOpenFile('Anything', [])).toBeUndefined()
    expect(asked).toEqual([
      { fileName: 'log', mimeType: 'application/octet-stream', extensions: ['.bbl', '.BBL'] },
      { mimeType: '*/*', extensions: [] },
    ])
  })

  it('names the operation that failed, and passes the failure on', async () => {
    expectErrors(/readFileAsHex error: .* card was removed/, /writeFile error: .* not available/)
    shells.android()
    const file = await chosen()
    const failure = new Error('The card was removed')
    vi.spyOn(androidFiles, 'readFileAsBlob').mockRejectedValue(failure)
    // `toBe` asks for the very same error object, not a copy or a wrapper around it.
    await expect(fileAccess.readFileAsBlob(file)).rejects.toBe(failure)

    // The plugin disappears after the file was chosen: it is looked up again for the write, and
    // its absence must give a clear failure.
    vi.stubGlobal('dravolinexNative', { platform: 'android', plugin: () => undefined })
    await expect(fileAccess.writeFile(file, '')).rejects.toThrow(
      'Native DravolinexFile plugin is not available',
    )
  })
})
