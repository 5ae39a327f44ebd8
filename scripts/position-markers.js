// Draws the markers that show on a map where the craft is, at twice their size.
//
//   node scripts/position-markers.js
import { fileURLToPath } from 'node:url'
import { chromium } from '@playwright/test'
import { findChromium } from './chromium.js'

const folder = new URL('../public/images/', import.meta.url)
const dark = '#101316'

/**
 * The tip at the lower edge is the place.
 * @param {string} fill
 * @param {string} sign
 */
const pin = (fill, sign) => ({
  width: 64,
  height: 84,
  drawing: `<path d="M32 82C26 68 3 54 3 32A29 29 0 0 1 61 32C61 54 38 68 32 82Z" fill="${fill}" stroke="${dark}" stroke-width="4" stroke-linejoin="round"/>${sign}`,
})

const markers = {
  'icons/tm_icon_position': pin('#ffc933', `<circle cx="32" cy="32" r="10"/>`),
  // The whole marker turns with the craft: its tip, and the arrow in it, point where that heads.
  'icons/tm_icon_position_mag': pin('#ffc933', `<path d="M32 50L46 18L32 25L18 18Z"/>`),
  'icons/tm_icon_position_nofix': pin(
    '#b9c3cb',
    `<path d="M22 22L42 42M42 22L22 42" stroke="${dark}" stroke-width="7" stroke-linecap="round"/>`,
  ),
  // On the track of a log: the craft turns about its middle, the home stands on its tip.
  'markers/craft': {
    width: 60,
    height: 60,
    drawing: `<path d="M30 5L50 53L30 42L10 53Z" fill="#ffc933" stroke="${dark}" stroke-width="4" stroke-linejoin="round"/>`,
  },
  'markers/home': {
    width: 80,
    height: 80,
    drawing: `<path d="M40 70C35 60 15 50 15 31A25 25 0 0 1 65 31C65 50 45 60 40 70Z" fill="#fff" stroke="${dark}" stroke-width="4" stroke-linejoin="round"/>
      <path d="M40 16L56 31H51V43H43V34H37V43H29V31H24Z"/>`,
  },
}

const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage()
for (const [name, { width, height, drawing }] of Object.entries(markers)) {
  await page.setViewportSize({ width, height })
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>
    <svg width="${width}" height="${height}" fill="${dark}">${drawing}</svg>`)
  const path = fileURLToPath(new URL(`${name}.png`, folder))
  await page.screenshot({ path, omitBackground: true })
}
await browser.close()
