/*
 * Tries out playing strip effects in a simulated garden, over Bluetooth and through the cloud,
 * together with the checks that come before it. gardenWithStrips opens the app with one strip
 * nearby and supplies stripOf and playOn, which build the target and the way to reach it. The
 * tests that play look afterwards at the state of the simulated strip, at the backend's commands
 * or at the error. The last two play nothing and call the checks directly.
 */
import { expect, test } from 'vitest'
import { seeded } from '../../../../dev/cloud/seed'
import { currentLightCapabilities } from '../../../device-control'
import { defaultStripRecipe, type StripEffectDesign, type StripEffectRecord } from '../../../domain'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'
import { createDesign } from './new-design'
import {
  assertPlayable,
  effectObstacle,
  type PlayableStrip,
  playStripEffect,
  scheduleObstacle,
} from './strip-effect-player'

const recipe: StripEffectDesign = {
  schemaVersion: 1,
  kind: 'recipe',
  mode: 'simple',
  recipe: defaultStripRecipe(),
}
/**
 * Only segments 1 and 4, counted from 0, get a colour, which leaves gaps before, between and after
 * them. The count is free, so that a test can also ask for a length the strip doesn't have.
 */
const painting = (segmentCount: number): StripEffectDesign => ({
  schemaVersion: 1,
  kind: 'segment',
  segmentCount,
  assignments: [
    { index: 1, rgb: [255, 0, 0], relativeBrightness: 255 },
    { index: 4, rgb: [0, 0, 255], relativeBrightness: 128 },
  ],
})

/** The strip in Bluetooth range, and one that only the cloud reaches. */
async function gardenWithStrips() {
  const garden = await hubGarden()
  const app = await garden.openApp()
  const near = await app.addStrip()
  // Its signal goes into each target, so aborting it stands for leaving the screen.
  const leaving = new AbortController()
  const snapshot = app.hub.getLightSession(near.id)?.snapshot ?? null
  if (!snapshot) throw new Error('no session')

  // The local part describes the near strip whatever the id, so an id that only the cloud reaches
  // has to come with ready false. The cloud state does belong to the id.
  async function stripOf(lightId: string, ready: boolean): Promise<PlayableStrip> {
    const state = await finished(app.hub.getLightCloudControlState(lightId))
    return {
      cloud: { signal: leaving.signal, canEdit: true, commandBlocked: false, state },
      local: {
        ready,
        canControl: true,
        capabilities: currentLightCapabilities(near, snapshot),
        effects: snapshot?.capabilities.effects ?? null,
      },
    }
  }
  // The hub is passed as a function, which lets a test put one with other behaviour in its place.
  const playOn = (lightId: string, hub = app.get) => ({ hub, lightId, createId: () => crypto.randomUUID() })
  const segmentCount = snapshot.activeLogicalSegments
  return { ...garden, ...app, near, leaving, stripOf, playOn, segmentCount }
}

test('over Bluetooth a painting switches the strip on and colours its segments, and a recipe plays', async () => {
  const { strip, near, stripOf, playOn, segmentCount } = await gardenWithStrips()
  const target = await stripOf(near.id, true)
  await finished(playStripEffect(playOn(near.id), target, painting(segmentCount)))
  expect(strip.state.isOn).toBe(true)
  expect(strip.state.show).toMatchObject({ kind: 'static' })
  // The check above doesn't narrow the type, so the cast repeats for the compiler what was just
  // established.
  const { ranges } = strip.state.show as Extract<typeof strip.state.show, { kind: 'static' }>
  // Two assignments become five ranges: dark from 0, segment 1, dark from 2 through 3, segment 4,
  // and dark from 5 on. A relative brightness of 255 arrives as 254 and 128 as 127.
  expect(ranges.map(({ start, color }) => [start, color.brightness])).toEqual([
    [0, 0],
    [1, 254],
    [2, 0],
    [4, 127],
    [5, 0],
  ])

  // Played on the strip that still shows the painting, so this also proves that a recipe replaces
  // it.
  await finished(playStripEffect(playOn(near.id), target, recipe))
  expect(strip.state.show).toMatchObject({ kind: 'recipe', recipe: { units: [{ effect: 'fade' }] } })
})

