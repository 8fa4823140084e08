/*
 * Runs createTidroDevice against a simulated controller, radio and database, and compares three
 * things: the values on the screen, the messages told, and the controller's own state.
 * irrigationGarden() builds the surroundings, and openScreen() starts a device and focuses it much
 * as the provider does. Commands are then called through get(), whose values are fresh at each
 * call. Time is faked, so a wait of minutes takes none. Tests make the controller ignore, refuse
 * or lose an answer by command name, and often start a promise without awaiting it, to act in the
 * middle of a command.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { DeviceRuntimeState } from '../../../device-hub'
import { TidroRepository, type TidroSite } from '../../../irrigation'
import { wateringProgram } from '../../../irrigation/model/programs/program.fixture'
import { appState } from '../../../platform/app-state.node'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'
import type { ControllerCommand } from '../../../simulator/irrigation-controller/irrigation-controller'
import { fillPhone } from '../../../storage/database.fixture'
import { canStopWater, presentZone } from '../control/present-zone'
import { createProgramSyncPort, syncLatestProgram } from '../programs/program-sync'
import { tellsRuns } from '../rules'
import { seasonEffect } from '../settings/season-effect'
import { planOfSite } from '../sites/site-plan'
import type { TidroDevice } from './contract'
import { createTidroDevice } from './create-tidro-device'

type ScreenOptions = {
  pin?: string
  deviceId?: string
  /** Where another screen is open already. */
  app?: Awaited<ReturnType<Awaited<ReturnType<typeof hubGarden>>['openApp']>>
}

/** One controller's screens over the real hub, with a simulated controller in range. */
async function irrigationGarden(who: 'owner' | 'guest' = 'owner') {
  // The garden belongs to an owner even in the guest's test, because a controller has to be added
  // first. The role changes in openScreen().
  const garden = await hubGarden('owner')
  const { database, controller } = garden
  const repository = new TidroRepository(async () => database)

  /** Opens the app, and the controller's screen in it. */
  async function openScreen({ pin, deviceId, ...options }: ScreenOptions = {}) {
    // Passing an app puts a second screen over the same hub and session. Without one the app is
    // opened anew, as after a restart.
    const app = options.app ?? (await garden.openApp())
    const id = deviceId ?? (await app.addController(pin)).id
    // Only after the controller was added, so the guest has one to look at.
    if (who === 'guest') app.enterYard({ role: 'guest' })
    // Messages and reported errors land in one list, so tests can check their order and that
    // nothing else was said.
    const notices: string[] = []
    const leave = vi.fn()
    const sources = {
      hub: { getState: app.get, subscribe: app.subscribe },
      account: app.account,
      runtime: createStore<Pick<DeviceRuntimeState, 'sessions'>>()(() => ({ sessions: new Map() })),
      repository,
    }
    const screen = createTidroDevice({
      ...sources,
      deviceId: id,
      notify: (text) => void notices.push(text),
      reportError: (_, options) => void notices.push(options?.message ?? ''),
      leave,
    })
    const stop = screen.start()
    // Runs also where a test has called stop() itself, so ending a device twice has to do no harm.
    onTestFinished(stop)
    // Keeps the flag from each store change, so that a warning that only flashes up is caught as
    // well. It is collected before the page gets its focus.
    const outOfReach: boolean[] = []
    onTestFinished(screen.subscribe(({ isOutOfReach }) => void outOfReach.push(isOutOfReach)))
    screen.setFocused(true)
    // Waits for the first load and the first try to end, not for success: tests with a silent or
    // missing controller come through here too.
    await finished(vi.waitUntil(() => !screen.getState().loading && !screen.getState().connecting))
    return { app, sources, screen, get: screen.getState, notices, outOfReach, leave, deviceId: id, stop }
  }
  return { ...garden, controller, repository, openScreen }
}

type Screen = Awaited<ReturnType<Awaited<ReturnType<typeof irrigationGarden>>['openScreen']>>

/**
 * Looks the site up in the current state, since a site kept from before a command would carry old
 * values. A missing one ends the test with its number.
 */
function site({ get }: Pick<Screen, 'get'>, number: number): TidroSite {
  const found = get().sites.find((candidate) => candidate.number === number)
  if (!found) throw new Error(`no site ${number}`)
  return found
}

/**
 * Moves the faked clock and runs the timers that fall due, along with the promises they settle.
 */
const later = (ms: number) => vi.advanceTimersByTimeAsync(ms)

// Nobody presses anything here: the change from off to on in the hub has to start the new try by
// itself.
test('a controller is connected once Bluetooth is on again', async () => {
  const { radio, openScreen } = await irrigationGarden()
  const { get } = await openScreen()
  radio.setState('PoweredOff')
  await later(1_000)
  expect(get().connected).toBe(false)
  radio.setState('PoweredOn')
  await finished(vi.waitUntil(() => get().connected, { timeout: 10_000 }))
})

