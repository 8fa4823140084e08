/*
 * Follows a site editor through loading, editing, picking a photo and saving, with storage, photos
 * and clock replaced by simple ones in memory. editorOf builds all of this around one site and
 * loads it, so each test starts from a loaded editor. What was written is read from stored, what
 * the user was told from notices. The tests depend on the difference between edits, which live in
 * the editor, and the site, which changes only by saving and loading.
 */
import { expect, test, vi } from 'vitest'
import { initI18nForTests } from '../../../i18n'
import { createDefaultPrograms, type TidroSite } from '../../../irrigation'
import { createFiles } from '../../../platform/files.node'
import type { PickPhoto } from '../../../platform/photos'
import { createSiteEditor } from './site-editor'

await initI18nForTests('en')

/**
 * The 900 seconds lie above the limit of 600 that the test of durations relies on.
 */
const roses: TidroSite = {
  ...{ number: 2, name: 'Roses', photoPath: null, disabled: false, selected: false },
  ...{ manualDurationSeconds: 900, isOpen: false, remainingSeconds: 0, totalSeconds: 0 },
}

/**
 * By default the picker returns nothing, as if the user had cancelled. kept holds photos by
 * subject and can be passed from one editor to the next, as if the app had been started again.
 */
async function editorOf(pickPhoto: PickPhoto = async () => null, kept = new Map<string, string>()) {
  const files = createFiles()
  await files.write(`${files.cacheFolder}/picked`, 'a rose')
  const stored = { sites: [roses] }
  // Writes the changes back into stored, so a later load sees what was saved, just as with a real
  // repository.
  const updateSite = vi.fn(async (_: string, changes: Partial<TidroSite>) => {
    stored.sites = stored.sites.map((site) => ({ ...site, ...changes }))
  })
  const notices: string[] = []
  // The colon and the slash in the id both become underscores in the folder of the photos:
  // valves_1_2.
  const editor = createSiteEditor({
    deviceId: 'valves:1/2',
    siteNumber: 2,
    repository: {
      listSites: async () => stored.sites,
      listConfirmedPrograms: async () => createDefaultPrograms(),
      getSettings: async () => null,
      updateSite,
    },
    canEdit: () => true,
    files,
    pickPhoto,
    async takeKeptPhoto(subject) {
      const fileName = kept.get(subject)
      // delete tells whether the subject was there and removes it at once, so a kept photo can be
      // taken a single time.
      return kept.delete(subject) && fileName ? { uri: `${files.cacheFolder}/picked`, fileName } : null
    },
    notify: (text) => void notices.push(text),
    reportError: (_, options) => void notices.push(options?.message ?? ''),
    // The fixed time ends up in the file name, hence the 5 in zone-2-5.
    now: () => 5,
  })
  await editor.getState().load()
  return { files, editor, get: editor.getState, updateSite, notices, stored }
}

test('what is being edited outlives a reload, and only what changed is stored', async () => {
  const { get, updateSite, stored, notices } = await editorOf()
  get().edit({ name: '  Old roses ' })
  // Storage changes behind the back of the editor. The reload brings the new duration, while the
  // typed name stays as it was, spaces included.
  stored.sites = [{ ...roses, manualDurationSeconds: 120, disabled: true }]
  await get().load()
  expect(get()).toMatchObject({ edits: { name: '  Old roses ' }, site: { manualDurationSeconds: 120 } })

  await get().save()
  // Only the trimmed name is sent along with the number. Sending the whole site could overwrite
  // the values that changed in the meantime.
  expect(updateSite).toHaveBeenCalledWith('valves:1/2', { number: 2, name: 'Old roses' })
  expect(get()).toMatchObject({ edits: {}, site: { name: 'Old roses', disabled: true } })
  expect(notices).toEqual(['Zone details saved'])

  get().edit({ name: '  ' })
  await get().save()
  // Still one call: a blank name keeps save from writing.
  expect(updateSite).toHaveBeenCalledTimes(1)
})

test('a duration beyond the limit is brought back with the next save', async () => {
  const { get, stored } = await editorOf()
  // Nothing was edited, yet the save writes, because the stored 900 seconds are brought down to
  // 600.
  await get().save()
  expect(stored.sites).toMatchObject([{ name: 'Roses', manualDurationSeconds: 600 }])
})

// The extension is what follows the last dot, with its case kept. A name without a dot is used
// whole, and without a name it is jpg.
test.each([
  { fileName: 'IMG_0042.HEIC', extension: 'HEIC' },
  { fileName: 'photo', extension: 'photo' },
  { fileName: null, extension: 'jpg' },
])('the photo $fileName is copied, and belongs to the site once saved', async ({ fileName, extension }) => {
  // The path of the cache folder is known only once editorOf has made the files, so the picker
  // reads it from this holder when it is called.
  const uri = { value: '' }
  const { get, files, stored } = await editorOf(async () => ({ uri: uri.value, fileName }))
  uri.value = `${files.cacheFolder}/picked`
  await get().pickPhoto('camera')
  const path = `${files.documentsFolder}/tidro/valves_1_2/zones/zone-2-5.${extension}`
  expect(get().edits).toEqual({ photoPath: path })
  expect(await files.read(path)).toBe('a rose')
  // The copy already exists, but the stored site doesn't point to it until save.
  expect(stored.sites).toMatchObject([{ photoPath: null }])
  await get().save()
  expect(stored.sites).toMatchObject([{ photoPath: path }])
})

// The first picker keeps the photo under its subject and returns null, as though the app had ended
// before the result arrived. Loading the second editor finds it under the same subject and puts it
// among the edits, unsaved.
test('a photo that was taken while the system ended the app is there when its site is opened again', async () => {
  const kept = new Map<string, string>()
  const { get } = await editorOf(async (_, subject) => {
    kept.set(subject, 'rose.png')
    return null
  })
  await get().pickPhoto('camera')
  const { get: getAnew, files } = await editorOf(undefined, kept)
  expect(getAnew().edits).toEqual({
    photoPath: `${files.documentsFolder}/tidro/valves_1_2/zones/zone-2-5.png`,
  })
})

// The code of the error selects the notice. In both cases the error stays inside pickPhoto and no
// edit is made.
test.each([
  { code: 'camera_permission_denied', notice: 'Allow camera access in system settings and try again.' },
  { code: 'photo_unavailable', notice: 'Could not read or save the photo. Please try again.' },
])('$code leaves everything as it was', async ({ code, notice }) => {
  const { get, notices } = await editorOf(async () => {
    throw new Error(code)
  })
  await get().pickPhoto('camera')
  expect(get().edits).toEqual({})
  expect(notices).toEqual([notice])
})
