/*
 * Exercises a single strip through the signed-in client: commands and how they end, shows and
 * colours, stored scenes, the effect library and schedules. Each test starts its own garden, so
 * nothing carries over between them. `switches` set how the next commands behave and `passTime`
 * advances the clock, so a switch has to be set before the command it is meant for. Results are
 * then read back through status and state calls.
 */
import { expect, test } from 'vitest'
import {
  defaultStripMusicConfig,
  type LightCalendarSchedule,
  type LightStripPresetParameters,
  lightStripReferenceRevision,
  presetParametersForRevision,
} from '../../../src/domain'
import { ask, passTime, startGarden } from '../garden.fixture'
import { seeded } from '../seed'

const [deviceId] = seeded.stripIds
/**
 * Adds the first seeded strip to every request, so the tests name only the fields they are about.
 */
const askStrip = <Fields extends object>(fields: Fields) => ask({ deviceId, ...fields })

/**
 * Its brightness of 50 percent matters as well: setting this colour also changes the strip's
 * level.
 */
const blue = {
  mode: 'hueSaturation',
  hueDegrees: 240,
  saturationPercent: 100,
  brightnessPercent: 50,
} as const

async function startStrip() {
  const { switches, signIn } = await startGarden()
  const { light, stripEffects } = await signIn('member')
  // Asks again on each call, so the same command can be looked at before and after time passes.
  const status = async ({ commandExecutionId }: { commandExecutionId: string }) =>
    light.getCommandStatus({ commandExecutionId, requestId: ask({}).requestId })
  return { switches, signIn, light, stripEffects, status }
}

test('a command is carried out after its delay', async () => {
  const { switches, light, status } = await startStrip()
  switches.delayMs = 500
  const command = await light.setPower(askStrip({ on: true }))
  // The reported power is what the strip shows now, not what was asked for, so it stays off until
  // the delay is over.
  expect(await status(command)).toMatchObject({ status: 'pending', reportedPower: { on: false } })
  passTime(500)
  expect(await status(command)).toMatchObject({ status: 'succeeded', reportedPower: { on: true } })
})

test.each(['failed', 'cancelled', 'ambiguous'] as const)(
  'a command that ends "%s" changes nothing',
  async (outcome) => {
    const { switches, light, status } = await startStrip()
    // Set before the command is sent. The strip starts switched off, so `on: false` afterwards
    // shows that the command had no effect.
    switches.outcome = outcome
    const command = await light.setPower(askStrip({ on: true }))
    expect(await status(command)).toMatchObject({ status: outcome, reportedPower: { on: false } })
  },
)

test('an offline strip fails its commands', async () => {
  const { switches, light, status } = await startStrip()
  switches.offlineDeviceIds.add(deviceId)
  const command = await light.setPower(askStrip({ on: true }))
  // Sending to an offline strip doesn't reject. The command is accepted, and its status tells of
  // the failure, with `connectorStatus` giving the reason.
  expect(await status(command)).toMatchObject({ status: 'failed', connectorStatus: 'offline' })
})

