import { getLocales } from 'expo-localization'

/** The language tag that the user chose in the system, such as "es-MX". */
export type ReadSystemLocale = () => string | null

export const readSystemLocale: ReadSystemLocale = () => getLocales()[0]?.languageTag ?? null
