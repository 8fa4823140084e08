/*
 * Checks the light group helpers at two levels. Pure functions for summaries, candidates, drafts
 * and playable effects get hand-made values, while saving, switching and colouring run through an
 * opened app against a simulated cloud. Most of the latter start from `farGroup`, change the
 * simulated devices or their delays and outages, and then compare the results told to the app with
 * the state the strips ended up in. Texts are compared in English, so the translations are set up
 * before the first test.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import type { LightState } from '../../../../dev/cloud/devices/devices'
import { seeded } from '../../../../dev/cloud/seed'
import type { YardLightGroup } from '../../../device-hub'
import {
  type CloudRunItemStatus,
  defaultStripRecipe,
  type LocalDevice,
  lightStripAbiRevision,
  lightStripReferenceRevision,
  type StripEffectDesign,
  type StripEffectRecord,
  stripEffectCompilerRevision,
} from '../../../domain'
import { initI18nForTests } from '../../../i18n'
import { BUILTIN_LIGHT_SCENE_IDS } from '../../../light-protocol'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'
import { forgetLocalDeviceRemoval } from '../../../storage/local-device-removals'
import { hsvToRgb, LIGHT_COLOR_PRESETS } from '../../light-controls/colors'
import type { LightOrder } from '../control/light-desk'
import { effectObstacle, effectRunVariant, type GroupMember, playableEffect } from './group-effects'
import { groupBrightness, groupSceneId, groupTone } from './group-look'
import { awaitsGroup, draftOf, newDraft, presentMembers, stripCandidates } from './group-members'
import { groupRunSummary, newestResults } from './group-run-summary'
import { createGroupSave } from './group-save'
import { lightUpGroup } from './light-up-group'

beforeAll(() => initI18nForTests('en'))

// Only `executed` counts as succeeded; `accepted` and `ambiguous` are pending, and a strip that
// was `not_sent` is named. In the third row one of each gives 1/3, 1 pending and the name of the
// third strip, and the failure decides the variant although something is still pending.
test.each<{ statuses: CloudRunItemStatus[]; text: string; variant: string }>([
  { statuses: ['executed', 'executed'], text: '2/2 all succeeded', variant: 'success' },
  { statuses: ['executed', 'ambiguous'], text: '1/2 succeeded · 1 pending', variant: 'warning' },
  {
    statuses: ['executed', 'accepted', 'not_sent'],
    text: '1/3 succeeded · 1 pending · no response: Strip 3',
    variant: 'error',
  },
])('$statuses: $text', ({ statuses, text, variant }) => {
  // Names follow the position, so the third status belongs to Strip 3, the name that the last row
  // expects.
  const items = statuses.map((status, index) => ({
    deviceId: `${index + 1}`,
    name: `Strip ${index + 1}`,
    status,
  }))
  expect(groupRunSummary(items)).toMatchObject({ text, variant })
})

/**
 * A bound strip with a cloud id of its own. The changes are spread last and so override any of
 * these fields, even the kind; the cast covers the fields that these tests leave out.
 */
const strip = (id: string, changes: Partial<LocalDevice> = {}) =>
  ({
    id,
    kind: 'light-strip',
    displayName: `Strip ${id}`,
    model: 'RGBW',
    cloudBindingStatus: 'bound',
    cloudDeviceId: `cloud-${id}`,
    ...changes,
  }) as LocalDevice

test('a strip that somebody removes while it joins a group drops out of it', async () => {
  const { accountId, backend, openApp } = await hubGarden()
  const { get, subscribe } = await openApp()
  const [patio, fence] = seeded.stripIds
  // Registered before the work starts, so that the stored removal is forgotten even if an
  // expectation fails, and later tests find this strip as it was.
  onTestFinished(() => forgetLocalDeviceRemoval(accountId, seeded.yardId, fence))
  const save = createGroupSave({
    hub: { getState: get, subscribe },
    newId: crypto.randomUUID(),
    // Neither callback has a part here: no choice is given in a dispute, and there is no editor to
    // take over a changed group.
    choose: async () => null,
    adopt() {},
  })
  const form = { name: 'Terrace', homeVisible: true, memberIds: [patio, fence] }
  // The binding is cut directly in the simulated cloud, not through the app, as if somebody else
  // had removed the strip while the form still names it.
  const removed = backend.world.devices.find(({ binding }) => binding?.deviceId === fence)
  if (removed) removed.binding = null
  await finished(save(null, form))
  expect(backend.world.lightGroups).toMatchObject([{ memberIds: [patio] }])
  // With the patio strip left, the first save went through without the fence. Here nothing would
  // be left, so the save has to fail rather than make an empty group.
  await expect(finished(save(null, { ...form, memberIds: [fence] }))).rejects.toThrow()
  expect(presentMembers(get().devices, form.memberIds)).toEqual([patio])
})

