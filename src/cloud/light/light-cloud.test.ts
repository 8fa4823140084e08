/*
 * Checks the strip client against canned cloud answers: what body each call sends, and which
 * answers it passes on or refuses. The fixture returns a client together with the list of requests
 * it made, so one test can look at both sides. Shared constants hold valid requests and answers,
 * and the refusal tables change one member at a time. Every refusal is expected as the same plain
 * error, whatever part of the answer was bad.
 */
import { expect, test } from 'vitest'
import { defaultStripMusicConfig, defaultStripRecipe, presetParametersForRevision } from '../../domain'
import { cloudAnswering } from '../cloud-answering.fixture'
import type { LightCloudApi } from './light-cloud'

const strip = { yardId: 'yard-1', deviceId: 'strip-1', requestId: 'r' }
const accepted = { commandExecutionId: 'execution-1', status: 'accepted' }
/**
 * Built from the function's name alone, since a refused answer is expected to give this one
 * message and not to tell which member failed.
 */
const invalid = new Error('light-command-v1 returned an invalid response')

const color = { mode: 'colorTemperature', kelvin: 3000, brightnessPercent: 50 } as const
const ranges = [{ startIndex: 0, segmentCount: 2, color }]
const compatibility = { profileRevision: 'profile', activeSegmentCount: null }
const sourceEffect = { id: 'effect-1', revision: 2 }
const recipe = defaultStripRecipe()
const configuration = defaultStripMusicConfig()
const preset = { key: 'fire', catalogRevision: 'catalog', parameters: presetParametersForRevision('fire') }
const scene = { groupId: 0, sceneId: 7 }

// Each row holds the operation name, the call, and the members expected in the body besides the
// strip's ids and the operation. Values such as `false`, `0` and group 0 are there because a check
// for falsy values would lose them. The first `paintSegments` row passes a null `sourceEffect` and
// expects it to be absent from the body.
test.each<[string, (light: LightCloudApi) => Promise<unknown>, object]>([
  ['setPower', (light) => light.setPower({ ...strip, on: false }), { parameters: { on: false } }],
  [
    'setBrightness',
    (light) => light.setBrightness({ ...strip, brightness: 0 }),
    { parameters: { brightness: 0 } },
  ],
  ['setGlobalColor', (light) => light.setGlobalColor({ ...strip, color }), { parameters: { color } }],
  [
    'paintSegments',
    (light) => light.paintSegments({ ...strip, ranges, sourceEffect: null }),
    { parameters: { ranges } },
  ],
  [
    'paintSegments',
    (light) => light.paintSegments({ ...strip, ranges, compatibility, sourceEffect }),
    { parameters: { ranges }, compatibility, sourceEffect },
  ],
  ['applyPreset', (light) => light.applyPreset({ ...strip, ...preset }), preset],
  ['stopColorShow', (light) => light.stopColorShow(strip), {}],
  ['configureMusic', (light) => light.configureMusic({ ...strip, configuration }), { configuration }],
  [
    'applyRecipe',
    (light) => light.applyRecipe({ ...strip, recipe, compatibility }),
    { recipe, compatibility },
  ],
  [
    'refreshStripRecipe',
    (light) => light.refreshStripRecipe({ ...strip, operation: 'refreshStripRecipe' }),
    {},
  ],
  [
    'querySceneMembership',
    (light) => light.querySceneMembership({ ...strip, operation: 'querySceneMembership', groupId: 0 }),
    { groupId: 0 },
  ],
  ['queryScene', (light) => light.queryScene({ ...strip, operation: 'queryScene', scene }), { scene }],
])('%s is sent and accepted', async (operation, run, members) => {
  // `queue` is a member that the reader doesn't know. The result has to equal `accepted` without
  // it, which shows that unknown members are dropped from acknowledgements.
  const { light, requests } = await cloudAnswering({ ...accepted, queue: 1 })
  expect(await run(light)).toEqual(accepted)
  expect(requests[0]).toMatchObject({ path: '/functions/v1/light-command-v1' })
  expect(requests[0]?.body).toEqual({ ...strip, operation, ...members })
})

