import { once } from 'node:events'
import { expect, test } from '@playwright/test'
import { findProgram } from '../../scripts/chromium.js'
import { startBoard } from '../board/startBoard'
import { startFirefox, startWebkit } from './browsers'

for (const { name, start, programs } of [
  { name: 'Firefox', start: startFirefox, programs: ['firefox-esr'] },
  { name: 'WebKit', start: startWebkit, programs: ['WebKitWebDriver', 'Xvfb'] },
]) {
  const missing = programs.filter((program) => !findProgram([program]))
  const title = missing.length > 0 ? `, which needs ${missing.join(' and ')}` : ''

  test(`a first hour in ${name}${title}`, async ({ baseURL }) => {
    test.skip(missing.length > 0)
    const board = await startBoard()
    const page = await start()
    await page.open(`${baseURL}`)
    // It says first that it reaches boards by network alone.
    if (name === 'WebKit') await page.press('OK')
    await page.press('Enable Expert Mode')
    await page.press('Enable manual connection mode')
    // Else the browser itself asks for the pilot's place, and WebKit answers no press meanwhile.
    await page.press('Disable internet access (for metered or slow connections)')
    const hidden = await page.run(() => {
      const dialog = document.querySelector('[role=dialog]')
      const { top, bottom, left, right } = dialog?.getBoundingClientRect() ?? new DOMRect()
      const isOutside = top < 0 || left < 0 || bottom > innerHeight || right > innerWidth
      return [dialog, ...(dialog?.querySelectorAll('*') ?? [])]
        .filter((part) => part && getComputedStyle(part).overflowY !== 'visible')
        .filter((part) => isOutside || (part && part.scrollHeight > part.clientHeight))
        .map((part) => part?.textContent)
    })
    expect(hidden).toEqual([])
    await page.press('Close')

    // Only now: if a busy machine fails to connect, that notice would lie over the options.
    await page.open(`${baseURL}?connect=${board.url}`)
    await page.press('Configuration')
    await page.press('Craft name')
    await page.on('Craft name', (field) => field.select())
    await page.type('Heron')
    const leaves = once(board, 'plugged')
    await page.press('Save and Reboot')
    await leaves
    // It is back.
    await once(board, 'plugged')
    await page.reload()
    await page.press(board.url)
    await page.press('Configuration')
    await page.press('Craft name')
    expect(await page.on('Craft name', (field) => field.value)).toBe('Heron')

    await page.run(() => {
      const complaints: unknown[] = []
      Object.assign(window, { complaints })
      console.error = (...parts) => complaints.push(parts.join(' '))
      // A notice of the browser's own has no error.
      addEventListener('error', ({ error }) => error && complaints.push(String(error)))
      addEventListener('unhandledrejection', ({ reason }) => complaints.push(String(reason)))
      // Nobody answers whether the page may know it.
      Object.defineProperty(navigator, 'geolocation', { value: undefined })
    })
    const tabs = await page.run(() =>
      [...document.querySelectorAll('nav button')].map(({ ariaLabel }) => ariaLabel ?? ''),
    )
    expect(tabs.length).toBeGreaterThan(20)
    for (const tab of tabs) {
      await page.press(tab)
      await page.until(
        (name) =>
          document.querySelector('nav [aria-current]')?.ariaLabel === name &&
          !document.querySelector('[aria-busy=true], [data-loading]'),
        tab,
      )
    }
    expect(await page.run(() => Reflect.get(window, 'complaints') as unknown)).toEqual([])
    await page.close()
    await board.close()
    board.check()
  })
}