test('only strips that the cloud knows join a group, and all can leave it', () => {
  // One strip for each case: `a` is fit, `b` has a cloud id of blanks only, which counts as none,
  // `c` has a name without "Strip", and `tap` is no strip at all.
  const devices = [
    strip('a'),
    strip('b', { cloudDeviceId: ' ' }),
    strip('c', { displayName: 'Pergola' }),
    strip('tap', { kind: 'irrigation-controller' }),
  ]
  // Gives the ids that may be ticked. With `b` already a member it appears between `a` and `c`,
  // since a member has to stay selectable to be taken out.
  const eligible = (memberIds: string[]) =>
    stripCandidates(devices, memberIds, '').flatMap((one) => (one.isUnfit ? [] : one.strip.id))
  expect(eligible([])).toEqual(['a', 'c'])
  expect(eligible(['b'])).toEqual(['a', 'b', 'c'])
  // The search ignores case and surrounding blanks. It finds `b` as well, because this line
  // doesn't filter out the unfit ones; Pergola doesn't match, and the irrigation controller is no
  // candidate.
  expect(stripCandidates(devices, [], ' STRIP ').map((one) => one.strip.id)).toEqual(['a', 'b'])
})

// A fresh draft waits, a touched one no longer does, and neither does one that was made from a
// group. This keeps a group that arrives late from overwriting what has been typed.
test('an editor waits for its group only until something is typed', () => {
  const draft = newDraft('New light group')
  expect(awaitsGroup(draft)).toBe(true)
  expect(awaitsGroup({ ...draft, isTouched: true })).toBe(false)
  expect(awaitsGroup(draftOf({ name: 'Fence', memberIds: ['a'] } as unknown as YardLightGroup))).toBe(false)
})

test('a group shows the scene and the brightness that its strips have over Bluetooth', async () => {
  const garden = await hubGarden()
  const { hub, get, addStrip } = await garden.openApp()
  const near = await addStrip()
  const { aurora } = BUILTIN_LIGHT_SCENE_IDS
  const brightness = get().getLightSession(near.id)?.snapshot?.basicState.brightness
  // Brightness and scene treat a strip without a reading differently. Brightness passes over it
  // and takes that of the known strip, whereas the scene below becomes null as soon as one
  // member's is unknown.
  expect(groupBrightness(get(), [near.id, 'unknown'])).toBe(brightness)
  expect(groupBrightness(get(), ['unknown'])).toBeNull()

  await finished(hub.execute({ deviceId: near.id }, 'light.scene.apply', { sceneId: aurora }))
  expect(groupSceneId(get(), [near.id])).toBe(aurora)
  expect(groupSceneId(get(), [near.id, 'unknown'])).toBeNull()
  // Stopping the effect must clear the scene too, or the group would go on showing one that no
  // longer plays.
  await finished(hub.execute({ deviceId: near.id }, 'light.effect.stop', {}))
  expect(groupSceneId(get(), [near.id])).toBeNull()
})

/** Two strips of a garden that only the cloud reaches, off at 80 %. */
async function farGroup() {
  const garden = await hubGarden()
  const { hub, get } = await garden.openApp()
  const memberIds = seeded.stripIds
  const group = { name: 'Evening', areaId: null, homeVisible: true, memberIds }
  const id = await finished(hub.saveLightGroup(group))
  // A function rather than a list, so that each call reads the states as they are in the simulated
  // cloud at that moment.
  const strips = () =>
    garden.backend.world.devices.flatMap(({ binding, state }) =>
      binding && memberIds.includes(binding.deviceId) ? [state as LightState] : [],
    )
  // Level 203 is the 80 % of the comment above: the next test reads it back as 80.
  for (const strip of strips()) Object.assign(strip, { on: false, level: 203 })
  const readStates = () => finished(Promise.all(memberIds.map(hub.getLightCloudControlState)))
  return { ...garden, get, group: { id, memberIds }, strips, readStates }
}

test('a group of strips that are off comes on with its colour, as bright as they were', async () => {
  const { get, group, strips, readStates } = await farGroup()
  // A missing brightness comes as null, but the order leaves it out as undefined, hence the
  // conversion.
  const brightnessPercent = groupBrightness(get(), group.memberIds, await readStates()) ?? undefined
  expect(brightnessPercent).toBe(80)

  const blue = { red: 0, green: 0, blue: 255 }
  const order: LightOrder = ['light.color.setGlobal', { color: blue, brightnessPercent }]
  const results = await finished(lightUpGroup(get, group, 'off', [order]))
  // The group was passed as off, so `lightUpGroup` adds switching on after the colour. Both strips
  // must then be on in that colour at 203, the level they had before.
  expect(results.map(({ status }) => status)).toEqual(['executed', 'executed'])
  for (const strip of strips()) expect(strip).toMatchObject({ on: true, level: 203, colorMode: 'rgb' })
})

