/*
 * Checks that a new password needs eight characters, a digit and a plain letter, which ü doesn't
 * count as.
 */
import { expect, test } from 'vitest'
import { validNewPassword } from './account-profile'

test.each([
  ['abcdefg1', true],
  ['a1 ü!…6789', true],
  ['abcdefgh', false],
  ['12345678', false],
  ['abcdef1', false],
  ['üüüüüüüü1', false],
])('the new password %j is accepted: %j', (password, isAccepted) => {
  expect(validNewPassword(password)).toBe(isAccepted)
})
