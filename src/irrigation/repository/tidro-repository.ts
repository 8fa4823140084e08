// What the phone keeps of its irrigation controllers. Sessions and screens write as things happen, so older
// news may arrive late: the times of reading and confirming decide what stays.

import { tx } from '../../i18n'
import { trueNow } from '../../platform/clock'
import type { SqlExecutor, SqlRow, SqlValue } from '../../platform/sqlite'
import { getLocalDatabase, type LocalDatabaseProvider } from '../../storage/local-database'
import { createLocalId } from '../../storage/local-ids'
import { parseStored } from '../../storage/stored-json'
import {
  normalizeBatteryLifeMonths,
  type TidroBatteryReminder,
  validateBatteryReminderSettings,
} from '../model/battery-reminder'
import { localCalendarDate, normalizeCalendarDate } from '../model/calendar-date'
import {
  createDefaultPrograms,
  isProgramSlot,
  isSameProgram,
  type TidroProgram,
  type TidroProgramBackup,
  type TidroProgramSlot,
} from '../model/programs/program'
import { isKnownToRun, isTouched, lastDownloadedProgram } from '../model/programs/program-sync'
import { DEFAULT_MANUAL_DURATION_SECONDS, type TidroSettingsSnapshot } from '../model/settings'
import type { TidroSite } from '../model/site'
import type { TidroRecord, TidroRecordPage } from '../model/watering-record'
import {
  type ProgramNews,
  saveProgramNews,
  selectConfirmedPrograms,
  selectPrograms,
  upsertDraft,
} from './program-rows'
import {
  type ProtocolReadbacks,
  type StoredProtocolCapabilities,
  selectProtocolCapabilities,
  upsertProtocolCapabilities,
} from './protocol-capability-rows'
import { insertRecords, type RecordPageOptions, selectRecordPage, selectRecords } from './record-rows'
import { readPrograms, readSettings } from './stored-values'
import { createUnstoredNews } from './unstored-news'

/**
 * `createBackup` makes the id and the time itself. Account and yard are stored only to find the
 * backup again in `listBackups`, and aren't part of what comes back.
 */
export type TidroProgramBackupInput = Omit<TidroProgramBackup, 'id' | 'createdAt'> & {
  accountId: string
  yardId: string
}

/** One site's number, with what is to change of it. */
export type TidroSiteChanges = Pick<TidroSite, 'number'> &
  Partial<Pick<TidroSite, 'name' | 'photoPath' | 'disabled' | 'manualDurationSeconds'>>

/** Devices are named by their local id. */
export class TidroRepository {
  /**
   * The provider is asked anew for each operation, so making a repository opens nothing yet.
   */
  readonly #database: LocalDatabaseProvider
  readonly #now: () => number
  /**
   * These three hold what a write couldn't store, and the reads below lay it over the rows.
   * Settings and programs are kept by device id, sites by `siteKey`. They belong to this instance:
   * another repository on the same database doesn't see them.
   */
  readonly #unstoredSettings = createUnstoredNews<{ settings: TidroSettingsSnapshot; readAt: number }>()
  readonly #unstoredPrograms = createUnstoredNews<ProgramNews>()
  readonly #unstoredSites = createUnstoredNews<TidroSiteChanges>()

  constructor(databaseProvider: LocalDatabaseProvider = getLocalDatabase, now = trueNow) {
    this.#database = databaseProvider
    this.#now = now
  }

  /** Gives a controller the rows that it lacks. */
  async ensureDevice(deviceId: string, channelCount: number) {
    const database = await this.#database()
    // May run again for a controller that is already known: each insert skips a row that exists,
    // so names, durations and programs that were changed since stay.
    await database.transaction(async (transaction) => {
      await transaction.execute(
        'INSERT INTO tidro_device_preferences (device_id) VALUES (?) ON CONFLICT DO NOTHING',
        [deviceId],
      )
      // Sites are numbered from 1, so a `channelCount` of 4 gives sites 1 to 4. A smaller count
      // later removes none of the rows.
      for (let siteNumber = 1; siteNumber <= channelCount; siteNumber++) {
        await transaction.execute(
          `INSERT INTO tidro_sites (device_id, site_number, name, manual_duration_seconds) VALUES (?, ?, ?, ?)
          ON CONFLICT DO NOTHING`,
          [deviceId, siteNumber, tx('tidro.zoneN', { n: siteNumber }), DEFAULT_MANUAL_DURATION_SECONDS],
        )
      }
      // These rows hold payloads only. No time of confirming is written, since the controller has
      // told nothing about them yet.
      for (const program of createDefaultPrograms()) {
        await transaction.execute(
          'INSERT INTO tidro_programs (device_id, slot, payload_json) VALUES (?, ?, ?) ON CONFLICT DO NOTHING',
          [deviceId, program.slot, JSON.stringify(program)],
        )
      }
    })
  }

