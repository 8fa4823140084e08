// What the log may keep: no secrets, nothing that names a device, no payloads.

import { mailAddresses } from '../ble-error'

const textLimit = 512
const depthLimit = 5
const redacted = '[REDACTED]'

/**
 * Without word boundaries these also catch harmless names such as "mapping", which contains "pin".
 */
const secretNames = /password|passwd|credential|token|secret|pin|photo|image|payload|bytes|value/i
const identifierNames =
  /peripheral|locator|mac|serial|hardware.*id|bluetooth.*address|device.*address|native.*id/is

export function redactDiagnosticText(text: string): string {
  // Shortening comes after all replacements. Cut first, an address lying across the limit would
  // lose its end, no longer match its pattern and stay partly readable.
  const safe = text
    .replace(mailAddresses, '[MAIL_ADDRESS]')
    .replace(/\b(password|passwd|pin|token|secret|credential)\s*[:=]\s*[^\s,;]+/gi, `$1=${redacted}`)
    .replace(/\b(?:[\da-f]{2}:){5}[\da-f]{2}\b/gi, '[DEVICE_LOCATOR]')
    .replace(/\b[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}\b/gi, '[DEVICE_LOCATOR]')
    .replace(/\b[\da-f]{24,}\b/gi, '[BINARY_DATA]')
    .replace(/\b[A-Za-z\d+/]{32,}={0,2}\b/g, '[BINARY_DATA]')
  return safe.length > textLimit ? `${safe.slice(0, textLimit)}…` : safe
}

export const redactDiagnosticData = (data: Readonly<Record<string, unknown>>): Record<string, unknown> =>
  redactObject(data, [])

/**
 * `ancestors` holds only the objects around this one, not all those seen, so an object shared by
 * two members is written out in both.
 */
function redactObject(object: object, ancestors: readonly object[]): Record<string, unknown> {
  if (ancestors.includes(object)) return { cycle: redacted }
  if (ancestors.length >= depthLimit) return { nested: redacted }
  // A new array for each object keeps one member's path out of its siblings' paths.
  const path = [...ancestors, object]
  return Object.fromEntries(
    Object.entries(object).map(([name, value]) => [name, redactMember(name, value, path)]),
  )
}

function redactMember(name: string, value: unknown, path: readonly object[]): unknown {
  // The name decides before the value is looked at, so even null or a number is masked.
  if (secretNames.test(name) || identifierNames.test(name)) return redacted
  // Only the length is kept, and the elements are never visited.
  if (Array.isArray(value) || value instanceof Uint8Array) return `[array:${value.length}]`
  if (typeof value === 'string') return redactDiagnosticText(value)
  return typeof value === 'object' && value !== null ? redactObject(value, path) : value
}
