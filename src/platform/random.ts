import { getRandomBytes, randomUUID } from 'expo-crypto'

export type RandomBytes = (length: number) => Uint8Array

export const randomBytes: RandomBytes = getRandomBytes

/** A version-4 UUID in lower case. */
export type RandomUuid = () => string

export const randomUuid: RandomUuid = randomUUID
