// Counters of how the phone sent its Wi-Fi around. They come from outside, so only what is in order is kept.

import { isPlainRecord } from '../../../domain'

/**
 * All fields are optional because each is checked by itself. The names and literal types come from
 * the lists at the end, so extending a list extends the type and the check together.
 */
export type EspTouchTransportDiagnostics = {
  revision?: (typeof revisions)[number]
  transport?: (typeof transports)[number]
  wifiBound?: boolean
  sourceBound?: boolean
  wifiPrefixLength?: number
  broadcastTargetKind?: (typeof targetKinds)[number]
  routeProbe?: Partial<
    Record<(typeof probes)[number], Partial<Record<(typeof probeCounters)[number], number>>>
  >
} & Partial<Record<(typeof counters)[number], number>>

/**
 * A bad field is dropped without harming the others: `{ transport: 'ipv4-broadcast', sentPackets:
 * -1, wifiBound: 'yes' }` becomes `{ transport: 'ipv4-broadcast' }`.
 */
export function normalizeEspTouchDiagnostics(value: unknown): EspTouchTransportDiagnostics | undefined {
  if (!isPlainRecord(value)) return undefined
  const tests: [readonly string[], (field: unknown) => unknown][] = [
    [['revision'], oneOf(revisions)],
    [['transport'], oneOf(transports)],
    [['wifiBound', 'sourceBound'], (field) => (typeof field === 'boolean' ? field : undefined)],
    [['wifiPrefixLength'], (field) => (isCount(field) && field >= 1 && field <= 30 ? field : undefined)],
    [['broadcastTargetKind'], oneOf(targetKinds)],
    [['routeProbe'], (field) => keep(field, probes, (probe) => keep(probe, probeCounters, count))],
    [counters, count],
  ]
  const kept = tests.map(([names, test]) => keep(value, names, test))
  // `Object.assign` skips the groups that are undefined.
  return kept.some(Boolean) ? Object.assign({}, ...kept) : undefined
}

/** Undefined when nothing is left. */
function keep(record: unknown, names: readonly string[], test: (field: unknown) => unknown) {
  if (!isPlainRecord(record)) return undefined
  // Fields are fetched by known name, so unknown ones never get through. The filter compares with
  // undefined because `false` and 0 are valid values.
  const fields = names
    .map((name) => [name, test(record[name])] as const)
    .filter(([, field]) => field !== undefined)
  // Giving undefined for an empty record lets the outer `keep` drop it too: a probe without valid
  // counters goes, and `routeProbe` goes with its last probe.
  return fields.length > 0 ? Object.fromEntries(fields) : undefined
}

/**
 * Rejects fractions, NaN and numbers in strings; zero passes.
 */
const isCount = (field: unknown): field is number => Number.isSafeInteger(field) && Number(field) >= 0
const count = (field: unknown) => (isCount(field) ? field : undefined)
const oneOf =
  <Known>(known: readonly Known[]) =>
  (field: unknown) =>
    known.find((each) => each === field)

const revisions = ['ios-hotspot-broadcast-v2', 'ios-hotspot-broadcast-v3'] as const
const transports = ['ipv4-broadcast', 'ipv4-multicast', 'ipv6-multicast'] as const
const targetKinds = ['subnet', 'limited'] as const
const probes = ['interfaceLimited', 'interfaceSubnet', 'sourceLimited', 'sourceSubnet'] as const
const probeCounters = ['sentPackets', 'sendFailures', 'lastErrno', 'setupErrno'] as const
const counters = [
  'sentPackets',
  'sendFailures',
  'lastSendErrno',
  'receivedPackets',
  'matchedReplyPackets',
  'receiveFailures',
  'lastReceiveErrno',
] as const