test('a strip that is off stays dark while its group is dimmed', async () => {
  const { get, group, strips } = await farGroup()
  const [deviceId = ''] = group.memberIds
  await finished(get().execute({ deviceId }, 'light.power.set', { on: true }))
  // One strip is on, so the group is passed as mixed and no switching on is added. Both strips
  // take the new level, 76 for 30 %, but the second stays off.
  await finished(lightUpGroup(get, group, 'mixed', [['light.brightness.set', { brightness: 30 }]]))
  expect(strips().map(({ on, level }) => [on, level])).toEqual([
    [true, 76],
    [false, 76],
  ])
})

test('a group shows the colour or the scene that its strips share, and none where they differ', async () => {
  const { get, group, readStates } = await farGroup()
  // Reads fresh states and gives the shared colour and the shared scene as a pair. The tone is
  // turned back into RGB for the comparison; a null tone passes through as it is.
  const shown = async () => {
    const states = await readStates()
    const tone = groupTone(get(), group.memberIds, states)
    return [tone && hsvToRgb(tone), groupSceneId(get(), group.memberIds, states)]
  }
  // Each preset has to come back exactly, so the way from RGB to a tone and back mustn't lose
  // anything for these colours.
  for (const { color } of LIGHT_COLOR_PRESETS) {
    await finished(lightUpGroup(get, group, 'off', [['light.color.setGlobal', { color }]]))
    expect(await shown()).toEqual([color, null])
  }
  const [deviceId = ''] = group.memberIds
  const red = { red: 255, green: 0, blue: 0 }
  // Only one strip turns red while the other keeps the last preset, so there is no colour to show
  // for both. The scene applied next unites them again, and then it is shown instead of a colour.
  await finished(get().execute({ deviceId }, 'light.color.setGlobal', { color: red }))
  expect(await shown()).toEqual([null, null])

  const { aurora } = BUILTIN_LIGHT_SCENE_IDS
  await finished(get().executeLightGroupAction(group.id, 'light.scene.apply', { sceneId: aurora }))
  expect(await shown()).toEqual([null, aurora])
})

test('a strip that was switched off meanwhile stays dark', async () => {
  const { get, group, strips, switches } = await farGroup()
  // The delay keeps the group's orders under way while the single strip is switched off. For the
  // same reason `work` isn't awaited until after that press.
  switches.delayMs = 1_000
  const work = lightUpGroup(get, group, 'off', [['light.brightness.set', { brightness: 30 }]])
  const [deviceId = ''] = group.memberIds
  await finished(get().execute({ deviceId }, 'light.power.set', { on: false }))
  await finished(work)
  // The group's work would have ended with switching on. For the first strip the later press wins;
  // the second comes on as planned.
  expect(strips().map(({ on }) => on)).toEqual([false, true])
})

test('a strip that can’t be reached has failed, and the others come on', async () => {
  const { get, group, strips, readStates, switches } = await farGroup()
  switches.offlineDeviceIds.add(group.memberIds[0] ?? '')
  const order: LightOrder = ['light.brightness.set', { brightness: 30 }]
  const results = await finished(lightUpGroup(get, group, 'off', [order]))
  // Sorted, because which strip is listed first doesn't matter here. One unreachable strip doesn't
  // make the whole call reject; it gets a status of its own.
  expect(results.map(({ status }) => status).sort()).toEqual(['executed', 'not_sent'])
  await readStates()
  expect(strips().filter(({ on }) => on)).toHaveLength(1)
})

test('how a command went is told of that command, whatever the cloud knows of others', async () => {
  const { get, group, switches } = await farGroup()
  const { executeLightGroupPower, getLightGroupStatus } = get()
  // Twenty seconds keep the command unfinished, so the first look at its results finds both strips
  // pending. Advancing the fake clock by the same time lets it finish.
  switches.delayMs = 20_000
  const sent = await finished(executeLightGroupPower(group.id, true))
  // The same results without their run request id, marked as failed. With no run to ask the cloud
  // about, they must keep the status they came with.
  const nearby = sent.map(({ runRequestId, ...result }) => ({ ...result, status: 'failed' as const }))
  const statuses = async (known: typeof sent) =>
    (await finished(newestResults(getLightGroupStatus, group.id, known))).map(({ status }) => status)
  expect(await statuses(sent)).toEqual(['pending', 'pending'])
  await vi.advanceTimersByTimeAsync(20_000)
  switches.offlineDeviceIds = new Set(group.memberIds)
  // A later command to strips that are now offline. Whether it rejects doesn't matter, so that is
  // swallowed; what counts is that the results of the first command still read as executed
  // afterwards.
  await finished(executeLightGroupPower(group.id, false).catch(() => null))
  expect(await statuses(sent)).toEqual(['executed', 'executed'])
  expect(await statuses(nearby)).toEqual(['failed', 'failed'])
})

