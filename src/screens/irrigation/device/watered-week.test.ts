// A week in a garden with two phones. Whatever they say about the next day is what the controller then does.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { DeviceRuntimeState } from '../../../device-hub'
import {
  comingRunsOfSite,
  lastDownloadedProgram,
  type TidroProgram,
  type TidroProgramParameters,
  TidroRepository,
  type TidroSite,
} from '../../../irrigation'
import { hubGarden } from '../../../simulator/hub-garden.fixture'
import type { ControllerCommand } from '../../../simulator/irrigation-controller/irrigation-controller'
import { openTestDatabase } from '../../../storage/database.fixture'
import { createProgramSyncPort, syncLatestProgram } from '../programs/program-sync'
import { reasonForRest } from '../rules'
import type { TidroDevice } from './contract'
import { createTidroDevice } from './create-tidro-device'

// The clocks there go forward in the night to Sunday, 28 March 2027.
beforeAll(() => void vi.stubEnv('TZ', 'Europe/Berlin'))
afterAll(() => void vi.unstubAllEnvs())

/**
 * Start times and durations are in seconds, start times counted from midnight: 6 * hour is 21600,
 * or 06:00. Timers want milliseconds, hence the extra factor of 1000 where a whole day is skipped.
 */
const hour = 3600

type Garden = Awaited<ReturnType<typeof hubGarden>>

/**
 * Each phone opens its own database, so what one of them saves is not simply there for the other.
 * The same sources feed both the screen and the program sync, which therefore work on one link and
 * one repository.
 */
async function phoneIn(garden: Garden) {
  const database = await openTestDatabase()
  const repository = new TidroRepository(async () => database)
  const app = await garden.openApp({ database })
  const { id: deviceId } = await app.addController()
  const sources = {
    hub: { getState: app.get, subscribe: app.subscribe },
    account: app.account,
    runtime: createStore<Pick<DeviceRuntimeState, 'sessions'>>()(() => ({ sessions: new Map() })),
    repository,
  }
  const screen = createTidroDevice({
    ...sources,
    deviceId,
    // Messages and reported errors are dropped here. A failure has to show in what the phones say,
    // or in what the controller does afterwards.
    notify: () => {},
    reportError: () => {},
    leave: () => {},
  })
  // By then the phone has given up the link with which it added the controller.
  await vi.advanceTimersByTimeAsync(70_000)

  return {
    /** Somebody looks at the controller for a minute, does something there, and puts the phone away. */
    async visit(act: (device: TidroDevice) => Promise<unknown> = async () => {}) {
      const leave = screen.start()
      screen.setFocused(true)
      await vi.advanceTimersByTimeAsync(20_000)
      // Not awaited yet: the act may wait on timers that move only when the next line advances
      // them, so awaiting it here could hang. It has 40 simulated seconds to finish.
      const acting = act(screen.getState())
      await vi.advanceTimersByTimeAsync(40_000)
      await acting
      screen.setFocused(false)
      leave()
      // As long as the wait after adding the controller, so that the next visit doesn't begin on
      // the link of this one.
      await vi.advanceTimersByTimeAsync(70_000)
    },
    // Call this from within a visit, since syncing needs the controller in reach. The changes are
    // laid over the first stored program, so whatever isn't named stays: Thursday's new start
    // times keep Wednesday's durations and adjustment.
    async writeProgram(changes: Partial<TidroProgram>) {
      const [program] = await repository.listPrograms(deviceId)
      if (!program) throw new Error('program_missing')
      await repository.saveProgramDraft(deviceId, { ...program, ...changes })
      return syncLatestProgram(createProgramSyncPort(sources), deviceId, program.slot)
    },
    /** What it says of the time from now on. */
    runsUntil: (end: number) => runsAhead(screen.getState(), end),
  }
}

function siteOf({ sites }: TidroDevice, number: number): TidroSite {
  const site = sites.find((candidate) => candidate.number === number)
  if (!site) throw new Error(`no site ${number}`)
  return site
}

/**
 * Builds the forecast from what the screen holds: confirmed programs rather than drafts, and the
 * settings last read. Sites with a reason to rest drop out first, which is how a pause comes to
 * zero lines. The end itself is excluded.
 */
function runsAhead({ sites, confirmedPrograms, snapshot, capabilities }: TidroDevice, end: number) {
  const settings = snapshot?.settings ?? null
  return sites
    .filter((site) => reasonForRest(site, settings) === null)
    .flatMap((site) =>
      comingRunsOfSite({
        program: lastDownloadedProgram(confirmedPrograms),
        settings,
        siteNumber: site.number,
        runtime: snapshot?.runtime ?? null,
        site1IsMaster: settings?.site1Mode === 2,
        usesRotationProgram: capabilities.usesRotationProgram,
      }).flatMap((section) => section.items),
    )
    .filter(({ startsAt }) => startsAt < end)
    .map(({ siteNumber, startsAt, durationSeconds }) => line(siteNumber, startsAt, durationSeconds))
    .sort()
}

