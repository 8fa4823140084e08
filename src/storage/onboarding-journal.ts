// One entry for each attempt to add a device that has not finished. What is still here when the app starts again
// tells what an interrupted attempt left behind: a saved device, a stored PIN, an open connection.

import type { SqlExecutor } from '../platform/sqlite'
import { createLocalId } from './local-ids'

type OnboardingStage = 'connected' | 'identified' | 'saving'

export type OnboardingJournalEntry = {
  id: string
  accountId: string
  yardId: string
  driverId: string
  peripheralLocator: string
  hardwareId: string | null
  /** Where the attempt stored a PIN. */
  credentialAlias: string | null
  stage: OnboardingStage
  createdAt: number
  updatedAt: number
}

export type NewOnboarding = Omit<OnboardingJournalEntry, 'id' | 'createdAt' | 'updatedAt'>

/** Null clears an id or alias; a field left out keeps its value. */
export type OnboardingPatch = {
  stage?: OnboardingStage
  hardwareId?: string | null
  credentialAlias?: string | null
}

export async function beginOnboarding(
  executor: SqlExecutor,
  attempt: NewOnboarding,
  now: number,
): Promise<OnboardingJournalEntry> {
  const entry = { ...attempt, id: createLocalId('onboarding', now), createdAt: now, updatedAt: now }
  await executor.execute(
    `INSERT INTO device_onboarding_journal (
      id, account_id, yard_id, driver_id, peripheral_locator, hardware_id, credential_alias, stage,
      created_at, updated_at
    ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    [
      entry.id,
      entry.accountId,
      entry.yardId,
      entry.driverId,
      entry.peripheralLocator,
      entry.hardwareId,
      entry.credentialAlias,
      entry.stage,
      entry.createdAt,
      entry.updatedAt,
    ],
  )
  return entry
}

export async function updateOnboarding(
  executor: SqlExecutor,
  id: string,
  patch: OnboardingPatch,
  now: number,
) {
  const { rowsAffected } = await executor.execute(
    `UPDATE device_onboarding_journal SET
      stage = COALESCE(?, stage),
      hardware_id = CASE WHEN ? THEN ? ELSE hardware_id END,
      credential_alias = CASE WHEN ? THEN ? ELSE credential_alias END,
      updated_at = ?
    WHERE id = ?`,
    [
      patch.stage ?? null,
      Number(patch.hardwareId !== undefined),
      patch.hardwareId ?? null,
      Number(patch.credentialAlias !== undefined),
      patch.credentialAlias ?? null,
      now,
      id,
    ],
  )
  if (rowsAffected === 0) throw new Error('onboarding_journal_not_found')
}

export async function finishOnboarding(executor: SqlExecutor, id: string) {
  await executor.execute('DELETE FROM device_onboarding_journal WHERE id = ?', [id])
}

export async function selectStaleOnboarding(
  executor: SqlExecutor,
  before: number,
): Promise<OnboardingJournalEntry[]> {
  const { rows } = await executor.execute(
    `SELECT id, account_id AS accountId, yard_id AS yardId, driver_id AS driverId,
      peripheral_locator AS peripheralLocator, hardware_id AS hardwareId, credential_alias AS credentialAlias,
      stage, created_at AS createdAt, updated_at AS updatedAt
    FROM device_onboarding_journal WHERE updated_at < ?`,
    [before],
  )
  return rows as OnboardingJournalEntry[]
}
