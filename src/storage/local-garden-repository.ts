// The app doesn't use this yet.

// Groups of light strips and scenes that live on this phone only.

import { groupBy, isPlainRecord } from '../domain'
import { trueNow } from '../platform/clock'
import type { SqlExecutor } from '../platform/sqlite'
import { marks } from './device-rows'
import { getLocalDatabase, type LocalDatabaseProvider } from './local-database'
import { createLocalId } from './local-ids'
import { assertLocalSceneAction, type LocalSceneAction } from './local-scene-action'

/**
 * A listed group can have no members: saving asks for at least one, but listing gives an empty
 * list where no member rows are left.
 */
export type LocalLightGroup = {
  id: string
  accountId: string
  yardId: string
  areaId: string | null
  name: string
  homeVisible: boolean
  memberIds: string[]
  createdAt: number
  updatedAt: number
}

/**
 * Without an id a new group is made; with the id of a stored one in the same yard, that group is
 * overwritten. Both times come from the repository's clock, so the caller can't set them.
 */
export type LocalLightGroupInput = Omit<LocalLightGroup, 'id' | 'createdAt' | 'updatedAt'> & { id?: string }

export type LocalScene = {
  id: string
  accountId: string
  yardId: string
  name: string
  /** In order; a removed device leaves a gap in the numbers. */
  actions: (LocalSceneAction & { order: number })[]
  createdAt: number
  updatedAt: number
}

export type LocalSceneInput = {
  id?: string
  accountId: string
  yardId: string
  name: string
  /**
   * The position in this list becomes the stored order, from 0 on.
   */
  actions: readonly LocalSceneAction[]
}

export class LocalGardenRepository {
  readonly #database: LocalDatabaseProvider
  readonly #now: () => number

  /**
   * Nothing is opened here: each method asks the provider for the database when it runs. Tests can
   * hand in their own provider and clock.
   */
  constructor(databaseProvider: LocalDatabaseProvider = getLocalDatabase, now = trueNow) {
    this.#database = databaseProvider
    this.#now = now
  }

  /** The group changed last comes first. */
  async listLightGroups(accountId: string, yardId: string): Promise<LocalLightGroup[]> {
    const database = await this.#database()
    // The member table holds neither account nor yard, so its query joins the groups to filter by
    // them. The groups are read without that join, so one without members still appears.
    const [groups, members] = await Promise.all([
      database.execute(
        `SELECT id, account_id AS accountId, yard_id AS yardId, area_id AS areaId, name,
          home_visible AS homeVisible, created_at AS createdAt, updated_at AS updatedAt
        FROM local_light_groups WHERE account_id = ? AND yard_id = ? ORDER BY updated_at DESC`,
        [accountId, yardId],
      ),
      database.execute(
        `SELECT group_id AS groupId, device_id AS deviceId
        FROM local_light_group_members JOIN local_light_groups ON local_light_groups.id = group_id
        WHERE account_id = ? AND yard_id = ? ORDER BY sort_order`,
        [accountId, yardId],
      ),
    ])
    const membersOf = groupBy(members.rows as MemberRow[], ({ groupId }) => groupId)
    return (groups.rows as GroupRow[]).map((group) => ({
      ...group,
      homeVisible: group.homeVisible === 1,
      memberIds: (membersOf.get(group.id) ?? []).map(({ deviceId }) => deviceId),
    }))
  }

