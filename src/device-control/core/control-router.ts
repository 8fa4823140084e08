// Decides by which route a command reaches its device. Once anything may have been written, no other route is
// tried: a valve must not open twice.

import type { DeviceObservation } from '../../domain'
import {
  type ConnectionPolicy,
  type ControlAdapter,
  ControlAdapterError,
  type DeliveryPhase,
  mayFallbackToAnotherRoute,
  type ProbeReadiness,
} from './control-adapter'
import { automaticRoutePriority, type ControlRoute, type RoutePreference } from './control-routes'
import type { CommandReceipt, DeviceCommand } from './device-command'
import { failureText } from './failure-text'
import type { ScopeCheck } from './workspace-scope'

/** For a Bluetooth device heard a moment ago: it answers soon or has gone, and another route may be waiting. */
export const DEFAULT_FAST_BLE_CONNECT_TIMEOUT_MS = 2500

export type ControlRouteOptions = {
  /** For every device but a Bluetooth one heard a moment ago. */
  connectTimeoutMs?: number
  fastConnectTimeoutMs?: number
  connectionPolicy?: ConnectionPolicy
  onAccepted?: () => void
}

type Candidate = { adapter: ControlAdapter; readiness: Exclude<ProbeReadiness, 'unavailable'> }

export class ControlRouter {
  readonly #adapters = new Set<ControlAdapter>()

  /** Gives the way to undo it. Adapters of one route are asked in the order in which they came. */
  register(adapter: ControlAdapter): () => void {
    let isOurs = !this.#adapters.has(adapter)
    this.#adapters.add(adapter)
    return () => {
      if (isOurs) this.#adapters.delete(adapter)
      isOurs = false
    }
  }

  registeredRoutes(): ControlRoute[] {
    return automaticRoutePriority.filter((route) => this.#adaptersOf(route).length > 0)
  }

  /** Fails only when `assertCurrent` does; whatever else goes wrong is told by the receipt. */
  async execute(
    command: DeviceCommand,
    assertCurrent: ScopeCheck = () => {},
    options: ControlRouteOptions = {},
  ): Promise<CommandReceipt> {
    const { operationId, routePreference } = command
    const { candidates, refusal } = await probe(this.#adaptersOf(routePreference), command)
    if (routePreference === 'auto') candidates.sort((a, b) => routeScore(a) - routeScore(b))

    let errorMessage = refusal
    for (const [place, candidate] of candidates.entries()) {
      assertCurrent()
      const hasOtherRoute = place < candidates.length - 1
      const outcome = await attempt(candidate, command, assertCurrent, { ...options, hasOtherRoute })
      if (!(outcome instanceof ControlAdapterError)) return outcome
      if (!mayFallbackToAnotherRoute(outcome.deliveryPhase)) {
        const observation = await readBack(candidate, command, options)
        return {
          operationId,
          route: candidate.adapter.route,
          status: 'ambiguous',
          ...(observation && { observation }),
          errorCode: outcome.code,
          errorMessage: outcome.message,
        }
      }
      errorMessage = outcome.code
    }
    return {
      operationId,
      route: receiptRoute(routePreference),
      status: 'failed',
      errorCode: 'control_route_unavailable',
      errorMessage,
    }
  }

  async disconnectAll() {
    await Promise.all([...this.#adapters].map(async (adapter) => adapter.disconnectAll?.()))
  }

  async disconnectDevice(deviceId: string) {
    await Promise.all([...this.#adapters].map(async (adapter) => adapter.disconnect?.(deviceId)))
  }

  #adaptersOf(preference: RoutePreference): ControlAdapter[] {
    const routes = preference === 'auto' ? automaticRoutePriority : [preference]
    return routes.flatMap((route) => [...this.#adapters].filter((adapter) => adapter.route === route))
  }
}

/** What a receipt names when no route took the command. */
export const receiptRoute = (preference: RoutePreference): ControlRoute =>
  preference === 'auto' ? 'ble' : preference

/** Who can take the command, and why the last one that can't refused it. */
async function probe(adapters: readonly ControlAdapter[], command: DeviceCommand) {
  let refusal = 'no_adapter_registered'
  const answers = await Promise.all(
    adapters.map(async (adapter) => {
      try {
        return { adapter, ...(await adapter.probe(command)) }
      } catch (failure) {
        refusal = failureText(failure)
        return null
      }
    }),
  )

  const candidates: Candidate[] = []
  for (const answer of answers) {
    if (!answer) continue
    const { adapter, available, readiness = 'ready', reason } = answer
    if (available && readiness !== 'unavailable') candidates.push({ adapter, readiness })
    else refusal = reason ?? `${adapter.route}_unavailable`
  }
  return { candidates, refusal }
}

/** The lowest goes first: a device in reach, then the cloud, then a device that nothing was heard of. */
function routeScore({ adapter, readiness }: Candidate): number {
  switch (adapter.route) {
    case 'lan':
      return readiness === 'unknown' ? 35 : 0
    case 'ble':
      return { ready: 10, 'recently-seen': 20, unknown: 40 }[readiness]
    case 'cloud':
      return 30
  }
}

async function attempt(
  { adapter, readiness }: Candidate,
  command: DeviceCommand,
  assertCurrent: ScopeCheck,
  options: ControlRouteOptions & { hasOtherRoute: boolean },
): Promise<CommandReceipt | ControlAdapterError> {
  const { connectTimeoutMs, fastConnectTimeoutMs = DEFAULT_FAST_BLE_CONNECT_TIMEOUT_MS } = options
  const isQuickToReach = adapter.route === 'ble' && readiness === 'recently-seen'
  const progress: Progress = { phase: 'not-started', scopeFailure: null }

  const assertStillCurrent = () => {
    try {
      assertCurrent()
    } catch (failure) {
      progress.scopeFailure = { failure }
      throw failure
    }
  }

  try {
    return await adapter.execute(command, {
      connectTimeoutMs: isQuickToReach ? fastConnectTimeoutMs : connectTimeoutMs,
      hasOtherRoute: options.hasOtherRoute,
      connectionPolicy: options.connectionPolicy,
      assertCurrent: assertStillCurrent,
      onDeliveryPhase(phase) {
        if (phase === 'writing') assertStillCurrent()
        progress.phase = phase
        if (phase === 'written') options.onAccepted?.()
      },
    })
  } catch (failure) {
    if (progress.scopeFailure && progress.phase === 'not-started') throw progress.scopeFailure.failure
    if (failure instanceof ControlAdapterError) return failure
    return new ControlAdapterError(
      failureText(failure),
      adapter.route,
      progress.phase,
      'control_adapter_error',
    )
  }
}

type Progress = { phase: DeliveryPhase; scopeFailure: { failure: unknown } | null }

/** Null where asking would need a connection that the caller doesn't want. */
async function readBack(
  { adapter }: Candidate,
  { target }: DeviceCommand,
  { connectionPolicy }: ControlRouteOptions,
): Promise<DeviceObservation | null> {
  if (adapter.route === 'ble' && connectionPolicy === 'connected-only') return null
  try {
    return (await adapter.readState?.(target)) ?? null
  } catch {
    return null
  }
}
