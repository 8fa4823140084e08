/*
 * Pins down the rules for what is typed into the account forms, and the words for their failures.
 * Messages are compared with `tx` of their key, so the wording may change freely.
 */
import { beforeAll, expect, test } from 'vitest'
import { CorvaneError } from '../../cloud'
import { bootstrapI18n, tx } from '../../i18n'
import { authErrorMessage, codeIn, isEmailAddress } from './auth-rules'

// Returned, so that the tests wait if it gives a promise.
beforeAll(() => bootstrapI18n())

test.each([
  ['ana@example.com', true],
  ['  ana@garden.example.com ', true],
  ['a@b.c', true],
  ['ana@example', false],
  ['ana@.com', false],
  ['ana@example.', false],
  ['@example.com', false],
  ['ana@@example.com', false],
  ['ana maria@example.com', false],
])('the address %j is accepted: %j', (text, isAccepted) => {
  expect(isEmailAddress(text)).toBe(isAccepted)
})

test('a backend out of reach asks for network access, other errors tell what is wrong', () => {
  expect(authErrorMessage(new CorvaneError('runtime_unavailable', 'offline'))).toBe(
    tx('auth.networkAccessRequired'),
  )
  expect(authErrorMessage({ code: 'invalid_credentials' })).toBe(tx('feedback.invalidCredentials'))
  expect(authErrorMessage(new Error('boom'))).toBe(tx('auth.retryLater'))
})

test.each([
  ['123456', '123456'],
  ['Your code: 123 456-7', '123456'],
  ['１２', ''],
])('%j is read as the code %j', (typed, code) => {
  // '123 456-7' has seven digits, of which the first six stay. Full-width digits are outside 0-9
  // and are dropped.
  expect(codeIn(typed)).toBe(code)
})
