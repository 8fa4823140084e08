// Several light strips at once over Bluetooth. It's quicker than the cloud, but only when every strip is connected and
// answers: so they are asked first.

import {
  type BestEffortResult,
  isLightOtaExclusive,
  type LightStripSessionController,
  type RequestedCommand,
  type ScopeCheck,
} from '../../../device-control'
import { within } from '../../../platform/wait'
import type { HubContext, YardVisit } from '../../hub-context'

const answerTimeoutMs = 2_500
const concurrency = 2

/** Null unless it's a strip of the yard whose session can take commands now. */
export function readyLightSession(
  { get, runtime }: HubContext,
  deviceId: string,
): LightStripSessionController | null {
  const { devices, bleBindings } = get()
  const locator = bleBindings[deviceId]?.peripheralLocator
  const isStrip = devices.some(({ id, kind }) => id === deviceId && kind === 'light-strip')
  if (!isStrip || !locator || isLightOtaExclusive(deviceId)) return null
  if (runtime.central.getSessionSnapshot(locator)?.state !== 'ready') return null
  const session = runtime.lightRuntime.get(locator)
  return session?.snapshot && session.transport.isCurrent() ? session : null
}

/** Whether all strips answer. One that doesn't is disconnected, so that its next command connects it afresh. */
export async function doAllStripsAnswer(
  hub: HubContext,
  visit: YardVisit,
  deviceIds: readonly string[],
): Promise<boolean> {
  const distinctIds = [...new Set(deviceIds)]
  if (distinctIds.length === 0) return false
  await visit.after(hub.get().stopScan())
  const answers = await visit.after(Promise.all(distinctIds.map((id) => doesStripAnswer(hub, visit, id))))
  return answers.every(Boolean)
}

async function doesStripAnswer(hub: HubContext, visit: YardVisit, deviceId: string): Promise<boolean> {
  const session = readyLightSession(hub, deviceId)
  if (!session) return false
  const timeUp = () => new Error('ble_health_check_timeout')
  try {
    session.bindDeviceId(deviceId)
    await visit.after(within(answerTimeoutMs, session.readBasicState(deviceId), timeUp))
    return readyLightSession(hub, deviceId) === session
  } catch {
    const { peripheralId } = session.transport
    await hub.runtime.central.disconnect(peripheralId, 'orvoble_batch_health_check_failed').catch(() => {})
    return false
  }
}

/** Connects nothing. Each command has its own result, in the order of the commands. */
export function runOverBluetooth(
  hub: HubContext,
  visit: YardVisit,
  commands: readonly RequestedCommand[],
  assertCurrent: ScopeCheck = visit.confirm,
): Promise<BestEffortResult[]> {
  const run = () =>
    hub.runtime.applicationService.executeBestEffort(visit.scope, commands, {
      irrigationStartConfirmed: false,
      assertCurrent,
      concurrency,
      routePreference: 'ble',
      connectionPolicy: 'connected-only',
      // A strip that has dropped out meanwhile mustn't keep the others waiting.
      priority: ({ target }) => (readyLightSession(hub, target.deviceId) ? 0 : 1),
    })
  const deviceIds = commands.map(({ target }) => target.deviceId)
  return visit.after(hub.links.keep(deviceIds, 'press', run))
}
