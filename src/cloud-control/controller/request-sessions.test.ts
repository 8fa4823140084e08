/*
 * Runs both request sessions through lost answers, delays and refusals, to show when a request is
 * held and when it is let go. Commands go through a real port to the garden fixture's backend,
 * whose faults and delay are set by switches; changes go to a stub that answers from a list. Each
 * test first brings a request into some state and then submits a different one for the same key:
 * an error with the session's own text means the first is still held. The order of the submits
 * therefore matters within each test.
 */
import { expect, test } from 'vitest'
import { ask, passTime, startGarden } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import { CorvaneError, createRequestId } from '../../cloud'
import { createCloudMultiChannelPort } from './cloud-multi-channel-port'
import { id, output } from './controller.fixture'
import { createControllerCommandSession, createControllerMutationSession } from './request-sessions'

/**
 * Each call starts its own garden and session, so no pending request leaks from one test into the
 * next. The power helper aims at output 2 throughout, which makes its commands to one controller
 * share a key.
 */
async function openSession() {
  const { backend, signIn, switches } = await startGarden()
  const port = createCloudMultiChannelPort(await signIn(), createRequestId)
  const session = createControllerCommandSession(port, createRequestId)
  const power = (on: boolean, controllerId: string = seeded.controllerId) =>
    session.submit({
      yardId: seeded.yardId,
      controllerId,
      target: output('2'),
      action: { kind: 'power', on },
    })
  return { backend, port, power, session, switches }
}

/**
 * Thrown by the session itself, before anything reaches the port.
 */
const unsettled = '原操作尚未确认，请先刷新或重试原操作'

test('a command whose answer was lost is sent again as it was, and nothing else before it', async () => {
  const { backend, power, switches } = await openSession()
  switches.faults.set('controller-command-v1', 'answer-lost')
  await expect(power(true)).rejects.toMatchObject({ code: 'runtime_unavailable' })
  // Same output but another action, so it can't pass for a repeat of the lost one.
  await expect(power(false)).rejects.toThrow(unsettled)

  switches.faults.clear()
  await power(true)
  // The repeat went out under the first request id, so the two sends left a single command in the
  // backend.
  expect(backend.world.commands).toHaveLength(1)
  await power(false)
  expect(backend.world.commands).toHaveLength(2)
})

test('a command under way holds its output until it is seen to have ended', async () => {
  const { port, power, session, switches } = await openSession()
  // With the delay, the operation that comes back hasn't ended yet, so the observe within submit
  // leaves the request pending.
  switches.delayMs = 1000
  await power(true)
  await expect(power(false)).rejects.toThrow(unsettled)
  passTime(1000)
  const identity = ask({ controllerId: seeded.controllerId })
  // Passing time alone frees nothing. The session learns of the end only from the operations it is
  // shown.
  session.observe((await port.recentOperations?.(identity)) ?? [])
  await expect(power(false)).resolves.toMatchObject({ action: { on: false } })
})

test('a refused command holds nothing', async () => {
  const { power } = await openSession()
  await expect(power(true, id(99))).rejects.toMatchObject({ code: 'not_found' })
  // Were the first request still held, this opposite action would fail with the unsettled text and
  // not with not_found.
  await expect(power(false, id(99))).rejects.toMatchObject({ code: 'not_found' })
})

test('a command for a group that somebody else has changed holds nothing', async () => {
  const { port, session } = await openSession()
  const { yardId, controllerId, lampIds } = seeded
  const group = { id: id(9), name: 'Pair', kind: 'rgbtw-light' as const, memberIds: [...lampIds] }
  const save = { operation: 'save' as const, ...ask({ controllerId, expectedRevision: 0 }), group }
  await port.mutateGroup?.(save)
  // The key of a group target leaves out the revision, so both calls compete for one place. A held
  // request would be repeated with revision 7 and fail again.
  const switchOn = (expectedRevision: number) =>
    session.submit({
      yardId,
      controllerId,
      target: { kind: 'group', groupId: group.id, expectedRevision },
      action: { kind: 'power', on: true },
    })
  await expect(switchOn(7)).rejects.toMatchObject({ serverCode: 'revision_conflict' })
  await expect(switchOn(1)).resolves.toMatchObject({ executionStatus: 'succeeded' })
})

test('a change is repeated with its request id until it is settled', async () => {
  const sent: unknown[] = []
  // One answer for each send, in order; null stands for success. push returns the new length, so
  // the first request reads index 0.
  const answers = ['conflict', 'conflict', 'forbidden', null] as const
  const changes = createControllerMutationSession(async (request: { name: string; requestId?: string }) => {
    const code = answers[sent.push(request) - 1]
    if (code) throw new CorvaneError(code, code)
    return request.name
  }, createRequestId)

  await expect(changes.submit({ name: 'Pool' })).rejects.toThrow('conflict')
  // Turned away before the stub is called, so it uses up none of the answers.
  await expect(changes.submit({ name: 'Patio' })).rejects.toThrow('原请求尚未确认，请先重试原操作')
  // A request id in the input is ignored when contents are compared. This counts as a repeat, and
  // the very same object is sent again.
  await expect(changes.submit({ name: 'Pool', requestId: 'another' })).rejects.toThrow('conflict')
  expect(sent[1]).toBe(sent[0])
  expect(changes.getPending()).toBe(sent[0])

  await expect(changes.submit({ name: 'Pool' })).rejects.toThrow('forbidden')
  expect(changes.getPending()).toBeNull()
  expect(await changes.submit({ name: 'Patio' })).toBe('Patio')
  expect(changes.getPending()).toBeNull()
})
