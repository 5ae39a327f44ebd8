import { readFile } from 'node:fs/promises'
import { openFilesPage } from '../filesPage'
import { expect, test } from './app'

declare const files: typeof import('../../src/shell/files')

test.beforeEach(({ page }) => openFilesPage(page))

test.describe('with the pickers of the browser', () => {
  // They are no part of the page, so a test cannot click in them: each gives a real file at once.
  test.beforeEach(({ page }) =>
    page.evaluate(async () => {
      const folder = await navigator.storage.getDirectory()
      const handle = await folder.getFileHandle('dump.bbl', { create: true })
      window.showSaveFilePicker = async () => handle
      window.showOpenFilePicker = async () => [handle]
    }),
  )

  test('a shorter file leaves nothing of a longer one', async ({ page }) => {
    const contents = await page.evaluate(async () => {
      const { fileAccess } = files
      const file = await fileAccess.pickSaveFile(
        'dump',
        'Flight logs',
        '.bbl',
        'blackbox-dump-file',
      )
      if (!file) throw new Error('Nothing was chosen')
      const read: string[] = []
      for (const text of ['a long first text', 'whole', '']) {
        await fileAccess.writeFile(file, text)
        read.push(await fileAccess.readFile(file))
      }
      await fileAccess.writeFile(file, 'a long text again')
      const writer = await fileAccess.openFile(file)
      await fileAccess.writeChunck(writer, 'in ')
      await fileAccess.writeChunck(writer, new Blob(['chunks']))
      read.push(await fileAccess.readFile(file))
      await fileAccess.closeFile(writer)
      read.push(await fileAccess.readFile(file))
      return read
    })
    expect(contents).toEqual(['a long first text', 'whole', '', 'a long text again', 'in chunks'])
  })

  test('every byte of a long dump arrives, though its chunks share one buffer', async ({
    page,
  }) => {
    const wrongBytes = await page.evaluate(async () => {
      const { fileAccess } = files
      const file = await fileAccess.pickSaveFile('dump', 'Flight logs', '.bbl')
      if (!file) throw new Error('Nothing was chosen')
      const writer = await fileAccess.openFile(file)
      const byteAt = (position: number) => (position * 31 + (position >> 8)) & 255
      const chunk = new Uint8Array(4099)
      const chunks = 600
      for (let start = 0; start < chunks * chunk.length; start += chunk.length) {
        for (let i = 0; i < chunk.length; i++) chunk[i] = byteAt(start + i)
        await fileAccess.writeChunck(writer, chunk)
      }
      await fileAccess.closeFile(writer)
      const blob = await fileAccess.readFileAsBlob(file)
      const written = new Uint8Array(await blob.arrayBuffer())
      const wrong = written.filter((byte, position) => byte !== byteAt(position)).length
      return wrong + Math.abs(written.length - chunks * chunk.length)
    })
    expect(wrongBytes).toBe(0)
  })

  test('a log is in its file at all times, and a full disk costs it nothing', async ({ page }) => {
    const contents = await page.evaluate(async () => {
      const { fileAccess } = files
      const file = await fileAccess.pickSaveFile('log', 'Logs', '.csv')
      if (!file) throw new Error('Nothing was chosen')
      await fileAccess.writeFile(file, 'a long text from before')
      const log = await fileAccess.openLog(file)
      const read: string[] = []
      const add = async (text: string) => {
        await log.add(text).catch((error: Error) => read.push(error.name))
        read.push(await fileAccess.readFile(file))
      }
      await add('Größe\n')
      const { write } = FileSystemWritableFileStream.prototype
      FileSystemWritableFileStream.prototype.write = () =>
        Promise.reject(new DOMException('', 'QuotaExceededError'))
      await add('1\n')
      FileSystemWritableFileStream.prototype.write = write
      await add('1\n2\n')
      return read
    })
    expect(contents).toEqual(['Größe\n', 'QuotaExceededError', 'Größe\n', 'Größe\n1\n2\n'])
  })

  test('what is ready long after the click is saved as a download', async ({ page }) => {
    const started = page.waitForEvent('download')
    await page.evaluate(async () => {
      window.showSaveFilePicker = async () => {
        throw new DOMException('Must be handling a user gesture.', 'SecurityError')
      }
      const file = await files.fileAccess.pickSaveFile('dump', 'Flight logs', '.bbl')
      if (file) await files.fileAccess.writeFile(file, 'late')
    })
    const download = await started
    expect(download.suggestedFilename()).toBe('dump.bbl')
    expect(await readFile(await download.path(), 'utf8')).toBe('late')
  })

  test.describe('when the pilot refuses', () => {
    test.use({ expectedErrors: [/The user has no permission for file/] })

    test('nothing can be written', async ({ page }) => {
      const outcome = page.evaluate(async () => {
        FileSystemHandle.prototype.queryPermission = async () => 'prompt'
        FileSystemHandle.prototype.requestPermission = async () => 'denied'
        await files.fileAccess.pickSaveFile('dump', 'Flight logs', '.bbl')
      })
      await expect(outcome).rejects.toThrow(
        'The user has no readwrite permission for file: dump.bbl',
      )
    })
  })
})

test.describe('in a browser without pickers', () => {
  test.beforeEach(({ page }) =>
    page.evaluate(() => {
      for (const picker of ['showSaveFilePicker', 'showOpenFilePicker']) {
        Reflect.deleteProperty(window, picker)
      }
    }),
  )

  test('a file is saved as one download', async ({ page }) => {
    const downloads: string[] = []
    page.on('download', (download) => downloads.push(download.suggestedFilename()))
    const started = page.waitForEvent('download')
    await page.evaluate(async () => {
      const { fileAccess } = files
      const file = await fileAccess.pickSaveFile('dump', 'Flight logs', '.bbl')
      if (!file) throw new Error('Nothing was chosen')
      const writer = await fileAccess.openFile(file)
      const chunk = new Uint8Array(2)
      for (const byte of [1, 128, 255]) await fileAccess.writeChunck(writer, chunk.fill(byte))
      await fileAccess.closeFile(writer)
    })
    const path = await (await started).path()
    expect([...(await readFile(path))]).toEqual([1, 1, 128, 128, 255, 255])
    expect(downloads).toEqual(['dump.bbl'])
  })

  const open = () =>
    files.fileAccess.pickOpenFile('Flight logs', ['.bbl', '.txt']).then(
      async (file) => file && [file.name, await files.fileAccess.readFile(file)],
      (failure: Error) => failure.name,
    )

  test('a file is opened through a file input', async ({ page }) => {
    const chooser = page.waitForEvent('filechooser')
    const opened = page.evaluate(open)
    expect(await (await chooser).element().getAttribute('accept')).toBe('.bbl,.BBL,.txt,.TXT')
    await (
      await chooser
    ).setFiles({ name: 'a.txt', mimeType: 'text/plain', buffer: Buffer.from('Grüße') })
    expect(await opened).toEqual(['a.txt', 'Grüße'])
    await expect(page.locator('input')).toHaveCount(0)
  })

  test('a closed chooser is known, and not by the focus that comes back to the page', async ({
    page,
  }) => {
    const chooser = page.waitForEvent('filechooser')
    const opened = page.evaluate(open)
    const input = (await chooser).element()
    await page.evaluate(() => dispatchEvent(new Event('focus')))
    await page.waitForTimeout(600)
    await expect(page.locator('input')).toHaveCount(1)
    await input.evaluate((input) => input.dispatchEvent(new Event('cancel')))
    expect(await opened).toBe('AbortError')
  })
})