test('a strip that connected anew while it was switched on is not painted', async () => {
  const { hub, strip, near, stripOf, playOn, segmentCount } = await gardenWithStrips()
  const target = await stripOf(near.id, true)
  const session = hub.getLightSession(near.id)
  let isSwitchedOn = false
  // Passes everything on to the real hub, but hands out a different session once a command has
  // gone through.
  const reconnecting: Pick<typeof hub, 'ask' | 'execute' | 'getLightSession'> = {
    ask: hub.ask,
    async execute(...command) {
      const receipt = await hub.execute(...command)
      // Set after the real command, so the old session stays in place for as long as switching on
      // takes.
      isSwitchedOn = true
      return receipt
    },
    // The copy has the same contents and the same transport. Only the identity of the object shows
    // that this is another session.
    getLightSession: () => (isSwitchedOn && session ? { ...session, transport: session.transport } : session),
  }
  const played = playStripEffect(
    playOn(near.id, () => reconnecting as typeof hub),
    target,
    painting(segmentCount),
  )
  await expect(finished(played)).rejects.toThrow('light_connection_required')
  // The strip is on but shows nothing: the play ended between its two steps.
  expect(strip.state).toMatchObject({ isOn: true, show: null })
})

test('an effect that waits for its turn plays over the connection that is there by then', async () => {
  const { hub, strip, near, stripOf, playOn } = await gardenWithStrips()
  const target = await stripOf(near.id, true)
  let end = () => {}
  // The executor runs at once, so end is already the real resolve when it is called below; the
  // empty function is never used.
  const before = new Promise<void>((resolve) => {
    end = resolve
  })
  // Occupies the strip until end is called. It isn't awaited, because it can't finish before that.
  void hub.ask([near.id], { brightness: 40 }, () => before)
  const played = playStripEffect(playOn(near.id), target, recipe)
  // The connection is replaced while the play is still waiting, and only then is the turn given
  // up. The target was made before all this, and the play must succeed nevertheless.
  await finished(hub.disconnectDevice(near.id))
  await finished(hub.connectDevice(near.id))
  end()
  await finished(played)
  expect(strip.state.show).toMatchObject({ kind: 'recipe', recipe: { units: [{ effect: 'fade' }] } })
})

test('a strip that was switched off meanwhile is not painted either', async () => {
  const { hub, strip, near, stripOf, playOn, segmentCount } = await gardenWithStrips()
  const target = await stripOf(near.id, true)
  // Slow answers keep the play's first command under way while the switch-off is already asked
  // for.
  strip.answerAfter(500)
  const played = playStripEffect(playOn(near.id), target, painting(segmentCount))
  const switchedOff = hub.execute({ deviceId: near.id }, 'light.power.set', { on: false })
  // The play may well be rejected here, which allSettled tolerates. What counts is how the strip
  // ends up.
  await finished(Promise.allSettled([played, switchedOff]))
  expect(strip.state).toMatchObject({ isOn: false, show: null })
})

test('through the cloud only a confirmed command counts', async () => {
  const { hub, backend, stripOf, playOn } = await gardenWithStrips()
  const [lightId] = seeded.stripIds
  const target = await stripOf(lightId, false)
  await finished(playStripEffect(playOn(lightId), target, recipe))
  expect(backend.world.commands.at(-1)).toMatchObject({ deviceId: lightId, isCarriedOut: true })

  // Reports a command as accepted, which doesn't say that it was carried out. The play must then
  // fail as ambiguous instead of passing for done.
  const accepting = {
    getLightSession: hub.getLightSession,
    execute: async () => ({ operationId: 'one', route: 'cloud', status: 'accepted' }) as const,
  }
  const played = playStripEffect(
    playOn(lightId, () => ({ ...hub, ...accepting })),
    target,
    recipe,
  )
  await expect(finished(played)).rejects.toThrow('command_ambiguous')
})

test('the first thing that keeps an effect from being played is told', async () => {
  const { near, leaving, stripOf, segmentCount } = await gardenWithStrips()
  const ready = await stripOf(near.id, true)
  const distant = await stripOf(seeded.stripIds[0], false)
  const empty = createDesign('segment', 2) as StripEffectDesign
  const dark = createDesign('doodle', segmentCount) as StripEffectDesign
  // Version 2 makes this a record the app can't read, although the recipe in it is a valid one.
  const record = { schemaVersion: 2, content: recipe } as StripEffectRecord
  const guest = { ...ready, cloud: { ...ready.cloud, canEdit: false } }
  const unknown = { ...ready, local: { ...ready.local, capabilities: null } }
  const blocked = { ...distant, cloud: { ...distant.cloud, commandBlocked: true } }
  const unread = { ...distant, cloud: { ...distant.cloud, state: null } }

  // Where a row has several obstacles, the order is what is tested. A missing right to edit comes
  // before an empty design, that before an unreadable record, and that before missing
  // capabilities. For the cloud, a blocked command is told before the wrong length of 5000.
  for (const [strip, design, saved, failure] of [
    [guest, empty, record, 'forbidden'],
    [ready, empty, record, 'effect_segment_shape'],
    [ready, dark, null, 'effect_segment_shape'],
    [unknown, recipe, record, 'effect_revision_unsupported'],
    [unknown, recipe, null, 'light_capability_unavailable'],
    [ready, painting(segmentCount + 1), null, 'effect_topology_changed'],
    [blocked, painting(5000), null, 'cloud_feature_unavailable'],
    [unread, recipe, null, 'cloud_feature_unavailable'],
    [distant, painting(5000), null, 'effect_topology_changed'],
  ] as const) {
    expect(() => assertPlayable(strip, design, saved)).toThrow(failure)
  }
  expect(() => assertPlayable(distant, recipe)).not.toThrow()
  // The guest shares this signal, because spreading copies the reference. The same call that
  // failed as forbidden above now throws the reason of the abort, which therefore comes first of
  // all.
  leaving.abort(new Error('left'))
  expect(() => assertPlayable(guest, empty, record)).toThrow('left')
})