  /** Gives the group's id. */
  async saveLightGroup(input: LocalLightGroupInput): Promise<string> {
    // Trimmed before the check, so a name of spaces alone is refused as empty.
    const name = input.name.trim()
    // A set keeps the first of equal ids in place: a, b, a becomes a, b. The primary key of group
    // and device would refuse the second a.
    const memberIds = [...new Set(input.memberIds)]
    if (!name) throw new Error('light_group_name_required')
    if (memberIds.length === 0) throw new Error('light_group_member_required')

    // One reading of the clock serves the id and both times, so a new group starts with createdAt
    // equal to updatedAt.
    const now = this.#now()
    const id = input.id ?? createLocalId('light-group', now)
    const database = await this.#database()
    // The checks and the writes share one transaction, so an error on the way leaves the earlier
    // group and its members as they were.
    await database.transaction(async (transaction) => {
      // The insert below finds a conflict by id alone. Without this check, saving an id that
      // belongs to another yard would change that yard's group, as the update leaves account and
      // yard untouched.
      if (await isOwnedElsewhere(transaction, 'local_light_groups', id, input)) {
        throw new Error('light_group_owned_by_another_workspace')
      }
      // A device that the yard lacks is missing from the map and gives undefined, so it fails the
      // comparison just like a device of another kind.
      const strips = await selectDeviceKinds(transaction, input, memberIds)
      if (!memberIds.every((memberId) => strips.get(memberId) === 'light-strip')) {
        throw new Error('light_group_member_outside_workspace')
      }

      // The group's row has to be there before its members, which refer to it. On a conflict
      // created_at stays: a group made at 1,000 and saved again at 2,000 keeps 1,000 and gets
      // 2,000 as updated_at.
      await transaction.execute(
        `INSERT INTO local_light_groups (
          id, account_id, yard_id, area_id, name, home_visible, created_at, updated_at
        ) VALUES (?, ?, ?, ?, ?, ?, ?, ?)
        ON CONFLICT (id) DO UPDATE SET
          area_id = excluded.area_id,
          name = excluded.name,
          home_visible = excluded.home_visible,
          updated_at = excluded.updated_at`,
        [id, input.accountId, input.yardId, input.areaId, name, Number(input.homeVisible), now, now],
      )
      // Members are written anew rather than compared: those left out of the input disappear, and
      // the order again runs from 0 without gaps.
      await transaction.execute('DELETE FROM local_light_group_members WHERE group_id = ?', [id])
      for (const [order, memberId] of memberIds.entries()) {
        await transaction.execute(
          'INSERT INTO local_light_group_members (group_id, device_id, sort_order) VALUES (?, ?, ?)',
          [id, memberId, order],
        )
      }
    })
    return id
  }

  /**
   * An unknown id, or one from another yard, deletes nothing and raises no error. The schema lets
   * the member rows go with their group.
   */
  async removeLightGroup(accountId: string, yardId: string, id: string) {
    const database = await this.#database()
    await database.execute('DELETE FROM local_light_groups WHERE account_id = ? AND yard_id = ? AND id = ?', [
      accountId,
      yardId,
      id,
    ])
  }

  /** The scene changed last comes first. One broken action fails the whole list. */
  async listScenes(accountId: string, yardId: string): Promise<LocalScene[]> {
    const database = await this.#database()
    // As with the groups, the actions get their account and yard through the join, and a scene
    // without actions is still listed.
    const [scenes, actions] = await Promise.all([
      database.execute(
        `SELECT id, account_id AS accountId, yard_id AS yardId, name, created_at AS createdAt,
          updated_at AS updatedAt
        FROM local_scenes WHERE account_id = ? AND yard_id = ? ORDER BY updated_at DESC`,
        [accountId, yardId],
      ),
      database.execute(
        `SELECT scene_id AS sceneId, action_order AS actionOrder, command_json AS commandJson
        FROM local_scene_actions JOIN local_scenes ON local_scenes.id = scene_id
        WHERE account_id = ? AND yard_id = ? ORDER BY action_order`,
        [accountId, yardId],
      ),
    ])
    const actionsOf = groupBy(actions.rows as ActionRow[], ({ sceneId }) => sceneId)
    // The stored order is handed on as it is, not counted again: if the action numbered 1 is gone,
    // the others keep 0 and 2.
    return (scenes.rows as Omit<LocalScene, 'actions'>[]).map((scene) => ({
      ...scene,
      actions: (actionsOf.get(scene.id) ?? []).map(({ commandJson, actionOrder }) => ({
        ...parseLocalSceneAction(commandJson),
        order: actionOrder,
      })),
    }))
  }

