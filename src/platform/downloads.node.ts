import type { Downloads } from './downloads'

export type * from './downloads'

export const downloads: Downloads | null = null