test('a strip takes colours, segments, presets, music and recipes, and gives its recipe back', async () => {
  const { light } = await startStrip()
  const state = () => light.getControlState(askStrip({ contractRevision: lightStripReferenceRevision }))
  // Reading a recipe takes two calls: one asks the strip to report it, the other fetches the
  // answer by the id of that command. No delay is set in this test, so the answer is there at
  // once.
  const recipe = async () => {
    const { commandExecutionId } = await light.refreshStripRecipe(
      askStrip({ operation: 'refreshStripRecipe' }),
    )
    const request = askStrip({ operation: 'getStripQueryResult', commandExecutionId } as const)
    return (await light.getStripQueryResult(request)).recipeState?.recipe ?? null
  }
  const { presetControl, recipeControl, segmentCompatibility } = await state()

  await light.setGlobalColor(askStrip({ color: blue }))
  await light.setBrightness(askStrip({ brightness: 100 }))
  // The hue is 240 / 360 × 254, rounded to 169. The level is 254 and not half of it, because the
  // brightness of 100 was set after the colour.
  expect((await state()).reportedLight).toMatchObject({ hue: { value: 169 }, level: { value: 254 } })

  const key = presetControl?.availableKeys[0] ?? ''
  const catalogRevision = lightStripReferenceRevision
  const parameters = presetParametersForRevision(key, catalogRevision)
  // Only the speed differs from the preset's own parameters, so the recipe read back must show 7
  // beside the unchanged intensity.
  await light.applyPreset(askStrip({ key, catalogRevision, parameters: { ...parameters, speed: 7 } }))
  const preset = await recipe()
  expect(preset).toMatchObject({ units: [{ parameters: { intensity: parameters.intensity, speed: 7 } }] })
  expect((await state()).colorShow).toMatchObject({ active: true })

  await light.configureMusic(askStrip({ configuration: defaultStripMusicConfig() }))
  expect(await recipe()).toMatchObject({ units: [{ parameters: { effect: 'Music' } }] })
  const compatibility = recipeControl?.compatibility
  // Narrows both types for the calls below and stops the test with a clear message if either is
  // missing.
  if (!preset || !compatibility) throw new Error('The strip gave no recipe back')
  // The recipe that the strip gave back is played again after the music, and must come back
  // unchanged.
  await light.applyRecipe(askStrip({ recipe: preset, compatibility }))
  expect(await recipe()).toEqual(preset)
  await light.stopColorShow(askStrip({}))
  expect(await recipe()).toBeNull()

  // Covers the whole strip, segments 0 to 59.
  const ranges = [{ startIndex: 0, segmentCount: 60, color: blue }]
  await light.paintSegments(askStrip({ ranges, compatibility: segmentCompatibility }))
  // Painting counts as an active show but has no recipe, hence true beside null.
  expect([(await state()).colorShow?.active, await recipe()]).toEqual([true, null])
  // A plain colour ends the show, painted segments included.
  await light.setGlobalColor(askStrip({ color: blue }))
  expect((await state()).colorShow).toMatchObject({ active: false })
  // Sixty segments from index 1 would run one past the end. `compatibility` is left out, which is
  // allowed here, so the refusal is due to the range.
  const tooLong = [{ startIndex: 1, segmentCount: 60, color: blue }]
  await expect(light.paintSegments(askStrip({ ranges: tooLong }))).rejects.toMatchObject({
    code: 'bad_request',
  })
  // The recipe is valid and the segment count right; the profile alone makes it unfit.
  const other = { profileRevision: 'another', activeSegmentCount: 60 }
  await expect(light.applyRecipe(askStrip({ recipe: preset, compatibility: other }))).rejects.toMatchObject({
    serverCode: 'recipe_topology_or_profile_changed',
  })
})

test.each([{ speed: null }, { intensity: 900 }, { direction: 'ping-pong' }, { customColor: '#ff0000' }])(
  'the preset "aurora" is not played with %j',
  async (change) => {
    const { light } = await startStrip()
    // Each case spoils one parameter of an otherwise valid preset, so the refusal can be put down
    // to that one. The cast is needed because some of these values don't fit the type.
    const parameters = { ...presetParametersForRevision('aurora'), ...change } as LightStripPresetParameters
    const preset = { key: 'aurora', catalogRevision: lightStripReferenceRevision, parameters }
    await expect(light.applyPreset(askStrip(preset))).rejects.toMatchObject({ code: 'bad_request' })
  },
)

test('the scenes that a strip has stored can be read', async () => {
  const { switches, light } = await startStrip()
  const result = ({ commandExecutionId }: { commandExecutionId: string }) =>
    light.getStripQueryResult(askStrip({ operation: 'getStripQueryResult', commandExecutionId }))
  // Queries are commands too and wait for the same delay, so the first result is pending and has
  // no membership yet.
  switches.delayMs = 250
  const members = await light.querySceneMembership(
    askStrip({ operation: 'querySceneMembership', groupId: 0 }),
  )
  expect(await result(members)).toMatchObject({ status: 'pending' })
  passTime(250)
  expect(await result(members)).toMatchObject({ membership: { groupId: 0, sceneIds: [1, 2] } })

  // Scene 2 is one of the two that every strip has stored in group 0.
  const ref = { groupId: 0, sceneId: 2 }
  const scene = await light.queryScene(askStrip({ operation: 'queryScene', scene: ref }))
  // The delay of 250 ms still applies, so the second query needs its own wait.
  passTime(250)
  expect(await result(scene)).toMatchObject({ kind: 'scene', scene: { ref } })
})

