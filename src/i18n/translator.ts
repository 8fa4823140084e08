import { createInstance } from 'i18next'

/** The translator itself, for its events, its current language and the components' provider. */
export const i18n = createInstance()
