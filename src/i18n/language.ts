/**
 * Decides which of the three languages the app speaks: a valid stored choice first, then the
 * phone's locale, and English for the rest. The type and its check both derive from this list.
 */
export const APP_LANGUAGES = ['zh', 'en', 'es'] as const

export type AppLanguage = (typeof APP_LANGUAGES)[number]

export const isAppLanguage = (value: unknown): value is AppLanguage =>
  APP_LANGUAGES.some((language) => language === value)

/** The user's own choice wins; without one the app follows the phone. */
export function resolveLanguage(sources: {
  stored?: string | null
  systemLocale?: string | null
}): AppLanguage {
  return isAppLanguage(sources.stored) ? sources.stored : languageFromSystemLocale(sources.systemLocale)
}

export function languageFromSystemLocale(locale?: string | null): AppLanguage {
  // Region and script are dropped: " es_MX " becomes "es", "zh-Hans-CN" becomes "zh".
  const [language] = (locale ?? '').trim().toLowerCase().split(/[-_]/)
  return language === 'zh' || language === 'es' ? language : 'en'
}
