// What the phone's Bluetooth is doing right now. There is one store for the process; readers are told only of what
// changes for them.

import { createStore, type StoreApi } from 'zustand/vanilla'
import {
  type BleDriverMatch,
  type BleScanState,
  type BleSessionSnapshot,
  normalizeBleId,
  type ScannedPeripheral,
} from '../../ble'

export type DeviceRuntimeState = {
  scanState: BleScanState
  /** By hardware MAC, else by peripheral id, both normalised; in the order of their first report. */
  discovered: ReadonlyMap<string, ScannedPeripheral>
  /** By normalised peripheral id. */
  sessions: ReadonlyMap<string, BleSessionSnapshot>
  /** Of the commands that are being carried out. */
  operationIds: readonly string[]

  setScanState(state: BleScanState): void
  upsertDiscovered(peripheral: ScannedPeripheral): void
  clearDiscovered(): void
  updateSession(snapshot: BleSessionSnapshot): void
  forgetSession(peripheralId: string): void
  beginOperation(id: string): void
  endOperation(id: string): void
  reset(): void
}

export type DeviceRuntimeStore = StoreApi<DeviceRuntimeState>

const initial: Pick<DeviceRuntimeState, 'scanState' | 'discovered' | 'sessions' | 'operationIds'> = {
  scanState: 'stopped',
  discovered: new Map(),
  sessions: new Map(),
  operationIds: [],
}

export const createDeviceRuntimeStore = (): DeviceRuntimeStore =>
  createStore<DeviceRuntimeState>()((set, get) => ({
    ...initial,
    setScanState: (scanState) => set({ scanState }),
    upsertDiscovered(peripheral) {
      const discovered = withPeripheral(get().discovered, peripheral)
      if (discovered !== get().discovered) set({ discovered })
    },
    clearDiscovered: () => set({ discovered: new Map() }),
    updateSession(snapshot) {
      const sessions = new Map(get().sessions)
      set({ sessions: sessions.set(normalizeBleId(snapshot.peripheralId), snapshot) })
    },
    forgetSession(peripheralId) {
      const sessions = new Map(get().sessions)
      if (sessions.delete(normalizeBleId(peripheralId))) set({ sessions })
    },
    beginOperation(id) {
      const { operationIds } = get()
      if (!operationIds.includes(id)) set({ operationIds: [...operationIds, id] })
    },
    endOperation: (id) => set({ operationIds: get().operationIds.filter((other) => other !== id) }),
    reset: () => set(initial),
  }))

export const deviceRuntimeStore = createDeviceRuntimeStore()

/** In the order of their first report. */
export const orderDiscoveredPeripherals = (
  discovered: DeviceRuntimeState['discovered'],
): ScannedPeripheral[] => [...discovered.values()]

/** Null for a device without a Bluetooth session, or without a peripheral id. */
export function sessionSnapshotOf(
  { sessions }: Pick<DeviceRuntimeState, 'sessions'>,
  peripheralId: string | null | undefined,
): BleSessionSnapshot | null {
  return sessions.get(normalizeBleId(peripheralId ?? '')) ?? null
}

type Discovered = DeviceRuntimeState['discovered']

/** Gives the same map when the report tells nothing new: strength and time don't count. */
function withPeripheral(discovered: Discovered, peripheral: ScannedPeripheral): Discovered {
  const known = findKnown(discovered, peripheral)
  if (!known) return new Map(discovered).set(keyOf(peripheral), peripheral)

  const [knownKey, earlier] = known
  const merged = merge(earlier, peripheral)
  const key = keyOf(merged)
  if (key === knownKey && tellsTheSame(earlier, merged)) return discovered
  const next = new Map(discovered)
  if (key !== knownKey) next.delete(knownKey)
  return next.set(key, merged)
}

const keyOf = ({ hardwareMac, peripheralId }: ScannedPeripheral) =>
  normalizeBleId(hardwareMac || peripheralId)

function findKnown(
  discovered: Discovered,
  peripheral: ScannedPeripheral,
): [string, ScannedPeripheral] | undefined {
  const key = keyOf(peripheral)
  const sameKey = discovered.get(key)
  if (sameKey) return [key, sameKey]
  const id = normalizeBleId(peripheral.peripheralId)
  return id ? [...discovered].find(([, other]) => normalizeBleId(other.peripheralId) === id) : undefined
}

/** A report may lack what an earlier one told. */
function merge(earlier: ScannedPeripheral, newer: ScannedPeripheral): ScannedPeripheral {
  return {
    ...newer,
    name: newer.name || earlier.name,
    localName: newer.localName || earlier.localName,
    hardwareMac: newer.hardwareMac || earlier.hardwareMac,
    matches: newer.matches.map((match) => {
      const known = earlier.matches.find(({ driver }) => driver.id === match.driver.id)
      return {
        ...match,
        hardwareMac: match.hardwareMac || known?.hardwareMac,
        modelHint: match.modelHint || known?.modelHint,
      }
    }),
  }
}

const tellsTheSame = (first: ScannedPeripheral, second: ScannedPeripheral) =>
  JSON.stringify(contentOf(first)) === JSON.stringify(contentOf(second))

const contentOf = (peripheral: ScannedPeripheral) => [
  peripheral.peripheralId,
  peripheral.hardwareMac,
  peripheral.name,
  peripheral.localName,
  peripheral.isConnectable,
  peripheral.preferredDriverId,
  peripheral.matches.map(({ driver, confidence, hardwareMac, modelHint }: BleDriverMatch) => [
    driver.id,
    confidence,
    hardwareMac || '',
    modelHint || '',
  ]),
]
