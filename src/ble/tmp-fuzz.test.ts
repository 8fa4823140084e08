/*
 * Breaks into a connection attempt at 120 successive points and prints how each run ended. Every
 * interruption is paired with every starting situation, and each run gets its own radio and
 * central. The outcome is meant to be read from the log: a pass says only that nothing threw or
 * hung.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { EchoDevice, echoCharacteristic, echoDriver } from '../simulator/echo-device'
import { SimulatedRadio } from '../simulator/radio'
import { SharedBleCentral } from './index'
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
const settled = () => vi.advanceTimersByTimeAsync(0)
function make() {
  const radio = new SimulatedRadio(); for (const id of ['A1', 'A2']) radio.add(new EchoDevice(id))
  // With room for one connection, the `full` start has A2 holding the only place when A1 is asked
  // for.
  const central = new SharedBleCentral({ manager: radio, maximumConnections: 1, diagnostics: { record: () => {} } })
  // Subscribing and writing during negotiation adds further waits at which the attempt can be
  // interrupted.
  central.registerDriver(echoDriver({ negotiate: async ({ transport }) => { await transport.subscribe(echoCharacteristic, () => {}); await transport.write(echoCharacteristic, [1]) } }))
  central.registerDriver(echoDriver(undefined, 'other'))
  return { radio, central, connect: (id = 'A1', driverId = 'echo') => central.connect({ peripheralId: id, driverId }) }
}
type M = ReturnType<typeof make>
const interruptions: Record<string, (m: M) => unknown> = {
  disconnect: (m) => m.central.disconnect('A1'),
  disconnectAll: (m) => m.central.disconnectAll(),
  drop: (m) => m.radio.dropLink('A1'),
  destroy: (m) => m.central.destroy(),
  off: (m) => m.radio.setState('PoweredOff'),
}
const starts: Record<string, (m: M) => Promise<unknown>> = {
  fresh: async () => {},
  ready: async (m) => m.connect(),
  otherDriver: async (m) => m.connect('A1', 'other'),
  full: async (m) => m.connect('A2'),
}
test.each(Object.keys(interruptions).flatMap((i) => Object.keys(starts).map((s) => [i, s] as const)))('%s from %s', async (i, s) => {
  const odd: string[] = []
  for (let k = 0; k < 120; k++) {
    const m = make()
    await starts[s]?.(m)
    let outcome = 'pending'
    // Handles both results, so a failed attempt becomes text and not an unhandled rejection.
    m.connect().then((c) => { outcome = `ok ${c.snapshot.state}` }, (e) => { outcome = e.message })
    // Each turn lets queued promise callbacks advance a step. At `k` = 0 the interruption follows
    // the call to `connect` directly.
    for (let n = 0; n < k; n++) await Promise.resolve()
    const before = outcome
    void interruptions[i]?.(m)
    await settled(); await settled()
    const state = m.central.getSessionSnapshot('A1')?.state
    const line = `${before === 'pending' ? '' : '(done) '}${outcome} / ${state} / ${m.central.getSessionSnapshot('A1')?.errorCode} / links ${m.radio.connectedIds}`
    // Logs a line only when it differs from the last one logged. If runs 0 to 16 end alike and 17
    // differs, the entries start with `0@` and `17@`.
    if (odd.at(-1)?.split('@ ')[1] !== line) odd.push(`${k}@ ${line}`)
    // Needed after `off`, so that the second attempt finds the radio on.
    m.radio.setState('PoweredOn')
    if (i !== 'destroy') { const again = await m.connect(); if (again.snapshot.state !== 'ready') odd.push('NOT READY AGAIN') }
  }
  console.log(`== ${i} from ${s}\n${odd.join('\n')}`)
})
