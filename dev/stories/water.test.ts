/*
 * Plays random stories of two people with phones and one irrigation controller in simulated time,
 * and gives back the first thing the app showed or promised that the controller did not bear out.
 * Steps are drawn as plain data, and play hands them one by one to a gardener or to the
 * controller. Both gardeners share one map of wishes and one set of deadlines, while every start
 * of a run is recorded from the controller itself. Deadlines, promised runs and wishes are judged
 * first, then the open pages, and at last each person looks afresh and the plan shown is compared
 * with more than a day of watering.
 */
import { afterAll, beforeAll, vi } from 'vitest'
import { hasSite, isSameProgram, type TidroProgramSlot } from '../../src/irrigation'
import { canStopWater, isAnyWaterOn, presentZone } from '../../src/screens/irrigation/control/present-zone'
import type { TidroDevice } from '../../src/screens/irrigation/device/contract'
import { planOfSite } from '../../src/screens/irrigation/sites/site-plan'
import type { ControllerCommand } from '../../src/simulator/irrigation-controller/irrigation-controller'
import { type Garden, inGarden, type Name, names } from './garden'
import type { Phone } from './phone'
import { outside, time } from './simulated-time'
import { type Random, tellStories } from './story'

const second = 1_000
const minute = 60 * second
const hour = 60 * minute

// The stories begin on a Saturday, and the clocks there go forward in the night after it.
beforeAll(() => void vi.stubEnv('TZ', 'Europe/Berlin'))
afterAll(() => void vi.unstubAllEnvs())

/** Whoever is in a hurry presses as soon as the controller is there, and the phone goes into a pocket at once. */
type Step = { hurry?: { pressAfterMs: number; lockAfterMs: number } } & StepInHand

/**
 * Steps without a who happen to the controller or to everybody, and take deals with them before it
 * looks up a gardener.
 */
type StepInHand =
  /** Somebody opens the controller's page. What they do there opens it too. */
  | {
      who: Name
      do: 'look' | 'ask' | 'leave' | 'stop' | 'pocket' | 'take out' | 'restart' | 'go away' | 'come back'
    }
  | { who: Name; do: 'open'; zones: number[] }
  | { who: Name; do: 'close'; zone: number }
  | { who: Name; do: 'pause' | 'resume' }
  | { who: Name; do: 'switch off' | 'switch on'; zone: number }
  | { who: Name; do: 'time'; zone: number; seconds: number }
  | { who: Name; do: 'program'; slot: TidroProgramSlot; hours: number[]; zones: number[]; everyDays: number }
  | { do: 'keypad'; zone: number; isOpen: boolean }
  | { do: 'lose answers'; to: ControllerCommand; isDone: boolean; ms: number }
  | { do: 'wrong clock'; seconds: number }
  /** Between the controller and whoever holds it. */
  | { do: 'lose link' }
  /** Whoever looks at the page goes on to something else. */
  | { do: 'hand over' }
  | { do: 'wait'; ms: number }

const zones = [1, 2, 3, 4]
const answers: readonly ControllerCommand[] = [
  ...(['read settings', 'read valves', 'read program', 'read program day'] as const),
  ...(['write settings', 'write valves', 'write program', 'write clock'] as const),
]

/**
 * Draws one step. The person and the zone are drawn first even where the step needs neither, and a
 * list of zones or hours may come out empty.
 */
