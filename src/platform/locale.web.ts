import type { ReadSystemLocale } from './locale'

export type * from './locale'

export const readSystemLocale: ReadSystemLocale = () => navigator.language || null
