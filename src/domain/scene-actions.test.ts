/*
 * Checks that valid actions come back as equal but separate objects, and that the first faulty
 * action in the list decides which error is thrown.
 */
import { expect, test } from 'vitest'
import { validateAppSceneActions } from './scene-actions'

const id = 'ABCDEF01-0000-4000-8000-000000000000'
const action = { deviceId: id, targetKind: 'light-group', on: true }
/**
 * The lower-case id and the opposite `on` still leave this a duplicate of `action`, since ids are
 * compared without regard to case.
 */
const sameTarget = { ...action, deviceId: id.toLowerCase(), on: false }

test('actions are copied as given', () => {
  const actions = [action, { ...sameTarget, targetKind: 'device' }]
  const copies = validateAppSceneActions(actions)
  expect(copies).toEqual(actions)
  expect(copies[0]).not.toBe(action)
})

test.each([
  [[], 'scene_actions_invalid'],
  [action, 'scene_actions_invalid'],
  [[{ ...action, name: 'Pond' }], 'scene_actions_invalid'],
  [[{ ...action, targetKind: 'scene' }], 'scene_actions_invalid'],
  [[{ ...action, on: 1 }], 'scene_actions_invalid'],
  [[action, sameTarget, null], 'scene_actions_duplicate'],
  [[action, null, sameTarget], 'scene_actions_invalid'],
])('%j fails with %s', (actions, code) => {
  expect(() => validateAppSceneActions(actions)).toThrow(new Error(code))
})
