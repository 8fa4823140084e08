/*
 * Checks which observations become a device's known state. The table compares two states by time,
 * revision and session; the later tests add begun and ended sessions, changes of scope and a clock
 * that was set back. They all report on one device, 'strip'. A token left out counts as null,
 * which matches only while no scope is active.
 */
import { expect, test } from 'vitest'
import type { DeviceObservation } from '../../domain'
import { StateAggregator } from './state-aggregator'

const yard = 'account:roses:1'

function observation(observedAt: number, deviceRevision?: number, sessionId = 'first'): DeviceObservation {
  return {
    deviceId: 'strip',
    source: 'ble',
    sessionId,
    observedAt,
    quality: 'reported',
    ...(deviceRevision !== undefined && { deviceRevision }),
    state: { kind: 'light-strip', power: true, brightness: 50 },
  }
}

function aggregatorOf(scope: string) {
  const states = new StateAggregator()
  states.activateScope(scope)
  return states
}

// Each row holds the known state, the next one and whether that is taken in. With revision 5 known
// at time 1, revision 4 at time 2 is refused within one session, but revision 1 from another
// session passes, as time alone decides there.
test.each<[string, DeviceObservation, DeviceObservation, boolean]>([
  ['later', observation(1), observation(2), true],
  ['earlier', observation(2), observation(1), false],
  ['later with a lower revision', observation(1, 5), observation(2, 4), false],
  ['later without a revision', observation(1, 5), observation(2), true],
  ['at once with a higher revision', observation(1, 4), observation(1, 5), true],
  ['at once with the first revision', observation(1), observation(1, 0), true],
  ['at once with the same revision', observation(1, 5), observation(1, 5), false],
  ['earlier with a higher revision', observation(2, 4), observation(1, 5), false],
  [
    'later from another session, whose revisions start anew',
    observation(1, 5),
    observation(2, 1, 'next'),
    true,
  ],
  ['at once from another session', observation(1, 4), observation(1, 5, 'next'), false],
])('a state that comes %s', (_, known, next, isAccepted) => {
  const states = aggregatorOf(yard)
  const heard: DeviceObservation[] = []
  states.subscribe((accepted) => heard.push(accepted))
  expect(states.accept(known, yard)).toBe(true)
  expect(states.accept(next, yard)).toBe(isAccepted)
  expect(states.get('strip')).toBe(isAccepted ? next : known)
  // A refused state must not reach the listeners either.
  expect(heard).toEqual(isAccepted ? [known, next] : [known])
})

test('only the active session of a device is heard', () => {
  const states = aggregatorOf(yard)
  states.beginSession('strip', 'first', yard)
  expect(states.accept(observation(1), yard)).toBe(true)
  // Later in time, but 'next' isn't the session that was begun.
  expect(states.accept(observation(2, 0, 'next'), yard)).toBe(false)

  states.endSession('strip', 'first', yard)
  expect(states.accept(observation(3), yard)).toBe(false)
  states.beginSession('strip', 'first', yard)
  // Resuming the same session keeps its last state; beginning another one drops it.
  expect(states.get('strip')).toEqual(observation(1))
  states.beginSession('strip', 'next', yard)
  expect(states.get('strip')).toBeNull()

  // 'first' is no longer the active session, so ending it leaves 'next' running.
  states.endSession('strip', 'first', yard)
  // Time 1 is enough, because the old state went when 'next' began.
  expect(states.accept(observation(1, 0, 'next'), yard)).toBe(true)
  states.forget('strip', yard)
  expect(states.get('strip')).toBeNull()
  expect(states.accept(observation(4, 0, 'next'), yard)).toBe(false)
})

test('what belongs to a scope that was left changes nothing', () => {
  const states = aggregatorOf(yard)
  states.accept(observation(1), yard)
  // Activating the scope that is already active must not clear its states.
  states.activateScope(yard)
  expect(states.get('strip')).toEqual(observation(1))

  states.activateScope('account:pond:2')
  expect(states.get('strip')).toBeNull()
  expect(states.accept(observation(2), yard)).toBe(false)
  expect(states.beginSession('strip', 'first', yard)).toBe(false)
  // This token is no longer the active one, so the pond's scope stays.
  states.deactivateScope(yard)
  expect(states.accept(observation(2), 'account:pond:2')).toBe(true)

  states.beginSession('strip', 'first', 'account:pond:2')
  states.deactivateScope('account:pond:2')
  expect(states.accept(observation(3), 'account:pond:2')).toBe(false)
  // The null token matches now, but leaving the scope ended the device's session. Only clear()
  // removes that mark, so the same observation passes afterwards.
  expect(states.accept(observation(3))).toBe(false)
  states.clear()
  expect(states.accept(observation(3))).toBe(true)
  expect(() => states.activateScope('')).toThrow('state_scope_required')
})

test('after the phone’s clock was set back, the states of then count', () => {
  const states = aggregatorOf(yard)
  // An hour ahead, as if noted before the clock was set back.
  states.accept(observation(Date.now() + 3_600_000, 5), yard)
  expect(states.accept(observation(Date.now(), 5), yard)).toBe(true)
  // The known time is no longer in the future, so the usual order counts again.
  expect(states.accept(observation(1, 5), yard)).toBe(false)
})
