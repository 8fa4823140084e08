// A controller has two states: its own session's, and that of the Bluetooth link which the session shares.

import type { BleSessionState } from '../../../ble'
import { type MessageKey, tx } from '../../../i18n'
import type { TidroSessionState } from '../../../irrigation'

export type ConnectionPresentation = {
  label: string
  tone: 'ready' | 'working' | 'error' | 'offline'
}

/**
 * The shared link's state wins whenever there is one. Without it the session's state is put into
 * the link's words: 'identifying' becomes 'initializing', 'idle' becomes 'disconnected', and null
 * stays null.
 */
export function tidroConnectionState(
  session: TidroSessionState | null,
  shared?: BleSessionState | null,
): BleSessionState | null {
  if (shared) return shared
  switch (session) {
    case 'subscribing':
    case 'identifying':
      return 'initializing'
    case 'idle':
    case 'disconnecting':
      return 'disconnected'
    // What is left here must also be a state of the link, so a new session state that the link
    // lacks won't compile until it gets a case above.
    default:
      return session
  }
}

/** The link stands before the controller has told anything, and while it waits for a PIN. */
export const badgeStateOf = (session: TidroSessionState | null, link: BleSessionState | null) =>
  tidroConnectionState(session, link === 'ready' ? null : link)

/**
 * The link is heard only once the session is 'ready'; before that the session's own step says
 * more. So 'ready' over 'reconnecting' reads as changing, while 'identifying' over it still reads
 * as identifying. No session reads like 'idle'.
 */
export function connectionPresentation(
  session: TidroSessionState | null,
  shared?: BleSessionState | null,
): ConnectionPresentation {
  const [key, tone] =
    session === 'ready' && shared && shared !== 'ready'
      ? unsettledLink(shared)
      : presentations[session ?? 'idle']
  return { label: tx(key), tone }
}

type Presentation = readonly [MessageKey, ConnectionPresentation['tone']]

/**
 * Expects a link that isn't 'ready'. Whatever is neither failed nor gone counts as on its way.
 */
function unsettledLink(shared: BleSessionState): Presentation {
  if (shared === 'error') return ['tidro.bleAbnormal', 'error']
  if (shared === 'disconnected') return ['tidro.bleDisconnected', 'offline']
  return ['tidro.bleChanging', 'working']
}

const presentations: Record<TidroSessionState, Presentation> = {
  ready: ['tidro.bleConnected', 'ready'],
  connecting: ['tidro.connecting', 'working'],
  discovering: ['tidro.discovering', 'working'],
  subscribing: ['tidro.subscribing', 'working'],
  authenticating: ['tidro.authenticating', 'working'],
  identifying: ['tidro.identifying', 'working'],
  initializing: ['tidro.syncing', 'working'],
  reconnecting: ['tidro.reconnecting', 'working'],
  disconnecting: ['tidro.disconnecting', 'working'],
  error: ['tidro.connectionError', 'error'],
  idle: ['tidro.bleOffline', 'offline'],
  disconnected: ['tidro.bleOffline', 'offline'],
}