test('effects are saved, read, replaced and deleted in the library', async () => {
  const { stripEffects } = await startStrip()
  const content = {
    schemaVersion: 1,
    kind: 'segment',
    segmentCount: 60,
    assignments: [{ index: 0, rgb: [255, 0, 0], relativeBrightness: 255 }],
  } as const
  // A null id with a null revision stands for a new effect; the library assigns both.
  const effect = {
    id: null,
    expectedRevision: null,
    name: 'Red dot',
    content: { ...content, assignments: [...content.assignments] },
    profileRevision: null,
    activeSegmentCount: 60,
  }
  const { id, revision } = await stripEffects.save(ask(effect))
  // Saving with the id and the revision last seen replaces the effect and raises its revision from
  // 1 to 2.
  const renamed = await stripEffects.save(ask({ ...effect, id, expectedRevision: revision, name: 'Dot' }))
  expect(await stripEffects.get(ask({ id, revision: 2 }))).toEqual(renamed)
  // Revision 1 is out of date after the renaming, so the removal is refused, and the effect is
  // still there for the next one.
  await expect(stripEffects.remove(ask({ id, expectedRevision: 1 }))).rejects.toMatchObject({
    serverCode: 'revision_conflict',
  })
  await stripEffects.remove(ask({ id, expectedRevision: 2 }))
  expect(await stripEffects.list(ask({}))).toEqual([])
})

test('schedules are kept for both kinds of calls, each change with its delivery', async () => {
  const { switches, light } = await startStrip()
  const { calendarSchedules, schedules } = light
  // A weekly schedule at a clock time, which both kinds of calls can handle. The one below follows
  // the sun and is saved through the calendar calls.
  const evening = {
    id: null,
    name: 'Evening',
    enabled: true,
    repeat: { type: 'weekly' as const, weekdays: [1, 5] },
    transitions: [
      {
        id: 'on',
        time: { type: 'clock' as const, hour: 20, minute: 0 },
        state: { power: 'on' as const },
      },
    ],
  }
  const sunset: LightCalendarSchedule = {
    schemaVersion: 2,
    id: null,
    name: 'Sunset',
    enabled: true,
    repeat: { type: 'daily' },
    transitions: [
      { id: 'on', time: { type: 'solar', event: 'sunset', offsetMinutes: 0 }, state: { power: 'on' } },
    ],
  }
  switches.delayMs = 1_000
  const solar = await calendarSchedules.save(askStrip({ schedule: sunset }))
  // The schedule has its id and revision at once; only its delivery to the strip is pending.
  expect(solar).toMatchObject({ status: 'pending', revision: 1 })
  passTime(1_000)
  expect(await calendarSchedules.list(askStrip({}))).toMatchObject({
    schedules: [{ schedule: { id: solar.scheduleId } }],
    sync: { status: 'in_sync' },
    capabilities: { canEdit: true, canUseSolar: true },
  })

  const { scheduleId } = await schedules.save(askStrip({ schedule: evening }))
  // The strip now has two schedules, but this list holds only the evening one: the solar schedule
  // doesn't appear among the plain calls.
  expect((await schedules.list(askStrip({}))).schedules).toMatchObject([{ schedule: { id: scheduleId } }])
  expect(await schedules.get(askStrip({ scheduleId }))).toMatchObject({ schedule: { name: 'Evening' } })
  await schedules.setEnabled(askStrip({ scheduleId, enabled: false, expectedRevision: 1 }))
  // Changed through one kind of call and read through the other: both work on the same schedule
  // and count the same revisions.
  expect(await calendarSchedules.get(askStrip({ scheduleId }))).toMatchObject({
    schedule: { enabled: false, revision: 2 },
  })
  // The schedule is at revision 2 by now, so a change based on revision 1 is refused.
  await expect(
    calendarSchedules.setEnabled(askStrip({ scheduleId, enabled: true, expectedRevision: 1 })),
  ).rejects.toMatchObject({ code: 'conflict' })
  await schedules.remove(askStrip({ scheduleId }))
  const sunsetId = { scheduleId: solar.scheduleId }
  // Without an expected revision the change is accepted as it is, and it still raises the revision
  // to 2.
  expect(await calendarSchedules.setEnabled(askStrip({ ...sunsetId, enabled: false }))).toMatchObject({
    revision: 2,
  })
  await calendarSchedules.remove(askStrip({ ...sunsetId, expectedRevision: 2 }))

  switches.outcome = 'failed'
  // The outcome shows only when the delivery ends, so a sync that will fail is pending at first.
  expect(await schedules.sync(askStrip({}))).toMatchObject({ status: 'pending' })
  passTime(1_000)
  // Both schedules are gone, yet the sync is blocked: its status belongs to the last delivery, not
  // to a schedule.
  expect(await calendarSchedules.list(askStrip({}))).toMatchObject({
    schedules: [],
    sync: { status: 'blocked' },
  })
  // A blocked sync can be started again, and is pending once more until its delay is over.
  expect(await calendarSchedules.sync(askStrip({}))).toMatchObject({ status: 'pending' })
})
