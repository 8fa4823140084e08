/*
 * Shows by which routes a light is connected. The first component looks up the Bluetooth session,
 * corrects its state by whether the light is usable, and reduces it to the five states of the
 * badge. The second needs no session, so it also serves callers that already have such a state.
 */
import type { BleSessionState } from '../../ble'
import { effectiveLightConnectionState } from '../../light-protocol'
import { useDeviceSessionSnapshot } from '../../state/devices'
import { type ConnectionRoute, DeviceConnectionBadge } from '../../ui'

export type LightConnection = 'ready' | 'reconnecting' | 'connecting' | 'disconnected' | 'error'

type LightConnectionStatusProps = {
  peripheralLocator: string | null | undefined
  /** The light takes commands over Bluetooth. */
  usable: boolean
  cloudOnline: boolean
}

/** How a light can be reached now. */
export function LightConnectionStatus({
  peripheralLocator,
  usable,
  cloudOnline,
}: LightConnectionStatusProps) {
  const session = useDeviceSessionSnapshot(peripheralLocator)
  const state = effectiveLightConnectionState(session?.state ?? null, usable)
  return <LightConnectionSummary state={lightConnection(state)} cloudOnline={cloudOnline} />
}

type LightConnectionSummaryProps = { state: LightConnection; cloudOnline: boolean }

export function LightConnectionSummary({ state, cloudOnline }: LightConnectionSummaryProps) {
  // Both routes can be listed at once. With neither, the list is empty and the state alone tells
  // how things stand.
  const routes: ConnectionRoute[] = []
  if (state === 'ready') routes.push('ble')
  if (cloudOnline) routes.push('wifi')
  return <DeviceConnectionBadge state={state} connectedRoutes={routes} />
}

export function lightConnection(state: BleSessionState | null): LightConnection {
  switch (state) {
    case 'ready':
    case 'reconnecting':
    case 'error':
      return state
    case 'connecting':
    case 'discovering':
    case 'negotiating':
    case 'initializing':
      return 'connecting'
    // Takes in null, where there is no session. A state that is added to the session's type later
    // would land here too, without a type error.
    default:
      return 'disconnected'
  }
}
