/*
 * Checks the music mode of a light strip by working the app's screens and then comparing what the
 * page says with the state the strip really holds. Two tests reach the hedge strip over Bluetooth
 * and read it through garden.devices; the last one goes through the cloud and reads garden.world
 * in the test process. State arrives after the tap that caused it, so most checks poll, and a
 * single read follows where an earlier wait has already settled things. The microphone is granted
 * for the whole file, and the second test takes it away for itself.
 */
import { findChromium } from '../../scripts/chromium.mjs'
import { expect, test } from './garden'
import { dragTo, onScreen, show as showApp } from './on-screen'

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
  // Returns the whole list of frames recorded so far, so a later search covers the past and at(-1)
  // is the newest.
  const heard = () => garden.devices(({ strip }) => strip.state.musicFrames)
  const show = () => garden.devices(({ strip }) => strip.state.show)
  // Gives null while no recipe is shown or it has no colour; the poll below keeps asking until a
  // number above zero arrives.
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
    // Each retry presses the key once more, so the wheel may end several steps from 0°. The short
    // timeout below lets a press that was lost be repeated soon.
    await wheel.press('ArrowRight')
    await expect(wheel).not.toHaveAttribute('aria-valuetext', /^Hue 0°/, { timeout: 1_000 })
  }).toPass()
  // Until then a tap may find the button locked.
  await expect.poll(firstHue).toBeGreaterThan(0)
  await button('Remove color').tap()
  await expect(text('6 colors')).toBeVisible()
  // The hue expected here belongs to a colour that was not touched, so it doesn't depend on how
  // many key presses the loop needed.
  await expect(wheel).toHaveAttribute('aria-valuetext', /^Hue 32°/)
  // toMatchObject wants arrays of equal length: exactly one unit with exactly six colours, all
  // with the source 'hsb'.
  const music = { effect: 'music', variant: 2, colors: Array(6).fill({ source: 'hsb' }) }
  await expect.poll(show).toMatchObject({ recipe: { units: [music] } })
  await button('Done').tap()

  await expect(text('Playing to music')).toBeVisible()
  await tab('Phone mic').tap()
  await button('Switch to this mic').tap()
  await expect(text('Playing to music')).toBeVisible()
  // The beep comes once a second, so the newest frame may well be a quiet one. One loud frame with
  // an open gate anywhere in the list is enough.
  await expect
    .poll(async () => (await heard()).some(({ gateOpen, volume }) => gateOpen && volume > 0))
    .toBe(true)

  // Leaving the screen hands the music back to the strip's own input, with the same variant and
  // colours as before.
  await button('Back').tap()
  // It danced by itself before.
  await expect.poll(show).toMatchObject({ recipe: { units: [{ ...music, inputSource: 'device' }] } })
  // Read once, without polling: when the strip is back on its own input, the last frame must
  // already have closed the gate.
  expect((await heard()).at(-1)).toMatchObject({ gateOpen: false, volume: 0 })
})

