/*
 * Runs a real router over adapters built from plain objects, and checks which of them are tried,
 * in what order, and what the receipt then says. Many cases let an adapter throw with a chosen
 * delivery phase, for that phase decides whether the next route is tried or the outcome is left
 * ambiguous. An adapter here takes and confirms a command by default, and a case overrides just
 * the member it is about. Where a strip and a cloud stand together, the cloud's confirmation is
 * the sign that the router went on.
 */
import { describe, expect, test } from 'vitest'
import type { DeviceObservation } from '../../domain'
import {
  type ControlAdapter,
  ControlAdapterError,
  type ControlExecuteOptions,
  type DeliveryPhase,
  type ProbeReadiness,
} from './control-adapter'
import { ControlRouter } from './control-router'
import type { ControlRoute, RoutePreference } from './control-routes'
import type { CommandReceipt, DeviceCommand } from './device-command'

const observation: DeviceObservation = {
  deviceId: 'strip',
  source: 'ble',
  sessionId: 'peripheral:1',
  observedAt: 5,
  quality: 'reported',
  state: { kind: 'light-strip', power: true, brightness: 40 },
}

function command(routePreference: RoutePreference = 'auto'): DeviceCommand {
  return {
    operationId: 'operation',
    target: { deviceId: 'strip' },
    action: 'light.power.set',
    parameters: { on: true },
    routePreference,
    requestedAt: 1,
  }
}

const confirmed = (route: ControlRoute): CommandReceipt => ({
  operationId: 'operation',
  route,
  status: 'confirmed',
})

/** Takes every command and confirms it, unless told otherwise. */
function adapter(
  route: ControlRoute,
  changes: Partial<ControlAdapter> & { readiness?: ProbeReadiness } = {},
): ControlAdapter {
  // Readiness belongs to the probe's answer and not to the adapter, so it is split off here. The
  // rest is spread last below and replaces the default `probe` or `execute`. An undefined
  // readiness, as from an offer of two parts, also becomes "ready".
  const { readiness = 'ready', ...members } = changes
  return {
    route,
    probe: async () => ({ available: true, readiness, observedAt: 0 }),
    execute: async () => confirmed(route),
    ...members,
  }
}

/**
 * Reports the phases in `reported`, then throws an error that bears `phase`. The two may disagree,
 * which lets a case show which one the router believes.
 */
const failing = (phase: DeliveryPhase, reported: DeliveryPhase[] = []): Partial<ControlAdapter> => ({
  async execute(_, { onDeliveryPhase }) {
    for (const reportedPhase of reported) onDeliveryPhase(reportedPhase)
    throw new ControlAdapterError('The link broke', 'ble', phase, 'link_lost')
  },
})

/**
 * Registration follows the order of the arguments, which decides between adapters of equal score
 * and, for a named route, the whole order.
 */
function routerWith(...adapters: ControlAdapter[]) {
  const router = new ControlRouter()
  for (const each of adapters) router.register(each)
  return router
}

describe('the order of routes', () => {
  type Offer = [name: string, route: ControlRoute, readiness?: ProbeReadiness]

  // Lowest route score first. In the third case the scores are 0 for the LAN device just heard, 10
  // for the ready strip, 30 for the cloud and 35 for the unheard LAN device. A strip scores 20
  // when recently seen and 40 when unknown, so the cloud falls between. With a named route nothing
  // is sorted: "first" is unknown and still precedes the ready "second".
  test.each<{ preference?: RoutePreference; offers: Offer[]; tried: string[] }>([
    {
      offers: [
        ['unheard strip', 'ble', 'unknown'],
        ['cloud', 'cloud', 'ready'],
      ],
      tried: ['cloud', 'unheard strip'],
    },
    {
      offers: [
        ['cloud', 'cloud'],
        ['heard strip', 'ble', 'recently-seen'],
      ],
      tried: ['heard strip', 'cloud'],
    },
    {
      offers: [
        ['unheard lan', 'lan', 'unknown'],
        ['cloud', 'cloud'],
        ['lan', 'lan', 'recently-seen'],
        ['strip', 'ble'],
      ],
      tried: ['lan', 'strip', 'cloud', 'unheard lan'],
    },
    {
      offers: [
        ['first', 'cloud'],
        ['gone', 'cloud', 'unavailable'],
        ['second', 'cloud'],
      ],
      tried: ['first', 'second'],
    },
    {
      preference: 'ble',
      offers: [
        ['cloud', 'cloud'],
        ['first', 'ble', 'unknown'],
        ['second', 'ble', 'ready'],
      ],
      tried: ['first', 'second'],
    },
  ])('$tried', async ({ preference, offers, tried }) => {
    const attempts: string[] = []
    const adapters = offers.map(([name, route, readiness]) =>
      adapter(route, {
        readiness,
        async execute() {
          attempts.push(name)
          // A phase of "not-started" lets the router go on to the next candidate, so one call
          // walks the whole list. The code of the last failure ends up as the receipt's
          // `errorMessage`; the empty message is dropped.
          throw new ControlAdapterError('', route, 'not-started', 'out_of_reach')
        },
      }),
    )
    const receipt = await routerWith(...adapters).execute(command(preference))
    expect(attempts).toEqual(tried)
    expect(receipt).toMatchObject({ errorCode: 'control_route_unavailable', errorMessage: 'out_of_reach' })
  })
})

