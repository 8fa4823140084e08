// The app doesn't use this yet.

// The user's own programs, each in the workspace (account and yard) where it was first saved.

import { tx } from '../../i18n'
import {
  type DiyRecipeProgram,
  LIGHT_DIY_RECIPE_SCHEMA_VERSION,
  validateDiyRecipeProgram,
} from '../../light-protocol'
import { trueNow } from '../../platform/clock'
import type { SqlExecutor } from '../../platform/sqlite'
import { getLocalDatabase, type LocalDatabaseProvider } from '../../storage/local-database'
import { createLocalId } from '../../storage/local-ids'
import { parseStored } from '../../storage/stored-json'

export type LightDiyProgramRecord = {
  program: DiyRecipeProgram
  /**
   * Made from the recipe alone, so renaming a program doesn't change it.
   */
  contentHash: string
  /** The light strip that the program is bound to. */
  deviceId: string | null
  /** "draft" unless the saver says otherwise, "out-of-sync" once the strip's segments changed. */
  deviceProgramStatus: string
}

/**
 * Programs go in through save, which duplicate uses too, and come out through list; both validate
 * them. Reads and deletes name account and yard in their conditions, while the topology mark goes
 * by device alone.
 */
export class LightDiyRepository {
  /**
   * A function and not a database: each method asks for it when it runs, so creating the
   * repository opens nothing.
   */
  readonly #database: LocalDatabaseProvider
  readonly #now: () => number

  constructor(databaseProvider: LocalDatabaseProvider = getLocalDatabase, now = trueNow) {
    this.#database = databaseProvider
    this.#now = now
  }

  /** Newest change first. A program that is no longer valid is left out. */
  async list(accountId: string, yardId: string): Promise<LightDiyProgramRecord[]> {
    const database = await this.#database()
    // Rows of another schema version stay in the table but are not listed. The order follows the
    // column and not the time inside the JSON, so a program that was just marked out of sync moves
    // to the top.
    const { rows } = await database.execute(
      `SELECT device_id, content_hash, program_json, device_program_status
       FROM light_diy_programs
       WHERE account_id = ? AND yard_id = ? AND schema_version = ?
       ORDER BY updated_at DESC`,
      [accountId, yardId, LIGHT_DIY_RECIPE_SCHEMA_VERSION],
    )
    // The cast checks nothing. Until the filter has run, a program may be anything the stored JSON
    // held, even null. The device needs its own null check, since String would turn null into the
    // text "null".
    return rows
      .map((row) => ({
        program: parseStored(row.program_json) as DiyRecipeProgram,
        contentHash: String(row.content_hash),
        deviceId: row.device_id === null ? null : String(row.device_id),
        deviceProgramStatus: String(row.device_program_status),
      }))
      .filter(({ program }) => isValidProgram(program))
  }

  /**
   * Inserts the program or replaces the one with the same id. Device and status are not carried
   * over from the earlier save: whoever wants to keep them must pass them again.
   */
  async save(
    accountId: string,
    yardId: string,
    program: DiyRecipeProgram,
    options: { deviceId?: string; status?: string } = {},
  ): Promise<LightDiyProgramRecord> {
    // An invalid program fails here, before the database is even asked for.
    validateDiyRecipeProgram(program)
    const record: LightDiyProgramRecord = {
      program,
      contentHash: `recipe-v2:${program.recipeBase64}`,
      deviceId: options.deviceId || null,
      deviceProgramStatus: options.status ?? 'draft',
    }
    const programJson = JSON.stringify(program)

    const database = await this.#database()
    // The checks and the write share one transaction, so the owner of the id or the strip can't
    // change between them, and a failed check writes nothing.
    await database.transaction(async (transaction) => {
      await assertProgramInWorkspace(transaction, program.id, accountId, yardId)
      if (record.deviceId) await assertStripInWorkspace(transaction, record.deviceId, accountId, yardId)
      // The update part leaves out account, yard and created_at, so these stay as first inserted.
      // Its WHERE repeats the workspace rule in SQL. On its own it would skip a foreign row
      // without a word, so the check above is what gives the caller an error.
      await transaction.execute(
        `INSERT INTO light_diy_programs (
           id, account_id, yard_id, device_id, name, schema_version, topology_revision,
           content_hash, program_json, device_program_status, created_at, updated_at
         ) VALUES (?, ?, ?, ?, ?, ?, 0, ?, ?, ?, ?, ?)
         ON CONFLICT (id) DO UPDATE SET
           device_id = excluded.device_id,
           name = excluded.name,
           schema_version = excluded.schema_version,
           topology_revision = excluded.topology_revision,
           content_hash = excluded.content_hash,
           program_json = excluded.program_json,
           device_program_status = excluded.device_program_status,
           updated_at = excluded.updated_at
         WHERE account_id = excluded.account_id AND yard_id = excluded.yard_id`,
        [
          program.id,
          accountId,
          yardId,
          record.deviceId,
          program.name,
          program.schemaVersion,
          record.contentHash,
          programJson,
          record.deviceProgramStatus,
          program.createdAt,
          program.updatedAt,
        ],
      )
    })
    return record
  }

