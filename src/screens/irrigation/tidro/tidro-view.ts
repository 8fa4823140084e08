// One controller as every screen of it sees it: who it is, what may be done with it, and what it last told.

import { shallow } from 'zustand/shallow'
import type { BleSessionState } from '../../../ble'
import { can } from '../../../device-control'
import { type DeviceHub, type DeviceRuntimeState, sessionSnapshotOf } from '../../../device-hub'
import type { LocalDevice } from '../../../domain'
import {
  DEVICE_CAPABILITIES,
  type TidroModelCapabilities,
  type TidroSessionController,
  type TidroSessionEvent,
  type TidroSessionSnapshot,
} from '../../../irrigation'
import { trueNow } from '../../../platform/clock'
import type { Readable, WorkspaceAccount } from '../../../state/active-workspace'
import { allRunsAreOverdue, tidroCapabilities } from '../rules'

export type TidroView = {
  /** Null when the open garden has no such controller. */
  device: LocalDevice | null
  capabilities: TidroModelCapabilities
  /** False for guests, and without a garden. */
  canEdit: boolean
  /** Commands can be sent now. */
  connected: boolean
  /** Null until the controller has been connected. */
  snapshot: TidroSessionSnapshot | null
  /** Where the Bluetooth link below the session stands. */
  linkState: BleSessionState | null
}

export type TidroSources = {
  hub: Readable<
    Pick<DeviceHub, 'devices' | 'bleBindings'> & {
      getTidroSession(deviceId: string): TidroSessionController | null
    }
  >
  account: Readable<WorkspaceAccount>
  runtime: Readable<Pick<DeviceRuntimeState, 'sessions'>>
}

export function viewTidro(
  { hub, account, runtime }: TidroSources,
  deviceId: string,
  snapshot: TidroSessionSnapshot | null,
): TidroView {
  const { devices, bleBindings } = hub.getState()
  const { activeYard } = account.getState()
  const device = devices.find(({ id, kind }) => id === deviceId && kind === 'irrigation-controller') ?? null
  const link = sessionSnapshotOf(runtime.getState(), bleBindings[deviceId]?.peripheralLocator)

  return {
    device,
    capabilities: device ? tidroCapabilities(device) : DEVICE_CAPABILITIES.RQ161TN,
    canEdit: can(activeYard?.role ?? 'guest', 'device.control'),
    connected: snapshot?.state === 'ready' && (!link || link.state === 'ready'),
    snapshot: snapshot && withKnownWater(snapshot),
    linkState: link?.state ?? null,
  }
}

/** Water runs on while the controller is looked for, so what was known before counts until its time is over. */
export function withKnownWater(snapshot: TidroSessionSnapshot): TidroSessionSnapshot {
  const { runtime, earlierValves } = snapshot
  if (runtime || !earlierValves || allRunsAreOverdue(earlierValves.runtime, trueNow())) return snapshot
  return { ...snapshot, ...earlierValves }
}

/**
 * Publishes the view now and with every change. `onEvent` hears what else the session tells. Gives the function that
 * ends it.
 */
export function followTidro(
  sources: TidroSources,
  deviceId: string,
  publish: (view: TidroView) => void,
  onEvent: (event: TidroSessionEvent) => void = () => {},
): () => void {
  const { hub, account, runtime } = sources
  let session: TidroSessionController | null = null
  let stopSession = () => {}
  let published: TidroView | null = null

  function draw() {
    const view = viewTidro(sources, deviceId, session?.getSnapshot() ?? null)
    if (published && shallow(published, view)) return
    published = view
    publish(view)
  }

  /** The hub makes the session with the first connection, and may replace it. */
  function adoptSession() {
    const newest = hub.getState().getTidroSession(deviceId)
    if (newest === session) return draw()
    stopSession()
    session = newest
    if (!session) return draw()
    stopSession = session.subscribe((event) => {
      if (event.type === 'snapshot') draw()
      else onEvent(event)
    })
  }

  const stops = [hub.subscribe(adoptSession), runtime.subscribe(adoptSession), account.subscribe(draw)]
  adoptSession()
  return () => {
    for (const stop of [...stops, stopSession]) stop()
  }
}
