/*
 * Checks the effect library's calls against prepared answers: what is passed through, what is
 * refused, and which bodies are sent. The tests start from one valid `effect` of revision 5 and
 * change a member at a time.
 */
import { expect, test } from 'vitest'
import { cloudAnswering } from '../cloud-answering.fixture'
import type { StripEffectSaveRequest } from './strip-effects'

/**
 * The times are the words 'then' and 'now' because only non-empty text is asked for. `content:
 * null` passes too, since it merely has to be there.
 */
const effect = {
  id: 'effect-1',
  yardId: 'yard-1',
  name: 'Waves',
  revision: 5,
  schemaVersion: 2,
  abiRevision: 'abi',
  compilerRevision: 'compiler',
  catalogRevision: 'catalog',
  content: null,
  contentHash: 'hash',
  profileRevision: null,
  createdBy: 'ana',
  updatedBy: 'ana',
  createdAt: 'then',
  updatedAt: 'now',
}
const invalid = { code: 'internal_error', message: 'Invalid effect response' }
const yard = { yardId: 'yard-1', requestId: 'r' }

// 65,535 is the highest segment count allowed. `sharedWith` is a member that the code doesn't
// know, and it must survive.
test.each([
  {},
  { activeSegmentCount: null },
  { activeSegmentCount: 65_535 },
  { profileRevision: '', sharedWith: ['ben'] },
])('an effect with %j is given as it came', async (change) => {
  const { stripEffects, requests } = await cloudAnswering([{ ...effect, ...change }])
  expect(await stripEffects.list(yard)).toEqual([{ ...effect, ...change }])
  expect(requests[0]).toMatchObject({
    path: '/functions/v1/light-effects-v1',
    body: { ...yard, operation: 'list' },
  })
})

// The segment counts lie just outside the range of 1 to 65,535.
test.each([
  { activeSegmentCount: 0 },
  { activeSegmentCount: 65_536 },
  { content: undefined },
  { profileRevision: undefined },
  { schemaVersion: 1.5 },
  { revision: 0 },
  { updatedBy: '' },
  { yardId: 'yard-2' },
])('an effect with %o spoils the list', async (change) => {
  // The first record is valid and has an id of its own, so the refusal can only come from the
  // changed one.
  const { stripEffects } = await cloudAnswering([
    { ...effect, id: 'effect-2' },
    { ...effect, ...change },
  ])
  await expect(stripEffects.list(yard)).rejects.toMatchObject(invalid)
})

test('one effect is read in the revision that was asked for', async () => {
  const { stripEffects } = await cloudAnswering(effect)
  expect(await stripEffects.get({ ...yard, id: 'effect-1' })).toEqual(effect)
  // The answer holds revision 5, so asking for 4 fails; the call above named no revision and took
  // what came.
  await expect(stripEffects.get({ ...yard, id: 'effect-1', revision: 4 })).rejects.toMatchObject(invalid)
  await expect(stripEffects.get({ ...yard, id: 'effect-2' })).rejects.toMatchObject(invalid)
})

test('a new effect gets its id from the cloud', async () => {
  const { stripEffects, requests } = await cloudAnswering(effect)
  // The `null` id goes out as it is, and the answer's 'effect-1' is accepted.
  const request: StripEffectSaveRequest = {
    id: null,
    expectedRevision: null,
    name: 'Waves',
    content: { schemaVersion: 1, kind: 'segment', segmentCount: 1, assignments: [] },
    profileRevision: null,
    activeSegmentCount: 1,
    requestId: 'r',
  }
  expect(await stripEffects.save({ ...request, yardId: 'yard-1' })).toEqual(effect)
  expect(requests[0]?.body).toEqual({ ...request, yardId: 'yard-1', operation: 'save' })
})

test('a deletion is the next revision', async () => {
  // Returns the sent body, or rejects if the answer is refused, so both outcomes can be tested
  // with it.
  const remove = async (data: object) => {
    const { stripEffects, requests } = await cloudAnswering(data)
    await stripEffects.remove({ ...yard, id: 'effect-1', expectedRevision: 4 })
    return requests[0]?.body
  }
  // Removing revision 4 must be answered with 4 + 1 = 5; the answer below repeats 4 and is
  // refused.
  expect(await remove({ id: 'effect-1', deleted: true, revision: 5 })).toEqual({
    ...yard,
    operation: 'delete',
    id: 'effect-1',
    expectedRevision: 4,
  })
  await expect(remove({ id: 'effect-1', deleted: true, revision: 4 })).rejects.toMatchObject(invalid)
})