function nextStep(random: Random): Step {
  const who = random.oneOf(names)
  const zone = random.oneOf(zones)
  const some = () => zones.filter(() => random.chance(0.5))
  const kinds: readonly [share: number, step: () => Step][] = [
    [4, () => ({ do: 'hand over' })],
    [4, () => ({ do: 'wait', ms: random.oneOf([100, 2 * second, 20 * second, 90 * second, 7 * hour]) })],
    [
      4,
      () => ({
        do: 'lose answers',
        to: random.oneOf(answers),
        isDone: random.chance(0.7),
        ms: random.oneOf([3 * second, 20 * second, 60 * second]),
      }),
    ],
    [4, () => ({ who, do: 'open', zones: some() })],
    [1, () => ({ who, do: 'close', zone })],
    [3, () => ({ who, do: 'stop' })],
    [1, () => ({ who, do: 'ask' })],
    [3, () => ({ who, do: random.oneOf(['pause', 'resume']) })],
    [3, () => ({ who, do: random.oneOf(['switch off', 'switch on']), zone })],
    [1, () => ({ who, do: 'time', zone, seconds: random.between(1, 10) * 30 })],
    [
      4,
      () => ({
        ...({ who, do: 'program' } as const),
        slot: random.oneOf([1, 2] as const),
        // The stories begin at 13:00, and some are at 20:00 after a while.
        hours: [5, 13.1, 13.15, 20.1, 20.2].filter(() => random.chance(0.5)),
        zones: some(),
        everyDays: random.oneOf([1, 1, 2, 3]),
      }),
    ],
    [1, () => ({ do: 'keypad', zone, isOpen: random.chance(0.5) })],
    [2, () => ({ do: 'lose link' })],
    [1, () => ({ do: 'wrong clock', seconds: random.oneOf([-10_800, -90, -40, 40, 90]) })],
    [
      4,
      () => ({
        who,
        do: random.oneOf(['look', 'leave', 'pocket', 'take out', 'restart', 'go away', 'come back']),
      }),
    ],
  ]
  // Each maker is repeated as often as its share says, 40 entries in all, so opening zones with
  // share 4 comes up once in ten. Only the chosen maker is called, so the others use up no random
  // numbers.
  const step = random.oneOf(kinds.flatMap(([share, step]) => Array(share).fill(step)))()
  // Only presses can be hurried, and four in ten of them are. For other steps the chance isn't
  // even drawn.
  if (!presses.includes(step.do) || random.chance(0.6)) return step
  const soon = () => random.oneOf([0, 30, 60, 100, 200, 300, 500, 800, 1500])
  return { ...step, hurry: { pressAfterMs: soon(), lockAfterMs: soon() } }
}

/**
 * Typed as plain strings so that includes accepts whatever a step does. Asking is left out, so it
 * is never hurried.
 */
const presses: readonly string[] = [
  ...['open', 'close', 'stop', 'pause', 'resume', 'switch off', 'switch on', 'time', 'program'],
]

/** What a page said of the next run. */
type Promised = { zone: number; start: number }

/** A clock that is a little wrong, or set right, costs nobody a run. */
const leavesPlans = (step: Step) =>
  [
    'look',
    'ask',
    'leave',
    'pocket',
    'take out',
    'hand over',
    'wait',
    'lose answers',
    'lose link',
    'stop',
  ].includes(step.do) ||
  (step.do === 'wrong clock' && Math.abs(step.seconds) < 300)

/** Saturday night. */
const clocksChange = Date.parse('2026-03-29T01:00:00Z')

/** What the valves really did, whatever clock the controller had. */
type Watering = { zone: number; at: number; isPlanned: boolean }

/**
 * Less than two minutes either way counts as the same run: for a start at 13:06, one at 13:07:59
 * matches and one at 13:08 doesn't. Runs that the timer didn't begin never match.
 */
const isRunOf = (run: Watering, zone: number, start: number) =>
  run.isPlanned && run.zone === zone && Math.abs(run.at - start) < 2 * minute

/**
 * Puts a recorder in place of the set method of the controller's runs, so that every start is seen
 * at the moment it happens. It has to be installed before the steps are played, since earlier runs
 * are not collected.
 */
function watch({ state: { runs } }: Garden['irrigation'], deadlines: Deadlines): Watering[] {
  const waterings: Watering[] = []
  const begin = runs.set
  runs.set = (zone, run) => {
    // Only a run opened from the app has a press to be measured against. Timer runs are marked as
    // planned, and whatever else starts a run is merely recorded.
    if (run.mode === 'app-manual') deadlines.noteOpened(zone)
    waterings.push({ zone, at: time.now, isPlanned: run.mode === 'timer' })
    return begin.call(runs, zone, run)
  }
  // The caller keeps this very array, so runs that begin later appear in it too.
  return waterings
}

/** What was pressed is done soon after, or not at all, whatever becomes of the phone, unless something comes between. */
class Deadlines {
  /**
   * Entries are never removed. Whether one matters to a press is decided by comparing its end with
   * the moment of the press.
   */
  readonly #disturbances: { what: ControllerCommand | 'everything'; until: number }[] = []
  /** By zone. */
  readonly #openings = new Map<number, number>()
  /**
   * Zero lies far before any story, so the first lost link never counts as breaking again.
   */
  #linkLostAt = 0
  missed: string | null = null

