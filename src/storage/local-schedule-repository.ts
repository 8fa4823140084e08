// The schedules that live on this phone only.

import {
  isOneOf,
  isPlainRecord,
  type PlainRecord,
  type ScheduleDefinition,
  type ScheduleTargetRef,
} from '../domain'
import { getLocalDatabase, type LocalDatabaseProvider } from './local-database'

/** Of the JSON in `definition_json`. */
const formatVersion = 1

export class LocalScheduleRepository {
  readonly #database: LocalDatabaseProvider
  readonly #now: () => number

  constructor(databaseProvider: LocalDatabaseProvider = getLocalDatabase, now = () => Date.now()) {
    this.#database = databaseProvider
    this.#now = now
  }

  /** The schedule saved last comes first. One broken row fails the whole list. */
  async list(accountId: string, yardId: string): Promise<ScheduleDefinition[]> {
    const database = await this.#database()
    const { rows } = await database.execute(
      `SELECT schema_version AS version, definition_json AS json
      FROM local_schedules WHERE account_id = ? AND yard_id = ? ORDER BY updated_at DESC`,
      [accountId, yardId],
    )
    return rows.map(({ version, json }) => {
      if (version !== formatVersion) throw new Error(`unsupported_local_schedule_version:${version}`)
      const definition = parse(json)
      assertDefinition(definition)
      return definition
    })
  }

  async save(accountId: string, yardId: string, definition: ScheduleDefinition) {
    assertDefinition(definition)
    const { id, kind, target, enabled } = definition
    const now = this.#now()
    const database = await this.#database()
    await database.execute(
      `INSERT INTO local_schedules (
        account_id, yard_id, id, kind, target_kind, target_id, enabled, schema_version, definition_json,
        created_at, updated_at
      ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
      ON CONFLICT (account_id, yard_id, id) DO UPDATE SET
        kind = excluded.kind,
        target_kind = excluded.target_kind,
        target_id = excluded.target_id,
        enabled = excluded.enabled,
        schema_version = excluded.schema_version,
        definition_json = excluded.definition_json,
        updated_at = excluded.updated_at`,
      [
        accountId,
        yardId,
        id,
        kind,
        target.kind,
        scheduleTargetStorageId(target),
        Number(enabled),
        formatVersion,
        JSON.stringify(definition),
        now,
        now,
      ],
    )
  }

  async remove(accountId: string, yardId: string, scheduleId: string) {
    const database = await this.#database()
    await database.execute('DELETE FROM local_schedules WHERE account_id = ? AND yard_id = ? AND id = ?', [
      accountId,
      yardId,
      scheduleId,
    ])
  }
}

/** By its start, the removal of a controller finds the schedules of its channels. */
export function scheduleTargetStorageId(target: ScheduleTargetRef): string {
  return target.kind === 'multi-channel-selection'
    ? `${target.parentDeviceId}:channel:${target.channelId}`
    : target.id
}

function parse(json: unknown): unknown {
  try {
    return typeof json === 'string' ? JSON.parse(json) : null
  } catch {
    return null
  }
}

function assertDefinition(value: unknown): asserts value is ScheduleDefinition {
  if (!isDefinition(value)) throw new Error('local_schedule_corrupt')
}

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
  return target.scope === 'channel' || (target.scope === 'selection' && isSelection(target))
}

function isSelection({ endpointType, targets }: PlainRecord) {
  if (!isOneOf(endpointType, ['light-strip', 'rgbtw', 'tw', 'other'])) return false
  if (!Array.isArray(targets) || !targets.every(isPlainRecord)) return false
  const [first] = targets
  return (
    isOneOf(first?.kind, ['group', 'ungrouped-device']) &&
    targets.every(({ kind, id }) => kind === first?.kind && isText(id))
  )
}

const isText = (value: unknown) => typeof value === 'string'
