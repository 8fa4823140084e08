import type { ByDevice } from '../hub'

/** For a thousand devices `Object.fromEntries` takes ten times as long, enough to miss a frame. */
export function byDevice<Value>(entries: Iterable<readonly [deviceId: string, Value]>): ByDevice<Value> {
  const values: Record<string, Value> = {}
  for (const [deviceId, value] of entries) values[deviceId] = value
  return values
}
