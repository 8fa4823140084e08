import type { RandomBytes, RandomUuid } from './random'

export type * from './random'

export const randomBytes: RandomBytes = (length) => crypto.getRandomValues(new Uint8Array(length))

export const randomUuid: RandomUuid = () => crypto.randomUUID()
