/*
 * Runs TidroRepository against a test database that is opened for each test, with one stored
 * device and a clock that stands at noon. The tests write through some of its methods and read
 * back through others, so they check what a caller gets to see. Where a test needs contents that
 * the methods wouldn't write, it changes the tables with SQL. Small times such as 2_000 are chosen
 * for their order, and a time after noon plays the part of a phone clock that was later set back.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { initI18nForTests } from '../../i18n'
import { lightStrip, openTestDatabase } from '../../storage/database.fixture'
import type { LocalDatabase } from '../../storage/local-database'
import { LocalDeviceRepository } from '../../storage/local-device-repository'
import type { TidroProgram } from '../model/programs/program'
import { wateringProgram } from '../model/programs/program.fixture'
import { MAX_PROGRAM_STARTS } from '../model/programs/program-editing'
import { lastDownloadedProgram } from '../model/programs/program-sync'
import { comingRunDays } from '../model/programs/run-days'
import { createDefaultSettingsSnapshot } from '../model/settings'
import type { TidroRecord } from '../model/watering-record'
import { TidroRepository } from './tidro-repository'

const device = 'valves'
/**
 * Months count from 0, so this is 3 June 2024 in local time. The battery test depends on that
 * date.
 */
const noon = new Date(2024, 5, 3, 12).getTime()

let database: LocalDatabase
let repository: TidroRepository

// The language is set because the tests expect English names such as "Zone 1". The device has to
// be saved before the tests run, as ensureDevice rejects for one that isn't stored.
beforeEach(async () => {
  await initI18nForTests('en')
  database = await openTestDatabase()
  const devices = new LocalDeviceRepository(async () => database)
  await devices.save(lightStrip({ id: device, hardwareId: 'VALVES', kind: 'irrigation-controller' }))
  repository = new TidroRepository(
    async () => database,
    () => noon,
  )
})

/**
 * The slots whose draft differs from the confirmed program or that have no confirmed program, in
 * rising order.
 */
const pendingSlots = async () =>
  (await repository.listPrograms(device))
    .filter((program) => program.hasPendingChanges)
    .map(({ slot }) => slot)

test('a new controller gets its rows once', async () => {
  await repository.ensureDevice(device, 4)
  const zone = (number: number) => ({
    number,
    name: `Zone ${number}`,
    photoPath: null,
    disabled: false,
    selected: false,
    manualDurationSeconds: 300,
    isOpen: false,
    remainingSeconds: 0,
    totalSeconds: 0,
  })
  expect(await repository.listSites(device)).toEqual([1, 2, 3, 4].map(zone))
  // Nothing is confirmed yet, so all four programs are pending although nobody has edited them.
  expect(await repository.listPrograms(device)).toMatchObject(
    ['A', 'B', 'C', 'D'].map((tag) => ({ tag, lastDownloadedAt: null, hasPendingChanges: true })),
  )

  // Differs from the default in several fields, so that a second ensureDevice which wrote the
  // defaults again would be noticed.
  const roses = {
    ...zone(2),
    name: 'Roses',
    photoPath: 'roses.jpg',
    disabled: true,
    manualDurationSeconds: 60,
  }
  await repository.updateSite(device, roses)
  await repository.setShowDisabledSites(device, false)
  await repository.ensureDevice(device, 4)
  expect(await repository.listSites(device)).toEqual([zone(1), roses, zone(3), zone(4)])
  expect(await repository.getShowDisabledSites(device)).toBe(false)
})

test('a change of one thing leaves the rest of a site as it is', async () => {
  await repository.ensureDevice(device, 2)
  // Each update names other fields, and what it doesn't name must stay. A photoPath of null is a
  // change that removes the photo, while leaving it out is none. The last update names nothing to
  // change and has to pass all the same.
  await repository.updateSite(device, { number: 2, name: 'Roses', photoPath: '/rose.jpg' })
  await repository.updateSite(device, { number: 2, disabled: true })
  await repository.updateSite(device, { number: 2, photoPath: null })
  await repository.updateSite(device, { number: 2 })
  const [, site] = await repository.listSites(device)
  expect(site).toMatchObject({ name: 'Roses', photoPath: null, disabled: true })
})

