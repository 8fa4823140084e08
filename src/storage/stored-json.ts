/** Null for a text that a failing phone has spoiled: what it held is lost, and whatever stands beside it isn't. */
export function parseStored(json: unknown): unknown {
  try {
    return typeof json === 'string' ? JSON.parse(json) : null
  } catch {
    return null
  }
}
