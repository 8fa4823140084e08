// Writes the traffic of device functions to the console, with credentials masked. For developers: off unless built on.

import { type ConsoleTracerOptions, consoleLogger } from './console-tracer'
import type { DeviceApiTrafficEvent, DeviceTrafficLogger } from './edge'

export function createDeviceApiTrafficLogger({
  enabled = false,
  logger = consoleLogger,
}: ConsoleTracerOptions = {}): DeviceTrafficLogger {
  return (event) => {
    // Comes first, so that nothing is masked or turned into text while logging is off.
    if (!enabled) return
    if (event.direction === 'error') logger.warn(logEntry(event))
    else logger.info(logEntry(event))
  }
}

export const deviceApiTrafficLogger = createDeviceApiTrafficLogger()

const dataNames = { request: 'rawRequest', response: 'rawResponse', error: 'rawErrorResponse' }

function logEntry({ endpoint, direction, requestId, rawData }: DeviceApiTrafficEvent): string {
  const details = {
    event: 'device_api_raw_traffic',
    endpoint,
    direction,
    requestId,
    [dataNames[direction]]: mask(rawData, []),
  }
  return `[DEVICE API RAW][${direction.toUpperCase()}] ${endpoint}\n${JSON.stringify(details, null, 2)}`
}

/**
 * Counts the lists and records around a value. Text, numbers, booleans and null are still written
 * at this depth.
 */
const maxDepth = 20

/**
 * Written in the form that `isSecret` compares: lower case, without hyphens or underscores. A name
 * spelt otherwise here would never match.
 */
const secretKeys = new Set([
  'authorization',
  'accesstoken',
  'refreshtoken',
  'idtoken',
  'token',
  'anonkey',
  'apikey',
  'servicekey',
  'secret',
  'password',
  'cookie',
  'session',
])

const bearerToken = /Bearer\s+[\w.~+/=-]+/gi
/**
 * The value ends at white space, a comma or a semicolon. The word boundary in front keeps
 * `mypassword` from matching.
 */
const namedSecret =
  /\b(authorization|(?:access|refresh|id)[_-]?token|token|(?:anon|api|service)[_-]?key|secret|password|cookie|session)\s*[:=]\s*[^\s,;]+/gi

/** `path` holds the lists and records around the value: only one met inside itself is circular. */
function mask(value: unknown, path: readonly object[]): unknown {
  if (value === null || value === undefined || typeof value === 'number' || typeof value === 'boolean')
    return value
  if (typeof value === 'string') {
    // The bearer token has to go first: in `Authorization: Bearer abc` the second pattern takes
    // only `Bearer` for the value and would leave `abc`.
    return value.replace(bearerToken, 'Bearer [redacted]').replace(namedSecret, '$1=[redacted]')
  }
  if (path.length >= maxDepth) return '[max-depth]'
  // `JSON.stringify` throws on a bigint, so it becomes text here.
  if (typeof value !== 'object') return String(value)
  if (path.includes(value)) return '[circular]'

  // A new list for each level, so that a record shared by two neighbours isn't taken for one
  // inside itself.
  const inner = [...path, value]
  if (Array.isArray(value)) return value.map((element) => mask(element, inner))
  const members = Object.entries(value).map(([name, member]) => [
    name,
    isSecret(name) ? '[redacted]' : mask(member, inner),
  ])
  return Object.fromEntries(members)
}

const isSecret = (name: string) => secretKeys.has(name.replace(/[-_]/g, '').toLowerCase())
