import { en } from './en'
import { es } from './es'
import type { AppLanguage } from './language'
import type { Catalog } from './message-key'
import { zh } from './zh'

/** The texts of a language, and of all others that come with them. */
export type LoadCatalogs = (language: AppLanguage) => Promise<Partial<Record<AppLanguage, Catalog>>>

/** A phone has the whole app. */
export const loadCatalogs: LoadCatalogs = async () => ({ zh, en, es })