describe('valves', () => {
  test('a zone waters for its duration, counts down, and is stopped', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get, notices } = screen
    expect(get()).toMatchObject({ connected: true, canEdit: true, sites: Array(4).fill({ disabled: false }) })

    // The duration is stored before the opening, and the controller's run must then last those 60
    // seconds.
    await finished(get().onDurationChange(site(screen, 2), 60))
    expect(await finished(get().onZoneCommand(site(screen, 2), 'open'))).toBe(true)
    expect(controller.state.runs.get(2)).toMatchObject({ totalSeconds: 60 })
    expect(notices.at(-1)).toBe('Zone 2 confirmed open by the device')
    const { now } = get()
    await later(3_000)
    // Three seconds give three ticks, but the first may fall anywhere within its second, so two
    // are enough.
    expect(get().now - now).toBeGreaterThanOrEqual(2_000)

    await finished(get().onClose())
    expect(controller.state.runs.size).toBe(0)
    const stoppedAt = get().now
    await later(5_000)
    // With no valve open the ticker has ended, so the store's time stands still while five seconds
    // pass.
    expect(get().now).toBe(stoppedAt)
  })

  test('a stop whose page is left meanwhile closes each valve once', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get, notices } = screen
    await finished(get().onZoneCommand(site(screen, 2), 'open'))
    // Drops the message of the opening, so that the exact list below holds only what the stop
    // tells.
    notices.length = 0
    const closing = get().onClose()
    // Ends the screen while the stop is under way. The command has to finish without it, and still
    // tell its result once.
    screen.stop()
    await finished(closing)
    expect(controller.state.runs.size).toBe(0)
    expect(notices).toEqual(['Zone 2 confirmed closed by the device'])
  })

  // The name of the question serves twice: it picks what the controller ignores, and it reads in
  // the test's title.
  test.each<{ question: ControllerCommand; ask: (device: TidroDevice) => Promise<void> }>([
    { question: 'read settings', ask: (device) => device.onReadSettings() },
    { question: 'read valves', ask: (device) => device.onReadValves() },
    { question: 'read program', ask: (device) => device.onReadback(vi.fn()) },
  ])('a stop waits for nobody who has asked to $question', async ({ question, ask }) => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get } = screen
    await finished(get().onZoneCommand(site(screen, 2), 'open'))
    // The question then stays unanswered and would hold up whatever waits behind it.
    controller.faults.set(question, 'ignore')
    const asking = ask(get())
    // Gives the question time to go out, so the stop meets it under way and not before it.
    await later(100)
    const closing = get().onClose()
    await later(1_000)
    // A mask of 0 means no valve is open, reached within a second while the question still has no
    // answer.
    expect(controller.openSiteMask).toBe(0)
    controller.recover()
    await finished(Promise.all([asking, closing]))
  })

  test('an answer that got lost is no success, and nothing is sent again', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    // The valve does switch but its answer is lost, and the reading that could settle the matter
    // is ignored as well. So neither success nor failure is known.
    controller.faults.set('write valves', 'lose-answer').set('read valves', 'ignore')
    expect(await finished(screen.get().onZoneCommand(site(screen, 3), 'open'))).toBe(false)
    expect(screen.notices.at(-1)).toContain('The device result is uncertain')
    // A zone with an uncertain result must not stay marked as busy, or its buttons would never
    // come back.
    expect(screen.get().busyZones.size).toBe(0)
  })

  test.each(['lose-answer', 'lose-link-after-effect'] as const)(
    'after "%s" the valves are read, and what they tell is told',
    async (fault) => {
      const { controller, openScreen } = await irrigationGarden()
      const screen = await openScreen()
      // Goes both ways, since a lost closing has to be settled by reading just like a lost
      // opening.
      for (const [action, state] of [
        ['open', 'open'],
        ['close', 'closed'],
      ] as const) {
        controller.faults.set('write valves', fault)
        const switching = screen.get().onZoneCommand(site(screen, 3), action)
        // Long enough for the write to take effect, so that only its answer or the link is lost.
        // After recover() the reading can get through and turn the doubt into a success.
        await later(100)
        controller.recover()
        expect(await finished(switching)).toBe(true)
        expect(screen.notices.at(-1)).toBe(`Zone 3 confirmed ${state} by the device`)
      }
    },
  )

  test('a controller that has fallen silent opens and tells nothing, and is named', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { displayName: name } = screen.get().device ?? {}
    controller.goSilent()
    // The second zone is tried after the first has failed, to show that the silence leaves nothing
    // uncertain that would get in its way.
    for (const zone of [3, 2]) {
      expect(await finished(screen.get().onZoneCommand(site(screen, zone), 'open'))).toBe(false)
      expect(presentZone(screen.get(), zone)).toMatchObject({ open: false, uncertain: false })
    }
    await finished(screen.get().onReadback(vi.fn()))
    await finished(screen.get().onReadSettings())
    const silence = `“${name}” didn't respond. Check its power and connection, then try again.`
    // Four times the same words: for two openings, one program reading and one settings reading.
    expect(screen.notices).toEqual(Array(4).fill(silence))
    await finished(screen.get().onRefresh())
    expect(screen.notices.at(-1)).toBe(`Couldn't read records: ${silence}`)
  })

  test('with every answer lost nobody knows what waters: it can be read, and stopped', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get } = screen
    // Leaves zone 2 watering with nobody told. The phone may then close it, but may not open zone
    // 3, though that one is not in doubt itself. The controller answers again afterwards.
    const openUnheard = async () => {
      controller.faults.set('write valves', 'lose-answer').set('read valves', 'ignore')
      expect(await finished(get().onZoneCommand(site(screen, 2), 'open'))).toBe(false)
      expect(presentZone(get(), 2)).toMatchObject({ uncertain: true, canClose: true })
      expect(presentZone(get(), 3)).toMatchObject({ uncertain: false, canOpen: false })
      controller.recover()
    }

    // First way out: reading the valves shows that the zone is open after all.
    await openUnheard()
    await finished(get().onReadValves())
    expect(presentZone(get(), 2)).toMatchObject({ uncertain: false, open: true })
    await finished(get().onClose())

    // Second way out: stopping works without knowing first, and leaves the zone closed and ready
    // to open.
    await openUnheard()
    await finished(get().onClose())
    expect(controller.openSiteMask).toBe(0)
    expect(presentZone(get(), 2)).toMatchObject({ uncertain: false, open: false, canOpen: true })

    // Third way out: leaving the page and coming back counts as a new visit, which has the valves
    // read without being asked.
    await openUnheard()
    screen.screen.setFocused(false)
    screen.screen.setFocused(true)
    // The last question may still wait for its answer.
    await later(10_000)
    expect(presentZone(get(), 2)).toMatchObject({ uncertain: false, open: true })
  })

  test('whoever stops the water while an opening still waits for its answer is heard', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get } = screen
    controller.faults.set('write valves', 'lose-answer').set('read valves', 'ignore')
    const opening = get().onZoneCommand(site(screen, 2), 'open')
    // After nine seconds the opening is still waiting, but the zone already counts as uncertain,
    // so a stop has to be possible.
    await later(9_000)
    expect(presentZone(get(), 2)).toMatchObject({ uncertain: true })
    controller.recover()
    // Both have to settle: the stop may not wait forever for the opening, nor leave it hanging.
    await finished(Promise.all([opening, get().onClose()]))
    expect(controller.openSiteMask).toBe(0)
  })

  test('stopping also ends what is only being opened, and nothing opens after it', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const { get } = await openScreen()
    // Four zones make a batch that is still busy with its start when the stop comes.
    get().onSelectionChange(new Set([1, 2, 3, 4]))
    controller.faults.set('write valves', 'lose-answer')
    const opening = get().onOpen()
    await later(2_000)
    // No valve is confirmed as open yet. What is being opened has to be enough to offer the stop.
    expect(canStopWater(get())).toBe(true)
    controller.recover()
    await finished(get().onClose())
    expect(controller.openSiteMask).toBe(0)
    await finished(opening)
    // A whole minute on, to catch an opening that was still queued or tried again after the stop.
    await later(60_000)
    expect(controller.openSiteMask).toBe(0)
    // A run that has ended leaves a record, so at most one shows that the batch got no further
    // than its first zone.
    expect(controller.state.records.length).toBeLessThanOrEqual(1)
  })

  test('a valve that is closed right after its opening stays closed, and only that is told', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get } = screen
    const before = screen.notices.length
    const opening = get().onZoneCommand(site(screen, 2), 'open')
    // The closing is asked for before the opening has ended. The valve ends up closed, and the
    // message about the opening is left out as out of date.
    await finished(Promise.all([opening, get().onZoneCommand(site(screen, 2), 'close')]))
    expect(controller.openSiteMask).toBe(0)
    expect(screen.notices.slice(before)).toEqual(['Zone 2 confirmed closed by the device'])
  })

  test('a press that comes just after the water has ended starts none', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    // A press differs from a plain command: it is refused for a moment after water has ended, as
    // the finger may have been meant to stop it.
    const press = (action: 'open' | 'close') => finished(screen.get().onZonePress(site(screen, 2), action))
    // Covers both ends: one from this phone and one from the keypad, which the phone only hears
    // about.
    for (const end of [() => press('close'), async () => controller.useKeypad(2, false)]) {
      expect(await press('open')).toBe(true)
      await end()
      await later(200)
      expect(await press('open')).toBe(false)
      expect(controller.openSiteMask).toBe(0)
      // Opening is refused 200 ms after the end and works again one second later, as the next
      // round and the last line show.
      await later(1_000)
    }
    expect(await press('open')).toBe(true)
  })

  test('a stop that the controller never answers is told once, at its end', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const { get, notices } = await openScreen()
    get().onSelectionChange(new Set([1, 2]))
    await finished(get().onOpen())
    notices.length = 0
    // The closing is never answered, for either of the two zones, yet the list may hold only one
    // message.
    controller.faults.set('write valves', 'ignore')
    await finished(get().onClose())
    expect(notices).toEqual([expect.stringContaining('The device result is uncertain')])
  })

  // Loses the link early in the wait and late in it, since a stop may be in a different step by
  // then.
  test.each([3_000, 12_000])('a stop whose link is lost after %i ms is no success', async (lostAfterMs) => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get, notices } = screen
    await finished(get().onZoneCommand(site(screen, 2), 'open'))
    await finished(get().onZoneCommand(site(screen, 3), 'open'))
    notices.length = 0
    controller.goSilent()
    const closing = get().onClose()
    await later(lostAfterMs)
    controller.loseLink()
    // The clock is faked, so this measures simulated time: the stop must give up within 15 seconds
    // of the loss.
    const lostAt = Date.now()
    await finished(closing)
    // Either wording will do, depending on how far the stop had come, but it has to be a single
    // one and no success.
    expect(notices).toEqual([expect.stringMatching(/didn't respond|is uncertain/)])
    expect(Date.now() - lostAt).toBeLessThan(15_000)
  })

  test('a zone that a pause keeps closed names the pause', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    // Somebody has begun it at the controller itself.
    controller.state.settings.standby = true
    // The phone still holds settings without the pause, so the reason has to come from the
    // controller after the opening failed.
    expect(await finished(screen.get().onZoneCommand(site(screen, 2), 'open'))).toBe(false)
    expect(screen.notices.at(-1)).toContain('Irrigation is paused')
  })

  test('the master valve is open with the others, also before it tells so, and closed with the last', async () => {
    const { controller, openScreen } = await irrigationGarden()
    // Set before the screen opens, so the settings it reads on connecting already have it.
    controller.state.settings.site1Mode = 2
    const screen = await openScreen()
    const { get } = screen
    // With the valves unreadable, the state of zone 1 has to follow from what was asked of zone 2.
    controller.faults.set('read valves', 'ignore')
    expect(await finished(get().onZoneCommand(site(screen, 2), 'open'))).toBe(true)
    // Open but not to be closed by itself: it goes with the zones that need it.
    expect(presentZone(get(), 1)).toMatchObject({ open: true, uncertain: false, canClose: false })
    expect(await finished(get().onZoneCommand(site(screen, 2), 'close'))).toBe(true)
    expect(presentZone(get(), 1)).toMatchObject({ open: false, uncertain: false })
  })

  test.each([-3_600_000, 3_600_000])('a countdown survives a clock corrected by %s ms', async (change) => {
    const { openScreen } = await irrigationGarden()
    const screen = await openScreen()
    await finished(screen.get().onZoneCommand(site(screen, 2), 'open'))
    await later(100_000)
    // The clock jumps without any timer running, as when the phone's time is corrected. The next
    // tick then sees a gap far beyond its usual second, in either direction.
    vi.setSystemTime(Date.now() + change)
    await later(10_000)
    // A run lasts 300 seconds here, of which 100 and 10 have passed, so 190 are left. The -1
    // allows a difference of up to 5.
    expect(presentZone(screen.get(), 2)?.remainingSeconds).toBeCloseTo(190, -1)
  })

  test('a countdown is right again for whoever comes back after the clock was corrected', async () => {
    const { openScreen } = await irrigationGarden()
    const { get, screen } = await openScreen()
    await finished(get().onZoneCommand(site({ get }, 2), 'open'))
    screen.setFocused(false)
    // The page is out of focus, so no tick runs that could notice the jump. The new visit has to
    // put it right by reading.
    vi.setSystemTime(Date.now() - 3_600_000)
    screen.setFocused(true)
    await later(10_000)
    // Only the ten seconds after the return have passed by the controller's count: 300 less 10.
    expect(presentZone(get(), 2)?.remainingSeconds).toBeCloseTo(290, -1)
  })

  test('a batch goes on after a failure, and stopping includes a zone that was switched off meanwhile', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get } = screen
    // Bit 1 stands for zone 2, so the controller has it switched off while the screen still
    // believes it can open.
    controller.state.settings.disabledSiteMask = 0b0010
    get().onSelectionChange(new Set([2, 4]))
    await finished(get().onOpen())
    // Zone 2 comes first and fails, and zone 4 still gets its turn.
    expect([...controller.state.runs.keys()]).toEqual([4])
    // Each message takes the place of the last one, so what failed is told at the end.
    expect(screen.notices).toEqual([
      'Zone 4 confirmed open by the device',
      expect.stringContaining('try again'),
    ])
    expect(get().batchBusy).toBe(false)

    // Switching off a zone doesn't end its run, so the stop has to look at what is open and not at
    // what may be opened.
    await finished(get().onSetDisabled(site(screen, 4), true))
    await finished(get().onClose())
    expect(controller.state.runs.size).toBe(0)
  })

  test('a batch that the phone slept over opens nothing more', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get } = screen
    get().onSelectionChange(new Set([1, 2, 4]))
    const opening = get().onOpen()
    // An hour passes at one stroke while the batch is under way, as if the phone had slept.
    // Opening valves that late would surprise people, so none may open.
    vi.setSystemTime(Date.now() + 3_600_000)
    await finished(opening)
    expect([...controller.state.runs.keys()]).toEqual([])
  })

  test('water goes on while the app is closed, and is there to be stopped when it opens again', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const first = await openScreen()
    // Longer than any wait in here takes by the test's clock.
    await finished(first.get().onDurationChange(site(first, 2), 3_600))
    await finished(first.get().onZoneCommand(site(first, 2), 'open'))
    first.stop()
    first.app.stop()
    // The hub may hold no session any more, hence the promise that is already settled.
    await finished(first.app.runtime.tidroSessions.get(first.deviceId)?.disconnect() ?? Promise.resolve())
    await later(120_000)

    const second = await openScreen({ deviceId: first.deviceId })
    // Bit 1 is zone 2: the new app has learnt of the run from the controller, as nothing was
    // carried over from the first screen.
    expect(second.get().snapshot?.runtime?.openSiteMask).toBe(0b0010)
    // The list counts from 0, so zone 2 is at index 1. Of 3,600 seconds at least 120 have passed,
    // which leaves 3,480 at most.
    expect(second.get().snapshot?.runtime?.remainingSeconds[1]).toBeLessThanOrEqual(3_480)
    await finished(second.get().onClose())
    expect(controller.state.runs.size).toBe(0)
  })
})

