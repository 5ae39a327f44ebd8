import type { Page } from '@playwright/test'
import { build } from 'vite'

async function bundle(): Promise<string> {
  const lib = { entry: 'src/shell/files/index.ts', formats: ['iife' as const], name: 'files' }
  const built = await build({ configFile: false, logLevel: 'error', build: { write: false, lib } })
  const [chunk] = [built].flat().flatMap((result) => ('output' in result ? result.output : []))
  if (chunk?.type !== 'chunk') throw new Error('The file access could not be built')
  return chunk.code
}
let code: Promise<string> | undefined

/** Opens an empty page that holds nothing but `src/shell/files`, under the name `files`. */
export async function openFilesPage(page: Page) {
  await page.route('**/files-page', (route) =>
    route.fulfill({ contentType: 'text/html', body: '<!doctype html><title>Files</title>' }),
  )
  await page.goto('files-page')
  await page.addScriptTag({ content: await (code ??= bundle()) })
}
