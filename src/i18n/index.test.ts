import { beforeAll, expect, test, vi } from 'vitest'
import { createKeyValueStorage } from '../platform/key-value.node'
import {
  bootstrapI18n,
  hasText,
  i18n,
  initI18nForTests,
  LANGUAGE_STORAGE_KEY,
  type MessageKey,
  resolveLanguage,
  setAppLanguage,
  tx,
} from '.'

// The first call starts the translator; later calls only switch its language.
beforeAll(() => initI18nForTests('en'))

// A stored value counts only if it matches exactly: "ES" is ignored, so "en-GB" decides. The
// phone's locale is read more loosely, trimmed and in lower case, but its first part must match
// whole, which is why "zhx" and "esperanto" give English.
test.each([
  { stored: 'es', systemLocale: 'zh-Hans-CN', language: 'es' },
  { stored: 'ES', systemLocale: 'en-GB', language: 'en' },
  { stored: 'es-ES', systemLocale: 'es_MX', language: 'es' },
  { stored: '', systemLocale: ' es_MX ', language: 'es' },
  { stored: null, systemLocale: 'es-419', language: 'es' },
  { stored: null, systemLocale: 'zh_TW', language: 'zh' },
  { stored: null, systemLocale: 'ZH', language: 'zh' },
  { stored: null, systemLocale: 'zhx', language: 'en' },
  { stored: null, systemLocale: 'esperanto', language: 'en' },
  { stored: null, systemLocale: 'pt-BR', language: 'en' },
  { stored: null, systemLocale: null, language: 'en' },
])('a stored "$stored" on a phone in "$systemLocale" gives $language', ({ language, ...sources }) => {
  expect(resolveLanguage(sources)).toBe(language)
})

test('the app follows the phone until the user chooses', async () => {
  // One storage serves all the calls below, so each one stands for another start of the same app.
  const storage = createKeyValueStorage()
  expect(await bootstrapI18n({ storage, systemLocale: 'es-MX' })).toBe('es')
  expect(await bootstrapI18n({ storage, systemLocale: 'zh-CN' })).toBe('zh')
  // Starting only reads the storage. If it also saved the phone's language, a later change on the
  // phone would be ignored.
  expect(await storage.getItem(LANGUAGE_STORAGE_KEY)).toBeNull()

  // Registered after the two starts, so their own language changes are not heard.
  const heard = vi.fn()
  i18n.on('languageChanged', heard)
  await setAppLanguage('en', storage)
  i18n.off('languageChanged', heard)

  expect(heard).toHaveBeenCalledWith('en')
  expect(i18n.language).toBe('en')
  // The stored "en" now outranks the Chinese phone.
  expect(await bootstrapI18n({ storage, systemLocale: 'zh-CN' })).toBe('en')
})

test('a choice that could not be stored changes nothing', async () => {
  await initI18nForTests('en')
  // `setAppLanguage` stores before it switches, so a rejected write ends it while the old language
  // is still in use.
  const setItem = () => Promise.reject(new Error('disk_full'))
  await expect(setAppLanguage('es', { getItem: async () => null, setItem })).rejects.toThrow('disk_full')
  expect(i18n.language).toBe('en')
})

test('an empty text is a text, a missing one shows its key or the given default', async () => {
  await initI18nForTests('en')
  // An empty text must not count as missing, or the key itself would appear on the screen.
  expect(tx('common.yearSuffix')).toBe('')

  // @ts-expect-error No such text.
  const missing: MessageKey = 'deviceErrors.vendor:0x1f.title'
  // The colon in the key matters: if it separated a namespace, only the part after it would come
  // back.
  expect(tx(missing)).toBe(missing)
  // A default is filled in like any other text, so the value 7 gives "Code 7".
  expect(tx(missing, { defaultValue: 'Code {{value}}', value: 7 })).toBe('Code 7')
  expect(hasText(missing)).toBe(false)
  // This path leads to a table with a title and a message, not to a text, so it can't be shown.
  expect(hasText('deviceErrors.fallback')).toBe(false)
  expect(hasText('deviceErrors.fallback.title')).toBe(true)
})

test('from its start on a phone knows the texts of all languages', async () => {
  // A fresh copy of the modules has a translator that was not started yet, so the texts found
  // below come from its first load alone.
  vi.resetModules()
  const phone = await import('.')
  await phone.initI18nForTests('es')
  expect(phone.tx('common.yearSuffix', { lng: 'zh' })).toBe('年')
  expect(phone.tx('settings.title', { lng: 'en' })).toBe('Settings')
  // `lng` applies to a single lookup and leaves the current language as it was.
  expect(phone.i18n.language).toBe('es')
})

test('names are inserted as they are', async () => {
  await initI18nForTests('en')
  // Each part would change if it were processed: the tags and quotes by escaping, "$&" as a
  // replacement pattern, and the last two as a placeholder and a nested text.
  const name = `<b>"Tom & Ana's"</b> $& {{name}} $t(common.save)`
  expect(tx('common.copyName', { name })).toBe(`${name} copy`)
})

// Chinese has a single plural category, so even a count of 1 takes "other".
test.each([
  { language: 'en', count: 1, form: 'one' },
  { language: 'en', count: 0, form: 'other' },
  { language: 'es', count: 1, form: 'one' },
  { language: 'es', count: 3, form: 'other' },
  { language: 'zh', count: 1, form: 'other' },
] as const)('$count lamps take the "$form" form in $language', async ({ language, count, form }) => {
  await initI18nForTests(language)
  const key = 'controllerCloud.lightingDefaultsOverridden'
  // `MessageKey` leaves out the suffixed names, hence the cast. Comparing with the suffixed text
  // proves which form was chosen.
  expect(tx(key, { count })).toBe(tx(`${key}_${form}` as MessageKey, { count }))
  expect(tx(key, { count })).toContain(String(count))
})
