import type { PickPhoto, TakeKeptPhoto } from './photos'

export type * from './photos'

export const pickPhoto: PickPhoto = async () => null
export const takeKeptPhoto: TakeKeptPhoto = async () => null