describe('a page that stays open', () => {
  test('learns what changed meanwhile when the app comes back to the front', async () => {
    // The time zone is fixed, since the offset checked below depends on it and must not vary with
    // the machine.
    vi.stubEnv('TZ', 'Europe/Berlin')
    onTestFinished(() => void vi.unstubAllEnvs())
    const { controller, openScreen } = await irrigationGarden()
    // The day before summer time begins there, so that the 24 hours below cross the change.
    vi.setSystemTime('2027-03-27T12:00')
    const { get } = await openScreen()
    await later(24 * 3_600_000)
    Object.assign(controller.state.settings, { standby: true, disabledSiteMask: 2 })
    // Going to the back and to the front at once leaves no pause in between, so the phase change
    // alone has to bring the new reading.
    appState.change('background')
    appState.change('active')
    await later(5_000)
    expect(get().snapshot?.settings).toMatchObject({ standby: true, disabledSiteMask: 2 })
    // Two hours ahead of UTC, the summer offset: the controller's clock was set along with the
    // reading.
    expect(controller.state.settings.timezoneOffsetSeconds).toBe(7_200)
  })

  test('is connected again for whoever comes back, without a word', async () => {
    // The app's phase is shared by the tests, so it goes back to active even if this one fails
    // halfway.
    onTestFinished(() => appState.change('active'))
    const { radio, openScreen } = await irrigationGarden()
    const { get, notices, outOfReach } = await openScreen()
    appState.change('background')
    await later(5_000)
    // Out of sight the link is given up within five seconds, which makes the return a real new
    // connection.
    expect(radio.connectedIds).toEqual([])
    appState.change('active')
    await later(5_000)
    expect(get().connected).toBe(true)
    // The warning may not even flash: a lost link doesn't count while the app is in the back, and
    // on return a try is already under way.
    expect(outOfReach).not.toContain(true)
    expect(notices).toEqual([])
  })

  test('tells how long a zone still waters also while it looks for its controller, and when there is none', async () => {
    onTestFinished(() => appState.change('active'))
    const { radio, controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get } = screen
    await finished(get().onZoneCommand(site(screen, 2), 'open'))
    // Collects what the zone showed at each store change. A single true at the end means it never
    // flickered to closed while the link came and went.
    const wasOpen = new Set<boolean | undefined>()
    onTestFinished(screen.screen.subscribe((device) => void wasOpen.add(presentZone(device, 2)?.open)))
    // One round takes 35 seconds: 5 in the back and 30 in front, enough to find the controller or
    // to give up.
    const comeBack = async () => {
      appState.change('background')
      await later(5_000)
      appState.change('active')
      await later(30_000)
    }

    await comeBack()
    expect(get().connected).toBe(true)
    // From here on the radio no longer finds the controller, so the countdown goes on from what
    // was last known.
    radio.remove(controller.id)
    await comeBack()
    expect(get().connected).toBe(false)
    // Two rounds of 35 seconds are 70, and 300 less 70 leaves 230.
    expect(presentZone(get(), 2)?.remainingSeconds).toBeCloseTo(230, -1)
    expect([...wasOpen]).toEqual([true])
    await later(240_000)
    // Another 240 seconds make 310, past the end of the run. What was known is then used up, and
    // claiming open or closed would be a guess.
    expect(get().snapshot?.runtime).toBeNull()
  })

  test('tells how strong the signal is, also when the phone has looked for no new devices since its start', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const first = await openScreen()
    first.stop()
    first.app.stop()
    await finished(first.app.runtime.tidroSessions.get(first.deviceId)?.disconnect() ?? Promise.resolve())

    // A new app that adds nothing and so never searches, yet has to show the strength that the
    // controller sends out.
    const { get } = await openScreen({ deviceId: first.deviceId })
    expect(get()).toMatchObject({ connected: true, snapshot: { rssi: controller.advertise()?.rssi } })
  })

  test('asks what became of a run whose end it never heard of', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get } = screen
    await finished(get().onDurationChange(site(screen, 2), 60))
    await finished(get().onZoneCommand(site(screen, 2), 'open'))
    await later(30_000)
    controller.goSilent()
    // 30 and 31 seconds make 61, so the run of 60 ends while the controller is silent and nobody
    // hears of it.
    await later(31_000)
    controller.recover()
    await later(5_000)
    // The tick notices a run past its end and has the valves read, so the zone comes back as
    // closed and ready.
    expect(presentZone(get(), 2)).toMatchObject({ open: false, canOpen: true })
  })

  test('looks into a setting whose answer got lost', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const { get, notices } = await openScreen()
    // The controller takes the setting and only its answer is lost, so reading it back turns the
    // write into a success.
    controller.faults.set('write settings', 'lose-answer')
    expect(await finished(get().onWriteSettings({ standby: true }))).toBe(true)
    expect(get().snapshot?.settings?.standby).toBe(true)
    // This time the setting is never taken. Reading back shows the old value, so the write fails
    // and the screen keeps what is true.
    controller.faults.set('write settings', 'ignore')
    expect(await finished(get().onWriteSettings({ standby: false }))).toBe(false)
    expect(get().snapshot?.settings?.standby).toBe(true)
    expect(notices.at(-1)).toContain('could not finish')
  })
})

