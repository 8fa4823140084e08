import type { PickPhoto } from './photos'

export type * from './photos'

export const pickPhoto: PickPhoto = async () => null