describe('after a failure', () => {
  const ambiguous = {
    route: 'ble',
    status: 'ambiguous',
    errorCode: 'link_lost',
    errorMessage: 'The link broke',
  }

  // The second row reports "writing" but throws with "not-started": the error's own phase wins,
  // and the cloud is tried. In the last row the strip returns a receipt instead of throwing, so
  // its "failed" is final.
  test.each<[string, Partial<ControlAdapter>, object]>([
    ['nothing was sent: the cloud goes on', failing('not-started'), confirmed('cloud')],
    [
      'the failure knows better than the last report',
      failing('not-started', ['writing']),
      confirmed('cloud'),
    ],
    ['the command may have arrived', failing('written'), ambiguous],
    ['the device had answered', failing('acknowledged'), ambiguous],
    [
      'a foreign failure after writing began',
      {
        async execute(_, { onDeliveryPhase }) {
          // A plain `Error` has no phase, so the router falls back on the last one reported. With
          // "writing" the outcome is ambiguous; the next row reports nothing, stays at
          // "not-started" and reaches the cloud.
          onDeliveryPhase('writing')
          throw new Error('no_memory')
        },
      },
      { status: 'ambiguous', errorCode: 'control_adapter_error', errorMessage: 'no_memory' },
    ],
    [
      'a foreign failure before it',
      { execute: () => Promise.reject(new Error('no_memory')) },
      confirmed('cloud'),
    ],
    [
      'the device refused: that is an answer',
      { execute: async () => ({ ...confirmed('ble'), status: 'failed' }) },
      { route: 'ble', status: 'failed' },
    ],
  ])('%s', async (_, strip, receipt) => {
    // A ready strip scores 10 and the cloud 30, so the strip is tried first.
    const router = routerWith(adapter('ble', strip), adapter('cloud'))
    expect(await router.execute(command())).toMatchObject(receipt)
  })

  // Reading back only adds to the receipt: a read that fails leaves it ambiguous, without an
  // observation.
  test.each([
    { readState: async () => observation, expected: observation },
    { readState: () => Promise.reject(new Error('ble_not_connected')), expected: undefined },
    {
      // This state could be read, yet it isn't asked for: over Bluetooth, "connected-only" rules
      // out a read that might have to connect.
      readState: async () => observation,
      connectionPolicy: 'connected-only' as const,
      expected: undefined,
    },
  ])('an unknown outcome carries what could be read back', async ({ expected, ...given }) => {
    const { readState, connectionPolicy } = given
    const router = routerWith(adapter('ble', { ...failing('written'), readState }))
    const receipt = await router.execute(command(), undefined, { connectionPolicy })
    expect(receipt.status).toBe('ambiguous')
    expect(receipt.observation).toEqual(expected)
  })
})