describe('sites', () => {
  test('are switched off one after the other, and keep what another phone has changed', async () => {
    const { controller, repository, openScreen } = await irrigationGarden()
    // Another phone has switched site 1 off and given site 4 two minutes.
    controller.state.settings.disabledSiteMask = 0b0001
    // One entry per site, in seconds. The fourth differs, to show later that a change to one
    // duration leaves the others alone.
    controller.state.settings.manualDurationsSeconds = [300, 300, 300, 120]
    const screen = await openScreen()
    const { get, deviceId } = screen
    // Gives the screen a moment to take over into its own sites what the controller has confirmed.
    await later(100)
    expect(site(screen, 1).disabled).toBe(true)

    // Written past the screen, which still has the old name. Changes to the site must not put that
    // old name back.
    await repository.updateSite(deviceId, { number: 3, name: 'Roses' })
    // Both begin without waiting for the first. If each wrote a mask made from the same old
    // settings, the second would undo the first.
    const both = [get().onSetDisabled(site(screen, 3), true), get().onSetDisabled(site(screen, 2), true)]
    expect([...get().busySites]).toEqual([3, 2])
    expect(await finished(Promise.all(both))).toEqual([true, true])
    // Bits 0, 1 and 2 are sites 1, 2 and 3: the one from the other phone and the two from here.
    expect(controller.state.settings.disabledSiteMask).toBe(0b0111)
    await finished(get().onDurationChange(site(screen, 3), 45))
    expect(controller.state.settings.manualDurationsSeconds).toEqual([300, 300, 45, 120])
    expect(await repository.listSites(deviceId)).toMatchObject([
      { disabled: true },
      { disabled: true },
      { disabled: true, name: 'Roses', manualDurationSeconds: 45 },
      { disabled: false },
    ])
  })

  test('the coming ones of a rotation are switched off together, or a silent controller is told of once', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get, notices } = screen
    const disable = () => finished(get().onDisableComing([2, 3, 4].map((number) => site(screen, number))))
    controller.faults.set('write settings', 'ignore')
    expect(await disable()).toBe(false)
    // Three sites could not be switched off, but the silence is told once and not three times.
    expect(notices).toHaveLength(1)
    controller.recover()
    expect(await disable()).toBe(true)
    // Bits 1 to 3, so sites 2, 3 and 4 are off and site 1 is untouched.
    expect(controller.state.settings.disabledSiteMask).toBe(0b1110)
    expect(get().sites.map(({ disabled }) => disabled)).toEqual([false, true, true, true])
    expect(notices.slice(1)).toEqual(['Coming zones disabled'])
  })

  test('what still waits for its turn when the page is left undoes nothing', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { disabledSiteMask } = controller.state.settings
    const changes = [1, 2].map((number) => screen.get().onSetDisabled(site(screen, number), true))
    // The second change is still waiting for the first when the screen ends. It has to go by the
    // newest settings even though the store is no longer kept up to date.
    screen.stop()
    expect(await finished(Promise.all(changes))).toEqual([true, true])
    // Adds sites 1 and 2 to whatever was off before, so both changes must be in it.
    expect(controller.state.settings.disabledSiteMask).toBe(disabledSiteMask | 0b0011)
  })

  // Both cases expect the values of the other sites unchanged, though the phone never got them on
  // connecting. So they have to be read before anything is written.
  test.each<{ what: string; change: (screen: Screen) => Promise<unknown>; settings: object }>([
    {
      what: 'a duration',
      change: (screen) => screen.get().onDurationChange(site(screen, 3), 45),
      settings: { disabledSiteMask: 0b0001, manualDurationsSeconds: [300, 300, 45, 120] },
    },
    {
      what: 'a switch',
      change: (screen) => screen.get().onSetDisabled(site(screen, 3), true),
      settings: { disabledSiteMask: 0b0101, manualDurationsSeconds: [300, 300, 300, 120] },
    },
  ])(
    '$what also changes when the controller told no settings on connecting',
    async ({ change, settings }) => {
      const { controller, openScreen } = await irrigationGarden()
      controller.state.settings.disabledSiteMask = 0b0001
      controller.state.settings.manualDurationsSeconds = [300, 300, 300, 120]
      controller.faults.set('read settings', 'ignore')
      const screen = await openScreen()
      // Reading works again before the change is made; only the first reading was missed.
      controller.recover()
      await finished(change(screen))
      expect(controller.state.settings).toMatchObject(settings)
    },
  )

  test('a duration and a valve need no settings that the firmware refuses to tell', async () => {
    const { controller, openScreen } = await irrigationGarden()
    // Refusing differs from ignoring: the answer comes, and no further try would help. The
    // duration has to be written without the rest being known.
    controller.faults.set('read settings', { refuseWith: 1 })
    const screen = await openScreen()
    await finished(screen.get().onDurationChange(site(screen, 3), 45))
    // Only the third entry changes, even though the phone could not read the others.
    expect(controller.state.settings.manualDurationsSeconds).toEqual([300, 300, 45, 300])
    expect(await finished(screen.get().onZoneCommand(site(screen, 3), 'open'))).toBe(true)
    expect(controller.state.runs.get(3)).toMatchObject({ totalSeconds: 45 })
  })

  test('a duration that the controller refuses goes back', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    controller.faults.set('write settings', { refuseWith: 2 })
    // Not awaited, so the next line sees the state in between: the new duration shows at once,
    // before the controller has agreed.
    const writing = screen.get().onDurationChange(site(screen, 2), 45)
    expect(site(screen, 2).manualDurationSeconds).toBe(45)
    await finished(writing)
    expect(site(screen, 2).manualDurationSeconds).toBe(300)
    expect(screen.notices.at(-1)).toContain("Couldn't write manual duration")

    // Two quick changes are both refused. The second must not take the 45 of the first for the old
    // value; it goes back to 300, the last one confirmed.
    const both = [45, 50].map((seconds) => screen.get().onDurationChange(site(screen, 2), seconds))
    await finished(Promise.all(both))
    expect(site(screen, 2).manualDurationSeconds).toBe(300)
  })

  test('a duration is shown also when the screen was read again while it was written', async () => {
    const { openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const writing = screen.get().onDurationChange(site(screen, 2), 45)
    // The new visit starts a load while the write is under way. It may find the old 300 in the
    // phone's copy and must not leave it on the screen.
    screen.screen.setFocused(false)
    screen.screen.setFocused(true)
    await finished(writing)
    expect(site(screen, 2).manualDurationSeconds).toBe(45)
  })
})

