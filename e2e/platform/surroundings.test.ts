/*
 * Checks camera, microphone and position in Chromium, whose pretended devices play files made just
 * before the tests. The paths are fixed while this module loads, since the launch arguments need
 * them, and the files are filled in before the first test and removed after the last. One group of
 * tests has the permissions granted, while the test at the end has none and expects refusals.
 */
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, type Page, test } from '@playwright/test'
import { findChromium } from '../../scripts/chromium.mjs'
import type { PagePlatform } from './page'
import { filmQrCode, recordTone } from './recordings'

declare const platform: PagePlatform

/**
 * The process number keeps workers that run side by side from overwriting each other's files.
 */
const film = join(tmpdir(), `qr-code-${process.pid}.y4m`)
const tone = join(tmpdir(), `tone-${process.pid}.wav`)

// Chromium pretends to have a camera, which sees the film, and a microphone, which hears the tone.
test.use({
  launchOptions: {
    executablePath: findChromium() ?? undefined,
    args: [
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-video-capture=${film}`,
      `--use-file-for-fake-audio-capture=${tone}`,
    ],
  },
})

test.beforeAll(async () => {
  await filmQrCode('SN: TD2700012345', film)
  await recordTone(1_000, tone)
})

test.afterAll(async () => {
  // With force, a file that was never written is no error, so a failed preparation is not hidden
  // behind a second failure.
  for (const file of [film, tone]) await rm(file, { force: true })
})

const status = (page: Page) => page.getByRole('status')

test.describe('whose user allows everything', () => {
  // Applies within this group only, which is why the refusal test stands outside it.
  test.use({
    permissions: ['camera', 'microphone', 'geolocation'],
    geolocation: { longitude: 8.54, latitude: 47.37 },
  })

  test('the camera reads a QR code with nothing from foreign servers', async ({ page }) => {
    const foreign: string[] = []
    // Listens before the page is opened, so that the requests of the first load count too.
    // Addresses of the local server, blobs and data URLs are not foreign.
    page.on('request', (request) => {
      if (!/^(http:\/\/127\.0\.0\.1|blob:|data:)/.test(request.url())) foreign.push(request.url())
    })
    await page.goto('/#camera')
    expect(await page.evaluate(() => platform.requestCameraPermission())).toBe('granted')
    // The longer wait covers starting the camera and decoding a frame. The text is the one that
    // was filmed.
    await expect(status(page)).toHaveText('SN: TD2700012345', { timeout: 15_000 })
    expect(foreign).toEqual([])
  })

  test('the microphone gives samples at 16 kHz until it is stopped', async ({ page }) => {
    await page.goto('/')
    const heard = await page.evaluate(async () => {
      const { audioCapture } = platform
      if (!audioCapture) throw new Error('no microphone')
      // A set of the serialised formats ends with one entry only if the chunks all had the same
      // format.
      const formats = new Set<string>()
      const periods: number[] = []
      await new Promise<void>((resolve, reject) => {
        const onError = ({ code }: { code: string }) => reject(new Error(code))
        function onChunk({ bytes, ...format }: { bytes: Uint8Array }) {
          formats.add(JSON.stringify(format))
          const samples = new Int16Array(bytes.buffer)
          // Finds where the wave climbs from below zero. The first sample never counts, as it has
          // none before it.
          const rises = [...samples.keys()].filter(
            (at) => (samples[at] ?? 0) >= 0 && (samples[at - 1] ?? 0) < 0,
          )
          const [first = 0, last = 0] = [rises[0], rises.at(-1)]
          // Rises at 5, 21 and 37 give (37 - 5) / 2 = 16 samples a wave. A chunk with fewer than
          // two rises tells no period and is left out.
          if (last > first) periods.push((last - first) / (rises.length - 1))
          if (periods.length === 20) resolve()
        }
        // A failed start rejects the same promise as onError, so the test ends with the reason
        // instead of waiting for chunks.
        audioCapture.start({ onChunk, onError }).catch(reject)
      })
      await audioCapture.stop()
      // Counted only after stop has finished. Whatever is added in the next 100 ms came too late.
      const countAtEnd = periods.length
      await new Promise((resolve) => setTimeout(resolve, 100))
      const lateChunks = periods.length - countAtEnd
      // On a busy machine some chunks have gaps.
      const median = periods.sort((one, other) => one - other)[10]
      return { formats: [...formats], period: median, lateChunks }
    })
    const format = JSON.stringify({ sampleRate: 16_000, channels: 1, bitsPerSample: 16 })
    // A tone of 1,000 Hz at 16,000 samples a second has 16 samples a wave, and closeTo with 0
    // digits allows less than half a sample beside it. A wrong sampling rate would show here even
    // if the format claimed the right one.
    expect(heard).toEqual({ formats: [format], period: expect.closeTo(16, 0), lateChunks: 0 })
  })

  test('the position is read once, or not at all when nobody waits for it any more', async ({ page }) => {
    await page.goto('/')
    // An AbortSignal cannot be sent into the page, so a boolean goes there and the signal is made
    // on the spot.
    const read = (isAborted: boolean) =>
      page.evaluate(
        (aborted) =>
          platform.phonePosition
            .read(aborted ? AbortSignal.abort() : new AbortController().signal)
            .catch((error: Error) => error.message),
        isAborted,
      )
    expect(await read(false)).toEqual({ longitude: 8.54, latitude: 47.37 })
    expect(await read(true)).toBe('yard_location_cancelled')
  })
})

test('whoever is refused learns it', async ({ page }) => {
  await page.goto('/')
  const answers = await page.evaluate(async () => {
    // Started before the two permission requests and awaited last, so the answers keep the order
    // that is expected below.
    const position = platform.phonePosition.read(new AbortController().signal)
    return [
      await platform.requestCameraPermission(),
      await platform.audioCapture?.requestPermission(),
      await position.catch((error: Error) => error.message),
    ]
  })
  expect(answers).toEqual(['denied', 'never_ask_again', 'yard_location_permission_denied'])
})