// The rows fail in different ways: a status other than `accepted`, no execution id, a list around
// a good answer, and no answer at all.
test.each([{ ...accepted, status: 'queued' }, { status: 'accepted' }, [accepted], null])(
  'without acceptance there is an error that has no code: %j',
  async (data) => {
    const { light } = await cloudAnswering(data)
    const failure = await light.setPower({ ...strip, on: true }).catch((error: unknown) => error)
    expect(failure).toEqual(invalid)
    expect(failure).not.toHaveProperty('code')
  },
)

/**
 * These values are at the loose end of what a command status allows: a fractional `stateVersion`,
 * an empty `observedAt` and an unknown power state all pass.
 */
const status = {
  commandExecutionId: 'execution-1',
  status: 'pending',
  connectorStatus: 'queued',
  reportedPower: { on: null, stateVersion: 1.5, observedAt: '' },
}

// The null `presetReport` must survive while the unknown `retries` is dropped, so a known member
// that is null isn't treated like a missing one.
test('a status is asked for by the command alone', async () => {
  const { light, requests } = await cloudAnswering({ ...status, presetReport: null, retries: 3 })
  const answer = await light.getCommandStatus({ commandExecutionId: 'execution-1', requestId: 'r' })
  expect(answer).toEqual({ ...status, presetReport: null })
  expect(requests[0]?.body).toEqual({
    operation: 'getStatus',
    commandExecutionId: 'execution-1',
    requestId: 'r',
  })
})

// The first row lacks `observedAt`, which may be null but not missing. `accepted` is a valid
// answer to a command but not a status of one, and `colorShow` may be missing but not null.
test.each([
  { reportedPower: { on: null, stateVersion: null } },
  { connectorStatus: '' },
  { status: 'accepted' },
  { colorShow: null },
])('a status with %j is refused', async (change) => {
  const { light } = await cloudAnswering({ ...status, ...change })
  const asked = light.getCommandStatus({ commandExecutionId: 'execution-1', requestId: 'r' })
  await expect(asked).rejects.toEqual(invalid)
})

const query = { ...strip, operation: 'getStripQueryResult', commandExecutionId: 'execution-1' } as const
const result = { commandExecutionId: 'execution-1', status: 'succeeded', kind: null }

// `membership` and `errorCode` aren't among the checked members, yet they must come through
// unchanged. The last two rows show a recipe state without a recipe, which gives a reason, and one
// with a recipe, whose reason is null.
test.each([
  { kind: 'membership', membership: { groupId: 0, sceneIds: [1] } },
  { status: 'failed', errorCode: 'strip_offline' },
  { recipeState: { status: 'unavailable', recipe: null, reason: 'offline', snapshot: null } },
  { recipeState: { status: 'editable', recipe, reason: null, snapshot: { raw: 1 } } },
])('a query result with %j is passed on', async (members) => {
  const { light, requests } = await cloudAnswering({ ...result, ...members })
  expect(await light.getStripQueryResult(query)).toEqual({ ...result, ...members })
  expect(requests[0]?.body).toEqual(query)
})

// The first row is well formed but answers for another execution than the query named, so it is
// refused by comparison with the request. In the second row `kind` is missing, where null would
// have been accepted.
test.each([
  { commandExecutionId: 'execution-2' },
  { kind: undefined },
  { status: 'accepted' },
  { recipeState: null },
  { recipeState: { status: 'read-only', recipe, snapshot: null } },
  { recipeState: { status: 'editable', recipe: { ...recipe, units: [] }, snapshot: null } },
  { recipeState: { status: 'unavailable', recipe: null } },
])('a query result with %o is refused', async (change) => {
  const { light } = await cloudAnswering({ ...result, ...change })
  await expect(light.getStripQueryResult(query)).rejects.toEqual(invalid)
})