test('music from the phone ends when the phone is locked, and never starts without its microphone', async ({
  page,
  garden,
}) => {
  const { button, tab, text } = onScreen(page)
  // Falls back to the boolean isOn when no recipe is shown; a boolean never matches the objects
  // expected below.
  const playing = () =>
    garden.devices(({ strip: { state } }) =>
      state.show?.kind === 'recipe' ? state.show.recipe.units[0] : state.isOn,
    )
  garden.bindStripNearby()
  await garden.openAs('owner')
  await text('Hedge strip').first().tap()
  await expect(page.getByRole('img', { name: 'Bluetooth' }).filter({ visible: true })).toBeVisible({
    timeout: 15_000,
  })
  await tab('Ambient effects').tap()
  // Aurora, whose effect is 'cloud', is the light that must survive a failed start and come back
  // after the music.
  await button(/^Aurora/).tap()
  await expect.poll(playing).toMatchObject({ effect: 'cloud' })
  await button(/^Music Let/).tap()
  await expect(button('Stop')).toHaveCount(0)
  await tab('Phone mic').tap()

  await page.context().clearPermissions()
  await page.evaluate(() => {
    navigator.permissions.query = async () => ({ state: 'denied' }) as PermissionStatus
    // The fake media UI accepts requests by itself, so clearing the permission isn't enough. The
    // call is replaced by one that fails with the error name browsers use for a refusal.
    navigator.mediaDevices.getUserMedia = async () => {
      throw new DOMException('The user says no', 'NotAllowedError')
    }
  })
  await button('Start music mode').tap()
  await expect(text(/^Phone mic did not start/)).toBeVisible()
  expect(await playing()).toMatchObject({ effect: 'cloud' })
  await expect(button('How to allow it')).toBeVisible()
  await tab('Controller').tap()
  await expect(button('How to allow it')).toHaveCount(0)
  await tab('Phone mic').tap()

  await page.evaluate(() => {
    // The replacements are own properties that hide the browser's methods on the prototype;
    // deleting them uncovers the real ones again.
    Reflect.deleteProperty(navigator.permissions, 'query')
    Reflect.deleteProperty(navigator.mediaDevices, 'getUserMedia')
  })
  await page.context().grantPermissions(['microphone'])
  await button('Start music mode').tap()
  await expect(text('Playing to music')).toBeVisible()
  // The share of the slider's width becomes the value: 0.3 gives intensity 30, and 0.2 gives
  // sensitivity 20 below.
  await dragTo(page.getByRole('slider', { name: 'Effect intensity' }), 0.3)
  await dragTo(page.getByRole('slider', { name: 'Sensitivity' }), 0.2)
  await expect
    .poll(playing)
    .toMatchObject({ effect: 'music', inputSource: 'phone', intensity: 30, sensitivity: 20 })

  // Hiding the page must end the phone's music and restore Aurora before the page is seen again;
  // the message is checked after the return.
  await showApp(page, 'hidden')
  await expect.poll(playing).toMatchObject({ effect: 'cloud' })
  await showApp(page, 'visible')
  await expect(text('Music mode has ended')).toBeVisible()
  await expect(button('Start music mode')).toBeEnabled()
  await expect(button('Stop')).toHaveCount(0)
})

test('through the cloud the marked effect is the one that plays', async ({ page, garden }) => {
  const { button, tab, text } = onScreen(page)
  // Null means that no built-in music effect is playing, which is how the end of the music is
  // recognised below.
  const variant = () => {
    const patio = garden.world.devices.find(({ binding }) => binding?.name === 'Patio strip')
    const unit = patio?.kind === 'light-strip' ? patio.state.recipe?.units[0] : null
    return unit?.kind === 'builtIn' && unit.parameters.effect === 'Music' ? unit.parameters.variant : null
  }
  await garden.openAs('owner')
  await text('Patio strip').first().tap()
  await button(/^Music Let/).tap()
  await tab('Energy').tap()
  // Holds the answer back for a second, long enough to see the disabled button in between.
  garden.switches.delayMs = 1_000
  await button('Start music mode').tap()
  await expect(button('Starting music mode…')).toBeDisabled()
  await expect(button('Stop')).toBeVisible()
  garden.switches.delayMs = 0
  expect(variant()).toBe(1)
  await tab('Spectrum').tap()
  await expect.poll(variant).toBe(2)

  // The tap on Roll is refused, so the mark must return to Spectrum, variant 2, which is still
  // playing.
  garden.switches.outcome = 'failed'
  await tab('Roll').tap()
  await expect(text(/^“Patio strip” didn't respond/)).toBeVisible()
  await expect(tab('Spectrum')).toHaveAttribute('aria-selected', 'true')
  expect(variant()).toBe(2)

  garden.switches.outcome = 'succeeded'
  await button('Stop').tap()
  await expect.poll(variant).toBeNull()
  await expect(button('Stop')).toHaveCount(0)
})
