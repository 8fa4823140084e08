/*
 * Turns what a cloud record says of a device's connection into one presence, by the same rule for
 * list items and details.
 */
import type { CloudDeviceDetail, CloudDeviceListItem } from '../../cloud'
import type { CloudPresence } from '../hub'

export const cloudPresenceFromListItem = ({ reachable, connectionStatus }: CloudDeviceListItem) =>
  presenceOf(reachable, connectionStatus)

export const cloudPresenceFromDetail = ({ runtime }: CloudDeviceDetail) =>
  presenceOf(runtime.presence.reachable, runtime.connectionStatus)

function presenceOf(reachable: boolean | null, connectionStatus: string | null): CloudPresence {
  // A known `reachable` overrules the status text.
  if (reachable !== null) return reachable ? 'online' : 'offline'
  // ' Connected ' gives 'online'; a missing or unlisted status gives 'unknown'.
  return presences.get(connectionStatus?.trim().toLowerCase() ?? '') ?? 'unknown'
}

const presences: ReadonlyMap<string, CloudPresence> = new Map([
  ['online', 'online'],
  ['connected', 'online'],
  ['offline', 'offline'],
  ['disconnected', 'offline'],
])