test('an effect that doesn’t suit the strip says why, and nothing else does', async () => {
  const { hub, near, stripOf, segmentCount } = await gardenWithStrips()
  const ready = await stripOf(near.id, true)
  const distant = await stripOf(seeded.stripIds[0], false)
  const request = {
    id: null,
    expectedRevision: null,
    name: 'Elsewhere',
    content: recipe,
    activeSegmentCount: null,
  }
  // Saved with a profile revision that neither strip has, so the record counts as made for another
  // strip on both.
  const ofOtherStrip = await finished(
    hub.stripCloud.saveEffect(
      { ...request, profileRevision: 'another', requestId: crypto.randomUUID() },
      new AbortController().signal,
    ),
  )
  // Adds the loading flag that a PlayableStrip lacks, and lets a test replace single fields of the
  // cloud part.
  const obstacleOf = (
    { cloud, local }: PlayableStrip,
    design: StripEffectDesign,
    changes: Partial<Parameters<typeof effectObstacle>[0]['cloud']> = {},
    record?: StripEffectRecord,
  ) => effectObstacle({ cloud: { ...cloud, loading: false, ...changes }, local }, design, record)

  expect(obstacleOf(ready, painting(segmentCount))).toBeNull()
  expect(obstacleOf(ready, painting(segmentCount + 1))).toBe('otherLength')
  expect(obstacleOf(distant, painting(30))).toBe('otherLength')
  // A fresh segment design of 30 passes where the painting of 30 above didn't. A doodle is held to
  // its length even when fresh: 30 is refused and 60 fits.
  expect(obstacleOf(distant, createDesign('segment', 30) as StripEffectDesign)).toBeNull()
  expect(obstacleOf(distant, createDesign('doodle', 30) as StripEffectDesign)).toBe('otherLength')
  expect(obstacleOf(distant, createDesign('doodle', 60) as StripEffectDesign)).toBeNull()
  expect(obstacleOf(distant, recipe, { state: null })).toBe('unread')
  // A state that is still on its way is no obstacle yet; only one that is missing after loading
  // is.
  expect(obstacleOf(distant, recipe, { state: null, loading: true })).toBeNull()
  // assertPlayable refuses a blocked command, but it says nothing about the effect, so it gives
  // null here. A missing state is still reported beside it.
  expect(obstacleOf(distant, recipe, { commandBlocked: true })).toBeNull()
  expect(obstacleOf(distant, recipe, { commandBlocked: true, state: null })).toBe('unread')
  // Without the right to edit not even the wrong length is told.
  expect(obstacleOf(distant, painting(30), { canEdit: false })).toBeNull()
  const incapable = { ...ready, local: { ...ready.local, capabilities: null } }
  expect(obstacleOf(incapable, recipe)).toBe('unsupported')
  expect(obstacleOf(distant, recipe, {}, ofOtherStrip)).toBe('otherStrip')
  expect(obstacleOf(ready, recipe, {}, ofOtherStrip)).toBe('otherStrip')

  // Takes the profile revision off the saved record, so that only the length can stand in the way.
  const saved = (content: StripEffectDesign) => ({ ...ofOtherStrip, profileRevision: null, content })
  expect(scheduleObstacle(distant.cloud, ofOtherStrip)).toBe('otherStrip')
  expect(scheduleObstacle(distant.cloud, saved(painting(30)))).toBe('otherLength')
  expect(scheduleObstacle(distant.cloud, saved(painting(60)))).toBeNull()
  // Without a state there is no length to compare with, so the painting of 30 refused above
  // passes.
  expect(scheduleObstacle({ state: null }, saved(painting(30)))).toBeNull()
})