describe('when the user has switched to another yard', () => {
  const switched = new Error('workspace_scope_changed')

  /** Writes one byte, then another one, each after asking. */
  function twoWrites(written: string[]): Partial<ControlAdapter> {
    return {
      async execute(_, { onDeliveryPhase }: ControlExecuteOptions) {
        let phase: DeliveryPhase = 'not-started'
        try {
          for (const byte of ['first', 'second']) {
            // The router runs the scope check inside this call and throws before its own phase
            // changes, so the byte below isn't pushed when the check fails.
            onDeliveryPhase('writing')
            // Not reported to the router; it travels in the error thrown below, so a stop at the
            // second byte says "written".
            phase = 'written'
            written.push(byte)
          }
          return confirmed('ble')
        } catch (failure) {
          // The scope failure is wrapped here, yet a caller must get `switched` itself. The router
          // has kept it aside and rethrows it as long as its phase is "not-started".
          throw new ControlAdapterError(String(failure), 'ble', phase, 'stopped')
        }
      },
    }
  }

  // With 0 the router's own check before the attempt fails, and `execute` isn't reached. With 1
  // that check passes and the one on "writing" fails.
  test.each([
    { checksPassed: 0, written: [] },
    { checksPassed: 1, written: [] },
  ])('nothing is written and there is no receipt ($checksPassed)', async ({ checksPassed }) => {
    const written: string[] = []
    const router = routerWith(adapter('ble', twoWrites(written)), adapter('cloud'))
    let checks = 0
    const assertCurrent = () => {
      if (++checks > checksPassed) throw switched
    }
    await expect(router.execute(command(), assertCurrent)).rejects.toBe(switched)
    expect(written).toEqual([])
  })

  test('in the middle of writing, the outcome is unknown', async () => {
    const written: string[] = []
    const router = routerWith(adapter('ble', twoWrites(written)))
    // Passes before the attempt and before the first byte, then fails at the second. A byte has
    // left by then, so the caller gets an ambiguous receipt and not a rejection.
    const assertCurrent = () => {
      if (written.length === 1) throw switched
    }
    expect(await router.execute(command(), assertCurrent)).toMatchObject({
      status: 'ambiguous',
      errorCode: 'stopped',
    })
    expect(written).toEqual(['first'])
  })
})

// Only a recently seen Bluetooth device gets the short default of 2500 ms; the others get the
// caller's 9000.
test.each<[ControlRoute, ProbeReadiness, number | undefined]>([
  ['ble', 'recently-seen', 2500],
  ['ble', 'ready', 9000],
  ['ble', 'unknown', 9000],
  ['cloud', 'recently-seen', 9000],
])('%s, %s, is given %i ms to connect', async (route, readiness, expected) => {
  let connectTimeoutMs: number | undefined
  const router = routerWith(
    adapter(route, {
      readiness,
      async execute(_, options) {
        connectTimeoutMs = options.connectTimeoutMs
        return confirmed(route)
      },
    }),
  )
  await router.execute(command(), undefined, { connectTimeoutMs: 9000 })
  expect(connectTimeoutMs).toBe(expected)
})

describe('without a route', () => {
  const refusing = (route: ControlRoute, reason?: string) =>
    adapter(route, {
      // Without a reason the router makes one from the route, such as "ble_unavailable".
      probe: async () => ({ available: false, readiness: 'unavailable', reason, observedAt: 0 }),
    })
  const broken = adapter('ble', { probe: () => Promise.reject(new Error('database_closed')) })

  // The last refusal wins, in the order of routes and not of registration: in the third row the
  // strip is gone through before the cloud, so "cloud_binding_missing" stands. A probe that throws
  // is noted while the answers are awaited, so in the last row the refusal that came as an answer
  // replaces it.
  test.each<[RoutePreference, ControlAdapter[], ControlRoute, string]>([
    ['auto', [], 'ble', 'no_adapter_registered'],
    ['cloud', [adapter('ble')], 'cloud', 'no_adapter_registered'],
    ['auto', [refusing('cloud', 'cloud_binding_missing'), refusing('ble')], 'ble', 'cloud_binding_missing'],
    ['ble', [refusing('ble')], 'ble', 'ble_unavailable'],
    ['auto', [broken], 'ble', 'database_closed'],
    ['auto', [broken, refusing('ble', 'ble_binding_missing')], 'ble', 'ble_binding_missing'],
  ])('%s: %#', async (preference, adapters, route, errorMessage) => {
    expect(await routerWith(...adapters).execute(command(preference))).toEqual({
      operationId: 'operation',
      route,
      status: 'failed',
      errorCode: 'control_route_unavailable',
      errorMessage,
    })
  })
})

test('registering twice leaves one adapter, and each registration is undone once', () => {
  const router = new ControlRouter()
  const cloud = adapter('cloud')
  const undo = router.register(cloud)
  const undoNothing = router.register(cloud)
  router.register(adapter('lan'))
  // The adapter was there already at the second registration, so this undo removes nothing.
  undoNothing()
  // Routes come in order of priority, although the cloud was registered first.
  expect(router.registeredRoutes()).toEqual(['lan', 'cloud'])
  undo()
  expect(router.registeredRoutes()).toEqual(['lan'])
  router.register(cloud)
  // This undo was spent above and mustn't take away the later registration of the same adapter.
  undo()
  expect(router.registeredRoutes()).toEqual(['lan', 'cloud'])
})
