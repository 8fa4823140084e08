/*
 * Compares the colour wheel's picture with the colours that hsvToRgb calculates for the same
 * places. The picture is drawn on a canvas in the page, single pixels are read there, and the
 * comparison happens in Node.
 */
import { expect, test } from '@playwright/test'
import { hsvToRgb } from '../../src/light-protocol/light/hsv-color'

test('the picture of the colour wheel has the colours that a touch on it gives', async ({ page }) => {
  await page.goto('/#LightColors')
  // Turns are degrees clockwise from the top, distances are shares of half the picture's width.
  const places = [
    { turn: 0, distance: 0 },
    { turn: 0, distance: 0.93 },
    { turn: 90, distance: 0.5 },
    { turn: 200, distance: 0.7 },
    { turn: 315, distance: 0.97 },
  ]
  const pixels = await page
    .locator('img[src*="light-color-wheel"]')
    .first()
    .evaluate(async (picture: HTMLImageElement, wanted) => {
      await picture.decode()
      const size = picture.naturalWidth
      const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size })
      const context = canvas.getContext('2d')
      context?.drawImage(picture, 0, 0)
      const at = (x: number, y: number) => [...(context?.getImageData(x, y, 1, 1).data ?? [])]
      const shown = wanted.map(({ turn, distance }) => {
        // In a picture 400 pixels wide, a turn of 90 at distance 0.5 is the pixel at 300, 200.
        const angle = (turn * Math.PI) / 180
        const away = (distance * size) / 2
        return at(size / 2 + Math.sin(angle) * away, size / 2 - Math.cos(angle) * away)
      })
      return { shown, corner: at(0, 0) }
    }, places)

  // The corner lies outside the wheel and must be fully transparent.
  expect(pixels.corner[3]).toBe(0)
  for (const [index, { turn, distance }] of places.entries()) {
    // Saturation is full from 0.93 outwards: 0.5 gives about 0.54, and 0.97 is held at 1.
    const { red, green, blue } = hsvToRgb({ hue: turn, saturation: Math.min(1, distance / 0.93), value: 1 })
    // A pixel that could not be read counts as -255, which is too far from any colour to pass.
    const difference = [red, green, blue].map((value, channel) =>
      Math.abs(value - (pixels.shown[index]?.[channel] ?? -255)),
    )
    // A pixel's middle lies a little beside the place that was asked for.
    expect(Math.max(...difference), `at ${turn}°, ${distance}`).toBeLessThanOrEqual(6)
  }
})
