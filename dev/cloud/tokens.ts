// Access tokens and passwords.

import { createHmac, randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import { isPlainRecord } from '../../src/domain'

/** `exp` in seconds, as the client's library reads it. */
type Claims = { sub: string; session_id: string; exp: number; role: 'authenticated' }

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url')

export function signToken(key: string, claims: Claims): string {
  const content = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(claims)}`
  return `${content}.${signatureOf(key, content)}`
}

/** Null for a token that this backend didn't sign; whether it has expired is up to the caller. */
export function readToken(key: string, token: string): Claims | null {
  const [header, payload = '', signature = ''] = token.split('.')
  if (!isSame(signature, signatureOf(key, `${header}.${payload}`))) return null
  const claims: unknown = JSON.parse(Buffer.from(payload, 'base64url').toString())
  return isPlainRecord(claims) ? (claims as Claims) : null
}

// Cheap on purpose: the file that keeps the hashes never leaves the developer's machine.
const cost = 1_024

/** By password and salt: tests sign in with the same few thousands of times. */
const hashes = new Map<string, string>()

export function hashPassword(password: string, salt = randomBytes(16).toString('hex')): string {
  const key = `${salt}:${password}`
  const hash = hashes.get(key) ?? `${salt}:${scryptSync(password, salt, 32, { N: cost }).toString('hex')}`
  hashes.set(key, hash)
  return hash
}

export function matchesPassword(password: string, hash: string | null): boolean {
  const [salt] = hash?.split(':') ?? []
  return hash !== null && isSame(hashPassword(password, salt), hash)
}

const signatureOf = (key: string, content: string) =>
  createHmac('sha256', key).update(content).digest('base64url')

function isSame(left: string, right: string): boolean {
  return left.length === right.length && timingSafeEqual(Buffer.from(left), Buffer.from(right))
}
