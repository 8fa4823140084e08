/*
 * Checks when the shown outputs count as old, and from what time: null while the controller can be
 * reached, else a time in milliseconds.
 */
import { expect, test } from 'vitest'
import type { ControllerConnection } from '../../cloud-control'
import { oldOutputsAt } from './controller-views'

const lastNight = '2027-01-02T20:15:00Z'
const output = (on: boolean | null, observedAt: string | null) =>
  ({ id: '1', displayNumber: 1, name: '', on, observedAt }) as const
/**
 * The last entry has the latest time but no known state, so it doesn't count. Of the other two the
 * later one, 20:15 on January 2, is expected.
 */
const told = [
  output(true, lastNight),
  output(false, '2027-01-01T08:00:00Z'),
  output(null, '2027-01-03T08:00:00Z'),
]

test.each<{
  name: string
  online: ControllerConnection
  isSilent?: boolean
  outputs?: typeof told
  at: string | null
}>([
  { name: 'can be reached', online: 'online', at: null },
  { name: 'has lost its network', online: 'offline', at: lastNight },
  { name: 'is asked for by a phone without one', online: 'online', isSilent: true, at: lastNight },
  { name: 'has never told', online: 'offline', outputs: [output(null, null)], at: null },
])('a controller that $name', ({ online, isSilent = false, outputs = told, at }) => {
  // A null passes through `&&` as it is, and a time is parsed into a number.
  expect(oldOutputsAt({ online, outputs }, isSilent)).toBe(at && Date.parse(at))
})