  /** Gives the scene's id. */
  async saveScene(input: LocalSceneInput): Promise<string> {
    const name = input.name.trim()
    if (!name) throw new Error('scene_name_required')
    if (input.actions.length === 0) throw new Error('scene_action_required')
    // Only the target is checked this early, because its deviceId is read below before the full
    // check of each action. A null target would otherwise end in a TypeError.
    if (!input.actions.every((action) => isPlainRecord(action.target)))
      throw new Error('scene_target_invalid')

    const now = this.#now()
    const id = input.id ?? createLocalId('scene', now)
    const database = await this.#database()
    await database.transaction(async (transaction) => {
      // Needed for the same reason as with groups: the conflict clause looks at the id only.
      if (await isOwnedElsewhere(transaction, 'local_scenes', id, input)) {
        throw new Error('scene_owned_by_another_workspace')
      }
      // Ids may repeat, as one scene can hold several commands for one device. The query and the
      // lookup both bear duplicates, so none are dropped here.
      const targetIds = input.actions.map(({ target }) => target.deviceId)
      const devices = await selectDeviceKinds(transaction, input, targetIds)
      // Being in the yard is enough; the device's kind isn't compared with the action.
      if (!targetIds.every((targetId) => devices.has(targetId))) {
        throw new Error('scene_target_outside_workspace')
      }

      await transaction.execute(
        `INSERT INTO local_scenes (id, account_id, yard_id, name, created_at, updated_at)
        VALUES (?, ?, ?, ?, ?, ?)
        ON CONFLICT (id) DO UPDATE SET name = excluded.name, updated_at = excluded.updated_at`,
        [id, input.accountId, input.yardId, name, now, now],
      )
      // All actions are replaced, so gaps in the stored numbers close with each save.
      await transaction.execute('DELETE FROM local_scene_actions WHERE scene_id = ?', [id])
      for (const [order, action] of input.actions.entries()) {
        // A bad action in third place throws after two have been inserted; the transaction then
        // takes back those two, the deletion and the scene's new name.
        assertLocalSceneAction(action)
        await transaction.execute(
          'INSERT INTO local_scene_actions (scene_id, action_order, command_json) VALUES (?, ?, ?)',
          [id, order, JSON.stringify(action)],
        )
      }
    })
    return id
  }

  /**
   * Works like the removal of a group: no match is no error, and the schema ties the actions to
   * their scene.
   */
  async removeScene(accountId: string, yardId: string, id: string) {
    const database = await this.#database()
    await database.execute('DELETE FROM local_scenes WHERE account_id = ? AND yard_id = ? AND id = ?', [
      accountId,
      yardId,
      id,
    ])
  }
}

/**
 * SQLite has no boolean type, so home_visible arrives as a number and becomes true only for 1.
 */
type GroupRow = Omit<LocalLightGroup, 'homeVisible' | 'memberIds'> & { homeVisible: number }

type MemberRow = { groupId: string; deviceId: string }

type ActionRow = { sceneId: string; actionOrder: number; commandJson: string }

type Yard = { accountId: string; yardId: string }

/**
 * True only if the id exists under another account or yard. An id not stored at all gives false,
 * so a caller may bring its own id for a new row. The table's name can't be a bound value, so it
 * goes into the text, limited by its type to two names.
 */
async function isOwnedElsewhere(
  executor: SqlExecutor,
  table: 'local_light_groups' | 'local_scenes',
  id: string,
  { accountId, yardId }: Yard,
) {
  const { rows } = await executor.execute(
    `SELECT 1 FROM ${table} WHERE id = ? AND NOT (account_id = ? AND yard_id = ?)`,
    [id, accountId, yardId],
  )
  return rows.length > 0
}

/** By device id; without those that the yard doesn't have. */
async function selectDeviceKinds(
  executor: SqlExecutor,
  { accountId, yardId }: Yard,
  deviceIds: readonly string[],
) {
  // The values follow the order of the question marks: first all device ids, then account and
  // yard.
  const { rows } = await executor.execute(
    `SELECT id, kind FROM local_devices
    WHERE id IN (${marks(deviceIds)}) AND account_id = ? AND yard_id = ?`,
    [...deviceIds, accountId, yardId],
  )
  return new Map((rows as { id: string; kind: string }[]).map((row) => [row.id, row.kind]))
}

function parseLocalSceneAction(json: string): LocalSceneAction {
  // Text that isn't JSON throws the parser's own SyntaxError; JSON that isn't an object, such as
  // 3, gives scene_action_corrupt.
  const value: unknown = JSON.parse(json)
  if (!isPlainRecord(value)) throw new Error('scene_action_corrupt')
  const { target, action, parameters } = value
  // Only these three fields are carried over, so anything else in the stored JSON is dropped
  // before the check.
  const command = { target, action, parameters }
  assertLocalSceneAction(command)
  return command
}
