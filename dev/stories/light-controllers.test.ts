// A light controller with two lamps, switched by two people on the home tab and on its own page: all of it, its outputs,
// its lamps and their group. Answers are late or get lost, phones sleep, and the controller may be offline.

import { beforeAll } from 'vitest'
import { createIdempotentRequestTracker } from '../../src/cloud'
import { controllerTargetKey } from '../../src/cloud-control'
import { isOutdatedWish } from '../../src/device-hub'
import { initI18nForTests, tx } from '../../src/i18n'
import { nextLightGroupPower } from '../../src/light-protocol'
import { createCloudSource } from '../../src/screens/controller/source/cloud-source'
import { switchLampGroup } from '../../src/screens/scenes/switch-lamp-group'
import { type ControllersState, pressController } from '../../src/state/controllers'
import { partPower, wishKeysOf } from '../../src/state/controllers/controller-parts'
import type { ControllerRecords } from '../cloud/devices/controller-records'
import { seeded } from '../cloud/seed'
import { type Garden, inGarden, type Name, names } from './garden'
import { type NetworkKind, networkKinds } from './network'
import { time } from './simulated-time'
import { type Random, tellStories } from './story'

beforeAll(() => initI18nForTests('en'))

const { controllerId, lampIds, yardId } = seeded
const groupId = '00000000-0000-4000-8000-0000000000aa'
/**
 * The form is `kind:id`, with no id for the master. `pageOf` splits it at the colon, and
 * `partPower` and `wishKeysOf` are given it whole.
 */
const parts = [
  'master',
  'output:1',
  'output:2',
  `child:${lampIds[0]}`,
  `child:${lampIds[1]}`,
  `group:${groupId}`,
] as const
type Part = (typeof parts)[number]

/**
 * The first three become the outcome of what the cloud is asked to do; the last two take devices
 * offline instead.
 */
const controllerAnswers = ['succeeded', 'failed', 'ambiguous', 'offline', 'all but a lamp'] as const

type Step =
  | { do: 'press'; who: Name; what: Part; at: 'home' | 'page' }
  | { do: 'try a look'; who: Name; lamp: 0 | 1; brightness: number }
  | { do: 'change the group' }
  | { do: 'network'; who: Name; is: NetworkKind }
  | { do: 'controller'; answers: (typeof controllerAnswers)[number] }
  | { do: 'sleep'; who: Name; ms: number }
  | { do: 'restart'; who: Name }
  | { do: 'wait'; ms: number }

/** What somebody has asked of outputs or lamps, by the keys of the hub's wishes. */
type Press = { who: Name; what: Part; keys: string[]; on: boolean; at: number; hasFailed: boolean }

tellStories<Step>('light controllers', {
  // The chances build on each other: half of the steps are presses, 0.5 × 0.4 = 20 % waits and 0.3
  // × 0.4 = 12 % network changes. The remaining 18 % are shared by the five steps at the end.
  nextStep(random) {
    const who = random.oneOf(names)
    if (random.chance(0.5)) {
      return { do: 'press', who, what: random.oneOf(parts), at: random.oneOf(['home', 'page']) }
    }
    if (random.chance(0.4)) return { do: 'wait', ms: random.oneOf([10, 300, 2_000, 15_000]) }
    if (random.chance(0.4)) return { do: 'network', who, is: random.oneOf(networkKinds) }
    return random.oneOf<Step>([
      { do: 'try a look', who, lamp: random.oneOf([0, 1]), brightness: random.between(1, 100) },
      { do: 'change the group' },
      { do: 'controller', answers: random.oneOf(controllerAnswers) },
      { do: 'sleep', who, ms: random.oneOf([5_000, 40_000, 3_600_000]) },
      { do: 'restart', who },
    ])
  },

  play: (steps, random) =>
    inGarden(random, (garden) => play(garden, steps, random), { withBluetooth: false }),
})