test('a group that plays a scene is shown on', async () => {
  const { get, group } = await farGroup()
  const { aurora } = BUILTIN_LIGHT_SCENE_IDS
  await finished(get().executeLightGroupAction(group.id, 'light.scene.apply', { sceneId: aurora }))
  // Waits, since the power known to the app may follow a little after the action has resolved.
  await vi.waitFor(() => expect(group.memberIds.map((id) => get().cloudPower[id])).toEqual([true, true]))
})

test('a group plays an effect only as it was saved, and only when every strip can', async () => {
  const garden = await hubGarden()
  const { get, addStrip } = await garden.openApp()
  const near = await addStrip()
  const snapshot = get().getLightSession(near.id)?.snapshot ?? null
  if (!snapshot) throw new Error('no session')
  const hedge: GroupMember = { id: 'a', name: 'Hedge', ready: true, snapshot }
  // Has three segments, where the painting below is made for the segment count of the first strip,
  // so the painting doesn't fit both.
  const shorter = { ...hedge, id: 'b', name: 'Fence', snapshot: { ...snapshot, activeLogicalSegments: 3 } }
  const away = { ...hedge, id: 'c', ready: false }

  const { activeLogicalSegments: segmentCount } = snapshot
  const recipe: StripEffectDesign = {
    schemaVersion: 1,
    kind: 'recipe',
    mode: 'simple',
    recipe: defaultStripRecipe(),
  }
  const painting: StripEffectDesign = {
    schemaVersion: 1,
    kind: 'segment',
    segmentCount,
    assignments: [{ index: 1, rgb: [255, 0, 0], relativeBrightness: 255 }],
  }
  // Stamped with the current revisions, so that a refusal further down comes from what its row
  // changes and not from an outdated record.
  const saved = (content: StripEffectDesign) =>
    ({
      id: 'effect',
      yardId: 'yard',
      schemaVersion: 1,
      abiRevision: lightStripAbiRevision,
      compilerRevision: stripEffectCompilerRevision,
      catalogRevision: lightStripReferenceRevision,
      content,
    }) as StripEffectRecord
  // A target that is allowed everything: the revision is the required one, the role may edit and
  // the only member is ready. The refusals below each depart from it.
  const target = {
    group: { revision: 4 },
    requiredRevision: 4,
    yard: { id: 'yard', role: 'user' as const },
    members: [hedge],
  }

  expect(playableEffect(target, recipe, saved(recipe))).toEqual({ effect: saved(recipe), groupRevision: 4 })
  // Each row breaks one condition: revision, role, a missing record, a design that differs from
  // the saved one, a record of another yard, no members, a member that isn't ready, and segments
  // that don't fit.
  const refusals = [
    [{ ...target, requiredRevision: 3 }, recipe, saved(recipe), 'forbidden'],
    [{ ...target, yard: { id: 'yard', role: 'guest' as const } }, recipe, saved(recipe), 'forbidden'],
    [target, recipe, null, 'effect_revision_conflict'],
    [target, painting, saved(recipe), 'effect_revision_conflict'],
    [{ ...target, yard: { id: 'other', role: 'user' as const } }, recipe, saved(recipe), 'effect_revision'],
    [{ ...target, members: [] }, recipe, saved(recipe), 'light_group_member_required'],
    [{ ...target, members: [hedge, away] }, recipe, saved(recipe), 'ble_connected_session_required'],
    [{ ...target, members: [hedge, shorter] }, painting, saved(painting), 'effect_topology_changed'],
  ] as const
  for (const [scope, design, record, code] of refusals) {
    expect(() => playableEffect(scope, design, record)).toThrow(code)
  }

  // Null means nothing is in the way, an object names the strip that can't play the design, and
  // `connection` stands for members that aren't ready. An empty group counts as the last.
  expect(effectObstacle([hedge], painting)).toBeNull()
  expect(effectObstacle([hedge, shorter], painting)).toEqual({ name: 'Fence' })
  expect(effectObstacle([hedge, away], painting)).toBe('connection')
  expect(effectObstacle([], painting)).toBe('connection')
})

// Uncertainty outranks failure here: failed with ambiguous is a warning, whereas the summary at
// the top turns pending with `not_sent` into an error. No results at all is an error, not an empty
// success.
test.each<{ statuses: CloudRunItemStatus[]; variant: string }>([
  { statuses: ['executed', 'executed'], variant: 'success' },
  { statuses: ['failed', 'ambiguous'], variant: 'warning' },
  { statuses: ['executed', 'failed'], variant: 'error' },
  { statuses: [], variant: 'error' },
])('an effect that ended as $statuses is told as a $variant', ({ statuses, variant }) => {
  expect(effectRunVariant(statuses.map((status) => ({ status })))).toBe(variant)
})
