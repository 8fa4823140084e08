// A host as somebody writes it who knows nothing of the garden core package but its README.

import { expect, onTestFinished, test, vi } from 'vitest'
import { unansweredForMs } from '../src/cloud-control'
import {
  CloudGardenPort,
  type CommandJournal,
  createCorvaneClient,
  createRequestId,
  createSupabaseClient,
  createSupabaseTransport,
  lightStripReferenceRevision,
  WorkspaceController,
} from '../src/garden-core'
import { secureStorage } from '../src/platform/secure-storage'
import { passTime, startGarden } from './cloud/garden.fixture'

/**
 * Plays through a lost answer to a light command, against a garden backend started for the test. A
 * host signs in and then offers two handles, one that switches the first light and one that tells
 * whether it is lit, both reading the controller's latest snapshot. The test loses the answer to
 * switching off and expects the next command to be ambiguous too, until the waiting time has
 * passed. It does so once with the same host and once with a new one that shares the journal.
 */
async function startHost(url: string, commandJournal: CommandJournal) {
  const backend = createSupabaseClient({ url, publishableKey: 'sb_publishable_local' })
  const client = createCorvaneClient(createSupabaseTransport(backend))
  const port = new CloudGardenPort(client, createRequestId, {
    lightContractRevision: lightStripReferenceRevision,
    commandJournal,
  })
  const garden = new WorkspaceController(port)
  port.onSessionInvalidated(() => garden.invalidateSession())
  await garden.authenticate({ operation: 'login', email: 'owner@example.com', password: 'garden-2026' })

  const firstLight = () => garden.getSnapshot().snapshot.yards.flatMap((yard) => yard.devices)[0]
  return {
    isLit: () => firstLight()?.on,

    async light(on: boolean): Promise<string | undefined> {
      const light = firstLight()
      if (!light) return 'no light'
      await garden.execute({
        yardId: light.yardId,
        deviceId: light.id,
        requestId: createRequestId(),
        intent: { operation: 'setPower', on },
      })
      // The error wins over the command's state, so a lost answer gives "command_ambiguous" and a
      // finished command "reported".
      const { error, command } = garden.getSnapshot()
      return error ?? command?.state
    },
  }
}

test('a host lights a strip again after the answer to a command got lost, also when it was started anew', async () => {
  const { backend } = await startGarden()
  // Runs after a failed test as well, so the stored session doesn't reach the next one.
  onTestFinished(() => secureStorage.removeItem('garden.session'))
  const entries = new Map<string, string>()
  const journal: CommandJournal = {
    getItem: (key) => entries.get(key) ?? null,
    setItem: (key, value) => void entries.set(key, value),
    removeItem: (key) => void entries.delete(key),
  }
  const host = await startHost(backend.url, journal)
  passTime(1_000)
  expect([await host.light(true), host.isLit()]).toEqual(['reported', true])

  // Each round ends with the light on again and the journal empty, which is what the next round
  // starts from.
  for (const isRestarted of [false, true]) {
    const network = loseAnswersTo('setPower')
    passTime(1_000)
    expect(await host.light(false)).toBe('command_ambiguous')
    network.mockRestore()
    expect(entries.size).toBe(1)

    const next = isRestarted ? await startHost(backend.url, journal) : host
    // The network is back by now, but the unanswered command still stands in the way.
    expect(await next.light(true)).toBe('command_ambiguous')
    passTime(unansweredForMs)
    expect([await next.light(true), next.isLit()]).toEqual(['reported', true])
    expect(entries.size).toBe(0)
  }
})

/** The cloud carries the command out, and nobody hears of it. */
function loseAnswersTo(operation: string) {
  // Taken before the spy replaces it; otherwise the mock would call itself without end.
  const send = globalThis.fetch
  return vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
    // The request goes out before the failure is thrown, so the backend has already acted on it.
    // Requests that don't name the operation get their answer.
    const answer = await send(input, init)
    if (String(init?.body).includes(`"${operation}"`)) throw new TypeError('fetch failed')
    return answer
  })
}