test('a controller that is not stored gets no rows', async () => {
  await expect(repository.ensureDevice('nobody', 1)).rejects.toThrow()
  // The refused call must not leave a preference row behind either.
  const { rows } = await database.execute('SELECT * FROM tidro_device_preferences')
  expect(rows).not.toContainEqual(expect.objectContaining({ device_id: 'nobody' }))
})

test('settings that a full phone couldn’t store give way to those that another part of the app stores later', async () => {
  const read = createDefaultSettingsSnapshot(4)
  // Only the next call of execute fails. Later reads and writes reach the database again.
  vi.spyOn(database, 'execute').mockRejectedValueOnce(new Error('database or disk is full'))
  // The save doesn't reject although the database did, and the same repository still gives the
  // settings back.
  await repository.saveSettings(device, { ...read, seasonAdjustmentAll: 10 }, noon - 1)
  expect(await repository.getSettings(device)).toMatchObject({ seasonAdjustmentAll: 10 })
  // A second repository shares the database but not what the first one holds in memory. Its
  // settings are one millisecond newer, so the first repository must give up its own copy.
  await new TidroRepository(async () => database).saveSettings(
    device,
    { ...read, seasonAdjustmentAll: 20 },
    noon,
  )
  expect(await repository.getSettings(device)).toMatchObject({ seasonAdjustmentAll: 20 })
})

test('settings give way to those read at the same time or later', async () => {
  expect(await repository.getSettings(device)).toBeNull()
  const standby = {
    ...createDefaultSettingsSnapshot(4),
    standby: true,
    confirmedFields: ['standby' as const],
  }
  await repository.saveSettings(device, standby, 2_000)
  // 1_999 is older than the stored 2_000 and changes nothing. The save at exactly 2_000 below does
  // replace, so equal times go to the one that comes last.
  await repository.saveSettings(device, createDefaultSettingsSnapshot(4), 1_999)
  expect(await repository.getSettings(device)).toEqual(standby)
  await repository.saveSettings(device, createDefaultSettingsSnapshot(4), 2_000)
  expect(await repository.getSettings(device)).toEqual({
    ...createDefaultSettingsSnapshot(4),
    confirmedFields: [],
  })

  // The phone's clock is set back.
  await repository.saveSettings(device, createDefaultSettingsSnapshot(4), noon + 3_600_000)
  // The stored time lies an hour ahead of the repository's clock. If plain comparison decided,
  // nothing read within that hour could replace it.
  await repository.saveSettings(device, standby, noon)
  expect(await repository.getSettings(device)).toEqual(standby)
})

