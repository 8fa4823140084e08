/*
 * Tests what a light group can play together and how a run over the group succeeds or stops. The
 * first part is a table of made-up members and needs no strip. The second runs against a simulated
 * strip: pond() gives a group of one, a port that reads its answers from the shared object "now",
 * and a hook called at each step. Tests change "now" from that hook, then check both the outcome
 * of the run and what the strip shows. Up to the health check a change makes the whole run fail;
 * once the commands are handed over, the failure is in the strip's own receipt.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import {
  defaultStripRecipe,
  lightStripAbiRevision,
  lightStripReferenceRevision,
  type StripEffectRecord,
  stripEffectCompilerRevision,
} from '../../domain'
import { LightCapabilityFeature } from '../../light-protocol'
import { finished, hedge, owner, stripGarden } from '../../simulator/strip-garden.fixture'
import {
  type BluetoothGroupEffectPort,
  bluetoothGroupEffectSupport,
  type EffectGroup,
  executeBluetoothGroupEffect,
  type GroupEffectMember,
} from './group-effect'

describe('what a group plays alike', () => {
  type Changes = {
    segments?: number
    featureBits?: number
    colors?: number
    effects?: Record<string, number>
  }

  // The defaults describe a strip that plays every kind of effect, so a row names only what sets
  // its member apart.
  const member = ({
    segments = 50,
    featureBits = LightCapabilityFeature.builtinRecipe,
    colors = 17,
    effects = { fade: 3, doodle: 3 },
  }: Changes = {}): GroupEffectMember => ({
    ready: true,
    snapshot: {
      activeLogicalSegments: segments,
      capabilities: { featureBits, colorFeatureMap: colors, effects: { maximumVariants: effects } },
    },
  })
  const all = { recipe: true, segment: true, doodle: true, segmentCount: 50 }
  // Strips of equal length keep their count even when their abilities differ, which is why some
  // rows put 50 back.
  const nothing = { recipe: false, segment: false, doodle: false, segmentCount: null }

  // The first row lists the same effects in another order, which must not count as a difference.
  // Length is no part of the abilities, so 50 and 60 segments still share recipes, but neither
  // paintings nor doodles. A doodle needs both other kinds and at most 100 segments: it is lost at
  // 120, without hue colours and without recipe support.
  test.each<[string, (GroupEffectMember | null)[], object]>([
    ['two of a kind', [member(), member({ effects: { doodle: 3, fade: 3 } })], all],
    ['no strips', [], nothing],
    ['an unknown strip', [member(), null], nothing],
    ['a strip out of reach', [member(), { ...member(), ready: false }], nothing],
    ['a strip without segments', [member(), member({ segments: 0 })], nothing],
    ['different lengths', [member(), member({ segments: 60 })], { ...nothing, recipe: true }],
    [
      'long strips',
      [member({ segments: 120 }), member({ segments: 120 })],
      { ...all, doodle: false, segmentCount: 120 },
    ],
    ['different effects', [member(), member({ effects: { fade: 2 } })], { ...nothing, segmentCount: 50 }],
    ['different colours', [member(), member({ colors: 1 })], { ...nothing, segmentCount: 50 }],
    ['only warm and cold', [member({ colors: 16 })], { ...all, segment: false, doodle: false }],
    ['no doodles', [member({ effects: { fade: 3 } })], { ...all, doodle: false }],
    ['no recipes', [member({ featureBits: 0 })], { ...all, recipe: false, doodle: false }],
  ])('%s', (_, members, support) => {
    // Ids are positions in the row, so a null entry becomes a member about which nothing is known.
    const ids = members.map((_, index) => String(index))
    expect(bluetoothGroupEffectSupport(ids, (id) => members[Number(id)] ?? null)).toEqual(support)
  })
})

describe('an effect for a group', () => {
  beforeEach(() => void vi.useFakeTimers())
  // Without this the fake clock would stay in place for the tests that follow.
  afterEach(() => void vi.useRealTimers())

  // Shared by the tests, so pond() clones it before they edit it in place.
  const fade: StripEffectRecord = {
    id: 'fade',
    yardId: 'yard',
    name: 'Fade',
    revision: 4,
    schemaVersion: 1,
    abiRevision: lightStripAbiRevision,
    compilerRevision: stripEffectCompilerRevision,
    catalogRevision: lightStripReferenceRevision,
    content: { schemaVersion: 1, kind: 'recipe', mode: 'simple', recipe: defaultStripRecipe('fade-0') },
    contentHash: 'hash',
    profileRevision: null,
    activeSegmentCount: null,
    createdBy: 'account',
    updatedBy: 'account',
    createdAt: '2026-05-01T10:00:00Z',
    updatedAt: '2026-05-01T10:00:00Z',
  }

  type Step = 'readEffect' | 'checkHealth' | 'execute'

  /** A group of one connected strip. A test may change everything at each step of the run. */
  async function pond() {
    const { strip, runtime, service, send } = await stripGarden()
    await send('light.power.set', { on: true })
    const producer = new AbortController()
    const group: EffectGroup = { id: 'pond', revision: 2, memberIds: [hedge.deviceId] }
    // The port reads this object afresh at each call, so what a hook changes here is seen by the
    // run's next check.
    const now = { group, effect: structuredClone(fade), isHealthy: true, at: (_: Step) => {} }
    const port: BluetoothGroupEffectPort<unknown> = {
      assertCurrent: () => {},
      getGroup: () => now.group,
      getMember: () => {
        const session = runtime.get(strip.id)
        // Without a session this gives null, which the run takes for a strip that isn't connected.
        return session && { ready: session.transport.isCurrent(), snapshot: session.snapshot }
      },
      async readEffect() {
        // The hook comes before the answer, so an edit made at this step is already in the effect
        // the run receives.
        now.at('readEffect')
        // Hands out the live object and not a copy, so that a later edit would reach a run that
        // kept no copy of its own.
        return now.effect
      },
      async checkHealth() {
        now.at('checkHealth')
        return now.isHealthy
      },
      execute(commands, assertCurrent) {
        now.at('execute')
        const options = { assertCurrent, connectionPolicy: 'connected-only' } as const
        // The run's guard goes along as the scope check, which lets an abort still stop commands
        // already handed over.
        return service.executeBestEffort(owner, commands, options)
      },
    }
    // These revisions match the group's 2 and the effect's 4; a row that raises either one causes
    // a conflict.
    const request = { groupId: 'pond', groupRevision: 2, effectId: 'fade', effectRevision: 4, yardId: 'yard' }
    const run = () => finished(executeBluetoothGroupEffect({ ...request, signal: producer.signal }, port))
    return { run, now, strip, producer }
  }

  type Pond = Awaited<ReturnType<typeof pond>>

  test('plays on its strips as it was when the run began', async () => {
    const { run, strip, now } = await pond()
    now.at = (step) => {
      // By now the run has read and checked the effect. The new content must not reach the strip,
      // which still has to show the fade.
      if (step === 'checkHealth')
        now.effect.content = { schemaVersion: 1, kind: 'segment', segmentCount: 1, assignments: [] }
    }
    expect(await run()).toMatchObject([{ receipt: { status: 'confirmed' } }])
    expect(strip.state.show).toMatchObject({ recipe: { units: [{ effect: 'fade' }] } })
  })

  // The revision stays 2, so only the comparison of member lists can notice the change. It makes a
  // new array, as the one in the group is read-only by type.
  const grow = ({ now }: Pond) => Object.assign(now.group, { memberIds: ['gate', ...now.group.memberIds] })

  // "start" is no step of the port: that change is made before the run begins. The effect for 60
  // segments keeps revision 4, so it gets past the revision check and fails on its length. The
  // last row expects the abort's own reason as the error.
  test.each<[string, Step | 'start', change: (pond: Pond) => unknown, failure: string]>([
    [
      'another revision',
      'start',
      ({ now }) => Object.assign(now.group, { revision: 3 }),
      'light_group_revision_conflict',
    ],
    ['a new member', 'readEffect', grow, 'light_group_revision_conflict'],
    ['a new member', 'checkHealth', grow, 'light_group_revision_conflict'],
    [
      'an edited effect',
      'readEffect',
      ({ now }) => Object.assign(now.effect, { revision: 5 }),
      'effect_revision_conflict',
    ],
    [
      'an effect for a longer strip',
      'readEffect',
      ({ now }) => Object.assign(now.effect, { activeSegmentCount: 60 }),
      'effect_topology_changed',
    ],
    [
      'a strip that gives no answer',
      'checkHealth',
      ({ now }) => Object.assign(now, { isHealthy: false }),
      'ble_connected_session_required',
    ],
    ['a user who leaves', 'checkHealth', ({ producer }) => producer.abort(new Error('left')), 'left'],
  ])('%s stops it at "%s"', async (_, moment, change, failure) => {
    const garden = await pond()
    const { run, now, strip } = garden
    if (moment === 'start') change(garden)
    now.at = (step) => {
      if (step === moment) change(garden)
    }
    await expect(run()).rejects.toThrow(failure)
    // pond() only switched the strip on, so null means that no effect arrived.
    expect(strip.state.show).toBeNull()
  })

  test('a user who leaves later keeps what is not written yet from being written', async () => {
    const { run, now, strip, producer } = await pond()
    now.at = (step) => {
      // Put off to a microtask, so that the service has already been called when the abort comes.
      // An abort right here would come before the commands are handed over.
      if (step === 'execute') void Promise.resolve().then(() => producer.abort())
    }
    // The run resolves instead of rejecting, because from this point on each strip has its own
    // result.
    expect(await run()).toMatchObject([{ receipt: { status: 'failed' } }])
    expect(strip.state.show).toBeNull()
  })
})
