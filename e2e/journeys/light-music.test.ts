import { findChromium } from '../../scripts/chromium.mjs'
import { expect, test } from './garden'
import { onScreen } from './on-screen'

// Chromium pretends to have a microphone, which hears a beep every second.
test.use({
  permissions: ['microphone'],
  launchOptions: {
    executablePath: findChromium() ?? undefined,
    args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  },
})

test('the strip dances to what the phone hears, in colours of one’s own', async ({ page, garden }) => {
  const { button, tab, text } = onScreen(page)
  const heard = () => garden.devices(({ strip }) => strip.state.musicFrames)
  const show = () => garden.devices(({ strip }) => strip.state.show)
  const firstHue = () =>
    garden.devices(({ strip: { state } }) =>
      state.show?.kind === 'recipe' ? state.show.recipe.units[0]?.colors[0]?.value1 : null,
    )
  garden.bindStripNearby()
  await garden.openAs('owner')
  await text('Hedge strip').first().tap()
  await expect(page.getByRole('img', { name: 'Bluetooth' }).filter({ visible: true })).toBeVisible({
    timeout: 15_000,
  })
  await button(/^Music Let/).tap()
  await button('Music effect settings').tap()
  await page.getByRole('radio', { name: /^Spectrum/ }).tap()
  await page.getByRole('radio', { name: /^Manual color/ }).tap()
  const wheel = page.getByRole('slider', { name: 'Color wheel' }).filter({ visible: true })
  // It may be locked for a moment, while the strip takes the last choice.
  await expect(async () => {
    await wheel.press('ArrowRight')
    await expect(wheel).not.toHaveAttribute('aria-valuetext', /^Hue 0°/, { timeout: 1_000 })
  }).toPass()
  // Until then a tap may find the button locked.
  await expect.poll(firstHue).toBeGreaterThan(0)
  await button('Remove color').tap()
  await expect(text('6 colors')).toBeVisible()
  await expect(wheel).toHaveAttribute('aria-valuetext', /^Hue 32°/)
  const music = { effect: 'music', variant: 2, colors: Array(6).fill({ source: 'hsb' }) }
  await expect.poll(show).toMatchObject({ recipe: { units: [music] } })
  await button('Done').tap()

  await expect(text('Playing to music')).toBeVisible()
  await tab('Phone mic').tap()
  await button('Switch to this mic').tap()
  await expect(text('Playing to music')).toBeVisible()
  await expect
    .poll(async () => (await heard()).some(({ gateOpen, volume }) => gateOpen && volume > 0))
    .toBe(true)

  await button('Back').tap()
  await expect.poll(show).toBeNull()
  expect((await heard()).at(-1)).toMatchObject({ gateOpen: false, volume: 0 })
})
