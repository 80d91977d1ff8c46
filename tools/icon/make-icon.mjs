// Draws the application's icon: `node tools/icon/make-icon.mjs` writes it to `assets/icon`. A browser
// paints it in each size that macOS shows.

import { mkdirSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright-core'
import { browserForTests } from '../run/browser.mjs'

/** Sessions that run, wait and stand ready, and what becomes of them: one merge. */
const ICON = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1024 1024">
  <defs>
    <linearGradient id="ground" x2="0" y2="1">
      <stop stop-color="#2c2c33"/><stop offset="1" stop-color="#17171a"/>
    </linearGradient>
  </defs>
  <rect x="100" y="100" width="824" height="824" rx="186" fill="url(#ground)"/>
  <rect x="104" y="104" width="816" height="816" rx="182" fill="none" stroke="#fff" stroke-opacity=".1" stroke-width="8"/>
  <g fill="none" stroke-width="58" stroke-linecap="round" stroke="#8fb8a8">
    <path d="M312 356 C312 530 512 520 512 700"/>
    <path d="M712 356 C712 530 512 520 512 700"/>
    <path d="M512 356 V700"/>
  </g>
  <circle cx="312" cy="336" r="62" fill="#72c991"/>
  <circle cx="512" cy="336" r="62" fill="#e8b45a"/>
  <circle cx="712" cy="336" r="62" fill="#86aed6"/>
  <circle cx="512" cy="716" r="84" fill="#ececef"/>
</svg>`

/** What macOS calls each picture, and its side in pixels. */
const PICTURES = {
  ic11: 32,
  ic12: 64,
  ic07: 128,
  ic13: 256,
  ic08: 256,
  ic14: 512,
  ic09: 512,
  ic10: 1024,
}

const folder = fileURLToPath(new URL('../../assets/icon/', import.meta.url))
mkdirSync(folder, { recursive: true })
const browser = await chromium.launch({ executablePath: (await browserForTests()) ?? undefined })
const page = await browser.newPage()
const parts = []
for (const [name, side] of Object.entries(PICTURES)) {
  await page.setViewportSize({ width: side, height: side })
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${ICON}`)
  parts.push(chunk(name, await page.screenshot({ omitBackground: true })))
}
await browser.close()
writeFileSync(`${folder}vantrel.icns`, chunk('icns', Buffer.concat(parts)))

/** The name and the length of it all come first. */
function chunk(name, data) {
  const head = Buffer.from(`${name}0000`)
  head.writeUInt32BE(head.length + data.length, 4)
  return Buffer.concat([head, data])
}
