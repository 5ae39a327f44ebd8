// Draws the icons of the installed application from its logo, in a browser.
//
//   node scripts/icons.js
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { chromium } from '@playwright/test'
import { findChromium } from './chromium.js'

const images = new URL('../public/images/', import.meta.url)
const folder = new URL('pwa/', images)
const logo = readFileSync(new URL('logo.svg', images), 'utf8')
const yellow = '#ffc933'

const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage()

/** A square picture. `share` is how much of its width the logo takes. */
/** @param {number} size @param {number} share @param {string} background */
async function draw(size, share = 1, background = 'transparent') {
  await page.setViewportSize({ width: size, height: size })
  await page.setContent(`<style>
      body { margin: 0; height: 100vh; display: grid; place-items: center; background: ${background} }
      svg { width: ${100 * share}% }
    </style>${logo}`)
  return page.screenshot({ omitBackground: true })
}

/** A Windows icon file around one PNG picture. @param {Buffer} picture @param {number} size */
function icon(picture, size) {
  const header = Buffer.alloc(22)
  header.writeUInt16LE(1, 2) // an icon, not a cursor
  header.writeUInt16LE(1, 4) // one picture
  header.writeUInt8(size, 6)
  header.writeUInt8(size, 7)
  header.writeUInt16LE(1, 10) // planes
  header.writeUInt16LE(32, 12) // bits per pixel
  header.writeUInt32LE(picture.length, 14)
  header.writeUInt32LE(header.length, 18)
  return Buffer.concat([header, picture])
}

mkdirSync(folder, { recursive: true })
/** @param {string} name @param {Buffer} content */
const write = (name, content) => writeFileSync(new URL(name, folder), content)
write('icon-192.png', await draw(192))
write('icon-512.png', await draw(512))
// Systems cut this one to a circle or a drop: only the middle is sure to be seen.
write('icon-maskable-512.png', await draw(512, 0.8, yellow))
write('favicon.ico', icon(await draw(48), 48))
await browser.close()
