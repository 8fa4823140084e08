/*
 * Runs localValues on a stub hub that already shows two devices, and checks which record objects
 * come back from a fresh read. Records that differ only in `updatedAt` must keep their identity.
 */
import { expect, test } from 'vitest'
import type { LocalDevice } from '../../domain'
import { localValues } from './local-values'

const stripNamed = (id: string, displayName: string, updatedAt: number) =>
  ({ id, displayName, updatedAt, capabilities: { routes: ['cloud'] } }) as unknown as LocalDevice

test('devices that tell nothing new stay the same records', () => {
  const known = [stripNamed('hedge', 'Hedge', 1), stripNamed('pool', 'Pool', 1)]
  const runtime = { cloudPresenceByDeviceId: new Map(), stateAggregator: { get: () => null } }
  const hub = { runtime, get: () => ({ devices: known, deviceStateSnapshots: {} }) } as unknown as Parameters<
    typeof localValues
  >[0]
  const read = (devices: LocalDevice[]) =>
    localValues(
      hub,
      {
        devices,
        ...{
          accountHardwareIds: [],
          yardIdsByHardwareId: {},
          bindings: [],
          observations: [],
          cloudPower: [],
        },
      },
      [],
    ).devices

  expect(read([stripNamed('hedge', 'Hedge', 2), stripNamed('pool', 'Pool', 2)])).toBe(known)

  const renamed = read([stripNamed('hedge', 'Hedge', 2), stripNamed('pool', 'Pond', 2)])
  expect(renamed?.[0]).toBe(known[0])
  expect(renamed?.[1]?.displayName).toBe('Pond')
  // The record just read has `updatedAt` 2 and the known one has 1, so equality shows that the
  // known record was kept, though it moved from second place to first.
  expect(read([stripNamed('pool', 'Pool', 2)])).toEqual([known[1]])
})
