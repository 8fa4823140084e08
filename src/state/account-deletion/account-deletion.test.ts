/*
 * Checks that a deleted account vanishes from the phone completely, and that an account which may
 * still exist loses nothing. `startPhone` signs the owner in and fills the phone; the tests then
 * drop requests, lose answers, end sessions or end the app, and compare what `remains` finds with
 * what the cloud did. Time is simulated, so work that waits on timers goes through `finished` or
 * `vi.waitFor`.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { seeded, seededPassword } from '../../../dev/cloud/seed'
import { connect } from '../../cloud/backend.fixture'
import { createKeyValueStorage } from '../../platform/key-value.node'
import { createSecureStorage } from '../../platform/secure-storage.node'
import { finished, hubGarden } from '../../simulator/hub-garden.fixture'
import { outsideWorld } from '../../simulator/outside.fixture'
import { OfflineWorkspaceRepository } from '../../storage/offline-workspace-repository'
import { createCorvaneStore } from '../account'
import { createAccountDeletion } from './account-deletion'

const { id: accountId, email } = seeded.owner

/** The owner is signed in and has an irrigation controller with a PIN and a photo. */
async function startPhone() {
  const garden = await hubGarden()
  const { backend, controller, database, keptPins, switches, takePhoto } = garden
  // Created outside `openApp`, so an app opened again finds the session and the deletion note that
  // the previous one left.
  const secrets = createSecureStorage()
  const storage = createKeyValueStorage()

  async function openApp({ through } = outsideWorld()) {
    const cloud = through(connect(backend, secrets))
    const reachedDatabase = through(database)
    const account = createCorvaneStore({
      isConfigured: true,
      getClient: () => cloud,
      storage: through(storage),
      offlineWorkspaces: new OfflineWorkspaceRepository(async () => reachedDatabase),
    })
    const stops = [account.start()]
    const { hub, addController, stop } = await garden.openApp({ through, account })
    const { forgetAccount } = hub
    const deletion = createAccountDeletion({
      account,
      cloud: () => cloud,
      forgetAccount,
      storage: through(storage),
    })
    stops.push(stop, deletion.start())
    // May run twice, once from a test and again when the test finishes.
    const close = () => {
      for (const end of stops) end()
    }
    onTestFinished(close)
    return { account, addController, close, cloud, deletion }
  }

  const first = await openApp()
  await finished(first.cloud.auth.signInWithPassword({ email, password: seededPassword }))
  await vi.waitFor(() => expect(first.account.getState().workspaceSource).toBe('remote'), 10_000)
  controller.state.pin = '1111'
  const { id } = await first.addController('1111')
  const isPhotoThere = await takePhoto(id)

  /** What the phone has of the account: all of it, nothing, or neither. */
  async function remains() {
    const tables = ['local_devices', 'offline_workspace_cache']
    const counts = await Promise.all(
      tables.map(async (table) => {
        const { rows } = await database.execute(`SELECT 1 FROM ${table} WHERE account_id = ?`, [accountId])
        return rows.length > 0
      }),
    )
    // Two tables, the PINs and the photo are looked at. If only the PINs were left, the result
    // would be 'a part', which no test accepts.
    const found = [...counts, keptPins().length > 0, await isPhotoThere()]
    if (found.every(Boolean)) return 'all'
    return found.some(Boolean) ? 'a part' : 'nothing'
  }
  const signInElsewhere = async () => {
    const cloud = connect(backend)
    await finished(cloud.auth.signInWithPassword({ email, password: seededPassword }))
    return cloud
  }
  /** From the next request for the deletion on. */
  function loseAnswers() {
    const { account } = first.cloud
    const requestDeletion = account.requestDeletion
    account.requestDeletion = (request) => {
      // Set only once the request is made: `deleteAccount` asks for the user first, and a fault at
      // that point would stop it before anything is noted. Covering every call also keeps the
      // follow-up question from revealing that the account is gone.
      switches.faults.set('*', 'answer-lost')
      return requestDeletion(request)
    }
  }
  return { ...first, backend, loseAnswers, openApp, remains, signInElsewhere, switches }
}

test('an account whose deletion got no answer is gone from the phone as soon as the cloud tells', async () => {
  const { deletion, account, loseAnswers, switches, remains } = await startPhone()
  loseAnswers()
  await expect(finished(deletion.deleteAccount())).rejects.toMatchObject({ code: 'runtime_unavailable' })
  expect([account.getState().accountId, await remains()]).toEqual([accountId, 'all'])
  switches.faults.clear()
  // The second try asks for the user again, and an account known to be gone passes without another
  // request.
  await finished(deletion.deleteAccount())
  expect([account.getState().authStatus, await remains()]).toEqual(['signed-out', 'nothing'])
})

test('an account that a slow cloud deletes later is gone at the next try', async () => {
  const { backend, deletion, remains, signInElsewhere, switches } = await startPhone()
  // Only the deletion request is dropped. The user can still be read, so the account is noted with
  // `isGone` false before the failure.
  switches.faults.set('account-delete-v1', 'dropped')
  await expect(finished(deletion.deleteAccount())).rejects.toMatchObject({ code: 'runtime_unavailable' })
  switches.faults.clear()
  // Another client deletes the account, so this phone has to find out by itself at its next try.
  await (await signInElsewhere()).account.requestDeletion({ requestId: crypto.randomUUID() })
  expect(backend.world.accounts.some(({ id }) => id === accountId)).toBe(false)
  await finished(deletion.deleteAccount())
  expect(await remains()).toBe('nothing')
})

