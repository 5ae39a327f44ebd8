import type { Page } from '@playwright/test'
import { bundle } from './bundle'

let code: Promise<string> | undefined

/** Opens an empty page that holds nothing but `src/shell/files`, under the name `files`. */
export async function openFilesPage(page: Page) {
  await page.route('**/files-page', (route) =>
    route.fulfill({ contentType: 'text/html', body: '<!doctype html><title>Files</title>' }),
  )
  await page.goto('files-page')
  await page.addScriptTag({ content: await (code ??= bundle('src/shell/files/index.ts', 'files')) })
}