describe('programs', () => {
  const programC = wateringProgram({ slot: 3, tag: 'C' })
  // The same slot and tag as programC, but with its only start at 25,200 seconds, which is 07:00.
  const later: TidroProgram = { ...programC, startTimesSeconds: [7 * 3600] }

  test('a confirmation selects its program, unless a later one is stored', async () => {
    await repository.ensureDevice(device, 4)
    await repository.saveProgramConfirmed(device, programC, 2_000)
    expect(await repository.selectedProgramSlot(device)).toBe(3)
    expect(await pendingSlots()).toEqual([1, 2, 4])

    // Moves the selection away from slot 3, so that it would show if the outdated confirmation
    // selected its program again.
    await repository.setSelectedProgramSlot(device, 1)
    // The stored confirmation is of 2_000, so the condition in saveProgramNews leaves the row
    // alone and no row is affected.
    await repository.saveProgramConfirmed(device, later, 1_999)
    expect(await repository.selectedProgramSlot(device)).toBe(1)
    expect((await repository.listPrograms(device))[2]).toEqual({
      ...programC,
      lastDownloadedAt: 2_000,
      hasPendingChanges: false,
    })
  })

  test('after the phone’s clock was set back, what the controller confirms then counts', async () => {
    await repository.saveProgramConfirmed(device, programC, noon + 3_600_000)
    // Program B has the smaller time, yet it must count as the last one, because the time of C
    // lies in the future.
    await repository.saveProgramConfirmed(device, wateringProgram({ slot: 2, tag: 'B' }), noon)
    expect(lastDownloadedProgram(await repository.listConfirmedPrograms(device))?.tag).toBe('B')
    await repository.saveProgramConfirmed(device, later, noon)
    // ensureDevice wasn't called, so only slots 2 and 3 have rows and index 1 is slot 3.
    expect((await repository.listConfirmedPrograms(device))[1]?.startTimesSeconds).toEqual([7 * 3600])
  })

  test('a draft is pending as long as it differs from what the controller runs', async () => {
    await repository.saveProgramConfirmed(device, programC, 2_000)
    // The flag and the time given here contradict what is stored. The list must ignore both, as
    // selectPrograms works them out from the confirmed program.
    await repository.saveProgramDraft(device, { ...later, hasPendingChanges: false, lastDownloadedAt: null })
    expect(await repository.listPrograms(device)).toEqual([
      { ...later, lastDownloadedAt: 2_000, hasPendingChanges: true },
    ])
    // The draft equals the confirmed program again, so it isn't pending whatever its own flag
    // says.
    await repository.saveProgramDraft(device, { ...programC, hasPendingChanges: true })
    expect(await pendingSlots()).toEqual([])
  })

  test('a program that the phone wrote leaves the draft alone, one that it read replaces it', async () => {
    await repository.saveProgramDraft(device, later)
    // With isOwn the draft keeps its 07:00 start while programC becomes the confirmed one, so the
    // two differ and the program is pending.
    await repository.saveProgramConfirmed(device, programC, 2_000, { isOwn: true })
    expect(await repository.listPrograms(device)).toMatchObject([
      { startTimesSeconds: later.startTimesSeconds, lastDownloadedAt: 2_000, hasPendingChanges: true },
    ])
    expect(await repository.listConfirmedPrograms(device)).toMatchObject([
      { startTimesSeconds: programC.startTimesSeconds },
    ])
    // Without isOwn the program was read from the controller and replaces the draft, so no
    // difference is left.
    await repository.saveProgramConfirmed(device, programC, 3_000)
    expect(await pendingSlots()).toEqual([])
  })

  test('reading the program that runs keeps the day from which its intervals are counted', async () => {
    // The list is in slot order, so the last entry is program C even when slot 1 is confirmed too.
    const runsSince = async () => (await repository.listConfirmedPrograms(device)).at(-1)?.lastDownloadedAt
    await repository.saveProgramConfirmed(device, programC, 2_000, { isOwn: true })
    // Reading the program that already runs keeps 2_000, while writing it again at 4_000 starts
    // the count anew.
    await repository.saveProgramConfirmed(device, programC, 3_000)
    expect(await runsSince()).toBe(2_000)
    await repository.saveProgramConfirmed(device, programC, 4_000, { isOwn: true })
    expect(await runsSince()).toBe(4_000)

    // Program 1 takes over in between, so finding C at 6_000 is a new run and not the one from
    // 4_000.
    await repository.saveProgramConfirmed(device, wateringProgram({ slot: 1 }), 5_000, { isOwn: true })
    await repository.saveProgramConfirmed(device, programC, 6_000)
    expect(await runsSince()).toBe(6_000)
  })

  test('intervals count from the date in the garden, wherever the phone goes', async () => {
    // The time zone belongs to the whole process, so it has to be put back even when the test
    // fails.
    onTestFinished(() => void vi.unstubAllEnvs())
    vi.stubEnv('TZ', 'Europe/Madrid')
    const program = { ...programC, parameters: { ...programC.parameters, repeatMode: 2 as const } }
    // Read as Madrid time, this is 23:00 UTC on 2 May, which is 19:00 on 2 May in New York. A day
    // worked out only when reading would therefore be 2 May instead of 3 May.
    const takenAt = new Date('2027-05-03T01:00').getTime()
    await repository.saveProgramConfirmed(device, program, takenAt, { isOwn: true })
    vi.stubEnv('TZ', 'America/New_York')
    expect(await repository.listConfirmedPrograms(device)).toMatchObject([{ intervalsFrom: '2027-05-03' }])
  })

  test('intervals count from the day that the controller tells, also when the same program is taken anew', async () => {
    const everyThirdDay = wateringProgram({ parameters: { repeatMode: 2, intervalDays: 2 } })
    // Both rounds save the same program at the same time, and only the day from which it counts
    // differs. The second day has to win.
    for (const intervalsFrom of ['2026-03-01', '2026-03-02']) {
      await repository.saveRunningProgram(device, { ...everyThirdDay, intervalsFrom }, noon)
    }
    const [running = everyThirdDay] = await repository.listConfirmedPrograms(device)
    const days = [...comingRunDays(running, new Date(2026, 2, 3).getTime(), 6)]
    // Two days lie between runs, so counting from 2 March gives 2, 5 and 8 March. The six days
    // from 3 March hold the 5th and the 8th. Counting from 1 March would give the 4th and the 7th.
    expect(days.map((day) => day.getDate())).toEqual([5, 8])
  })

  test('what is found running selects itself, unless a plan is selected or it is no news', async () => {
    await repository.ensureDevice(device, 4)
    await repository.saveRunningProgram(device, programC, 2_000)
    expect(await repository.selectedProgramSlot(device)).toBe(3)
    // The user goes back to slot 1, and finding the same program C once more must not undo that.
    await repository.setSelectedProgramSlot(device, 1)
    await repository.saveRunningProgram(device, programC, 3_000)
    expect(await repository.selectedProgramSlot(device)).toBe(1)

    // Slot 1 now holds a draft of its own. Even a changed program C, which is news, leaves the
    // selection there, though it does replace the draft of C.
    await repository.saveProgramDraft(device, wateringProgram({ slot: 1 }))
    await repository.saveRunningProgram(device, later, 4_000)
    expect(await repository.selectedProgramSlot(device)).toBe(1)
    expect((await repository.listPrograms(device))[2]).toMatchObject({
      startTimesSeconds: later.startTimesSeconds,
      hasPendingChanges: false,
    })
    // That nothing runs is reported for a moment before the confirmation of 4_000, so it is
    // ignored. The same report at 5_000 removes every confirmation, and with none left all four
    // drafts are pending.
    await repository.saveRunningProgram(device, null, 3_999)
    expect(await repository.listConfirmedPrograms(device)).toHaveLength(1)
    await repository.saveRunningProgram(device, null, 5_000)
    expect(await pendingSlots()).toEqual([1, 2, 3, 4])
  })

  // In each case `stays` tells whether the draft of program C outlives another phone's version of
  // it. Only a program that was merely read and ran until then gives way.
  test.each([
    {
      what: 'one that this phone wrote, and that ran until now',
      isOwn: true,
      runsAnother: false,
      stays: true,
    },
    { what: 'one that this phone wrote before another', isOwn: true, runsAnother: true, stays: true },
    { what: 'one that was read before another came', isOwn: false, runsAnother: true, stays: true },
    { what: 'one that was only read, and ran until now', isOwn: false, runsAnother: false, stays: false },
  ])('when another phone writes its own program C, $what stays: $stays', async (before) => {
    await repository.ensureDevice(device, 4)
    await repository.saveProgramDraft(device, programC)
    await repository.saveProgramConfirmed(device, programC, 2_000, { isOwn: before.isOwn })
    // Read once more, it's still the same.
    await repository.saveProgramConfirmed(device, programC, 2_500)
    // Another program runs at 3_000, so C is no longer the running one when its new version
    // arrives.
    if (before.runsAnother) await repository.saveRunningProgram(device, wateringProgram({ slot: 1 }), 3_000)
    await repository.saveRunningProgram(device, later, 4_000)
    // A draft that stays is programC while the controller runs `later`, so it is pending. One that
    // gives way equals what runs and isn't.
    const { startTimesSeconds } = before.stays ? programC : later
    expect((await repository.listPrograms(device))[2]).toMatchObject({
      startTimesSeconds,
      hasPendingChanges: before.stays,
    })
    // Whatever becomes of the draft, the confirmed program is the one that the other phone wrote.
    const running = lastDownloadedProgram(await repository.listConfirmedPrograms(device))
    expect(running).toMatchObject({ tag: 'C', startTimesSeconds: later.startTimesSeconds })
  })

  test('a stored program with more starts than a controller takes is none, and nothing before it runs', async () => {
    // One start more than allowed, a minute apart: 0, 60, 120 and so on, so only their number is
    // wrong.
    const startTimesSeconds = Array.from({ length: MAX_PROGRAM_STARTS + 1 }, (_, minute) => minute * 60)
    await repository.saveProgramConfirmed(device, programC, 2_000)
    await repository.saveProgramConfirmed(
      device,
      wateringProgram({ slot: 2, tag: 'B', startTimesSeconds }),
      3_000,
    )
    // The unusable program was confirmed at 3_000. Program C from 2_000 is older, so confirmedIn
    // drops it as well.
    expect(await repository.listConfirmedPrograms(device)).toEqual([])
    // Slot 2 has no readable draft and falls back to the empty program B. Slot 3 still has its
    // draft, but no confirmation that counts.
    expect(await repository.listPrograms(device)).toMatchObject([
      { slot: 2, tag: 'B', startTimesSeconds: [], lastDownloadedAt: null, hasPendingChanges: true },
      { slot: 3, startTimesSeconds: programC.startTimesSeconds, lastDownloadedAt: null },
    ])
    // 4_000 is later than the unusable confirmation, so C counts again although the spoiled row of
    // slot 2 is still there.
    await repository.saveProgramConfirmed(device, programC, 4_000)
    expect(await repository.listConfirmedPrograms(device)).toMatchObject([{ slot: 3 }])
  })

  test('a backup brings back drafts and the selection', async () => {
    await repository.saveProgramConfirmed(device, programC, 2_000)
    const owner = { accountId: 'account', yardId: 'yard', model: 'RQ164TN' }
    const programs = await repository.listPrograms(device)
    const spring = await repository.createBackup({
      ...owner,
      name: 'Spring',
      selectedProgramSlot: 3,
      programs,
    })
    const other = await repository.createBackup({
      ...owner,
      name: 'Other',
      selectedProgramSlot: null,
      programs,
    })
    // Belongs to another yard and must not turn up in the list below.
    await repository.createBackup({ ...owner, yardId: 'far', name: 'Far', selectedProgramSlot: 1, programs })
    expect(spring.id).toMatch(/^tidro-backup-/)
    // The backup made last comes first, though the clock stands still.
    expect(await repository.listBackups('account', 'yard', 'RQ164TN')).toEqual([other, spring])
    expect(await repository.listBackups('account', 'yard', 'RQ162TN')).toEqual([])

    await repository.saveProgramDraft(device, later)
    await repository.setSelectedProgramSlot(device, 2)
    // This backup holds programC as it was confirmed, so importing it removes the difference. It
    // has no selection of its own, and slot 2 stays selected.
    await repository.importBackup(device, other)
    expect(await pendingSlots()).toEqual([])
    expect(await repository.selectedProgramSlot(device)).toBe(2)
    // The 07:00 start differs from the confirmed program, so slot 3 is pending, and the backup's
    // own selection takes effect.
    await repository.importBackup(device, { ...spring, programs: [later] })
    expect(await pendingSlots()).toEqual([3])
    expect(await repository.selectedProgramSlot(device)).toBe(3)
  })

  // Slots run from 1 to 4, so these two lie just outside on either side.
  test.each([0, 5])('a stored selection of %i means program 1', async (slot) => {
    await repository.ensureDevice(device, 1)
    await database.execute('UPDATE tidro_device_preferences SET selected_program_slot = ?', [slot])
    expect(await repository.selectedProgramSlot(device)).toBe(1)
  })
})