  /**
   * A phone far away, or an app that has ended, can do nothing. One that hears no answer waits for it. A link that breaks is
   * opened again, but not for ever.
   */
  disturb(step: Step) {
    // Has to be called before the step is taken, so that a disturbance is known when what it
    // hinders is judged.
    const now = time.now
    // Worked out before the time of the last loss is overwritten. The other way round the
    // difference would be zero, and every lost link would be an excuse.
    const breaksAgain = step.do === 'lose link' && now - this.#linkLostAt < soonMs
    if (step.do === 'lose link') this.#linkLostAt = now
    if (step.do === 'restart' || step.do === 'go away' || breaksAgain) {
      // It ends at this very moment, so it excuses what was pressed up to now but nothing that is
      // pressed afterwards.
      this.#disturbances.push({ what: 'everything', until: now })
    }
    if (step.do === 'lose answers') {
      // The excuse outlasts the fault itself: answers lost for 20 s excuse presses until 140 s
      // after the step.
      this.#disturbances.push({ what: step.to, until: now + step.ms + longestSilenceMs })
    }
  }

  /**
   * Judges a press after six seconds and, if it is still not done, once more two seconds later;
   * only failing both counts. Disturbances are looked up at those moments, so one that came after
   * the press excuses it as well. The first miss is kept, and later ones don't replace it.
   */
  soon(press: string, isDone: () => boolean, isHindering: (command: ControllerCommand) => boolean) {
    const pressedAt = time.now
    const isMissed = () => !isDone() && !this.#isHindered(pressedAt, isHindering)
    const checkAgain = () => {
      if (isMissed()) this.missed ??= `${press} at ${hourOf(pressedAt)} was not done soon`
    }
    // A phone that had to wait for the controller may be at it just now.
    outside(() => setTimeout(() => isMissed() && setTimeout(checkAgain, 2 * second), soonMs))
  }

  /**
   * A later press for the same zone replaces the earlier one, so lateness is measured from the
   * last press.
   */
  noteOpening(zones: Iterable<number>) {
    for (const zone of zones) this.#openings.set(zone, time.now)
  }

  /**
   * Called by the recorder when a run from the app begins. Ten seconds after the press is a miss
   * unless something hindered it, and 61 seconds is a miss in any case. A zone that nobody pressed
   * counts from zero and so is always too late.
   */
  noteOpened(zone: number) {
    const pressedAt = this.#openings.get(zone) ?? 0
    const lateMs = time.now - pressedAt
    if (lateMs > (this.#isHindered(pressedAt, () => true) ? minute : soonMs)) {
      this.missed ??= `zone ${zone} opened ${lateMs / second} s after its press`
    }
  }

  /**
   * A disturbance counts if it had not ended before the press. One that concerns a single command
   * counts only if the caller says that this command matters to the press.
   */
  #isHindered(since: number, isHindering: (command: ControllerCommand) => boolean) {
    return this.#disturbances.some(
      ({ what, until }) => until >= since && (what === 'everything' || isHindering(what)),
    )
  }
}

/**
 * Also the span within which a second lost link counts as breaking again, and part of the wait
 * after the last step.
 */
const soonMs = 6 * second
/** A phone that is locked meanwhile goes on waiting for an answer once it's taken out. */
const longestSilenceMs = 2 * minute

/**
 * For a stop only lost writes are an excuse; lost answers to reads are none.
 */
const isWrite = (command: ControllerCommand) => command.startsWith('write')

/** What was wanted last of the pause or of a zone; done once the page has said so. */
type Wish = { value: boolean; isDone: boolean }

