// The account's yards as the cloud last gave them, for a start without a connection.

import type { AccountProfile, CloudArea, CloudYard } from '../domain'
import type { SqlValue } from '../platform/sqlite'
import { getLocalDatabase, type LocalDatabaseProvider } from './local-database'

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

  async get(accountId: string): Promise<OfflineWorkspace | null> {
    assertAccountId(accountId)
    const database = await this.#database()
    const { rows } = await database.execute(
      `SELECT active_yard_id AS activeYardId, profile_json AS profileJson, yards_json AS yardsJson,
        areas_by_yard_json AS areasByYardJson, synced_at AS syncedAt
      FROM offline_workspace_cache WHERE account_id = ?`,
      [accountId],
    )
    const [row] = rows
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
    if (typeof id !== 'string' || !id.trim() || yardIds.has(id)) throw corrupt()
    yardIds.add(id)
  }

  return {
    ...workspace,
    activeYardId: activeYardId !== null && yardIds.has(activeYardId) ? activeYardId : null,
    areasByYard: Object.fromEntries([...yardIds].map((id) => [id, areasOf(id, areasByYard)])),
    profile: profile?.id === accountId ? profile : null,
  }
}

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