describe('records', () => {
  const record = (startedAtSeconds: number, changes: Partial<TidroRecord> = {}): TidroRecord => ({
    deviceId: 'ignored',
    siteNumber: 1,
    mode: 0,
    resultCode: 0,
    startedAtSeconds,
    durationSeconds: 60,
    ...changes,
  })
  const starts = (records: TidroRecord[]) => records.map((entry) => entry.startedAtSeconds)

  test('counts every watering once', async () => {
    const records = Array.from({ length: 250 }, (_, index) => record(index))
    // 251 records with one double need three batches of up to 100 and count as 250.
    expect(await repository.importRecords(device, [...records, record(0)])).toBe(250)
    expect(await repository.importRecords(device, records)).toBe(0)
    // In SQL two NULLs don't count as equal in a unique index, so records without a site need a
    // check of their own.
    const withoutSite = record(0, { siteNumber: null })
    // The double is dropped, which leaves one record without a site and the one of second 300.
    // With the 250 from before, that makes the 252 below.
    expect(await repository.importRecords(device, [withoutSite, withoutSite, record(300)])).toBe(2)
    expect(await repository.importRecords(device, [withoutSite])).toBe(0)

    const stored = await repository.listRecords(device)
    expect(stored).toHaveLength(252)
    expect(stored[0]).toMatchObject({ deviceId: device, startedAtSeconds: 300 })
    await repository.clearLocalRecords(device)
    expect(await repository.listRecords(device)).toEqual([])
  })

  test('stores all records or none', async () => {
    // A record without a mode can't be stored. It comes after 150 good ones, beyond the first
    // batch of 100, so rows that were already inserted have to disappear again.
    const broken = record(2, { mode: null as unknown as number })
    const records = [...Array.from({ length: 150 }, (_, index) => record(index)), broken]
    await expect(repository.importRecords(device, records)).rejects.toThrow()
    expect(await repository.listRecords(device)).toEqual([])
  })

  test('pages go on where the last one ended, also among records of one second', async () => {
    // Three records share second 2, so the first page ends in the middle of them and the cursor
    // needs the id to go on.
    const records = [record(1), record(2, { siteNumber: 2 }), record(2), record(2, { mode: 1 }), record(3)]
    await repository.importRecords(device, records)
    const all = await repository.listRecords(device)

    // The limit is cut to 2. The pages then hold the seconds 3 and 2, 2 and 2, and finally 1.
    const first = await repository.listRecordPage(device, { limit: 2.9 })
    const second = await repository.listRecordPage(device, { limit: 2, cursor: first.nextCursor })
    const third = await repository.listRecordPage(device, { limit: 1, cursor: second.nextCursor })
    expect([...first.records, ...second.records, ...third.records]).toEqual(all)
    expect(starts(all)).toEqual([3, 2, 2, 2, 1])
    // The last query looks for two records and finds one, so no page follows.
    expect(third.nextCursor).toBeNull()

    expect((await repository.listRecordPage(device, { limit: 0 })).records).toHaveLength(1)
    // Leaves out the record of site 2 and the one with mode 1, so one record of second 2 remains.
    expect(starts((await repository.listRecordPage(device, { siteNumber: 1, mode: 0 })).records)).toEqual([
      3, 2, 1,
    ])
  })

  test('a page holds 100 records, at most 500', async () => {
    await repository.importRecords(
      device,
      Array.from({ length: 501 }, (_, index) => record(index)),
    )
    expect((await repository.listRecordPage(device)).records).toHaveLength(100)
    expect((await repository.listRecordPage(device, { limit: 1_000 })).records).toHaveLength(500)
  })
})