async function play(
  { cloud: { switches, world }, phones }: Garden,
  steps: readonly Step[],
  random: Random,
): Promise<string | null> {
  const presses: Press[] = []
  /** Nobody is told anything on a phone that was put away, or whose app has ended. */
  const interruptions: { who: Name; at: number }[] = []
  // Drawn once, so the cloud is equally slow for the whole story.
  switches.delayMs = random.oneOf([0, 300, 3_000])
  const records: ControllerRecords = {
    groupsRevision: 1,
    groups: [
      {
        id: groupId,
        name: 'Both',
        kind: 'rgbtw-light',
        memberIds: [...lampIds],
        revision: 1,
        delivery: { settlesAt: 0, outcome: 'succeeded' },
      },
    ],
    operations: [],
    lighting: {},
    schedules: [],
    schedulesRevision: 1,
    schedulesDelivery: { settlesAt: 0, outcome: 'succeeded' },
  }
  // The story keeps its own reference: 'change the group' edits these records in place, and
  // `checkOperations` later reads the operations that were added to them.
  world.controllers[controllerId] = records

  const controllersOf = (who: Name) => phones[who].app.controllers.getState()
  function controllerOf(who: Name) {
    const controller = controllersOf(who).find(controllerId)
    if (!controller) throw new Error(`${who} has no controller`)
    return controller
  }
  /** After a restart, a slow network takes its time. */
  const isListed = (who: Name) => controllersOf(who).find(controllerId) !== null
  const openPage = (who: Name) =>
    phones[who].use(() =>
      controllersOf(who)
        .refreshDetail(controllerId)
        .catch(() => {}),
    )

  /** What its page offers, and what it does. */
  function pageOf(who: Name, tell: (failure?: unknown) => void) {
    // Built from the controller as it is right now. After a change `pageOf` has to be called
    // again, or the answers would still describe the old state.
    const page = createCloudSource({
      controller: controllerOf(who),
      controllers: controllersOf(who),
      accountId: seeded.owner.id,
      yardId,
      role: phones[who].app.account.getState().activeYard?.role ?? 'guest',
      areas: [],
      t: tx,
      notify: tell,
      reportError: tell,
      requests: { settings: createIdempotentRequestTracker(), groups: createIdempotentRequestTracker() },
    })
    return (what: Part): { isOffered: boolean; press(on: boolean): unknown } => {
      const [kind, id = ''] = what.split(':')
      switch (kind) {
        case 'master':
          // The master and the outputs are toggled, so the wanted `on` isn't passed along. It
          // comes out right because `press` derives `on` from the same state of the controller.
          // Lamps and groups are told the value itself.
          return { isOffered: page.capabilities.master, press: () => page.toggleDevicePower() }
        case 'output':
          return {
            isOffered: page.canControlChannel(Number(id)),
            press: () => page.toggleChannelPower(Number(id)),
          }
        case 'child':
          return {
            isOffered: page.canControlLamp(id, 'power'),
            press: (on) => page.patchDeviceLamp(id, { on }),
          }
        default:
          return {
            isOffered: page.canControlGroup(id, 'power'),
            press: (on) => page.patchDeviceGroup(id, { on }),
          }
      }
    }
  }

  /** A button means the opposite of what it shows. */
  async function press(who: Name, what: Part, at: 'home' | 'page'): Promise<string | null> {
    const controller = controllerOf(who)
    const on = nextLightGroupPower(partPower(controller, what))
    // Asks only whether the part can be pressed, hence the empty `tell`. Without an offer, or
    // without a next power, nothing is recorded as a press.
    if (on === null || !pageOf(who, () => {})(what).isOffered) return null

    const keys = wishKeysOf(controller, what)
    const made: Press = { who, what, keys, on, at: time.now, hasFailed: false }
    // Of what was overtaken nobody hears.
    const tell = (failure?: unknown) => {
      // A failure sticks: a later report about an overtaken wish doesn't take it back.
      made.hasFailed ||= !isOutdatedWish(failure)
    }
    // Recorded before the press begins, so that `tell` marks the same object that the checks read
    // at the end.
    presses.push(made)
    const { groupRuns } = phones[who].app
    const [group] = controller.groups
    phones[who].begin(() => {
      // The home tab has ways of its own only for the master and the group. Outputs and single
      // lamps go through the page's source in both places.
      if (at === 'page' || (what !== 'master' && !what.startsWith('group')))
        return pageOf(who, tell)(what).press(on)
      if (what === 'master' || !group) {
        const setMaster = ({ setMaster }: Pick<ControllersState, 'setMaster'>) => setMaster(controllerId, on)
        return pressController(controllersOf(who), controllerId, 'master', setMaster, tell)
      }
      // A message without a variant counts as a success; with another variant it means that the
      // person was told of a failure.
      const notify = (_: string, { variant = 'success' } = {}) => variant !== 'success' && tell()
      // The watch that is handed out keeps answering true, as if the person stayed on the screen.
      const keepWatch = () => () => true
      return switchLampGroup(
        { groups: groupRuns, controllers: phones[who].app.controllers, notify, reportError: tell, keepWatch },
        controller,
        group,
        on,
      )
    })
    // A single millisecond, far less than the cloud may take: what was pressed has to show before
    // an answer can be expected.
    await time.pass(1)
    if (made.hasFailed) return null
    if (partPower(controllerOf(who), what) !== (on ? 'on' : 'off'))
      return `${who} doesn't see the press on ${what}`
    // The part has to stay pressable while its wish is open. A controller that isn't known to be
    // online is excused.
    const isOffered = pageOf(who, tell)(what).isOffered || controllerOf(who).online !== 'online'
    return isOffered ? null : `${who} can't press ${what} again`
  }

  async function take(step: Step): Promise<string | null> {
    switch (step.do) {
      case 'press':
        if (!isListed(step.who)) return null
        return press(step.who, step.what, step.at)
      case 'try a look': {
        const { who, lamp, brightness } = step
        if (!isListed(who)) return null
        const lampId = lampIds[lamp]
        // Trying a look counts as asking for the lamp to be on, so `checkPresses` expects it lit
        // if nobody asks for something else later.
        const made: Press = {
          who,
          what: `child:${lampId}`,
          keys: [`${controllerId}:child:${lampId}`],
          on: true,
          at: time.now,
          hasFailed: false,
        }
        presses.push(made)
        phones[who].begin(() =>
          controllersOf(who)
            .previewLighting(
              controllerId,
              { kind: 'child', childDeviceId: lampId },
              { mode: 'cct', brightness, speed: 50, kelvin: 3000 },
            )
            .catch((failure) => {
              made.hasFailed = !isOutdatedWish(failure)
            }),
        )
        return null
      }
      case 'change the group':
        // The phones aren't told, so what they hold about the group now has an old revision.
        for (const group of records.groups) group.revision += 1
        records.groupsRevision += 1
        return null
      case 'network':
        phones[step.who].setNetwork(step.is)
        return null
      case 'controller':
        // Each of these steps starts with everything online again. The outcome stays, though:
        // after 'failed' and then 'offline', operations still fail once the controller is back,
        // until another outcome is drawn.
        switches.offlineDeviceIds.clear()
        if (step.answers === 'offline') switches.offlineDeviceIds.add(controllerId)
        else if (step.answers === 'all but a lamp') switches.offlineDeviceIds.add(lampIds[1])
        else switches.outcome = step.answers
        return null
      case 'sleep':
        // The time is taken before the sleep, because `checkPresses` asks how soon after a press
        // the interruption began.
        interruptions.push({ who: step.who, at: time.now })
        phones[step.who].sleep()
        await time.pass(step.ms)
        phones[step.who].wake()
        return null
      case 'restart':
        interruptions.push({ who: step.who, at: time.now })
        await phones[step.who].restart()
        await openPage(step.who)
        return null
      case 'wait':
        await time.pass(step.ms)
        return null
    }
  }

  // What the devices really do, under the same keys as `shownStates` and `Press.keys`, so that the
  // three can be compared. Output 3 is included although no step presses it by itself.
  const deviceStates = () => {
    const stateOf = (id: string) =>
      world.devices.find(({ binding }) => binding?.deviceId === id)?.state as unknown as Record<
        string,
        boolean
      >
    const outputs = stateOf(controllerId)
    return new Map<string, boolean | undefined>([
      ...['1', '2', '3'].map((id) => [`${controllerId}:output:${id}`, outputs[id]] as const),
      ...lampIds.map((id) => [`${controllerId}:child:${id}`, stateOf(id).on] as const),
    ])
  }
  const shownStates = (who: Name) => {
    const { outputs, endpoints } = controllerOf(who)
    return new Map<string, boolean | null>([
      ...outputs.map(({ id, on }) => [`${controllerId}:output:${id}`, on] as const),
      ...endpoints.map(({ id, on }) => [`${controllerId}:child:${id}`, on] as const),
    ])
  }

  /** Where only one person has pressed, it's as they asked last, or they were told. And their phone shows it unasked. */
  function checkPresses(): string | null {
    for (const [key, isOn] of deviceStates()) {
      const ofKey = presses.filter(({ keys }) => keys.includes(key))
      const last = ofKey.at(-1)
      // With two people on the same output or lamp it can't be told whose wish arrived last, so
      // these keys are skipped, as are those that nobody has pressed.
      if (!last || ofKey.some(({ who }) => who !== last.who)) continue
      const { who, on, at, hasFailed } = last
      // Counts from the press for 90 seconds: after a press at 10,000 ms, falling asleep at 99,999
      // matters and at 100,000 no longer does. An interruption before the press doesn't count.
      const wasInterrupted = interruptions.some(
        (one) => one.who === who && one.at >= at && one.at < at + 90_000,
      )
      // A lamp that was found dead has no part in the next press on its group.
      const wasLeftOut = presses.slice(presses.indexOf(last) + 1).some(({ what }) => what === last.what)
      if (isOn !== on && !hasFailed && !wasInterrupted && !wasLeftOut)
        return `${who} has asked ${key} to be ${on}, it is ${isOn}`
      // Where the phone doesn't know the state, nothing false is shown, so the real state stands
      // in.
      const shown = shownStates(who).get(key) ?? isOn
      if (!wasInterrupted && shown !== isOn) return `${who} still sees ${key} as ${shown}`
    }
    return null
  }

  /** Nothing is carried out that nobody has asked for in the last minute. */
  function checkOperations(): string | null {
    for (const { target, action, createdAt } of records.operations) {
      // Of a group's lamps the first one's key is compared. The steps can take only the second
      // lamp offline by itself.
      const [key = ''] =
        target.kind === 'group' ? lampIds.map((id) => `child:${id}`) : [controllerTargetKey(target)]
      // How long after each matching press the operation was created. A press at 1,000 ms covers
      // an operation until 75,999 ms; one created at 76,000 has come too late. Negative values
      // belong to presses made after the operation.
      const sinceAsked = presses
        .filter(
          ({ keys, on }) =>
            keys.includes(`${controllerId}:${key}`) && action.kind === 'power' && action.on === on,
        )
        .map(({ at }) => Date.parse(createdAt) - at)
      if (!sinceAsked.some((ms) => ms >= 0 && ms < 75_000))
        return `${key} was told late: ${JSON.stringify(action)}`
    }
    return null
  }

  await openPage('anna')
  await openPage('bert')
  for (const step of steps) {
    const untruth = await take(step)
    if (untruth) return untruth
  }
  // Everything works again from here on, apart from the delay that was drawn at the start. Three
  // minutes leave room for late answers before anything is judged.
  switches.offlineDeviceIds.clear()
  switches.outcome = 'succeeded'
  for (const name of names) phones[name].setNetwork('good')
  await time.pass(180_000)

  // Without network trouble, a restart, a changed group or a failing controller, one person alone
  // has no reason to hear of a failure.
  const isCalm = steps.every(({ do: what }) => ['press', 'try a look', 'wait', 'sleep'].includes(what))
  const isAlone = presses.every(({ who }) => who === presses[0]?.who)
  if (isCalm && isAlone && presses.some(({ hasFailed }) => hasFailed)) return 'a failure was told for nothing'
  // Comes before `visit` and `openPage`: these load the state anew and would hide a phone that
  // doesn't learn it by itself.
  const untruth = checkPresses() ?? checkOperations()
  if (untruth) return untruth
  for (const name of names) {
    await phones[name].visit()
    await openPage(name)
    const { openWishes } = phones[name].app.hub.getState()
    if (Object.keys(openWishes).length > 0) return `${name} is still waiting: ${JSON.stringify(openWishes)}`
    const shown = shownStates(name)
    for (const [key, isOn] of deviceStates()) {
      // Stricter than `checkPresses`: after a visit an unknown state counts as wrong too, whoever
      // pressed.
      if (shown.get(key) !== isOn) return `${name} sees ${key} as ${shown.get(key)}, it is ${isOn}`
    }
  }
  // Nothing is locked.
  for (const what of ['master', `group:${groupId}`] as const) {
    // The index that the next press will get. If `press` returns without recording one,
    // `presses[count]` is missing, the keys stay empty and the part is reported as no longer
    // obeying.
    const count = presses.length
    const failure = await press('anna', what, 'home')
    // More than three times the longest delay of 3,000 ms, so the devices have had time to follow.
    await time.pass(10_000)
    if (failure) return failure
    const { keys, on } = presses[count] ?? { keys: [], on: null }
    if (keys.length === 0 || keys.some((key) => deviceStates().get(key) !== on))
      return `${what} no longer obeys`
  }
  return null
}