/** One person with a phone before the controller. */
class Gardener {
  readonly phone: Phone
  readonly #controller: Garden['irrigation']
  readonly #valves: Garden['irrigation']['state']
  /**
   * The same map for both people, so whoever wished last for the pause or a zone replaces the
   * other's wish.
   */
  readonly #wishes: Map<string, Wish>
  readonly #deadlines: Deadlines
  /**
   * Set by addController, which has to run before a page is opened.
   */
  #deviceId = ''
  /** What went wrong before this person's eyes. */
  untruth: string | null = null
  /**
   * Counts this person's openings. A stop compares it with the count at its own start, because
   * water opened since then may rightly run.
   */
  #opened = 0
  /**
   * How many presses are still under way. While there are any, the page's plan is not taken as a
   * promise.
   */
  #acts = 0
  /**
   * Grows each time the phone is pocketed, so that a check for an earlier time can tell that it is
   * out of date.
   */
  #pocketed = 0
  #stopping: Promise<void> | null = null
  #page: { get(): TidroDevice; leave(): void } | null = null

  constructor(
    phone: Phone,
    controller: Garden['irrigation'],
    { wishes, deadlines }: { wishes: Map<string, Wish>; deadlines: Deadlines },
  ) {
    this.#wishes = wishes
    this.#deadlines = deadlines
    this.phone = phone
    this.#controller = controller
    this.#valves = controller.state
  }

