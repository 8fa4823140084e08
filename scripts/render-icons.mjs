// Renders the brand icon's SVG into the PNG files that phones and browsers take: node scripts/render-icons.mjs

import { readFile } from 'node:fs/promises'
import { chromium } from '@playwright/test'
import { findChromium } from './chromium.mjs'

const background = '#0E161D'
const folder = new URL('../src/assets/', import.meta.url)

/** The pool of light around the lamp, within the circle that launchers and Android's start screen cut out. */
const lamplight = (radius) =>
  `radial-gradient(circle at 50% 56%, #E8BC7038, #E8BC7012 ${radius / 2}%, #E8BC7000 ${radius}%)`

// Launchers cut an adaptive icon down to its middle two thirds.
const icons = [
  { file: 'app-icon.png', size: 1024, share: 0.62, light: lamplight(66), background },
  { file: 'app-icon-foreground.png', size: 1024, share: 0.42, light: lamplight(44) },
  { file: 'brand-icon.png', size: 540, share: 0.56 },
  { file: 'favicon.png', size: 48, share: 1 },
]

const svg = await readFile(new URL('brand-icon.svg', folder), 'utf8')
const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage()
for (const icon of icons) {
  await page.setViewportSize({ width: icon.size, height: icon.size })
  await page.setContent(`
    <body style="margin:0;height:100vh;display:grid;place-items:center;background:${icon.light ?? ''} ${icon.background ?? 'transparent'}">
      <img style="width:${icon.share * 100}%" src="data:image/svg+xml;base64,${btoa(svg)}">
    </body>`)
  await page.screenshot({ path: new URL(icon.file, folder).pathname, omitBackground: true })
}
await browser.close()
