/*
 * Tries out the browser's file, photo and download functions in a real page. They live in a global
 * of the page, so each test opens the app first and calls them inside page.evaluate, getting back
 * only plain results. What a test writes is checked through the page, through the same functions
 * or in the downloaded file.
 */
import { readFile } from 'node:fs/promises'
import { expect, type Page, test } from '@playwright/test'
import type { PagePlatform } from './page'

/**
 * Only gives the callbacks their types. The object exists in the page, not in the test's own
 * process.
 */
declare const platform: PagePlatform

const roses = {
  name: 'roses.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
    'base64',
  ),
}

/**
 * Both promises are started before either is awaited: the chooser opens only once the photo is
 * asked for, and the pick settles only once the chooser is answered. Without a file, a cancel
 * event on the page's input stands for closing the chooser.
 */
async function pickPhoto(page: Page, file: typeof roses | null) {
  const opening = page.waitForEvent('filechooser')
  const picked = page.evaluate(() => platform.pickPhoto('library', 'roses'))
  const chooser = await opening
  if (file) await chooser.setFiles(file)
  else await page.evaluate(() => document.querySelector('input')?.dispatchEvent(new Event('cancel')))
  return picked
}

test('a picked photo is kept, shown after the next start, and goes when it is removed', async ({ page }) => {
  await page.goto('/')
  const photo = await pickPhoto(page, roses)
  expect(photo?.fileName).toBe('roses.png')
  // The address goes in as an argument, because the callback runs in the page and can't see the
  // test's variables.
  await page.evaluate(async (uri) => {
    const folder = `${platform.files.documentsFolder}/tidro/a1/zones`
    await platform.files.makeFolder(folder)
    await platform.files.copy(uri, `${folder}/zone-1.png`)
  }, photo?.uri ?? '')

  // Only the hash changes here, which loads nothing, so the reload is what starts the app anew.
  await page.goto('/#photo')
  await page.reload()
  const image = page.getByRole('img', { name: 'Roses' })
  await expect(image).toBeVisible()
  // Removing the folder has to take the photo two levels further down with it.
  await page.evaluate(() => platform.files.remove('/documents/tidro/a1'))
  await page.reload()
  await expect(image).toBeHidden()
})

test('a user who picks nothing gets nothing', async ({ page }) => {
  await page.goto('/')
  expect(await pickPhoto(page, null)).toBeNull()
})

test('an archive lands in the downloads', async ({ page }) => {
  await page.goto('/')
  const download = page.waitForEvent('download')
  await page.evaluate(async () => {
    const path = `${platform.files.cacheFolder}/archive.zip`
    await platform.files.write(path, Uint8Array.of(80, 75, 5, 6))
    await platform.files.append(path, 'end')
    // If the platform had no downloads, nothing would be called here and the wait for the download
    // would run out.
    await platform.downloads?.add(path, 'TIDRO-RQ164TN.zip')
  })
  expect((await download).suggestedFilename()).toBe('TIDRO-RQ164TN.zip')
  // Latin-1 turns each byte into one character: 80 and 75 read as PK, 5 and 6 stay control
  // characters, and the appended text follows.
  expect(await readFile(await (await download).path(), 'latin1')).toBe('PK\x05\x06end')
})

test('folders list what is in them, and what is missing is refused', async ({ page }) => {
  await page.goto('/')
  const outcome = await page.evaluate(async () => {
    const { files } = platform
    const folder = `${files.documentsFolder}/logs`
    const isThereAtFirst = await files.exists(folder)
    await files.makeFolder(folder)
    await files.write(`${folder}/monday`, 'sunny')
    // The second write replaces the first: 'dry' leaves 3 bytes, where appending would have made
    // 8.
    await files.write(`${folder}/monday`, 'dry')
    const { bytes } = await files.stat(`${folder}/monday`)
    // The refusal is turned into a word, so that it can be returned with the rest instead of
    // ending the evaluation.
    const missing = await files.read(`${folder}/tuesday`).then(
      () => 'read',
      () => 'refused',
    )
    return [isThereAtFirst, await files.exists(folder), await files.list(folder), bytes, missing]
  })
  expect(outcome).toEqual([false, true, ['monday'], 3, 'refused'])
})
