// A phone with the app on it and the local backend in reach: what it stores outlives the app, which may be started again.

import { onTestFinished, vi } from 'vitest'
import { startGarden } from '../../../dev/cloud/garden.fixture'
import { seeded, seededPassword } from '../../../dev/cloud/seed'
import { connect } from '../../cloud/backend.fixture'
import { createKeyValueStorage } from '../../platform/key-value.node'
import { createSecureStorage } from '../../platform/secure-storage.node'
import { openTestDatabase } from '../../storage/database.fixture'
import { OfflineWorkspaceRepository } from '../../storage/offline-workspace-repository'
import { createCorvaneStore } from './corvane-store'

export async function startPhone() {
  const { backend, switches } = await startGarden()
  const database = await openTestDatabase()
  const secrets = createSecureStorage()
  const entries = new Map<string, string>()
  const storage = createKeyValueStorage(entries)
  const offlineWorkspaces = new OfflineWorkspaceRepository(async () => database)

  function startApp() {
    const cloud = connect(backend, secrets)
    const account = createCorvaneStore({
      isConfigured: true,
      getClient: () => cloud,
      storage,
      offlineWorkspaces,
    })
    const stop = account.start()
    onTestFinished(stop)
    return { account, cloud, stop }
  }

  return { backend, database, entries, offlineWorkspaces, startApp, storage, switches }
}

type Phone = Awaited<ReturnType<typeof startPhone>>
export type RunningApp = ReturnType<Phone['startApp']>

type Person = 'owner' | 'member' | 'guest' | 'installer'

export const credentialsOf = (who: Person) => ({ email: seeded[who].email, password: seededPassword })

/** Waits until the person's gardens are read. */
export async function signIn({ account, cloud }: RunningApp, who: Person = 'owner') {
  await cloud.auth.signInWithPassword(credentialsOf(who))
  await vi.waitFor(() => {
    const { accountId, loadingData, workspaceSource } = account.getState()
    if (accountId !== seeded[who].id || loadingData || workspaceSource !== 'remote')
      throw new Error('still loading')
  })
}

type AsyncCall = (...args: never[]) => Promise<unknown>

/** The calls go through, but their answers wait until they are let go, in any order. */
export function holdAnswers<Name extends string>(family: { [name in Name]: AsyncCall }, name: Name) {
  const held: (() => void)[] = []
  const real: AsyncCall = family[name].bind(family)
  let isHolding = true
  family[name] = async (...args) => {
    const answer = await real(...args)
    if (isHolding) await new Promise<void>((letGo) => held.push(letGo))
    return answer
  }

  return {
    untilHeld: (count: number) =>
      vi.waitFor(() => {
        if (held.length < count) throw new Error(`${held.length} answers of ${name} are held`)
      }),
    /** By their order; without any, all of them and those to come. */
    release(...indexes: number[]) {
      if (indexes.length === 0) isHolding = false
      for (const [index, letGo] of held.entries()) if (!isHolding || indexes.includes(index)) letGo()
    },
  }
}