test('findings belong to the firmware that showed them', async () => {
  const unknown = {
    passwordReadback: null,
    settingsReadback: null,
    programReadback: null,
    stableIdentity: null,
  }
  // Each update leaves out the finding of the other. Both must be there afterwards, whichever is
  // stored first.
  await Promise.all([
    repository.updateProtocolCapability(device, '01.02', { settingsReadback: true }),
    repository.updateProtocolCapability(device, '01.02', { programReadback: false }),
  ])
  expect(await repository.getProtocolCapabilities(device, '01.02')).toEqual({
    ...unknown,
    firmwareVersion: '01.02',
    settingsReadback: true,
    programReadback: false,
  })
  // Versions are compared exactly, so a trailing space makes it a different one without findings.
  expect(await repository.getProtocolCapabilities(device, '01.02 ')).toEqual({
    ...unknown,
    firmwareVersion: '01.02 ',
  })

  // An explicit null takes a finding back, while programReadback, which isn't named, stays false.
  // The update with a blank version stores nothing.
  await repository.updateProtocolCapability(device, '01.02', { settingsReadback: null })
  await repository.updateProtocolCapability(device, ' ', { passwordReadback: true })
  expect(await repository.getProtocolCapabilities(device, '01.02')).toMatchObject({
    ...unknown,
    programReadback: false,
  })
  await repository.updateProtocolCapability(device, '01.03', { passwordReadback: true })
  // programReadback was false under 01.02 and is unknown again, as nothing is carried over to new
  // firmware.
  expect(await repository.getProtocolCapabilities(device, '01.03')).toMatchObject({
    ...unknown,
    passwordReadback: true,
  })
})