/**
 * The Swedish format gives 2027-03-25 06:00:00, of which the slice keeps 03-25 06:00. Comparison
 * is thus exact to the minute, not the second, and sorting the text puts the runs of a year in
 * order of time. Durations must match to the second.
 */
const line = (siteNumber: number, startsAt: number, seconds: number) =>
  `${new Date(startsAt).toLocaleString('sv').slice(5, 16)} zone ${siteNumber} for ${seconds} s`

/** What it does until then. */
async function watered({ controller }: Garden, end: number) {
  // The array is fetched once and read again after time has passed, so this relies on the
  // controller appending to the same array. The count taken before leaves out the runs of earlier
  // days.
  const { records } = controller.state
  const countBefore = records.length
  await vi.advanceTimersByTimeAsync(end - Date.now())
  return records
    .slice(countBefore)
    .filter(({ resultCode }) => resultCode === 0)
    .map((run) => line(run.siteNumber ?? 0, run.startedAtSeconds * 1000, run.durationSeconds))
    .sort()
}

/**
 * A base to spread first and override after. Seasonal adjustment is off, so a program that wants
 * it has to name it behind the spread.
 */
const everyDay: TidroProgramParameters = {
  ...{ repeatMode: 1, weekdays: '1111111', intervalDays: 0, evenOdd: 1, skipDays: '0000000' },
  ...{ ecEnabled: false, seasonalAdjustmentEnabled: false },
}

test('every zone waters when and as long as both phones say', async () => {
  const garden = await hubGarden('owner')
  const { controller } = garden
  // Without an offset the text is read as local time, which is why the time zone is set before.
  // From noon on this Wednesday, the 20:00 start is still to come.
  vi.setSystemTime('2027-03-24T12:00')
  const mine = await phoneIn(garden)
  const yours = await phoneIn(garden)

  /** For a while the controller does what it is told, but nobody hears of it. */
  function loseAnswers(...commands: ControllerCommand[]) {
    for (const command of commands) controller.faults.set(command, 'lose-answer')
    // These five seconds pass only as the test advances its timers. Set outside a visit, as on
    // Friday and Sunday, the fault covers the beginning of the first visit that follows.
    setTimeout(() => controller.recover(), 5_000)
  }

  // The days build on each other: program, settings and disabled zone carry over, and each day
  // starts where the last one's end left the clock. Moving or removing an entry changes the counts
  // after it.
  const week: { when: string; until: string; waterings: number; happens: () => Promise<unknown> }[] = [
    {
      when: 'Wednesday: a program, with a master valve and more water in spring',
      ...{ until: '2027-03-25T12:00', waterings: 6 },
      happens: () =>
        mine.visit(async (device) => {
          // One entry per month from January: 20 percent more in March, 50 in April. Zone 2 with
          // its 600 seconds gets 720 in March and 900 from 1 April.
          const seasonAdjustmentMonths = [0, 0, 20, 50, ...Array(8).fill(0)]
          await device.onWriteSettings({ site1Mode: 2, seasonAdjustmentMode: 1, seasonAdjustmentMonths })
          await mine.writeProgram({
            parameters: { ...everyDay, seasonalAdjustmentEnabled: true },
            startTimesSeconds: [6 * hour, 20 * hour],
            siteDurationsSeconds: { 2: 600, 3: 1200, 4: 300 },
          })
        }),
    },
    {
      when: 'Thursday: the other phone writes a program, and never hears that it was taken',
      ...{ until: '2027-03-26T12:00', waterings: 6 },
      happens: () =>
        yours.visit(async () => {
          loseAnswers('write program', 'read program')
          await yours.writeProgram({ startTimesSeconds: [5 * hour, 21 * hour] })
        }),
    },
    {
      when: 'Friday: a new battery after a flat one',
      ...{ until: '2027-03-27T12:00', waterings: 6 },
      // Nobody visits here. The clock stands at zero until the two regular visits below, and the
      // first of them meets lost answers as well.
      async happens() {
        controller.state.settings.deviceTimeSeconds = 0
        loseAnswers('read settings')
      },
    },
    {
      when: 'Saturday: a zone is switched off',
      ...{ until: '2027-03-28T04:00', waterings: 2 },
      // The day ends at 04:00, after the clocks have changed and before the 05:00 start. That
      // leaves Saturday's 21:00 start for zones 2 and 4, and Sunday gets three starts for two
      // zones.
      happens: () => yours.visit((device) => device.onSetDisabled(siteOf(device, 3), true)),
    },
    {
      when: 'Sunday: the clocks have changed, and the answer about them is lost',
      ...{ until: '2027-03-29T12:00', waterings: 6 },
      happens: async () => loseAnswers('write clock'),
    },
    {
      when: 'Monday: a pause',
      ...{ until: '2027-03-30T12:00', waterings: 0 },
      happens: () => mine.visit((device) => device.onWriteSettings({ standby: true })),
    },
    {
      when: 'Tuesday: on with it, and with the zone',
      ...{ until: '2027-03-31T12:00', waterings: 6 },
      happens: () =>
        yours.visit(async (device) => {
          await device.onWriteSettings({ standby: false })
          await device.onSetDisabled(siteOf(device, 3), false)
        }),
    },
    {
      when: 'Wednesday: three starts in a row',
      ...{ until: '2027-04-01T12:00', waterings: 9 },
      happens: () =>
        mine.visit(async () => {
          // The starts are 31 minutes apart. In April zone 3 runs 1200 * 1.5 = 1800 seconds, or 30
          // minutes, so it is done before its next start and all nine runs take place.
          await mine.writeProgram({
            parameters: { ...everyDay, seasonalAdjustmentEnabled: true },
            startTimesSeconds: [6 * hour, 6 * hour + 31 * 60, 6 * hour + 62 * 60],
          })
        }),
    },
    {
      when: 'Thursday: a heat wave, in which zone 3 still waters at the second start',
      ...{ until: '2027-04-02T12:00', waterings: 8 },
      // With 60 percent zone 3 needs 1920 seconds, or 32 minutes, and is still running at 06:31.
      // That start is lost to it, but not the one at 07:02, so eight runs remain of nine.
      happens: () =>
        yours.visit((device) => device.onWriteSettings({ seasonAdjustmentMode: 0, seasonAdjustmentAll: 60 })),
    },
  ]
  for (const { when, until, waterings, happens } of week) {
    const end = new Date(until).getTime()
    await happens()
    await mine.visit()
    await yours.visit()
    // Has to be read before the controller is let run, as that moves the clock to the end and
    // leaves nothing ahead.
    const said = mine.runsUntil(end)
    // Without the count, two silent phones and an idle controller would agree and pass.
    expect(said, when).toHaveLength(waterings)
    expect(yours.runsUntil(end), when).toEqual(said)
    expect(await watered(garden, end), when).toEqual(said)
  }
  // So many days take their while on a busy machine.
}, 60_000)

