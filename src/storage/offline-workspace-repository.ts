// The account's yards as the cloud last gave them, for a start without a connection.

import { type AccountProfile, type CloudArea, type CloudYard, isPlainRecord } from '../domain'
import type { SqlRow, SqlValue } from '../platform/sqlite'
import { getLocalDatabase, type LocalDatabaseProvider } from './local-database'
import { parseStored } from './stored-json'

export type OfflineWorkspace = {
  accountId: string
  activeYardId: string | null
  profile: AccountProfile | null
  yards: CloudYard[]
  /** By yard id. */
  areasByYard: Record<string, CloudArea[]>
  /** When the cloud gave the data. */
  syncedAt: number
}

export class OfflineWorkspaceRepository {
  readonly #database: LocalDatabaseProvider

  constructor(databaseProvider: LocalDatabaseProvider = getLocalDatabase) {
    this.#database = databaseProvider
  }

  /** Refuses a copy of which any part is broken. */
  async get(accountId: string): Promise<OfflineWorkspace | null> {
    const row = await this.#selectRow(accountId)
    if (!row) return null
    return normalize({
      accountId,
      activeYardId: row.activeYardId as string | null,
      profile: row.profileJson === null ? null : parse(row.profileJson),
      yards: parse(row.yardsJson),
      areasByYard: parse(row.areasByYardJson),
      syncedAt: Number(row.syncedAt),
    })
  }

  /** Gives what is left of a copy that a failing phone has spoiled. */
  async getReadable(accountId: string): Promise<OfflineWorkspace | null> {
    const row = await this.#selectRow(accountId)
    if (!row) return null
    return normalize({
      accountId,
      activeYardId: row.activeYardId as string | null,
      profile: parseStored(row.profileJson) as AccountProfile | null,
      yards: readableYards(row.yardsJson),
      areasByYard: parseStored(row.areasByYardJson) as OfflineWorkspace['areasByYard'],
      syncedAt: Math.max(0, Number(row.syncedAt) || 0),
    })
  }

  async #selectRow(accountId: string): Promise<SqlRow | null> {
    assertAccountId(accountId)
    const database = await this.#database()
    const { rows } = await database.execute(
      `SELECT active_yard_id AS activeYardId, profile_json AS profileJson, yards_json AS yardsJson,
        areas_by_yard_json AS areasByYardJson, synced_at AS syncedAt
      FROM offline_workspace_cache WHERE account_id = ?`,
      [accountId],
    )
    return rows[0] ?? null
  }

  async save(workspace: OfflineWorkspace) {
    const { accountId, activeYardId, profile, yards, areasByYard, syncedAt } = normalize(workspace)
    const database = await this.#database()
    await database.execute(
      `INSERT INTO offline_workspace_cache (
        account_id, active_yard_id, profile_json, yards_json, areas_by_yard_json, synced_at
      ) VALUES (?, ?, ?, ?, ?, ?)
      ON CONFLICT (account_id) DO UPDATE SET
        active_yard_id = excluded.active_yard_id,
        profile_json = excluded.profile_json,
        yards_json = excluded.yards_json,
        areas_by_yard_json = excluded.areas_by_yard_json,
        synced_at = excluded.synced_at`,
      [
        accountId,
        activeYardId,
        profile && JSON.stringify(profile),
        JSON.stringify(yards),
        JSON.stringify(areasByYard),
        syncedAt,
      ],
    )
  }

  /** With null no yard is active. */
  async setActiveYard(accountId: string, yardId: string | null) {
    assertAccountId(accountId)
    const database = await this.#database()
    await database.transaction(async (transaction) => {
      const { rows } = await transaction.execute(
        'SELECT yards_json AS yardsJson FROM offline_workspace_cache WHERE account_id = ?',
        [accountId],
      )
      const [row] = rows
      if (!row) throw new Error('offline_workspace_not_found')
      if (yardId !== null && !holdsYard(parse(row.yardsJson), yardId))
        throw new Error('offline_yard_not_cached')
      await transaction.execute(
        'UPDATE offline_workspace_cache SET active_yard_id = ? WHERE account_id = ?',
        [yardId, accountId],
      )
    })
  }
}

/** Whether data that is on screen may stay there while it is read anew for the account now signed in. */
export function canRefreshWorkspaceSilently(
  heldAccountId: string | null,
  signedInAccountId: string | null,
  isReady: boolean,
): boolean {
  return isReady && heldAccountId === signedInAccountId
}

/** Drops what doesn't fit together and refuses what is broken, on the way in and on the way out. */
function normalize(workspace: OfflineWorkspace): OfflineWorkspace {
  const { accountId, activeYardId, profile, yards, areasByYard, syncedAt } = workspace
  assertAccountId(accountId)
  if (!(Number.isFinite(syncedAt) && syncedAt >= 0)) throw corrupt()
  if (!Array.isArray(yards)) throw corrupt()
  const yardIds = new Set<string>()
  for (const yard of yards) {
    const id: unknown = yard?.id
    if (!isId(id) || yardIds.has(id)) throw corrupt()
    yardIds.add(id)
  }

  return {
    ...workspace,
    activeYardId: activeYardId !== null && yardIds.has(activeYardId) ? activeYardId : null,
    areasByYard: Object.fromEntries([...yardIds].map((id) => [id, areasOf(id, areasByYard)])),
    profile: profile?.id === accountId ? profile : null,
  }
}

/** Yards hold no records of their own, so each can be read by itself where the list can't. */
function readableYards(json: SqlValue | undefined): CloudYard[] {
  const list =
    parseStored(json) ??
    String(json)
      .match(/{[^{}]*}/g)
      ?.map(parseStored)
  const yards: unknown[] = Array.isArray(list) ? list : []
  const readable = yards.filter((yard): yard is CloudYard => isPlainRecord(yard) && isId(yard.id))
  return [...new Map(readable.map((yard) => [yard.id, { ...unreadable, ...yard }])).values()]
}

/** Stands for what is missing: every screen takes these for granted. */
const unreadable = { name: '', timeZone: '', role: 'guest' } as const

const isId = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

function areasOf(yardId: string, areasByYard: OfflineWorkspace['areasByYard'] | null) {
  const areas = areasByYard?.[yardId]
  return Array.isArray(areas) ? areas.filter((area) => area?.yardId === yardId) : []
}

const holdsYard = (yards: unknown, yardId: string) =>
  Array.isArray(yards) && yards.some((yard) => yard?.id === yardId)

function assertAccountId(accountId: string) {
  if (!accountId.trim()) throw new Error('account_id_required')
}

function parse(json: SqlValue | undefined) {
  try {
    return JSON.parse(String(json))
  } catch {
    throw corrupt()
  }
}

const corrupt = () => new Error('offline_workspace_cache_corrupt')
