/*
 * Takes random bytes and UUIDs from expo-crypto, under types that the Node variant shares.
 */
import { getRandomValues, randomUUID } from 'expo-crypto'

export type RandomBytes = (length: number) => Uint8Array

export const randomBytes: RandomBytes = (length) => getRandomValues(new Uint8Array(length))

/** A version-4 UUID in lower case. */
export type RandomUuid = () => string

export const randomUuid: RandomUuid = randomUUID