test('a phone that comes days later counts the intervals of a program from the same day', async () => {
  const garden = await hubGarden('owner')
  vi.setSystemTime('2027-05-03T12:00')
  const mine = await phoneIn(garden)
  const yours = await phoneIn(garden)
  // Two days of interval mean two days of rest: written on 3 May, the program waters on the 6th
  // and the 9th. The second phone first sees it on the 4th; counting from there, it would say the
  // 7th.
  await mine.visit(() =>
    mine.writeProgram({
      parameters: { ...everyDay, repeatMode: 2, intervalDays: 2 },
      startTimesSeconds: [6 * hour],
      siteDurationsSeconds: { 1: 600 },
    }),
  )
  await mine.visit()
  await vi.advanceTimersByTimeAsync(24 * hour * 1000)
  await yours.visit()
  const end = new Date('2027-05-10T12:00').getTime()
  const said = ['05-06 06:00 zone 1 for 600 s', '05-09 06:00 zone 1 for 600 s']
  expect(mine.runsUntil(end)).toEqual(said)
  expect(yours.runsUntil(end)).toEqual(said)
  expect(await watered(garden, end)).toEqual(said)
})

test('when the clocks go back it waters at the hour on the wall from the first visit on', async () => {
  const garden = await hubGarden('owner')
  vi.setSystemTime('2027-10-30T12:00')
  const mine = await phoneIn(garden)
  await mine.visit(() =>
    mine.writeProgram({
      parameters: everyDay,
      startTimesSeconds: [6 * hour, 20 * hour],
      siteDurationsSeconds: { 1: 600 },
    }),
  )
  // Only passes the time, over the 20:00 run and the change of clocks, so its result isn't used.
  await watered(garden, new Date('2027-10-31T04:00').getTime())
  // Comes before the 06:00 start. A controller clock still on summer time would reach 06:00 when
  // the wall shows 05:00.
  await mine.visit()
  const end = new Date('2027-11-01T12:00').getTime()
  const said = ['10-31 06:00', '10-31 20:00', '11-01 06:00'].map((start) => `${start} zone 1 for 600 s`)
  expect(mine.runsUntil(end)).toEqual(said)
  expect(await watered(garden, end)).toEqual(said)
})
