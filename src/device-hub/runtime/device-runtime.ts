// Joins the services that devices are reached with, once for each Bluetooth central. The runtime belongs to no account
// or yard and lives as long as the process: who may do what where is checked by the hub and the application service.

import { getSharedBleCentral, type SharedBleCentral } from '../../ble'
import {
  ControllerCloudControlAdapter,
  type LightCloudBinding,
  LightCloudControlAdapter,
} from '../../cloud-control'
import {
  ControlRouter,
  DeviceApplicationService,
  LightBleControlAdapter,
  LightBleDriverRuntime,
  StateAggregator,
  type WorkspaceScope,
} from '../../device-control'
import type { DeviceObservation } from '../../domain'
import {
  LegacyPinAuthenticator,
  TidroBleControlAdapter,
  type TidroCredentialStore,
  TidroRepository,
  TidroSessionController,
  TidroSessionRegistry,
  type TidroSessionTarget,
  tidroBleDriver,
} from '../../irrigation'
import { type KeyValueStorage, keyValueStorage } from '../../platform/key-value'
import { getLocalDatabase, type LocalDatabaseProvider } from '../../storage/local-database'
import { LocalDeviceRepository } from '../../storage/local-device-repository'
import { type CloudAccess, sharedCloudAccess } from '../cloud-access'
import type { CloudPresence } from '../hub'
import { createBindingResolvers } from './bindings'
import { secureDeviceCredentialStore } from './credential-store'
import { OneShotPinChallenge } from './pin-challenge'
import { createTidroEventStore } from './tidro-event-store'

export type DeviceRuntime = {
  central: SharedBleCentral
  localDevices: LocalDeviceRepository
  tidroData: TidroRepository
  tidroAuthenticator: LegacyPinAuthenticator
  pinChallenge: OneShotPinChallenge
  lightRuntime: LightBleDriverRuntime
  stateAggregator: StateAggregator
  applicationService: DeviceApplicationService
  /** By cloud device id. */
  cloudPresenceByDeviceId: Map<string, CloudPresence>
  lightCloudAdapter: LightCloudControlAdapter
  tidroSessions: TidroSessionRegistry
  /** Does nothing once it has succeeded. */
  ensureRuntimeRegistered(): void
  /** Null for what is no irrigation controller known on Bluetooth. */
  resolveTidroTarget(localDeviceId: string): Promise<TidroSessionTarget | null>
  /** Null for what is no light strip bound to the cloud. */
  resolveLightCloudBinding(localDeviceId: string): Promise<LightCloudBinding | null>
  /** Whether the observation was taken in: it has to be news, and of the active scope. */
  publishProductionObservation(observation: DeviceObservation, scope: WorkspaceScope): Promise<boolean>
}

type DeviceRuntimeServices = {
  database: LocalDatabaseProvider
  credentials: TidroCredentialStore
  cloud: CloudAccess
  /** Keeps the light strips' unsettled cloud commands. */
  journal: KeyValueStorage
}

const runtimes = new WeakMap<SharedBleCentral, DeviceRuntime>()

export function getDeviceRuntime(central = getSharedBleCentral()): DeviceRuntime {
  const runtime = runtimes.get(central) ?? createDeviceRuntime(central)
  runtimes.set(central, runtime)
  return runtime
}

export function createDeviceRuntime(
  central: SharedBleCentral,
  {
    database = getLocalDatabase,
    credentials = secureDeviceCredentialStore,
    cloud = sharedCloudAccess,
    journal = keyValueStorage,
  }: Partial<DeviceRuntimeServices> = {},
): DeviceRuntime {
  const localDevices = new LocalDeviceRepository(database)
  const tidroData = new TidroRepository(database)
  const pinChallenge = new OneShotPinChallenge()
  // The controller itself has said that the PIN is right. A phone too full to keep it asks again next time.
  const setTidroPin = (alias: string, pin: string) => credentials.setTidroPin(alias, pin).catch(() => {})
  const tidroAuthenticator = new LegacyPinAuthenticator({ ...credentials, setTidroPin }, pinChallenge)
  const lightRuntime = new LightBleDriverRuntime(central)
  const cloudPresenceByDeviceId = new Map<string, CloudPresence>()
  const bindings = createBindingResolvers({ localDevices, tidroData, cloudPresenceByDeviceId })
  const cloudOptions = { configured: cloud.isConfigured }

  const router = new ControlRouter()
  const stateAggregator = new StateAggregator()
  const publishProductionObservation: DeviceRuntime['publishProductionObservation'] = async (
    observation,
    scope,
  ) => {
    const isAccepted = stateAggregator.accept(observation, scopeToken(scope))
    if (isAccepted) await localDevices.saveObservation(observation)
    return isAccepted
  }
  const applicationService = new DeviceApplicationService(
    router,
    localDevices,
    async (observation, scope) => {
      await publishProductionObservation(observation, scope)
    },
  )

  const lightBleAdapter = new LightBleControlAdapter(central, lightRuntime, { resolve: bindings.lightBle })
  const lightCloudAdapter = new LightCloudControlAdapter(
    { resolve: bindings.lightCloud },
    () => cloud.client().light,
    { ...cloudOptions, journal },
  )
  const controllerCloudAdapter = new ControllerCloudControlAdapter(
    { resolve: bindings.controllerCloud },
    () => cloud.client().controllerControl ?? null,
    cloudOptions,
  )
  const persistTidroEvent = createTidroEventStore(tidroData)
  const tidroSessions = new TidroSessionRegistry(({ localDeviceId }) => {
    const session = new TidroSessionController(central, { authenticator: tidroAuthenticator })
    session.subscribe((event) => persistTidroEvent(localDeviceId, event))
    return session
  })
  const tidroBleAdapter = new TidroBleControlAdapter(
    { resolve: bindings.tidro },
    tidroSessions,
    { resolve: (credentialAlias) => credentials.get(credentialAlias) },
    central,
  )

  return {
    central,
    localDevices,
    tidroData,
    tidroAuthenticator,
    pinChallenge,
    lightRuntime,
    stateAggregator,
    applicationService,
    cloudPresenceByDeviceId,
    lightCloudAdapter,
    tidroSessions,
    // Where two routes are equal, the one registered first is tried first.
    ensureRuntimeRegistered: onceForAll([
      () => lightRuntime.register(),
      () => central.registerDriver(tidroBleDriver),
      () => {
        central.attachAppState()
        // The app goes on being followed, as it may have been before.
        return () => {}
      },
      () => router.register(lightBleAdapter),
      () => router.register(tidroBleAdapter),
      () => router.register(lightCloudAdapter),
      () => router.register(controllerCloudAdapter),
    ]),
    resolveTidroTarget: bindings.tidro,
    resolveLightCloudBinding: bindings.lightCloud,
    publishProductionObservation,
  }
}

/** Under which the state aggregator knows a scope. */
export const scopeToken = ({ key, generation }: Pick<WorkspaceScope, 'key' | 'generation'>) =>
  `${key}:${generation}`

/** Takes all steps or none: each gives the function that undoes it. */
function onceForAll(steps: readonly (() => () => void)[]): () => void {
  let isDone = false
  return () => {
    if (isDone) return
    const undo: (() => void)[] = []
    try {
      for (const step of steps) undo.unshift(step())
      isDone = true
    } catch (failure) {
      for (const undoStep of undo) undoStep()
      throw failure
    }
  }
}