test('keeps a valid battery reminder and reads no other', async () => {
  expect(await repository.getShowDisabledSites(device)).toBe(true)
  expect(await repository.getBatteryReminder(device)).toEqual({ lifeMonths: null, replacedOn: null })

  // The date is the very day at which the clock stands, which is still allowed. The day after it
  // is refused, and the stored reminder stays.
  const reminder = { lifeMonths: 12, replacedOn: '2024-06-03' }
  await repository.updateBatteryReminder(device, reminder)
  await expect(
    repository.updateBatteryReminder(device, { ...reminder, replacedOn: '2024-06-04' }),
  ).rejects.toThrow('battery_replacement_date_future')
  expect(await repository.getBatteryReminder(device)).toEqual(reminder)

  // SQL gets past the checks made on writing, so reading has to refuse these values itself.
  // February has no 30th day.
  await database.execute(
    `UPDATE tidro_device_preferences SET battery_life_months = 61, battery_replaced_on = '2024-02-30'`,
  )
  expect(await repository.getBatteryReminder(device)).toEqual({ lifeMonths: null, replacedOn: null })
})

test('spoiled texts count as never stored, and leave the rest', async () => {
  await repository.ensureDevice(device, 4)
  await repository.saveSettings(device, createDefaultSettingsSnapshot(4))
  const backup = {
    accountId: 'account',
    yardId: 'yard',
    model: 'RQ164TN',
    selectedProgramSlot: null,
    programs: [],
  }
  const kept = await repository.createBackup({ ...backup, name: 'Summer' })
  await repository.createBackup({ ...backup, name: 'Winter' })
  const programs = await repository.listPrograms(device)
  // A lone bracket isn't complete JSON, so none of these three texts can be parsed.
  await database.execute(`UPDATE tidro_settings SET payload_json = '{'`)
  await database.execute(`UPDATE tidro_programs SET payload_json = '{' WHERE slot = 2`)
  await database.execute(`UPDATE tidro_program_backups SET payload_json = '[' WHERE name = 'Winter'`)

  expect(await repository.getSettings(device)).toBeNull()
  // Slot 2 was never edited, so the empty program that replaces its lost draft equals what was
  // listed before.
  expect(await repository.listPrograms(device)).toEqual(programs)
  // Only the spoiled backup is missing from the list, and the other one is read in full.
  expect(await repository.listBackups('account', 'yard', 'RQ164TN')).toEqual([kept])
})