describe('the way to the controller', () => {
  test('asks for a PIN that the phone lacks, keeps asking after a wrong one, and tries once for each visit', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const { get, screen, app, deviceId, notices } = await openScreen()
    await finished(app.hub.disconnectDevice(deviceId))
    // Set on the controller alone, so the phone has no PIN to offer at the next try.
    controller.state.pin = '2468'
    // Losing the link doesn't bring up the sheet by itself, since this visit has already had its
    // try.
    expect(get().asksForPin).toBe(false)

    screen.setFocused(false)
    screen.setFocused(true)
    await finished(vi.waitUntil(() => get().asksForPin && !get().connecting))
    // A missing PIN is no refused one, so the sheet opens without an error.
    expect(get().refusedPin).toBe(false)
    expect(notices).toEqual(["Enter the device's 4-digit PIN"])
    get().onClosePinSheet()
    // A minute without another try: closing the sheet is taken as an answer until the next visit
    // or a press.
    await later(60_000)
    expect(get()).toMatchObject({ asksForPin: false, connecting: false, connected: false })

    await finished(get().onConnect('1111'))
    // The sheet stays open and now names the PIN as wrong.
    expect(get()).toMatchObject({ asksForPin: true, refusedPin: true })
    await finished(get().onConnect('2468'))
    expect(get()).toMatchObject({ asksForPin: false, connected: true })
  })

  test('asks for a PIN only on the page in front, and once', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const main = await openScreen()
    const { app, deviceId } = main
    await finished(app.hub.disconnectDevice(deviceId))
    controller.state.pin = '2468'
    await finished(main.get().onConnect())
    expect(main.get().asksForPin).toBe(true)

    main.screen.setFocused(false)
    // Opened over the same app, so both screens share the session but each has its own sheet.
    const settings = await openScreen({ app, deviceId })
    expect([main.get().asksForPin, settings.get().asksForPin]).toEqual([false, true])
    // The page behind tries without a PIN while the one in front gives the right one. That try
    // must not bring up a sheet once both have settled.
    const trying = main.get().onConnect()
    await finished(settings.get().onConnect('2468'))
    await finished(trying)
    settings.screen.setFocused(false)
    main.screen.setFocused(true)
    await later(1_000)
    expect(main.get()).toMatchObject({ asksForPin: false, connected: true })
  })

  test('is out of reach once it is lost, but not while a screen first connects', async () => {
    const { openScreen } = await irrigationGarden()
    const first = await openScreen()
    await finished(first.app.hub.disconnectDevice(first.deviceId))
    // The page is in front and no try is running, so the lost link is told at once.
    expect(first.get().isOutOfReach).toBe(true)
    first.stop()

    const second = await openScreen({ deviceId: first.deviceId })
    expect(second.get().connected).toBe(true)
    // The first connection also passes through a time without a link, but as a try is under way it
    // doesn't count.
    expect(second.outOfReach).not.toContain(true)
  })

  test('out of reach, only those who asked hear of it, and no command is sent', async () => {
    const { radio, controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get, notices } = screen
    radio.remove(controller.id)
    await finished(screen.app.hub.disconnectDevice(screen.deviceId))
    // A new visit makes its one try by itself. It fails, and as nobody asked for it, nothing is
    // said.
    screen.screen.setFocused(false)
    screen.screen.setFocused(true)
    await finished(vi.waitUntil(() => !get().connecting))
    expect(notices).toEqual([])
    expect(await finished(get().onZoneCommand(site(screen, 1), 'open'))).toBe(false)
    await finished(get().onConnect())
    // One message for the command and one for the connect button: whoever presses something gets
    // an answer.
    expect(notices).toHaveLength(2)
  })
})