  /**
   * Scans, picks the controller out of what was discovered by its id, and adds it as a device.
   * Throws when the scan didn't find it, since no story can go on without it.
   */
  async addController() {
    const { hub } = this.phone.app
    await this.phone.use(() => hub.getState().startScan())
    await time.pass(2 * second)
    const peripheral = hub
      .getState()
      .discovered.find(({ peripheralId }) => peripheralId === this.#controller.id)
    if (!peripheral) throw new Error('the controller is out of reach')
    const settings = { name: '', areaId: null, homeVisible: true }
    const { id } = await this.phone.use(() => hub.getState().addDevice({ ...settings, peripheral }))
    this.#deviceId = id
    // By then the phone has given up the link.
    await time.pass(70 * second)
  }

  /** The page, opened if it isn't. */
  look(): TidroDevice {
    // Opens a page only if there is none. What it returns is the state of this moment, so callers
    // look again after a wait or a change.
    this.#page ??= this.phone.live(() => this.#open())
    return this.#page.get()
  }

  /** Null while they do something else. */
  get openPage(): TidroDevice | null {
    // Unlike look, it never opens a page; it is also null while the phone is locked or no page is
    // open.
    return this.phone.isAsleep ? null : (this.#page?.get() ?? null)
  }

  /** While nothing is under way. */
  promises(): Promised[] {
    // Gives the first start of each site that has a plan. A page without a connection, or with a
    // press under way, promises nothing.
    const device = this.#page?.get()
    if (!device?.connected || this.#acts > 0) return []
    return device.sites.flatMap((site) => {
      const { starts } = planOfSite(device, site, time.now)
      return starts ? [{ zone: site.number, start: starts[0] }] : []
    })
  }

  /**
   * Does nothing without an open page. The page is forgotten first, so the next look builds a new
   * one.
   */
  leave() {
    const page = this.#page
    this.#page = null
    if (page) this.phone.live(() => page.leave())
  }

  /**
   * The phone is woken and the page left while the old app still exists; only then does the app
   * start anew.
   */
  restart() {
    this.phone.wake()
    this.leave()
    // It has ended with the app.
    this.#stopping = null
    return this.phone.restart()
  }

  /** The link is free for somebody else, who may want to stop the water. */
  pocket() {
    // The page itself stays open, so taking the phone out shows it again. A phone that is already
    // locked is left as it is.
    const { phone } = this
    if (phone.isAsleep) return
    phone.sleep()
    const pocketed = ++this.#pocketed
    // The deadline is also met when the phone was taken out or pocketed again, because then this
    // check has nothing left to judge.
    const isFree = () =>
      pocketed !== this.#pocketed || !phone.isAsleep || phone.radio.connectedIds.length === 0
    this.#deadlines.soon('giving the link back', isFree, () => true)
  }

  /**
   * Builds the page from the phone's own code and stores, starts it and gives it the focus.
   * Notices and errors are collected in the phone's messages, and check quotes the last of them
   * when there is no connection.
   */
  #open() {
    const { app, code } = this.phone
    const device = code.irrigationDevice.createTidroDevice({
      deviceId: this.#deviceId,
      ...{ hub: app.hub, account: app.account, runtime: app.runtimeStore },
      repository: app.runtime.tidroData,
      notify: (text) => void this.phone.messages.push(text),
      reportError: (_, options) => void this.phone.messages.push(options?.message ?? ''),
      leave() {},
    })
    const stop = device.start()
    device.setFocused(true)
    // Undoes the start in reverse order: first the focus, then the device.
    const leave = () => {
      device.setFocused(false)
      stop()
    }
    return { get: device.getState, leave }
  }

  /** Holds until somebody wants something else, also where the controller takes it together with other settings. */
  async want(what: string, value: boolean, ask: () => Promise<boolean | undefined>) {
    // The wish is entered before asking, so a newer one can replace it while the answer is
    // awaited. The late answer then marks only its own wish, which nobody reads any more. Anything
    // but true, such as undefined for a zone that isn't there, leaves it not done.
    const wish: Wish = { value, isDone: false }
    this.#wishes.set(what, wish)
    wish.isDone = (await ask()) === true
  }

  /** Something that goes on by itself. */
  act(work: () => Promise<unknown>) {
    // Isn't awaited, so that the story can go on and lock the phone meanwhile. Work that fails
    // lowers the count just like work that succeeds; otherwise the page would promise nothing from
    // then on.
    this.#acts += 1
    const end = () => void this.#acts--
    this.phone.begin(() => work().then(end, end))
  }

  /**
   * Count and time are noted before the command is sent, because the run may begin while the
   * answer is still awaited.
   */
  async open(device: TidroDevice) {
    this.#opened += 1
    this.#deadlines.noteOpening(device.selectedZones)
    await device.onOpen()
  }

  /** All water that ran before is off. Where an answer is lost, the page says at least that it may not be. */
  async stop(device: TidroDevice) {
    // Notes what runs at the press, sets the deadline, waits for the page to finish and then
    // judges what is left.
    const { runs } = this.#valves
    const { faults } = this.#controller
    // The runs themselves are kept, not their zones. A new run in the same zone is another object
    // and doesn't count as water that ran on.
    const before = [...runs.values()]
    const opened = this.#opened
    // Looked at both before and after the stop, since answers may begin to get lost in between.
    const wasHeard = faults.size === 0
    const isStopped = () => opened !== this.#opened || ![...runs.values()].some((run) => before.includes(run))
    this.#deadlines.soon('a stop', isStopped, isWrite)
    // A second press joins the first.
    this.#stopping ??= device.onClose().finally(() => {
      this.#stopping = null
    })
    await this.#stopping
    const runsOn = [...runs.values()].some((run) => before.includes(run))
    // No verdict when the water is off, when this person opened something meanwhile, or when no
    // connected page is there to say anything.
    if (!runsOn || opened !== this.#opened || !this.#page?.get().connected) return
    // Without faults, running water is an untruth whatever the page says. With one, it is an
    // untruth only if the page shows no water on.
    if ((wasHeard && faults.size === 0) || !isAnyWaterOn(this.look())) {
      this.untruth = 'water runs on after a stop'
    }
  }

  /** Plans it, looks at the preview, and syncs it, after a second look where something else has come between. */
  async program({ slot, hours, zones: watered, everyDays }: Extract<Step, { do: 'program' }>) {
    const { app, code } = this.phone
    const { tidroData } = app.runtime
    const deviceId = this.#deviceId
    const drafts = await tidroData.listPrograms(deviceId)
    const draft = drafts.find((program) => program.slot === slot)
    if (!draft) return
    // Hours become whole minutes in seconds: 13.1 is 786 minutes, so 47160 s or 13:06. Zone 3
    // waters for 180 s. Every three days gives repeat mode 2 with an interval of 2; every day
    // gives mode 1 with 0.
    await tidroData.saveProgramDraft(deviceId, {
      ...draft,
      startTimesSeconds: hours.map((each) => Math.round(each * 60) * 60),
      siteDurationsSeconds: Object.fromEntries(watered.map((zone) => [zone, zone * 60])),
      parameters: {
        ...draft.parameters,
        repeatMode: everyDays === 1 ? 1 : 2,
        weekdays: '1111111',
        intervalDays: everyDays - 1,
      },
    })
    const sources = { hub: app.hub, account: app.account, runtime: app.runtimeStore, repository: tidroData }
    const port = code.programSync.createProgramSyncPort(sources)
    const session = () => app.hub.getState().getTidroSession(deviceId)
    const preview = code.programPreview.createProgramPreview({
      ...{ deviceId, slot, port },
      learnRunning: (how) => code.runningProgram.learnRunningProgram(session(), tidroData, deviceId, how),
      connect: () => app.hub.getState().connectDevice(deviceId),
      keepLink: () => app.hub.getState().needLink(deviceId, 'press'),
      notify: (text) => void this.phone.messages.push(text),
      isLookedAt: () => true,
      yardId: () => app.account.getState().activeYard?.id ?? null,
      goBack() {},
    })
    // Wrapped before the preview loads, so that each program about to be written is first compared
    // with what the controller holds at that moment.
    const { execute } = port
    port.execute = (id, program) => {
      const { program: replaced } = this.#valves
      const { state } = preview.getState()
      // Replacing is fine if the preview showed the controller's program as the running one, or if
      // the new program is the same and nothing is lost. A controller without a program has
      // nothing to lose.
      const isSeen = [state?.running, program].some(
        (shown) => shown && replaced && isSameProgram(shown, replaced),
      )
      if (replaced && !isSeen) this.untruth = 'a program is replaced unseen'
      return execute(id, program)
    }
    await preview.getState().load()
    // The other phone holds the controller: this one has no link, and the controller says that it
    // can't be connected to. Syncing then can't end soon, so the deadline lets it pass.
    const isTaken = () =>
      this.phone.radio.connectedIds.length === 0 && this.#controller.advertise()?.isConnectable === false
    const hasEnded = () => !preview.getState().syncing || isTaken()
    this.#deadlines.soon('syncing', hasEnded, () => true)
    await preview.getState().sync()
    // Tried once more only after an error; a second error is left as it is.
    if (preview.getState().syncError) await preview.getState().sync()
  }
}

/**
 * Plays all steps and then judges in stages. The order matters: deadlines, promises and wishes are
 * read before anybody is woken or brought back, since that would hide what the app did by itself.
 */
async function play(steps: readonly Step[], garden: Garden): Promise<string | null> {
  const { irrigation, phones } = garden
  // The keys are 'pause' and, for zone 3, 'zone 3 off'.
  const wishes = new Map<string, Wish>()
  const deadlines = new Deadlines()
  const gardeners = {
    anna: new Gardener(phones.anna, irrigation, { wishes, deadlines }),
    bert: new Gardener(phones.bert, irrigation, { wishes, deadlines }),
  }
  // Installed before the first phone connects, so that no run is missed.
  const waterings = watch(irrigation, deadlines)
  // One after the other, so that the second phone finds the controller free.
  for (const name of names) await gardeners[name].addController()
  let promises: Promised[] = []
  for (const step of steps) {
    deadlines.disturb(step)
    await take(step, gardeners, irrigation)
    await time.pass(200)
    // A step that may change the plan makes all earlier promises void, even if it turns out to do
    // nothing. Those of a look are added after it.
    if (!leavesPlans(step)) promises = []
    if (step.do === 'look') promises.push(...gardeners[step.who].promises())
  }
  // A press in the last step is checked after six seconds and again two seconds later, so both
  // checks are over by now.
  await time.pass(soonMs + 2 * second)
  if (deadlines.missed) return deadlines.missed
  // Only starts more than three minutes ago are judged, by when a run up to two minutes late has
  // begun, and only those before the clocks change. Each must have exactly one run: none breaks
  // the promise, and so do two.
  const broken = promises
    .filter(({ start }) => start < Math.min(time.now - 3 * minute, clocksChange))
    .find(({ zone, start }) => waterings.filter((run) => isRunOf(run, zone, start)).length !== 1)
  if (broken) return `zone ${broken.zone} should have watered once at ${hourOf(broken.start)}`

  irrigation.recover()
  const { standby, disabledSiteMask } = irrigation.state.settings
  for (const [what, { value, isDone }] of wishes) {
    // For 'zone 3 off' the second word is 3, whose bit in the mask says whether the zone is
    // switched off.
    const isSo = what === 'pause' ? standby : hasSite(disabledSiteMask, Number(what.split(' ')[1]))
    if (isDone && isSo !== value) return `${what}: ${value} was wanted and done, it is ${isSo}`
  }
  // What the open pages show without anybody coming back to them.
  await time.pass(minute)
  // Pages that are locked, closed or without a connection are passed over, since they claim
  // nothing about the present.
  for (const name of names) {
    const device = gardeners[name].openPage
    const untruth = device?.connected && findWrongState(device, irrigation)
    if (untruth) return `${name}, before coming back: ${untruth}`
  }
  // Everybody is woken and in reach again, and old pages are closed, so that the last look begins
  // with a new page.
  for (const name of names) {
    const { phone } = gardeners[name]
    phone.wake()
    phone.carry(irrigation, true)
    gardeners[name].leave()
  }
  // By then what was opened by hand is closed.
  await time.pass(6 * minute)
  // Locked again so that the link is free for the first who looks.
  for (const name of names) gardeners[name].pocket()
  // Until the clocks have changed nobody can know the hour after it.
  await time.pass(Math.max(0, clocksChange + 3.5 * hour - time.now))
  // In turn, because check takes more than a day and needs the controller for one person. What
  // somebody saw go wrong during the story is told before anything new is looked for.
  for (const name of names) {
    const untruth = gardeners[name].untruth ?? (await check(gardeners[name], irrigation, waterings))
    if (untruth) return `${name}: ${untruth}`
  }
  return null
}

async function take(step: Step, gardeners: Record<Name, Gardener>, controller: Garden['irrigation']) {
  if (step.do === 'wait') return time.pass(step.ms)
  if (step.do === 'hand over') {
    for (const name of names) gardeners[name].leave()
    return time.pass(65 * second)
  }
  // biome-ignore lint/correctness/useHookAtTopLevel: it's a hand on the controller, no hook
  if (step.do === 'keypad') return controller.useKeypad(step.zone, step.isOpen)
  // Moves the controller's own clock, not the simulated time, by which the runs are recorded.
  if (step.do === 'wrong clock') {
    controller.state.settings.deviceTimeSeconds += step.seconds
    return
  }
  if (step.do === 'lose link') return controller.loseLink()
  if (step.do === 'lose answers') {
    // The fault stays until its time is up, and as long as the map isn't empty a stop reckons with
    // lost answers.
    controller.faults.set(step.to, step.isDone ? 'lose-answer' : 'ignore')
    setTimeout(() => controller.faults.delete(step.to), step.ms)
    return
  }

  const gardener = gardeners[step.who]
  const { phone } = gardener
  if (step.do === 'leave') return gardener.leave()
  if (step.do === 'take out') return phone.wake()
  if (step.do === 'go away') return phone.carry(controller, false)
  if (step.do === 'come back') return phone.carry(controller, true)
  if (step.do === 'restart') return gardener.restart()
  // With a locked phone only the steps above are possible; all others pass without effect.
  if (phone.isAsleep) return
  if (step.do === 'pocket') return gardener.pocket()

  const { hurry } = step
  gardener.look()
  const isThere = () => gardener.look().connected
  // A calm person waits the full three seconds. One in a hurry goes on at the first of these 50 ms
  // steps that finds a connection, or presses without one when the time is up.
  for (let waited = 0; waited < 3 * second && !(hurry && isThere()); waited += 50) await time.pass(50)
  if (hurry) await time.pass(hurry.pressAfterMs)
  // Read after the waiting, so the press acts on what the page shows at that moment.
  const device = gardener.look()
  const site = (zone: number) => device.sites.find(({ number }) => number === zone)
  gardener.act(async () => {
    // A look has no case here: the page was opened above, and there is nothing more to do.
    switch (step.do) {
      case 'open':
        device.onSelectionChange(new Set(step.zones))
        // The state read before doesn't have the new selection yet, so the page is looked at
        // again; open notes its deadlines from the selected zones.
        return gardener.open(gardener.look())
      case 'close': {
        const closed = site(step.zone)
        // Pressed only where the page offers it, as a person would.
        return closed && presentZone(device, step.zone)?.canClose && device.onZoneCommand(closed, 'close')
      }
      case 'ask':
        return Promise.all([device.onReadValves(), device.onReadSettings(), device.onRefresh()])
      case 'stop':
        return canStopWater(device) && gardener.stop(device)
      case 'pause':
      case 'resume': {
        const standby = step.do === 'pause'
        return gardener.want('pause', standby, () => device.onWriteSettings({ standby }))
      }
      case 'switch off':
      case 'switch on': {
        const switched = site(step.zone)
        const isOff = step.do === 'switch off'
        // Gives undefined when the page has no such zone, so the wish is never taken as done.
        const ask = async () => switched && device.onSetDisabled(switched, isOff)
        return gardener.want(`zone ${step.zone} off`, isOff, ask)
      }
      case 'time': {
        const timed = site(step.zone)
        return timed && device.onDurationChange(timed, step.seconds)
      }
      case 'program':
        return gardener.program(step)
    }
  })
  if (!hurry) return
  // Counted from the press, not from its end, so the phone may be locked while the command is
  // still on its way.
  await time.pass(hurry.lockAfterMs)
  gardener.pocket()
}

/** Somebody looks for a minute; what the page then says is what the controller has and does. */
async function check(
  gardener: Gardener,
  controller: Garden['irrigation'],
  waterings: readonly Watering[],
): Promise<string | null> {
  // Opens a new page, compares its state with the controller, then notes its plan and lets 30
  // hours pass to see whether the valves follow it.
  gardener.phone.wake()
  gardener.look()
  await time.pass(minute)
  const device = gardener.look()
  if (!device.connected) return `can't reach the controller: ${gardener.phone.messages.at(-1)}`
  const untruth = findWrongState(device, controller)
  if (untruth) return untruth
  const now = time.now
  // Noted before the page is left. The place in this list gives the zone, so the sites have to
  // come in order from zone 1.
  const plans = device.sites.map((site) => planOfSite(device, site, now))
  gardener.leave()
  gardener.pocket()
  await time.pass(30 * hour)
  for (const [index, plan] of plans.entries()) {
    // A page that says it doesn't know has made no claim that could be wrong.
    if (plan.starts === null && plan.because === 'unknown') continue
    // Ends an hour before the waiting does, so that the last run judged has had time to begin.
    const said = (plan.starts ?? []).filter((start) => start < now + 29 * hour)
    const done = waterings.filter(({ zone, at, isPlanned }) => isPlanned && zone === index + 1 && at > now)
    // Compared in order, the first start with the first run and so on. A missing run fails;
    // further runs after those shown don't, unless nothing was shown at all.
    const isSo = said.every((start, place) => done[place] && isRunOf(done[place], index + 1, start))
    if (!isSo || (said.length === 0 && done.length > 0)) {
      const times = done.map(({ at }) => hourOf(at)).join() || 'not at all'
      return `zone ${index + 1} waters ${times}, shown is ${said.map(hourOf).join() || 'nothing'}`
    }
  }
  return null
}

/** The valves and the pause. */
function findWrongState(device: TidroDevice, { state, openSiteMask }: Garden['irrigation']): string | null {
  for (const { number, disabled } of device.sites) {
    const zone = presentZone(device, number)
    const isOpen = hasSite(openSiteMask, number)
    // Showing a zone as uncertain is wrong too, because by now the page has had time to find out.
    // So is not showing it.
    if (zone?.uncertain || zone?.open !== isOpen) {
      return `zone ${number} is shown as ${zone?.uncertain ? 'unknown' : zone?.open}, it is ${isOpen}`
    }
    const isOff = hasSite(state.settings.disabledSiteMask, number)
    if (disabled !== isOff) return `zone ${number} is shown as switched off: ${disabled}, it is ${isOff}`
  }
  const { standby } = state.settings
  // Without settings on the page this compares undefined with the real value, and so counts as not
  // shown.
  const isShown = device.snapshot?.settings?.standby === standby
  return isShown ? null : `the pause is not shown as it is: ${standby}`
}

/**
 * The Swedish format is year first, so cutting it turns '2026-03-28 13:06:00' into '03-28 13:06',
 * in the time zone set above.
 */
const hourOf = (moment: number) => new Date(moment).toLocaleString('sv').slice(5, 16)

tellStories<Step>('water', {
  nextStep,
  // The link's delay is drawn before the garden is made. Each replay gets a fresh Random with the
  // same seed, so a shortened story runs with the same delay.
  play: (steps, random) =>
    inGarden(random, (garden) => play(steps, garden), { linkMs: random.oneOf([10, 40, 120]) }),
})
