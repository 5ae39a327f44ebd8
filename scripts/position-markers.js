// Draws the markers that show on a map where the craft is. The tip at the lower edge is the place.
//
//   node scripts/position-markers.js
import { mkdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { chromium } from '@playwright/test'
import { findChromium } from './chromium.js'

const folder = new URL('../public/images/icons/', import.meta.url)
const dark = '#101316'

const markers = {
  tm_icon_position: { fill: '#ffc933', sign: `<circle cx="32" cy="32" r="10"/>` },
  // The whole marker turns with the craft: its tip, and the arrow in it, point where that heads.
  tm_icon_position_mag: { fill: '#ffc933', sign: `<path d="M32 50L46 18L32 25L18 18Z"/>` },
  tm_icon_position_nofix: {
    fill: '#b9c3cb',
    sign: `<path d="M22 22L42 42M42 22L22 42" stroke="${dark}" stroke-width="7" stroke-linecap="round"/>`,
  },
}

mkdirSync(folder, { recursive: true })
const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage({ viewport: { width: 64, height: 84 } })
for (const [name, { fill, sign }] of Object.entries(markers)) {
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>
    <svg width="64" height="84" fill="${dark}">
      <path d="M32 82C26 68 3 54 3 32A29 29 0 0 1 61 32C61 54 38 68 32 82Z" fill="${fill}" stroke="${dark}" stroke-width="4" stroke-linejoin="round"/>
      ${sign}
    </svg>`)
  const path = fileURLToPath(new URL(`${name}.png`, folder))
  await page.screenshot({ path, omitBackground: true })
}
await browser.close()