describe('records', () => {
  test('are stored before the controller forgets them, also when nothing was new', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get, notices } = screen
    await finished(get().onRefresh())
    expect(notices.at(-1)).toBe('No new device records')

    controller.useKeypad(2, true)
    // The keypad run lasts 30 seconds, which is the duration that its record has to show.
    await later(30_000)
    controller.useKeypad(2, false)
    // Reading the records works, and only clearing them on the controller is refused.
    controller.faults.set('write records', { refuseWith: 2 })
    await finished(get().onRefresh())
    expect(notices.at(-1)).toContain('clearing the device failed')
    expect(get().records).toMatchObject([{ siteNumber: 2, durationSeconds: 30 }])
    // The record is now in both places. Had clearing come before storing, a failure in between
    // could have lost it.
    expect(controller.state.records).toHaveLength(1)

    controller.faults.clear()
    await finished(get().onRefresh())
    expect(notices.at(-1)).toBe('Device history synced and cleared')
    expect(controller.state.records).toHaveLength(0)
    // The second refresh read the same record again without listing it twice, and this time the
    // controller let go of it.
    expect(get().records).toHaveLength(1)

    await finished(get().onClearLocal())
    expect(get().records).toEqual([])
  })

  test('are counted where they are new', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const { get, notices } = await openScreen()
    const run = { siteNumber: 1, mode: 0, resultCode: 0, durationSeconds: 5 }
    // The two runs differ in nothing but their start, which must be enough to count them as two.
    for (const startedAtSeconds of [1_000, 2_000]) controller.state.records.push({ ...run, startedAtSeconds })
    await finished(get().onRefresh())
    expect(notices.at(-1)).toBe('Imported 2 new records and cleared device history')
  })

  test('tell on the open page what has just been watered', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const { get } = await openScreen()
    controller.useKeypad(2, true)
    await later(30_000)
    controller.useKeypad(2, false)
    // No refresh is asked for: the controller reports the run, and the screen stores and lists it
    // by itself.
    await finished(vi.waitUntil(() => get().records.length > 0))
    expect(get().records).toMatchObject([{ siteNumber: 2, durationSeconds: 30 }])
  })

  test('give way to a valve, and are read after it', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    controller.faults.set('read records', 'ignore')
    const refreshing = screen.get().onRefresh()
    // The records are being read and get no answer, so the valve finds the line taken.
    await later(500)
    // Only now can the reading succeed, and it has to start over by itself after the valve.
    controller.faults.clear()
    expect(await finished(screen.get().onZoneCommand(site(screen, 1), 'open'))).toBe(true)
    await finished(refreshing)
    // The order shows who went first, and that giving way was not told as a failure.
    expect(screen.notices).toEqual(['Zone 1 confirmed open by the device', 'No new device records'])
  })

  // Puts records straight into the phone's copy, each with its own start so that none counts as a
  // duplicate. A new visit then loads the first page of 100; a smaller count would wait here in
  // vain.
  async function openWithRecords(count: number) {
    const { controller, repository, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const run = { deviceId: screen.deviceId, siteNumber: 1, mode: 0, resultCode: 0, durationSeconds: 5 }
    const runs = Array.from({ length: count }, (_, index) => ({ ...run, startedAtSeconds: 1_000 + index }))
    await repository.importRecords(screen.deviceId, runs)
    screen.screen.setFocused(false)
    screen.screen.setFocused(true)
    await finished(vi.waitUntil(() => screen.get().records.length === 100))
    return { ...screen, controller, repository }
  }

  test('come page by page, and a page that arrives after the list was cleared is dropped', async () => {
    const { get } = await openWithRecords(150)
    // Asked for twice at once, as a list does when it is scrolled quickly; waiting for the first
    // is enough.
    const [page] = [get().onLoadMore(), get().onLoadMore()]
    await finished(get().onClearLocal())
    await finished(page)
    // The page belonged to the list before it was cleared. It must neither bring records back nor
    // leave the loading mark on.
    expect(get()).toMatchObject({ records: [], cursor: null, loadingMore: false })
  })

  test('that are read while the list is cleared are listed', async () => {
    const { controller, get, repository } = await openWithRecords(100)
    controller.state.records = [
      { siteNumber: 2, startedAtSeconds: 5_000, durationSeconds: 30, mode: 1, resultCode: 0 },
    ]
    // Bound before the spy takes its place, so the real method can still be called from within.
    const importRecords = repository.importRecords.bind(repository)
    // Clears the list just between reading the controller and storing what it told. The 100 old
    // records go, and the new one has to stay.
    vi.spyOn(repository, 'importRecords').mockImplementationOnce(async (...records) => {
      await get().onClearLocal()
      return importRecords(...records)
    })
    await finished(get().onRefresh())
    expect(get().records).toMatchObject([{ siteNumber: 2, durationSeconds: 30 }])
  })

  test('leave no gap when an older page arrives after a refresh began the list anew', async () => {
    const { get, repository } = await openWithRecords(350)
    // Two pages are listed now, 200 of 350, so the next older page would begin with the 201st.
    await finished(get().onLoadMore())
    const refreshing = get().onRefresh()
    const readPage = repository.listRecordPage.bind(repository)
    // Holds the older page back until the refresh is done and the list has begun anew with its
    // first 100.
    vi.spyOn(repository, 'listRecordPage').mockImplementationOnce(async (...page) => {
      await refreshing
      return readPage(...page)
    })
    await finished(get().onLoadMore())
    // Added to these 100, the late page would bring 201 to 300 and leave out 101 to 200. It has to
    // be dropped.
    expect(get().records).toHaveLength(100)

    // From the new cursor the pages follow without a gap: 100, 200, 300, 350.
    while (get().cursor) await finished(get().onLoadMore())
    expect(get().records).toHaveLength(350)
  })
})