  /** Null when the controller's settings were never read, or can't be read from this phone any more. */
  async getSettings(deviceId: string): Promise<TidroSettingsSnapshot | null> {
    const {
      rows: [row],
    } = await this.#execute(
      'SELECT payload_json, confirmed_fields_json, read_at FROM tidro_settings WHERE device_id = ?',
      [deviceId],
    )
    const unstored = this.#unstoredSettings.get(deviceId)
    // Held settings win when they were read no earlier than the stored ones, ties included. A
    // missing row counts as read at 0. With 700 held and 500 stored the held ones are given; with
    // 900 stored the row is.
    if (unstored && unstored.readAt >= Number(row?.read_at ?? 0)) return unstored.settings
    const settings = readSettings(row?.payload_json)
    const confirmedFields = parseStored(row?.confirmed_fields_json)
    // Unreadable settings give null as a whole, whereas an unreadable list of confirmed fields
    // only becomes an empty one, so that nothing counts as confirmed.
    return settings && { ...settings, confirmedFields: Array.isArray(confirmedFields) ? confirmedFields : [] }
  }

  /** Changes nothing when the stored settings were read later, unless the phone's clock was set back since. */
  async saveSettings(deviceId: string, settings: TidroSettingsSnapshot, readAt = this.#now()) {
    // Turned into JSON before the news is named, so settings that can't be written that way reject
    // the call instead of being held in memory.
    const payload = JSON.stringify(settings)
    await this.#unstoredSettings.store(deviceId, (name) => {
      name({ settings, readAt })
      // The last parameter is the time now, not `readAt`. With 500 stored and now at 1000,
      // settings read at 400 change nothing. With 5000 stored, a time that hasn't come yet, they
      // replace the row. A skipped update is no error, so the caller isn't told.
      return this.#execute(
        `INSERT INTO tidro_settings (device_id, payload_json, confirmed_fields_json, read_at) VALUES (?, ?, ?, ?)
        ON CONFLICT (device_id) DO UPDATE SET
          payload_json = excluded.payload_json,
          confirmed_fields_json = excluded.confirmed_fields_json,
          read_at = excluded.read_at
        WHERE excluded.read_at >= tidro_settings.read_at OR tidro_settings.read_at > ?`,
        [deviceId, payload, JSON.stringify(settings.confirmedFields ?? []), readAt, this.#now()],
      )
    })
  }

  async listSites(deviceId: string): Promise<TidroSite[]> {
    const { rows } = await this.#execute(
      `SELECT site_number, name, photo_path, disabled, manual_duration_seconds FROM tidro_sites
      WHERE device_id = ? ORDER BY site_number`,
      [deviceId],
    )
    // Selection and the running state aren't stored, so each listing starts them at rest. The held
    // changes are spread last, because they have to override the columns that they couldn't be
    // written to.
    return rows.map((row) => ({
      number: Number(row.site_number),
      name: String(row.name),
      photoPath: row.photo_path === null ? null : String(row.photo_path),
      disabled: row.disabled === 1,
      selected: false,
      manualDurationSeconds: Number(row.manual_duration_seconds),
      isOpen: false,
      remainingSeconds: 0,
      totalSeconds: 0,
      ...this.#unstoredSites.get(siteKey(deviceId, Number(row.site_number))),
    }))
  }

  /** For what the controller has taken. */
  async confirmSite(deviceId: string, changes: TidroSiteChanges) {
    const key = siteKey(deviceId, changes.number)
    await this.#unstoredSites.store(key, (name) => {
      // Names the earlier held fields together with the new ones, since a failed write replaces
      // the held entry as a whole. If a name was held and `disabled` comes now, both are kept.
      // After naming, a failure of `updateSite` is absorbed and this call still resolves.
      name({ ...this.#unstoredSites.get(key), ...changes })
      return this.updateSite(deviceId, changes)
    })
  }

  /** Stores the fields that are given, and what there was no room for before. */
  async updateSite(deviceId: string, given: TidroSiteChanges) {
    const key = siteKey(deviceId, given.number)
    // Given fields win over held ones. Called directly, this method rejects when the write fails
    // and holds nothing new; only `confirmSite` remembers what couldn't be stored.
    const { number, ...changes } = { ...this.#unstoredSites.get(key), ...given }
    // Undefined means "not given" and leaves the column alone, while a null `photoPath` is a value
    // and clears the photo. `disabled` becomes 0 or 1, which `listSites` compares with 1.
    const values: [string, SqlValue | undefined][] = [
      ['name', changes.name],
      ['photo_path', changes.photoPath],
      ['disabled', changes.disabled === undefined ? undefined : Number(changes.disabled)],
      ['manual_duration_seconds', changes.manualDurationSeconds],
    ]
    const stored = values.filter((entry): entry is [string, SqlValue] => entry[1] !== undefined)
    // Without a field the SET list would be empty, which isn't valid SQL.
    if (stored.length === 0) return
    // Column names come from the fixed list above, and values are bound. A new name with
    // `disabled` gives `SET name = ?, disabled = ?`, followed by the device and the site number in
    // the order of the placeholders.
    await this.#execute(
      `UPDATE tidro_sites SET ${stored.map(([column]) => `${column} = ?`).join(', ')}
      WHERE device_id = ? AND site_number = ?`,
      [...stored.map(([, value]) => value), deviceId, number],
    )
    // Only after the write succeeded: the held fields are in the row now. Left in memory, they
    // would go on covering later changes in `listSites`.
    this.#unstoredSites.forget(key)
  }

  async getShowDisabledSites(deviceId: string): Promise<boolean> {
    const preferences = await this.#selectPreferences(deviceId)
    // Disabled sites are shown until a stored preference says otherwise, also for a device without
    // a row.
    return !preferences || preferences.show_disabled_sites === 1
  }

  async setShowDisabledSites(deviceId: string, show: boolean) {
    await savePreferences(await this.#database(), deviceId, { show_disabled_sites: Number(show) })
  }

  async listPrograms(deviceId: string): Promise<TidroProgram[]> {
    // The held news goes along, so that a program which couldn't be stored still counts in the
    // list.
    return selectPrograms(await this.#database(), deviceId, this.#unstoredPrograms.get(deviceId))
  }

  /** As the controller last confirmed them. A program that it never had is missing. */
  async listConfirmedPrograms(deviceId: string): Promise<TidroProgram[]> {
    return selectConfirmedPrograms(await this.#database(), deviceId, this.#unstoredPrograms.get(deviceId))
  }

  async saveProgramDraft(deviceId: string, program: TidroProgram) {
    // A draft is the phone's own and not news from the controller, so a failed write reaches the
    // caller and nothing is held.
    await upsertDraft(await this.#database(), deviceId, program)
  }

  /**
   * Also selects the program. Changes nothing when the controller confirmed the stored one later. `isOwn`: the phone wrote
   * it, so the draft stays, which may have changed since. A program that was only read, and runs already, keeps its time:
   * the controller goes on counting its intervals from there.
   */
  async saveProgramConfirmed(
    deviceId: string,
    program: TidroProgram,
    lastDownloadedAt = this.#now(),
    { isOwn = false } = {},
  ) {
    await this.#learnProgram(deviceId, lastDownloadedAt, async (transaction, running, keep) => {
      // Only a program that was read can turn out to run already. One that the phone wrote starts
      // anew, even when its content is the same.
      const runsAlready = !isOwn && running !== null && isSameProgram(running, program)
      const runsSince = (runsAlready && running.lastDownloadedAt) || lastDownloadedAt
      // The earlier time wins. A program running since 1000 and read again at 5000 keeps 1000; if
      // 5000 was stored and an older reading from 1000 arrives late, 1000 is taken. A running
      // program without a time falls back to that of the reading.
      const takenAt = Math.min(runsSince, lastDownloadedAt)
      // A repeated reading tells nothing new about the first day or about who wrote the program,
      // so both are carried over. For a program not seen running before, the day is unknown and it
      // counts as a copy.
      const { intervalsFrom, isCopied } = runsAlready ? running : { intervalsFrom: null, isCopied: true }
      // Clearing `intervalsFrom` is what lets `withKnownDay` fill in the date, as it leaves a
      // given day alone. Outside repeat mode 2 the field stays undefined.
      const taken = isOwn
        ? // A draft may still tell of an earlier day. Kept is the date, which stays the same wherever the phone goes.
          withKnownDay({ ...program, intervalsFrom: undefined, isCopied: false }, localCalendarDate(takenAt))
        : { ...withKnownDay(program, intervalsFrom), isCopied }
      const isNewer = await keep({ program: taken, lastDownloadedAt: takenAt, keepsDraft: isOwn })
      // News that was outdated must not move the selection either. It shares the transaction, so
      // program and selection change together.
      if (isNewer) await savePreferences(transaction, deviceId, { selected_program_slot: program.slot })
    })
  }

  /**
   * What the controller told that it runs, null for nothing, although nobody asked to have it here. It holds one program
   * only, so whatever else stands on this phone stays, and so does its selection. A mere copy of what ran until now follows.
   */
  async saveRunningProgram(deviceId: string, program: TidroProgram | null, readAt = this.#now()) {
    await this.#learnProgram(deviceId, readAt, async (transaction, running, keep) => {
      // Nothing runs, so there is no slot to select and no draft to replace. The news is still
      // kept, with its time.
      if (!program) return void (await keep({ program, lastDownloadedAt: readAt, keepsDraft: true }))
      // Leaves before `keep`, so program, draft and selection stay untouched.
      if (isKnownToRun(program, running)) return
      // Drafts are read before `keep` changes the rows: the checks below are about what stood here
      // until now. Untouched ones are no one's work and don't count.
      const drafts = (await selectPrograms(transaction, deviceId)).filter(isTouched)
      const ranUntilNow = (draft: TidroProgram) => running !== null && isSameProgram(draft, running)
      const draft = drafts.find(({ slot }) => slot === program.slot)
      // A touched draft in the told slot stays, unless it is just what ran until now and was
      // itself copied from the controller. If slot 2 held such a copy, it follows the news. If the
      // phone wrote it, or it was changed since, it stays.
      const staysHere = draft !== undefined && !(ranUntilNow(draft) && running?.isCopied)
      // The reading doesn't tell on which day the intervals began, hence null. The program is
      // marked as a copy only when the draft follows it, which decides in turn whether the next
      // news may replace that draft.
      const told = { ...withKnownDay(program, null), isCopied: !staysHere }
      const isNewer = await keep({ program: told, lastDownloadedAt: readAt, keepsDraft: staysHere })
      const selected = (await selectPreferences(transaction, deviceId))?.selected_program_slot
      // A plan is a touched draft that differs from what ran. With such a plan selected in slot 1,
      // news of slot 3 leaves slot 1 selected. If slot 1 held just what ran, the selection moves
      // on to 3.
      const isPlanSelected = drafts.some((other) => other.slot === selected && !ranUntilNow(other))
      if (isNewer && !isPlanSelected) {
        await savePreferences(transaction, deviceId, { selected_program_slot: program.slot })
      }
    })
  }

  /**
   * The common path for news about programs. It looks up what ran before, lets `learn` judge the
   * news against that, and stores it, all in one transaction so that no other write comes between
   * judging and storing. `learn` may return without calling `keep`, and then no news is named.
   */
  async #learnProgram(
    deviceId: string,
    toldAt: number,
    learn: (
      transaction: SqlExecutor,
      running: TidroProgram | null,
      keep: (news: ProgramNews) => Promise<boolean>,
    ) => Promise<void>,
  ) {
    const database = await this.#database()
    await this.#unstoredPrograms.store(deviceId, (name) =>
      database.transaction(async (transaction) => {
        // Has to come before `learn`, because it also corrects the stored times that the news is
        // weighed against.
        const running = await this.#runningProgram(transaction, deviceId, toldAt)
        await learn(transaction, running, (news) => {
          // Named before the write. If saving fails from here on, the news is held in memory and
          // the call resolves; a failure before this point rejects it.
          name(news)
          return saveProgramNews(transaction, deviceId, news)
        })
      }),
    )
  }

  /**
   * Besides looking up the program, this changes rows, so it belongs in the transaction of the
   * news. Times after now are set to just before the news: with now and the news at 1000, a stored
   * 5000 becomes 999. Otherwise the news would look older than a time that hasn't come yet and be
   * dropped. Programs never confirmed have no time and don't match.
   */
  async #runningProgram(transaction: SqlExecutor, deviceId: string, newsFrom: number) {
    // What was confirmed after now is from before the phone's clock was set back.
    await transaction.execute(
      'UPDATE tidro_programs SET last_downloaded_at = ? WHERE device_id = ? AND last_downloaded_at > ?',
      [newsFrom - 1, deviceId, this.#now()],
    )
    return lastDownloadedProgram(await selectConfirmedPrograms(transaction, deviceId))
  }

  async selectedProgramSlot(deviceId: string): Promise<TidroProgramSlot> {
    const slot = (await this.#selectPreferences(deviceId))?.selected_program_slot
    // Slot 1 is the answer when there is no row or the column holds no valid slot.
    return isProgramSlot(slot) ? slot : 1
  }

  async setSelectedProgramSlot(deviceId: string, slot: TidroProgramSlot) {
    await savePreferences(await this.#database(), deviceId, { selected_program_slot: slot })
  }

  async createBackup(input: TidroProgramBackupInput): Promise<TidroProgramBackup> {
    const { accountId, yardId, name, model, selectedProgramSlot } = input
    const createdAt = this.#now()
    const id = createLocalId('tidro-backup', createdAt)
    // Serialised once, for the row and for the result alike.
    const programsJson = JSON.stringify(input.programs)
    // A backup without a selection is written as 0. On the way back, `listBackups` gives null for
    // whatever isn't a program slot.
    await this.#execute(
      `INSERT INTO tidro_program_backups (
        id, account_id, yard_id, name, model, selected_program_slot, payload_json, created_at
      ) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      [id, accountId, yardId, name, model, selectedProgramSlot ?? 0, programsJson, createdAt],
    )
    // Parsing the stored text again gives the caller programs of their own: later changes to
    // `input.programs` don't reach the returned backup, and it holds what a later listing would
    // read.
    return { id, name, model, selectedProgramSlot, programs: JSON.parse(programsJson), createdAt }
  }

  /** Newest first, without those that can't be read any more. */
  async listBackups(accountId: string, yardId: string, model: string): Promise<TidroProgramBackup[]> {
    // Two backups made at the same time are ordered by `rowid`, so that the one inserted last
    // comes first.
    const { rows } = await this.#execute(
      `SELECT id, name, model, selected_program_slot, payload_json, created_at FROM tidro_program_backups
      WHERE account_id = ? AND yard_id = ? AND model = ? ORDER BY created_at DESC, rowid DESC`,
      [accountId, yardId, model],
    )
    return rows.flatMap((row) => {
      const programs = readPrograms(row.payload_json)
      // An empty list is flattened away, so one unreadable backup drops out without failing the
      // others.
      if (!programs) return []
      return {
        id: String(row.id),
        name: String(row.name),
        model: String(row.model),
        selectedProgramSlot: isProgramSlot(row.selected_program_slot) ? row.selected_program_slot : null,
        programs,
        createdAt: Number(row.created_at),
      }
    })
  }

  /** The backup's programs become drafts; what the controller confirmed stays known. */
  async importBackup(deviceId: string, backup: TidroProgramBackup) {
    const database = await this.#database()
    // One transaction for all programs and the selection, so a failure halfway doesn't leave a
    // mixture of the old plan and the backup.
    await database.transaction(async (transaction) => {
      for (const program of backup.programs) {
        // Marked as pending whatever the backup says, since the controller hasn't taken these
        // drafts. Slots that the backup lacks keep theirs.
        await upsertDraft(transaction, deviceId, { ...program, hasPendingChanges: true })
      }
      // A backup without a selection leaves the one on this phone as it is.
      if (backup.selectedProgramSlot !== null) {
        await savePreferences(transaction, deviceId, { selected_program_slot: backup.selectedProgramSlot })
      }
    })
  }

  /** Gives the number of records that were not stored yet. */
  async importRecords(deviceId: string, records: readonly TidroRecord[]): Promise<number> {
    const database = await this.#database()
    // The time passed along is that of the import, not of the watering.
    return insertRecords(database, deviceId, records, this.#now())
  }

  async countRecords(deviceId: string): Promise<number> {
    const query = 'SELECT COUNT(*) AS count FROM tidro_records WHERE device_id = ?'
    const { rows } = await this.#execute(query, [deviceId])
    // COUNT gives a row even when nothing matches, so a device without records yields 0.
    return Number(rows[0]?.count)
  }

  /** Newest first. */
  async listRecords(deviceId: string): Promise<TidroRecord[]> {
    return selectRecords(await this.#database(), 'device_id = ?', [deviceId])
  }

  async listRecordPage(deviceId: string, options: RecordPageOptions = {}): Promise<TidroRecordPage> {
    return selectRecordPage(await this.#database(), deviceId, options)
  }

  async clearLocalRecords(deviceId: string) {
    // Removes the phone's rows only; nothing is sent to the controller.
    await this.#execute('DELETE FROM tidro_records WHERE device_id = ?', [deviceId])
  }

  /** What was learned under another firmware doesn't count. */
  async getProtocolCapabilities(
    deviceId: string,
    firmwareVersion: string,
  ): Promise<StoredProtocolCapabilities> {
    return selectProtocolCapabilities(await this.#database(), deviceId, firmwareVersion)
  }

  async updateProtocolCapability(
    deviceId: string,
    firmwareVersion: string,
    changes: Partial<ProtocolReadbacks>,
  ) {
    const database = await this.#database()
    // Only the given readbacks are passed on, with the firmware version they were seen under and
    // the time of learning.
    await upsertProtocolCapabilities(database, deviceId, firmwareVersion, changes, this.#now())
  }

  async updateBatteryReminder(deviceId: string, reminder: TidroBatteryReminder) {
    // Its result isn't used, so only an error stops the write. It has to run first, so that a
    // refused reminder leaves the stored one alone. Today is taken from the repository's clock, as
    // a local date.
    validateBatteryReminderSettings(reminder, localCalendarDate(this.#now()))
    await savePreferences(await this.#database(), deviceId, {
      battery_life_months: reminder.lifeMonths,
      battery_replaced_on: reminder.replacedOn,
    })
  }

  async getBatteryReminder(deviceId: string): Promise<TidroBatteryReminder> {
    const preferences = await this.#selectPreferences(deviceId)
    // A device without preferences passes undefined to both normalizers, so the caller gets a
    // reminder object in any case.
    return {
      lifeMonths: normalizeBatteryLifeMonths(preferences?.battery_life_months),
      replacedOn: normalizeCalendarDate(preferences?.battery_replaced_on),
    }
  }

  async #execute(sql: string, params: readonly SqlValue[]) {
    const database = await this.#database()
    return database.execute(sql, params)
  }

  async #selectPreferences(deviceId: string) {
    return selectPreferences(await this.#database(), deviceId)
  }
}

/**
 * Site numbers repeat between controllers, so the device belongs in the key: site 3 of `abc` is
 * held under `abc/3`.
 */
const siteKey = (deviceId: string, siteNumber: number) => `${deviceId}/${siteNumber}`

/** Intervals count from the day on which somebody wrote the program, which isn't that of reading it. */
const withKnownDay = (program: TidroProgram, intervalsFrom: TidroProgram['intervalsFrom']): TidroProgram =>
  program.parameters.repeatMode === 2 && program.intervalsFrom === undefined
    ? { ...program, intervalsFrom }
    : program

/**
 * Takes the executor so that it can run inside a transaction and see what was written there
 * before. Null means that the device has no row, and each caller chooses its own default.
 */
async function selectPreferences(executor: SqlExecutor, deviceId: string): Promise<SqlRow | null> {
  const { rows } = await executor.execute('SELECT * FROM tidro_device_preferences WHERE device_id = ?', [
    deviceId,
  ])
  return rows[0] ?? null
}

/**
 * These names are put into the SQL text as they are, so each must be a real column of
 * `tidro_device_preferences`.
 */
type PreferenceColumn =
  'show_disabled_sites' | 'selected_program_slot' | 'battery_life_months' | 'battery_replaced_on'

/** The other preferences stay as they are. */
async function savePreferences(
  executor: SqlExecutor,
  deviceId: string,
  preferences: Partial<Record<PreferenceColumn, SqlValue>>,
) {
  // Needs at least one preference, or the column list would end in a comma. Keys and values of one
  // object come in the same order, which matches columns to parameters. For `battery_life_months`
  // alone the insert names `device_id` and that column, and a conflict updates just that one, so
  // the row needn't exist beforehand.
  const columns = Object.keys(preferences)
  await executor.execute(
    `INSERT INTO tidro_device_preferences (device_id, ${columns.join(', ')})
    VALUES (?, ${columns.map(() => '?').join(', ')})
    ON CONFLICT (device_id) DO UPDATE SET ${columns.map((column) => `${column} = excluded.${column}`).join(', ')}`,
    [deviceId, ...Object.values(preferences)],
  )
}
