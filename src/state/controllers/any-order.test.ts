// Taps, faults and passing time in random order: whatever happened, nothing ran twice, and once the cloud is well
// again everything can be commanded.

import { expect, test, vi } from 'vitest'
import { passTime } from '../../../dev/cloud/garden.fixture'
import type { Fault, Outcome } from '../../../dev/cloud/switches'
import { createRequestId } from '../../cloud'
import { controllerId, groupId, lampGroup, lampIds, openControllers } from './controllers.fixture'

/**
 * Entries are repeated to weight the draw: three of seven leave the cloud without a fault.
 */
const faults: (Fault | null)[] = ['answer-lost', 'dropped', 'unavailable', 'not-ok', null, null, null]
const outcomes: Outcome[] = ['succeeded', 'succeeded', 'failed', 'cancelled', 'ambiguous']
const functions = ['controller-command-v1', 'controller-groups-v1', 'controller-query-v1']
const [lampId] = lampIds

// The seed is in the title, so a failing run can be started again with the same draws.
test.each([1, 2, 3, 4, 5, 6])('in any order: %d', async (seed) => {
  const choose = chooser(seed)
  const { backend, get, hub, start, stateOf, switches, untilIdle } = await openControllers()
  await start()

  // Upper bounds for the operations that the cloud may record. They grow before the command is
  // sent, so a refused tap counts too; the master switch counts 3, one for each output.
  const taps = { output: 0, child: 0, group: 0 }
  const tap = (kind: keyof typeof taps, count: number, command: (on: boolean) => Promise<unknown>) => () => {
    taps[kind] += count
    return command(choose([true, false]))
  }
  const save = (name: string) => get().saveGroup(controllerId, { ...lampGroup, name }, createRequestId())
  const closeUnclear = async () => {
    const isUnclear = ({ executionStatus, terminal }: { executionStatus: string; terminal: boolean }) =>
      executionStatus === 'ambiguous' && !terminal
    const unclear = get().find(controllerId)?.operations?.filter(isUnclear) ?? []
    for (const { operationId } of unclear) await get().closeObservation(controllerId, operationId)
  }
  const steps = [
    tap('output', 3, (on) => get().setMaster(controllerId, on)),
    tap('output', 1, (on) => get().setOutput(controllerId, '2', on)),
    tap('child', 1, (on) => get().setChild(controllerId, lampId, on)),
    tap('group', 1, (on) => get().setGroup(controllerId, groupId, on)),
    () => save(choose(['Both', 'Pair'])),
    () => get().deleteGroup(controllerId, groupId, createRequestId()),
    () => get().retryGroupMutation(controllerId),
    () => get().refreshDetail(controllerId),
    () => hub.getState().refreshHomeDeviceList(),
    closeUnclear,
    async () => void passTime(choose([100, 5_000, 61_000])),
  ]

  const running: Promise<unknown>[] = []
  for (let count = 0; count < 40; count += 1) {
    const fault = choose(faults)
    // A fault stays set for its function while others are added, until a null clears them all.
    if (fault) switches.faults.set(choose(functions), fault)
    else switches.faults.clear()
    switches.outcome = choose(outcomes)
    switches.delayMs = choose([0, 0, 500, 600_000])
    // Refusals are expected here and swallowed; what counts is the state at the end.
    const step = choose(steps)().catch(() => {})
    running.push(step)
    // About one step in three isn't waited for, so the next ones overlap with it.
    if (choose([true, true, false])) await step
  }
  await Promise.all(running)

  switches.faults.clear()
  Object.assign(switches, { outcome: 'succeeded', delayMs: 0 })
  // An hour is well past the longest delay drawn above, 600,000 ms.
  passTime(3_600_000)
  // A change that was pending may be refused by now, and a command whose answer was lost may turn out to have failed.
  await get()
    .retryGroupMutation(controllerId)
    .catch(() => {})
  // Read first, because closeUnclear picks the operations from what the store knows.
  await get().refreshDetail(controllerId)
  await closeUnclear()
  await untilIdle()
  // From here on nothing is caught: a command that is still refused fails the test.
  await tap('output', 3, () => get().setMaster(controllerId, true))()
  await untilIdle()
  await tap('output', 3, () => get().setMaster(controllerId, true))()
  await vi.waitFor(() => expect(get().power(controllerId)).toBe('on'))
  expect(stateOf()).toEqual({ '1': true, '2': true, '3': true })

  // A random step may have deleted the group, so it's saved again before it is switched.
  await save('End')
  await tap('group', 1, () => get().setGroup(controllerId, groupId, true))()
  expect(stateOf(lampId)).toMatchObject({ on: true })

  const done = { output: 0, child: 0, group: 0 }
  for (const { target } of backend.world.controllers[controllerId]?.operations ?? []) done[target.kind] += 1
  // Fewer is fine, as taps may be refused or lost; more would mean that one tap ran twice.
  for (const kind of ['output', 'child', 'group'] as const) expect(done[kind]).toBeLessThanOrEqual(taps[kind])
})

/** The same choices for the same seed. */
function chooser(seed: number) {
  let state = seed * 7_919
  return <Choice>(choices: readonly Choice[]): Choice => {
    // The state stays below 2 ** 31, so the quotient is below 1 and the index within the list.
    // Seed 1 starts at 7,919 and moves to 626,273,788, about 0.29 of the range; of the seven
    // faults that picks index 2, 'unavailable'.
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31
    return choices[Math.floor((state / 2 ** 31) * choices.length)] as Choice
  }
}