describe('programs and settings', () => {
  test('the program on the controller is read, and a backup keeps all four', async () => {
    const { controller, repository, accountId, yard, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get, notices, deviceId } = screen
    // The simulated controller has no program yet, which has to be told and not taken for an empty
    // one.
    await finished(get().onReadback(vi.fn()))
    expect(notices.at(-1)).toBe('The device did not return a valid program')

    // The second program, with tag B, so that the reading has to change the selected slot as well.
    const [, program] = get().programs
    if (!program) throw new Error('program_missing')
    controller.state.program = { ...program, startTimesSeconds: [21_600], siteDurationsSeconds: { 1: 60 } }
    await finished(get().onReadback(vi.fn()))
    expect(notices.at(-1)).toBe('Read device program B')
    expect(get()).toMatchObject({
      selectedSlot: 2,
      confirmedPrograms: [{ tag: 'B', startTimesSeconds: [21_600] }],
    })

    // Now the phone's draft differs from what runs. The backup may disturb neither of the two.
    await finished(repository.saveProgramDraft(deviceId, { ...program, startTimesSeconds: [3_600] }))
    // Tapped twice, it's there once.
    await finished(Promise.all([get().onSaveBackup(), get().onSaveBackup()]))
    const backups = await repository.listBackups(accountId, yard.id, 'RQ164TN')
    expect(backups).toMatchObject([{ selectedProgramSlot: 2, programs: { length: 4 } }])
    expect(get().programs[1]).toMatchObject({ startTimesSeconds: [3_600], hasPendingChanges: true })
    // The confirmed program still starts at the time read from the controller, apart from the
    // draft above.
    expect(get().confirmedPrograms).toMatchObject([{ startTimesSeconds: [21_600] }])
  })

  test('a program that only this phone has is replaced once its user has agreed, edits during the reading too', async () => {
    const { controller, repository, openScreen } = await irrigationGarden()
    const { get, notices, deviceId } = await openScreen()
    const [program] = get().programs
    if (!program) throw new Error('program_missing')
    controller.state.program = { ...program, startTimesSeconds: [21_600], siteDurationsSeconds: { 1: 60 } }
    // Collects the function that would replace the draft without calling it, like a question that
    // is still open.
    const asked: (() => Promise<void>)[] = []
    const reading = get().onReadback((_, replace) => void asked.push(replace))
    // The draft is saved while the controller is being read, so looking for drafts only at the
    // beginning would miss it.
    await repository.saveProgramDraft(deviceId, { ...program, startTimesSeconds: [3_600] })
    await finished(reading)
    expect(get().programs[0]).toMatchObject({ startTimesSeconds: [3_600] })
    // Until the user agrees nothing was taken over, so nothing is told as done.
    expect(notices).toEqual([])

    const [replace] = asked
    await finished(replace?.() ?? Promise.reject(new Error('not_asked')))
    // The program from the controller has taken the draft's place, and nothing is left to send.
    expect(get().programs[0]).toMatchObject({ startTimesSeconds: [21_600], hasPendingChanges: false })
    expect(notices).toEqual(['Read device program A'])
  })

  test('each visit shows the program that runs now, and keeps a plan that nobody else has', async () => {
    const { controller, repository, openScreen } = await irrigationGarden()
    const { get, screen, deviceId } = await openScreen()
    const [, programB, programC] = get().programs
    if (!programB || !programC) throw new Error('program_missing')
    const plan = { ...programC, startTimesSeconds: [3_600] }
    // A draft that exists on this phone only, so no reading may overwrite it without asking.
    await repository.saveProgramDraft(deviceId, plan)
    const visit = async () => {
      screen.setFocused(false)
      screen.setFocused(true)
      await later(1_000)
    }

    const byAnotherPhone = { startTimesSeconds: [21_600], siteDurationsSeconds: { 1: 60 } }
    controller.state.program = { ...programB, ...byAnotherPhone }
    await visit()
    // Program B had no changes of its own here, so the visit takes it over and selects it.
    expect(get()).toMatchObject({ selectedSlot: 2, confirmedPrograms: [{ tag: 'B', ...byAnotherPhone }] })

    await get().onSelectSlot(3)
    controller.state.program = { ...programC, ...byAnotherPhone }
    // A command of the user goes first.
    controller.faults.set('read program', 'ignore')
    await visit()
    controller.recover()
    // The visit's own reading hangs, and the user's setting still goes through. The reading is
    // made up for afterwards.
    expect(await finished(get().onWriteSettings({ ecOpenSeconds: 60 }))).toBe(true)
    await later(1_000)
    expect(get().confirmedPrograms.at(-1)).toMatchObject({ tag: 'C', ...byAnotherPhone })
    // Both are kept: what runs as the confirmed program, and the plan with its pending changes.
    // The selected slot stays as well.
    expect(get().programs[2]).toMatchObject({ startTimesSeconds: [3_600], hasPendingChanges: true })
    expect(get().selectedSlot).toBe(3)

    // Nothing runs any more, so no program counts as confirmed, while the plan on the phone is
    // left alone.
    controller.state.program = null
    await visit()
    expect(get().confirmedPrograms).toEqual([])
    expect(get().programs[2]).toMatchObject({ startTimesSeconds: [3_600] })
  })

  test('what the controller has taken is so, also while the phone is full', async () => {
    const { controller, database, repository, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { app, get, deviceId, notices } = screen
    await repository.saveProgramDraft(
      deviceId,
      wateringProgram({ siteDurationsSeconds: { 1: 60, 2: 60, 3: 60 } }),
    )
    // From here on the phone's storage is full. Commands the controller has taken must still
    // succeed and be remembered.
    await fillPhone(database)

    // Uses the same sources as the screen, so the sync runs over the same session and the same
    // copy.
    const port = createProgramSyncPort(screen.sources)
    expect(await finished(syncLatestProgram(port, deviceId, 1))).toMatchObject({ status: 'confirmed' })
    expect(await finished(get().onSetDisabled(site(screen, 2), true))).toBe(true)
    await finished(get().onDurationChange(site(screen, 1), 45))
    expect(await finished(get().onWriteSettings({ ecOpenSeconds: 60 }))).toBe(true)
    expect(notices.join()).not.toContain('full')

    // Later, out of reach of the controller.
    screen.screen.setFocused(false)
    await finished(app.hub.disconnectDevice(deviceId))
    controller.goSilent()
    screen.screen.setFocused(true)
    // Long enough for the try to fail, so what the screen shows now can't come from the
    // controller.
    await later(60_000)
    expect(get()).toMatchObject({
      connected: false,
      sites: [{ manualDurationSeconds: 45 }, { disabled: true }, { disabled: false }, {}],
    })
    expect(get().programs[0]).toMatchObject({ hasPendingChanges: false })
    // The program waters sites 1 to 3. Site 2 is switched off and site 4 has no duration, so only
    // 1 and 3 have starts.
    const plans = get().sites.map((each) => planOfSite(get(), each, Date.now()).starts !== null)
    expect(plans).toEqual([true, false, true, false])
    expect(await repository.getSettings(deviceId)).toMatchObject({ ecOpenSeconds: 60 })
  })

  test('the switch of a program only selects, and says that the running one goes on', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const { app, get, notices } = await openScreen()
    const [, program] = get().programs
    if (!program) throw new Error('program_missing')
    controller.state.program = { ...program, startTimesSeconds: [21_600], siteDurationsSeconds: { 1: 60 } }
    // Reading makes B the running program, against which the switches below are judged.
    await finished(get().onReadback(vi.fn()))
    const note =
      'Program B keeps running until another program is synced. To stop watering, pause irrigation.'
    await finished(get().onSwitchProgram(2, false))
    // Switching B off leaves it selected, because the controller goes on with it; the note tells
    // what would really stop it.
    expect([get().selectedSlot, notices.at(-1)]).toEqual([2, note])
    notices.length = 0
    await finished(get().onSwitchProgram(3, true))
    expect([get().selectedSlot, notices]).toEqual([3, [note]])
    await finished(get().onSwitchProgram(2, true))
    // Switching on the program that already runs needs no note, so the list still holds the one
    // from before.
    expect(notices).toHaveLength(1)

    // This model can't pause.
    app.set({ devices: app.get().devices.map((device) => ({ ...device, model: 'RQ168TN' })) })
    // For a model that can't pause, the advice has to name something it can do.
    await finished(get().onSwitchProgram(2, false))
    expect(notices.at(-1)).toContain('disable its zones')
  })

  test('a program is planned with the season adjustment, and the controller keeps its own until then', async () => {
    const { controller, openScreen } = await irrigationGarden()
    const { get } = await openScreen()
    const [program] = get().programs
    if (!program) throw new Error('program_missing')
    controller.state.program = { ...program, startTimesSeconds: [21_600], siteDurationsSeconds: { 1: 60 } }
    await finished(get().onReadback(vi.fn()))
    // Changes only the draft: it gets the adjustment and waits to be sent.
    expect(await finished(get().onFollowSeason(1))).toBe(true)
    expect(get().programs[0]).toMatchObject({
      ...{ startTimesSeconds: [21_600], hasPendingChanges: true },
      parameters: { seasonalAdjustmentEnabled: true },
    })
    // The effect is judged by the program that the controller runs, and that one has no adjustment
    // yet.
    expect(seasonEffect(get())).toMatchObject({ effect: 'none', program: { tag: 'A' } })
  })

  test('a program is told by firmware that refuses to tell its day, whose intervals nobody knows then', async () => {
    const { controller, repository, openScreen } = await irrigationGarden()
    const { get, deviceId } = await openScreen()
    const [program] = get().programs
    if (!program) throw new Error('program_missing')
    // The program itself can be read; only the question about its day is refused.
    controller.faults.set('read program day', { refuseWith: 1 })
    // Repeats at an interval of two days, so without knowing the day it counts from, nobody can
    // say which days are dry.
    controller.state.program = {
      ...program,
      ...{ startTimesSeconds: [21_600], siteDurationsSeconds: { 1: 60 } },
      parameters: { ...program.parameters, repeatMode: 2, intervalDays: 2 },
    }
    await finished(get().onReadback(vi.fn()))
    expect(await repository.listConfirmedPrograms(deviceId)).toMatchObject([{ intervalsFrom: null }])
    const [first] = get().sites
    // The start times are known, but giving dates would be a guess, so the plan says that it
    // doesn't know.
    expect(first && planOfSite(get(), first, Date.now())).toEqual({ starts: null, because: 'unknown' })
  })

  test('nobody claims to know what a controller runs that refuses to tell', async () => {
    const { controller, openScreen } = await irrigationGarden()
    controller.faults.set('read program', { refuseWith: 1 })
    const { get } = await openScreen()
    await later(1_000)
    expect(tellsRuns(get().capabilities, get().snapshot, null)).toBe(false)

    // A program the phone has sent itself, with water for zone 1 only. That is enough to plan by,
    // even if the controller never tells.
    const confirmedPrograms = [
      wateringProgram({ siteDurationsSeconds: { 1: 60 }, lastDownloadedAt: Date.now() }),
    ]
    const plans = get().sites.map((site) => planOfSite({ ...get(), confirmedPrograms }, site, Date.now()))
    expect(plans.slice(0, 2)).toEqual([
      { starts: expect.any(Array) },
      // The phone wrote the program, so it knows which zones stay dry.
      { starts: null, because: 'none' },
    ])
  })

  test('a setting that was taken just as the link broke is saved', async () => {
    const { controller, repository, openScreen } = await irrigationGarden()
    const screen = await openScreen()
    const { get, notices, deviceId } = screen
    // Lets the controller take the change and then drops the link. After 100 ms it can be reached
    // again, and the command has to find out for itself that it worked.
    const change = async (changing: () => Promise<unknown>) => {
      controller.faults.set('write settings', 'lose-link-after-effect')
      const changed = changing()
      await later(100)
      controller.recover()
      return finished(changed)
    }
    expect(await change(() => get().onWriteSettings({ seasonAdjustmentAll: 20 }))).toBe(true)
    expect(await repository.getSettings(deviceId)).toMatchObject({ seasonAdjustmentAll: 20 })
    notices.length = 0
    await change(() => get().onDurationChange(site(screen, 2), 60))
    // The duration was settled by looking again, so there is nothing to tell.
    expect(notices).toEqual([])
    expect(site(screen, 2)).toMatchObject({ manualDurationSeconds: 60 })
  })

  test('settings count once the controller has them; what is told of the battery is passed on', async () => {
    const { controller, repository, openScreen } = await irrigationGarden()
    const { get, notices, deviceId } = await openScreen()
    const writing = get().onWriteSettings({ seasonAdjustmentAll: 20 })
    // Busy from the moment of the call, before any answer, so a rename in between is turned away
    // and not queued.
    expect(get().busy).toBe(true)
    expect(await finished(get().onRename('Meanwhile'))).toBe(false)
    expect(await finished(writing)).toBe(true)
    expect(controller.state.settings.seasonAdjustmentAll).toBe(20)
    expect(await repository.getSettings(deviceId)).toMatchObject({ seasonAdjustmentAll: 20 })

    // The value is taken but can't be read back, so the write counts as uncertain and is not told
    // as saved.
    controller.faults.set('write settings', 'lose-answer').set('read settings', 'ignore')
    expect(await finished(get().onWriteSettings({ seasonAdjustmentAll: 30 }))).toBe(false)
    expect(notices.at(-1)).toContain('The device result is uncertain')
    controller.recover()

    // The controller reports this unasked, so the warning has to reach the user without any
    // command.
    controller.alertBattery(2)
    await later(100)
    expect(notices.at(-1)).toBe('Device battery is critically low')
  })

  test('a controller moves to another area, and home shows it or no longer', async () => {
    const { openScreen } = await irrigationGarden()
    const { get } = await openScreen()
    const places = [{ areaId: 'lawn' }, { homeVisible: false }, { areaId: null }, { homeVisible: true }]
    let expected = {}
    for (const place of places) {
      // Adds up the changes, so each step also checks that it has left the earlier ones in place.
      expected = { ...expected, ...place }
      expect(await finished(get().onPlace(place))).toBe(true)
      expect(get().device).toMatchObject(expected)
    }
  })

  test('a controller that is removed takes its screens along', async () => {
    const { removedFiles, openScreen } = await irrigationGarden()
    const { get, notices, leave, deviceId } = await openScreen()
    await finished(get().onRename('Old valves'))
    expect(get().device?.displayName).toBe('Old valves')
    await finished(get().onRemove())
    // Leaves exactly once, though the removal changes the store several times on its way.
    expect(leave).toHaveBeenCalledOnce()
    expect(notices.at(-1)).toBe('Local device and related data deleted')
    expect(get().device).toBeNull()
    // With all photos of its sites, also those that were replaced.
    expect(removedFiles).toEqual([expect.stringMatching(new RegExp(`/tidro/${deviceId}$`))])
  })
})

test('a guest changes nothing, neither on the controller nor on the phone', async () => {
  const { controller, openScreen } = await irrigationGarden('guest')
  const screen = await openScreen()
  const { get, notices } = screen
  // A copy, because the simulator changes its settings in place and would otherwise be compared
  // with itself.
  const before = structuredClone(controller.state.settings)
  // All eight begin before any has ended, so none can rely on another having been turned away
  // first.
  const attempts = [
    get().onSetDisabled(site(screen, 2), true),
    get().onDurationChange(site(screen, 2), 60),
    get().onRename('Mine'),
    get().onPlace({ homeVisible: false }),
    get().onWriteSettings({ standby: true }),
    get().onSaveBackup(),
    get().onClearLocal(),
    get().onRemove(),
  ]
  await finished(Promise.all(attempts))
  // As a Set, since the number of messages doesn't matter, only that no other one is among them.
  expect(new Set(notices)).toEqual(new Set(['Guests can view only']))
  expect(await finished(get().onZoneCommand(site(screen, 2), 'open'))).toBe(false)
  expect(controller.state).toMatchObject({ settings: before, runs: new Map() })
  // The removal was among the attempts, so the device still being there shows that it had no
  // effect.
  expect(get().device).not.toBeNull()
})
