import { useCallback } from 'react'
import { initReactI18next, useTranslation } from 'react-i18next'
import { type KeyValueStorage, keyValueStorage } from '../platform/key-value'
import { readSystemLocale as readPhoneLocale } from '../platform/locale'
import { loadPatiently } from '../platform/wait'
import { loadCatalogs } from './catalogs'
import { APP_LANGUAGES, type AppLanguage, isAppLanguage, resolveLanguage } from './language'
import type { MessageKey } from './message-key'
import { i18n } from './translator'

export * from './dates-and-numbers'
export * from './language'
export type { MessageKey } from './message-key'
export { isFoundBy, withPlainQuotes } from './search'
export { i18n } from './translator'

export const LANGUAGE_STORAGE_KEY = 'garden.language'

type LanguageStore = Pick<KeyValueStorage, 'getItem' | 'setItem'>

/** A value for each placeholder of the text. `count` also chooses the plural form. */
type LookupOptions = {
  [placeholder: string]: string | number | undefined
  count?: number
  /** Shown in place of the key when no catalog holds it. */
  defaultValue?: string
  /** Another language than the current one. A browser knows it a moment after the app's start. */
  lng?: AppLanguage
}

/** The text of a key in the current language. Components use `useTx`, which redraws them when it changes. */
export function tx(key: MessageKey, options: LookupOptions = {}): string {
  return String(i18n.t(key, options))
}

export function useTx(): typeof tx {
  const { t } = useTranslation()
  return useCallback((key, options = {}) => String(t(key, options)), [t])
}

export function useAppLanguage(): AppLanguage {
  const { language } = useTranslation().i18n
  return isAppLanguage(language) ? language : 'zh'
}

/** For keys made of a code that may have no text of its own. */
export const hasText = (key: string): key is MessageKey => i18n.exists(key, { returnObjects: false })

export const readSystemLocale = () => readPhoneLocale() ?? ''

export async function bootstrapI18n(
  options: { storage?: LanguageStore; systemLocale?: string } = {},
): Promise<AppLanguage> {
  const { storage = keyValueStorage, systemLocale } = options
  const stored = await storage.getItem(LANGUAGE_STORAGE_KEY)
  const language = resolveLanguage({ stored, systemLocale: systemLocale ?? readSystemLocale() })
  await speak(language)
  return language
}

/** Fails while a browser can't load the texts. As soon as they arrive, the app speaks them all the same. */
export async function setAppLanguage(language: AppLanguage, storage: LanguageStore = keyValueStorage) {
  await storage.setItem(LANGUAGE_STORAGE_KEY, language)
  await speak(language)
}

/** A browser starts with the one language that it speaks. The others are for texts that it wrote earlier in them. */
export async function loadOtherLanguages() {
  await Promise.all(APP_LANGUAGES.map(addTexts))
}

export const initI18nForTests = (language: AppLanguage = 'zh') => speak(language)

/** The language that was asked for last: another one whose texts come late no longer counts. */
let wanted: AppLanguage

async function speak(language: AppLanguage) {
  wanted = language
  if (!i18n.isInitialized) return start(language)
  try {
    await addTexts(language)
  } catch (cause) {
    void patiently(() => addTexts(language)).then(() => switchTo(language))
    throw new Error('language_not_loaded', { cause })
  }
  await switchTo(language)
}

async function start(language: AppLanguage) {
  const catalogs = await patiently(() => loadCatalogs(language))
  await i18n.use(initReactI18next).init({
    lng: language,
    // A missing text shows its key rather than another language, an empty one stays empty.
    fallbackLng: false,
    returnEmptyString: true,
    // Codes inside keys may hold a colon.
    nsSeparator: false,
    resources: Object.fromEntries(
      Object.entries(catalogs).map(([each, translation]) => [each, { translation }]),
    ),
    interpolation: { escapeValue: false },
    react: { useSuspense: false },
  })
}

async function switchTo(language: AppLanguage) {
  if (language === wanted) await i18n.changeLanguage(language)
}

async function addTexts(language: AppLanguage) {
  if (i18n.hasResourceBundle(language, 'translation')) return
  const catalogs = await loadCatalogs(language)
  for (const [each, texts] of Object.entries(catalogs)) i18n.addResourceBundle(each, 'translation', texts)
}

const patiently = <Texts>(load: () => Promise<Texts>) => loadPatiently(load, Number.POSITIVE_INFINITY)