test.each([
  ['answers', null],
  ['is down', 'dropped'],
] as const)(
  'whoever is signed out for another reason keeps everything where the deletion %s',
  async (_, fault) => {
    const { deletion, account, backend, remains, switches } = await startPhone()
    // The session goes but the account stays. With no user and no word that the account is gone,
    // `deleteAccount` refuses before it notes anything.
    backend.world.sessions = []
    if (fault) switches.faults.set('account-delete-v1', fault)
    await expect(finished(deletion.deleteAccount())).rejects.toMatchObject({ code: 'unauthenticated' })
    await finished(account.getState().signOut())
    // Leaves time for a settling that the sign-out set off, since a wrong removal could come late.
    await vi.advanceTimersByTimeAsync(1_000)
    expect(await remains()).toBe('all')
  },
)

test('an account whose deletion never arrived is not taken for deleted once its session ends', async () => {
  const { deletion, account, backend, openApp, remains, switches } = await startPhone()
  switches.faults.set('account-delete-v1', 'dropped')
  await expect(finished(deletion.deleteAccount())).rejects.toMatchObject({ code: 'runtime_unavailable' })
  switches.faults.clear()
  // The note of the first try is still there. After the sign-out the cloud can't tell about the
  // account, so settling drops the note and forgets nothing.
  backend.world.sessions = []
  await expect(finished(deletion.deleteAccount())).rejects.toMatchObject({ code: 'unauthenticated' })
  await finished(account.getState().signOut())
  await openApp()
  await vi.advanceTimersByTimeAsync(1_000)
  expect(await remains()).toBe('all')
})

test('without a network nothing is deleted, however the session ends afterwards', async () => {
  const { deletion, account, backend, switches, remains } = await startPhone()
  // Here even the question for the user fails, so no note is written, unlike when only the
  // deletion request is dropped.
  switches.faults.set('*', 'dropped')
  await expect(finished(deletion.deleteAccount())).rejects.toMatchObject({ code: 'runtime_unavailable' })
  switches.faults.clear()
  backend.world.sessions = []
  await finished(account.getState().signOut())
  await vi.advanceTimersByTimeAsync(1_000)
  expect(await remains()).toBe('all')
})

test('whoever couldn’t delete the account and signs out instead keeps everything', async () => {
  const { deletion, account, switches, remains, openApp } = await startPhone()
  switches.faults.set('*', 'dropped')
  await expect(finished(deletion.deleteAccount())).rejects.toThrow()
  // Nothing was noted, so this returns at once without asking the cloud.
  await deletion.giveUp()
  await finished(account.getState().signOut())
  await openApp()
  await vi.advanceTimersByTimeAsync(1_000)
  expect(await remains()).toBe('all')
})

test('whoever signs out by hand after a deletion without an answer leaves nothing behind', async () => {
  const { deletion, account, loseAnswers, switches, remains } = await startPhone()
  loseAnswers()
  await expect(finished(deletion.deleteAccount())).rejects.toThrow()
  switches.faults.clear()
  // Has to come before the sign-out, while the cloud can still be asked. It turns the note to
  // `isGone`, and settling then forgets the account without another question.
  await finished(deletion.giveUp())
  await finished(account.getState().signOut())
  // Signing out doesn't wait for the settling that it sets off through the subscription.
  await vi.waitFor(async () => expect(await remains()).toBe('nothing'), 10_000)
})

test('wherever the app ends while the account is deleted, the phone has all of it or nothing', async () => {
  let steps = 0
  let hasEnded = true
  // Round 1 ends the app at the first outside call, round 2 at the second, and so on, until a
  // round finishes without reaching its call.
  while (hasEnded) {
    steps += 1
    const { backend, close, openApp, remains } = await startPhone()
    // Leaves the app with the breakable outside world as the only one running.
    close()
    const outside = outsideWorld()
    const app = await openApp(outside)
    const isLoaded = { workspaceSource: 'remote', loadingData: false }
    // Loading must be over before calls are counted, or the early rounds would cut off the start
    // instead of the deletion.
    await vi.waitFor(() => expect(app.account.getState()).toMatchObject(isLoaded), 10_000)
    outside.onCall(steps, outside.endApp)
    // The deletion may never settle once its app has ended, so the end of the app also finishes
    // the wait.
    await finished(Promise.race([app.deletion.deleteAccount(), outside.ended]))
    hasEnded = outside.wasCalled()
    app.close()

    const { account } = await openApp()
    // The cloud decides which outcome is right: an app that ended before the request arrived must
    // keep everything, one that ended after it nothing.
    const isDeleted = backend.world.accounts.every(({ id }) => id !== accountId)
    const outcome = isDeleted ? ['signed-out', 'nothing'] : ['signed-in', 'all']
    await vi.waitFor(async () => {
      expect([account.getState().authStatus, await remains()], `step ${steps}`).toEqual(outcome)
    }, 10_000)
  }
  // Guards against a loop that proves nothing: if no call were counted, it would stop after one
  // round.
  expect(steps).toBeGreaterThan(5)
}, 60_000)
