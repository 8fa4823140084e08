// What every operation of the hub is given. An operation file in `operations/` exports a factory that takes this
// context and gives the operations of its subject:
//
//   export const createPinOperations = (hub: HubContext) => ({
//     updateTidroPin: hub.changingYard(async (visit, deviceId: string, pin: string) => {
//       const device = await visit.after(hub.runtime.localDevices.getScoped(…visit.scope…, deviceId))
//       …
//     }),
//   })

import type { StoreApi } from 'zustand/vanilla'
import { can, type ScopeCheck, type WorkspaceScope, type WorkspaceScopeGeneration } from '../device-control'
import type { CloudYard } from '../domain'
import type { Files } from '../platform/files'
import type { CloudAccess } from './cloud-access'
import type { DeviceHub, DeviceHubValues } from './hub'
import type { Inventory } from './inventory/inventory'
import type { NeededLinks } from './needed-links'
import type { CloudPowerSteps } from './operations/cloud-power-steps'
import type { DeviceCredentialStore } from './runtime/credential-store'
import type { DeviceRuntime } from './runtime/device-runtime'
import type { DeviceRuntimeStore } from './runtime/device-runtime-store'

export type HubContext = HubBase & {
  links: Pick<NeededLinks, 'keep' | 'whileNeeded'>
  inventory: Inventory
  cloudPower: CloudPowerSteps
}

/** The context as far as the inventory itself rests on it. */
export type HubBase = HubDependencies & {
  /** The newest values, and every operation of the hub: `hub.get().execute(…)`. Ask anew after each wait. */
  get(): DeviceHub
  set(values: Partial<DeviceHubValues>): void
  subscribe(listener: (hub: DeviceHub, before: DeviceHub) => void): () => void
  scopes: WorkspaceScopeGeneration
  /** The cloud's service for strips. It may fail while the lists are answered. */
  stripCommands: { areUnanswered: boolean }
  /** When this phone last listened for a strip in vain. */
  unheardStrips: Map<string, number>

  /**
   * Makes an operation that works in the yard that is active when it's called. It fails with
   * "active_workspace_required" without one, and with "workspace_scope_changed" where `visit` notices that the
   * account, the yard or the role has changed.
   */
  inYard<Args extends unknown[], Result>(
    work: (visit: YardVisit, ...args: Args) => Promise<Result>,
  ): (...args: Args) => Promise<Result>
  /** The same for what changes anything: guests are refused with "guest_read_only". */
  changingYard<Args extends unknown[], Result>(
    work: (visit: YardVisit, ...args: Args) => Promise<Result>,
  ): (...args: Args) => Promise<Result>
  /** For work in the background, which stops silently: null without an active yard. */
  visitYard(): YardVisit | null
}

/** Work in the yard that was active when it began. The role can't change underneath: that ends the visit too. */
export type YardVisit = {
  scope: WorkspaceScope
  /** Throws "workspace_scope_changed" once it's over. */
  confirm: ScopeCheck
  isCurrent(): boolean
  /** Waits for the step and then confirms. */
  after<Result>(step: Promise<Result>): Promise<Result>
}

export const visitWith = (visit: Omit<YardVisit, 'after'>): YardVisit => ({
  ...visit,
  async after(step) {
    const result = await step
    visit.confirm()
    return result
  },
})

export type HubDependencies = {
  runtime: DeviceRuntime
  /** What the phone's Bluetooth is doing: scan, sessions, running commands. */
  runtimeStore: DeviceRuntimeStore
  account: HubAccountStore
  cloud: CloudAccess
  credentials: DeviceCredentialStore
  files: Pick<Files, 'list' | 'remove'>
  /** A version-4 UUID with every call. */
  createRequestId(): string
  /** Epoch milliseconds. */
  now(): number
  wait(ms: number): Promise<void>
}

/** The part of the account's store that the hub follows. */
type HubAccountStore = {
  getState(): HubAccount
  subscribe(listener: () => void): () => void
}

export type HubAccount = {
  /** A yard counts only while this is "signed-in". */
  authStatus: string
  accountId: string | null
  activeYard: Pick<CloudYard, 'id' | 'role' | 'timeZone'> | null
  yards: readonly Pick<CloudYard, 'id' | 'role'>[]
  /** "remote" when the yards are known from the cloud. */
  workspaceSource: string
  /** Reads the account's yards anew, and leaves the active one when it's no longer among them. Never fails. */
  refresh(): Promise<void>
}

/**
 * The ids of the yards from which the user can remove a device; null while only the copy on this phone tells of yards. In
 * another, as one that was handed over, a device would be stuck.
 */
export function changeableYards({ account }: Pick<HubDependencies, 'account'>): string[] | null {
  const { yards, workspaceSource } = account.getState()
  if (workspaceSource !== 'remote') return null
  return yards.filter(({ role }) => role !== 'guest').map(({ id }) => id)
}

export function createHubBase(
  dependencies: HubDependencies,
  scopes: WorkspaceScopeGeneration,
  store: StoreApi<DeviceHub>,
): HubBase {
  const openVisit = (): YardVisit => {
    const scope = scopes.capture()
    return visitWith({
      scope,
      confirm: () => void scopes.confirm(scope),
      isCurrent: () => scopes.isCurrent(scope),
    })
  }

  return {
    ...dependencies,
    scopes,
    stripCommands: { areUnanswered: false },
    unheardStrips: new Map(),
    get: store.getState,
    set: (values) => store.setState(values),
    subscribe: store.subscribe,
    inYard:
      (work) =>
      async (...args) =>
        work(openVisit(), ...args),
    changingYard:
      (work) =>
      async (...args) => {
        const visit = openVisit()
        if (!can(visit.scope.role, 'device.control')) throw new Error('guest_read_only')
        return work(visit, ...args)
      },
    visitYard: () => (scopes.key() === null ? null : openVisit()),
  }
}