  /** The copy is a draft of its own, bound to no strip. */
  duplicate(
    accountId: string,
    yardId: string,
    program: DiyRecipeProgram,
    name = tx('common.copyName', { name: program.name }),
  ): Promise<LightDiyProgramRecord> {
    // Read once, so that the id and both times of the copy come from the same moment.
    const now = this.#now()
    const copy = { ...program, id: createLocalId('diy', now), name, createdAt: now, updatedAt: now }
    // Saving without options is what makes the copy an unbound draft. The source doesn't have to
    // be stored; only the program passed in counts.
    return this.save(accountId, yardId, copy)
  }

  /**
   * An unknown id or one from another workspace deletes nothing and raises no error.
   */
  async remove(accountId: string, yardId: string, programId: string): Promise<void> {
    const database = await this.#database()
    await database.execute('DELETE FROM light_diy_programs WHERE id = ? AND account_id = ? AND yard_id = ?', [
      programId,
      accountId,
      yardId,
    ])
  }

  async markOutOfSyncForTopology(deviceId: string, topologyRevision: number): Promise<void> {
    const database = await this.#database()
    // Touches the programs bound to this strip whose stored revision differs from the given one.
    // Save writes revision 0, so a call with 3 marks them and a call with 0 doesn't. Unbound
    // programs have a NULL device, which equals no id.
    await database.execute(
      `UPDATE light_diy_programs SET device_program_status = 'out-of-sync', updated_at = ?
       WHERE device_id = ? AND schema_version = ? AND topology_revision <> ?`,
      [this.#now(), deviceId, LIGHT_DIY_RECIPE_SCHEMA_VERSION, topologyRevision],
    )
  }
}

/**
 * Validation reports by throwing. Turning that into false lets one bad row drop out of the list
 * without failing the rest.
 */
function isValidProgram(program: DiyRecipeProgram): boolean {
  try {
    validateDiyRecipeProgram(program)
    return true
  } catch {
    return false
  }
}

async function assertProgramInWorkspace(
  transaction: SqlExecutor,
  programId: string,
  accountId: string,
  yardId: string,
) {
  const { rows } = await transaction.execute(
    'SELECT account_id, yard_id FROM light_diy_programs WHERE id = ?',
    [programId],
  )
  // No row means that the id is still free, and the save goes on as an insert.
  if (rows.some((row) => row.account_id !== accountId || row.yard_id !== yardId)) {
    throw new Error('diy_program_owned_by_another_workspace')
  }
}

async function assertStripInWorkspace(
  transaction: SqlExecutor,
  deviceId: string,
  accountId: string,
  yardId: string,
) {
  // Kind and workspace are part of the query, so a valve, a strip of another yard and an unknown
  // id all give no row and the same error.
  const { rows } = await transaction.execute(
    `SELECT id FROM local_devices WHERE id = ? AND account_id = ? AND yard_id = ? AND kind = 'light-strip'`,
    [deviceId, accountId, yardId],
  )
  if (rows.length !== 1) throw new Error('diy_device_outside_workspace')
}
