/*
 * Checks how the stored copy of an account's yards is written, read back, salvaged and refused.
 * The tests go through the repository on a database opened before each one, and use plain SQL
 * where a row has to be damaged in a way that save would refuse. The workspace builder gives a
 * valid copy, so a test names only the fields it is about.
 */
import { isDeepStrictEqual } from 'node:util'
import { beforeEach, expect, test } from 'vitest'
import type { AccountProfile, CloudArea, CloudYard } from '../domain'
import { openTestDatabase } from './database.fixture'
import type { LocalDatabase } from './local-database'
import {
  canRefreshWorkspaceSilently,
  type OfflineWorkspace,
  OfflineWorkspaceRepository,
} from './offline-workspace-repository'

let database: LocalDatabase
let workspaces: OfflineWorkspaceRepository

beforeEach(async () => {
  database = await openTestDatabase()
  workspaces = new OfflineWorkspaceRepository(async () => database)
})

/**
 * The name follows from the id, which lets a test compare a yard with yard(its id) to see whether
 * it came through unharmed.
 */
const yard = (id: string) =>
  ({ id, name: `Yard ${id}`, timeZone: 'Europe/Madrid', role: 'owner' }) as CloudYard
const area = (id: string, yardId: string) => ({ id, yardId }) as CloudArea

const workspace = (changes: Partial<OfflineWorkspace> = {}): OfflineWorkspace => ({
  accountId: 'account',
  activeYardId: 'front',
  profile: { id: 'account', displayName: 'Ada' } as AccountProfile,
  yards: [yard('front'), yard('back')],
  areasByYard: { front: [area('roses', 'front')], back: [] },
  syncedAt: 1_000,
  ...changes,
})

test('gives back the copy last saved for the account', async () => {
  expect(await workspaces.get('account')).toBeNull()
  // This copy differs in time and profile, so the comparison below fails if the second save leaves
  // either old value in the row.
  await workspaces.save(workspace({ syncedAt: 500, profile: null }))
  await workspaces.save(workspace())
  expect(await workspaces.get('account')).toEqual(workspace())
  expect(await workspaces.get('other')).toBeNull()
})

test('drops what does not fit together', async () => {
  // None of this is an error: 'sold' is not among the yards, so it stops being active and its
  // areas go; the lawn is listed under 'front' but belongs to 'back'; the profile is another
  // account's. 'back' has no list here and gets an empty one.
  await workspaces.save(
    workspace({
      activeYardId: 'sold',
      profile: { id: 'other' } as AccountProfile,
      areasByYard: { front: [area('roses', 'front'), area('lawn', 'back')], sold: [area('shed', 'sold')] },
    }),
  )
  expect(await workspaces.get('account')).toEqual(workspace({ activeYardId: null, profile: null }))
})

// These throw before anything is written. A blank id counts as missing, and two yards with one id
// are refused because areas and the active yard are looked up by id.
test.each<[string, object]>([
  ['account_id_required', { accountId: ' ' }],
  ['offline_workspace_cache_corrupt', { syncedAt: -1 }],
  ['offline_workspace_cache_corrupt', { syncedAt: Number.NaN }],
  ['offline_workspace_cache_corrupt', { yards: {} }],
  ['offline_workspace_cache_corrupt', { yards: [null] }],
  ['offline_workspace_cache_corrupt', { yards: [yard(' ')] }],
  ['offline_workspace_cache_corrupt', { yards: [yard('front'), yard('front')] }],
])('refuses a broken copy with %s: %j', async (code, changes) => {
  await expect(workspaces.save(workspace(changes))).rejects.toThrow(code)
})

test('a copy broken on disk fails until the next one replaces it', async () => {
  await workspaces.save(workspace())
  await database.execute(`UPDATE offline_workspace_cache SET yards_json = '[{'`)
  await expect(workspaces.get('account')).rejects.toThrow('offline_workspace_cache_corrupt')
  // Switching to a yard has to parse the stored list to find it, so it fails as reading does.
  // Saving replaces the row without parsing it, which is the way out.
  await expect(workspaces.setActiveYard('account', 'back')).rejects.toThrow('offline_workspace_cache_corrupt')
  await workspaces.save(workspace())
  expect(await workspaces.get('account')).toEqual(workspace())
})

test('a spoiled letter costs one yard at most', async () => {
  await workspaces.save(workspace())
  const { rows } = await database.execute('SELECT * FROM offline_workspace_cache')
  for (const [column, value] of Object.entries(rows[0] ?? {})) {
    if (column === 'account_id') continue
    for (let place = 0; place < String(value).length; place++) {
      // Built from the original value each time, so one character is wrong at a time and damage
      // never adds up.
      const spoiled = `${String(value).slice(0, place)}~${String(value).slice(place + 1)}`
      await database.execute(`UPDATE offline_workspace_cache SET ${column} = ?`, [spoiled])
      const left = (await workspaces.getReadable('account'))?.yards ?? []
      for (const { name, timeZone, role } of left) {
        expect([typeof name, typeof timeZone, typeof role], spoiled).toEqual(['string', 'string', 'string'])
      }
      // A yard with a spoiled id fails this too, since its name still carries the old id.
      const whole = left.filter((each) => isDeepStrictEqual(each, yard(each.id)))
      // Damage inside the list may cost the yard it hits, so one of two must survive; damage in
      // another column may cost none.
      expect(whole.length, `${column}: ${spoiled}`).toBeGreaterThanOrEqual(column === 'yards_json' ? 1 : 2)
    }
    // Puts the column back before the next one is spoiled.
    await database.execute(`UPDATE offline_workspace_cache SET ${column} = ?`, [value ?? null])
  }
})

test('switches between the yards of the copy', async () => {
  await expect(workspaces.setActiveYard('account', null)).rejects.toThrow('offline_workspace_not_found')
  await workspaces.save(workspace())
  await workspaces.setActiveYard('account', 'back')
  expect(await workspaces.get('account')).toMatchObject({ activeYardId: 'back' })
  // The refusal comes before the update, so 'back' stays active.
  await expect(workspaces.setActiveYard('account', 'sold')).rejects.toThrow('offline_yard_not_cached')
  expect(await workspaces.get('account')).toMatchObject({ activeYardId: 'back' })
  await workspaces.setActiveYard('account', null)
  expect(await workspaces.get('account')).toMatchObject({ activeYardId: null })
})

test('data stays on screen only when it is ready and the same account is signed in', () => {
  expect(canRefreshWorkspaceSilently('account', 'account', true)).toBe(true)
  expect(canRefreshWorkspaceSilently('account', 'account', false)).toBe(false)
  expect(canRefreshWorkspaceSilently('account', 'other', true)).toBe(false)
})
