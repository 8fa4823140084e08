// The schedules that live on this phone only.

import {
  isOneOf,
  isPlainRecord,
  type PlainRecord,
  type ScheduleDefinition,
  type ScheduleTargetRef,
} from '../domain'
import { trueNow } from '../platform/clock'
import type { SqlExecutor, SqlRow } from '../platform/sqlite'
import { getLocalDatabase, type LocalDatabaseProvider } from './local-database'
import { parseStored } from './stored-json'

/** Of the JSON in `definition_json`. */
const formatVersion = 1

export type ScheduleChanges = {
  /** In the order in which they are listed afterwards, before all others. */
  saved: readonly ScheduleDefinition[]
  /**
   * Removed before the others are saved, so an id in both lists ends up stored, as a new row with
   * a new created_at.
   */
  removedIds: readonly string[]
}

/**
 * The JSON holds the whole schedule, and lists are built from it alone. Kind, target and enabled
 * are also copied into columns, which each save rewrites together with the JSON.
 */
export class LocalScheduleRepository {
  readonly #database: LocalDatabaseProvider
  readonly #now: () => number

  constructor(databaseProvider: LocalDatabaseProvider = getLocalDatabase, now = trueNow) {
    this.#database = databaseProvider
    this.#now = now
  }

  /** The schedule saved last comes first. One broken row fails the whole list. */
  async list(accountId: string, yardId: string): Promise<ScheduleDefinition[]> {
    return (await this.#selectRows(accountId, yardId)).map(definitionOf)
  }

  /** The same without what can't be read: a failing phone may have spoiled it. */
  async listReadable(accountId: string, yardId: string): Promise<ScheduleDefinition[]> {
    const rows = await this.#selectRows(accountId, yardId)
    // A readable row gives its definition and a broken one an empty list, which flatMap drops. The
    // query stands outside the try, so a failing database still rejects.
    return rows.flatMap((row) => {
      try {
        return definitionOf(row)
      } catch {
        return []
      }
    })
  }

  async save(accountId: string, yardId: string, definition: ScheduleDefinition) {
    // Checked before the database is asked for, so a broken schedule fails without opening it.
    assertDefinition(definition)
    await saveAll(await this.#database(), { accountId, yardId }, [definition], this.#now())
  }

  async remove(accountId: string, yardId: string, scheduleId: string) {
    await removeAll(await this.#database(), { accountId, yardId }, [scheduleId])
  }

  /** Makes all changes or none. They are asked for once it is their turn, and given back. */
  async change(
    accountId: string,
    yardId: string,
    changesOf: () => ScheduleChanges,
  ): Promise<ScheduleChanges> {
    const database = await this.#database()
    return database.transaction(async (transaction) => {
      // Called inside the transaction, so the changes can rest on the state at that moment. If it
      // throws, nothing has been written yet.
      const changes = changesOf()
      // All are checked before the first statement, so one broken schedule stops the removals too.
      changes.saved.forEach(assertDefinition)
      await removeAll(transaction, { accountId, yardId }, changes.removedIds)
      await saveAll(transaction, { accountId, yardId }, changes.saved, this.#now())
      return changes
    })
  }

  async #selectRows(accountId: string, yardId: string): Promise<SqlRow[]> {
    const database = await this.#database()
    // Schedules saved in one call share updated_at, so rowid settles the order among them.
    const { rows } = await database.execute(
      `SELECT schema_version AS version, definition_json AS json
      FROM local_schedules WHERE account_id = ? AND yard_id = ? ORDER BY updated_at DESC, rowid`,
      [accountId, yardId],
    )
    return rows
  }
}

function definitionOf({ version, json }: SqlRow): ScheduleDefinition {
  // The version comes before the parsing, as JSON of another format can't be judged by this one's
  // rules.
  if (version !== formatVersion) throw new Error(`unsupported_local_schedule_version:${version}`)
  const definition = parseStored(json)
  assertDefinition(definition)
  return definition
}

type Place = { accountId: string; yardId: string }

/** Each statement waits for the database's thread, and none takes more than 32,766 values. */
const rowsAtOnce = 100

async function saveAll(
  executor: SqlExecutor,
  { accountId, yardId }: Place,
  definitions: readonly ScheduleDefinition[],
  now: number,
) {
  // With 250 schedules this runs three statements, of 100, 100 and 50 rows. At 11 values a row, a
  // full one binds 1,100. An empty list runs none, which matters because VALUES without a row
  // isn't valid SQL.
  for (let start = 0; start < definitions.length; start += rowsAtOnce) {
    const part = definitions.slice(start, start + rowsAtOnce)
    // A schedule already stored under this account, yard and id is updated, and created_at is left
    // out of the update so that it keeps its first value.
    await executor.execute(
      `INSERT INTO local_schedules (
        account_id, yard_id, id, kind, target_kind, target_id, enabled, schema_version, definition_json,
        created_at, updated_at
      ) VALUES ${part.map(() => '(?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)').join()}
      ON CONFLICT (account_id, yard_id, id) DO UPDATE SET
        kind = excluded.kind,
        target_kind = excluded.target_kind,
        target_id = excluded.target_id,
        enabled = excluded.enabled,
        schema_version = excluded.schema_version,
        definition_json = excluded.definition_json,
        updated_at = excluded.updated_at`,
      part.flatMap((definition) => [
        accountId,
        yardId,
        definition.id,
        definition.kind,
        definition.target.kind,
        scheduleTargetStorageId(definition.target),
        Number(definition.enabled),
        formatVersion,
        JSON.stringify(definition),
        now,
        now,
      ]),
    )
  }
}

/**
 * An id that isn't there deletes nothing and is no error, so removing twice is allowed.
 */
async function removeAll(executor: SqlExecutor, { accountId, yardId }: Place, ids: readonly string[]) {
  for (const id of ids) {
    await executor.execute('DELETE FROM local_schedules WHERE account_id = ? AND yard_id = ? AND id = ?', [
      accountId,
      yardId,
      id,
    ])
  }
}

/** By its start, the removal of a controller finds the schedules of its channels. */
export function scheduleTargetStorageId(target: ScheduleTargetRef): string {
  // Channel 3 of the controller "box" becomes "box:channel:3"; other targets keep their own id,
  // such as "zone:1".
  return target.kind === 'multi-channel-selection'
    ? `${target.parentDeviceId}:channel:${target.channelId}`
    : target.id
}

function assertDefinition(value: unknown): asserts value is ScheduleDefinition {
  if (!isDefinition(value)) throw new Error('local_schedule_corrupt')
}

/**
 * Used before writing and after reading, so both sides hold to the same rules. Of actions and
 * repeatRule only the outer shape is checked: a list and a record.
 */
const isDefinition = (value: unknown) =>
  isPlainRecord(value) &&
  isText(value.id) &&
  isText(value.name) &&
  isText(value.targetName) &&
  isText(value.targetDetail) &&
  typeof value.enabled === 'boolean' &&
  isOneOf(value.kind, ['fixed-time', 'solar']) &&
  Array.isArray(value.actions) &&
  isPlainRecord(value.repeatRule) &&
  isPlainRecord(value.target) &&
  isTarget(value.target)

function isTarget(target: PlainRecord) {
  if (target.kind !== 'multi-channel-selection') {
    return isOneOf(target.kind, ['device', 'endpoint', 'light-group', 'scene']) && isText(target.id)
  }
  if (!isText(target.parentDeviceId) || typeof target.channelId !== 'number') return false
  // A whole channel needs nothing more; a selection must also say which lamps it means.
  return target.scope === 'channel' || (target.scope === 'selection' && isSelection(target))
}

function isSelection({ endpointType, targets }: PlainRecord) {
  if (!isOneOf(endpointType, ['light-strip', 'rgbtw', 'tw', 'other'])) return false
  if (!Array.isArray(targets) || !targets.every(isPlainRecord)) return false
  // In an empty list first is undefined, so its kind matches neither name and the selection fails.
  // Otherwise the first target sets the kind for all: a group followed by an ungrouped device is
  // refused.
  const [first] = targets
  return (
    isOneOf(first?.kind, ['group', 'ungrouped-device']) &&
    targets.every(({ kind, id }) => kind === first?.kind && isText(id))
  )
}

/**
 * An empty string counts as text too.
 */
const isText = (value: unknown) => typeof value === 'string'
