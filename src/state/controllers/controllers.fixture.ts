// The seeded garden with its controller, as the store sees it: commands go the real way to the local backend, and the
// device list comes when the test asks for it.

import { onTestFinished, vi } from 'vitest'
import { createStore } from 'zustand'
import { carryOutDueCommands } from '../../../dev/cloud/devices/deliveries'
import { startGarden } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import type { Fault } from '../../../dev/cloud/switches'
import { createRequestId } from '../../cloud'
import { ControllerCloudControlAdapter } from '../../cloud-control'
import { ControlRouter, DeviceApplicationService, workspaceScopeKey } from '../../device-control'
import { createWishes } from '../../device-hub/wishes'
import type { YardRole } from '../../domain'
import { openTestDatabase } from '../../storage/database.fixture'
import { LocalDeviceRepository } from '../../storage/local-device-repository'
import { createControllersStore } from './controllers-store'
import type { ControllersAccount, ControllersHub } from './surroundings'

export const { controllerId, lampIds, yardId } = seeded
export const groupId = '00000000-0000-4000-8000-0000000000aa'
/**
 * The member ids are copied, so a test that changes the group leaves the seeded list alone.
 */
export const lampGroup = { id: groupId, type: 'rgbtw', name: 'Both', memberIds: [...lampIds] }

/**
 * Maps the seeded person to the role in the yard; the names differ for 'member', who has the role
 * 'user'.
 */
const roles = { owner: 'owner', member: 'user', guest: 'guest' } as const

/**
 * Builds a fresh backend, database, account, hub and store for each call. Nothing is followed or
 * loaded until `start` is called on the result.
 */
export async function openControllers(who: keyof typeof roles = 'owner') {
  const { backend, switches, signIn } = await startGarden()
  const cloud = await signIn(who)
  const database = await openTestDatabase()
  const localDevices = new LocalDeviceRepository(async () => database)

  const role: YardRole = roles[who]
  const accountId = seeded[who].id
  const account = createStore<ControllersAccount>(() => ({
    authStatus: 'signed-in',
    accountId,
    activeYard: { id: yardId, role },
  }))
  const hub = createStore<ControllersHub>((set) => {
    const router = new ControlRouter()
    // The controller goes by the same id locally and in the cloud, so the resolver can answer
    // every request with this one binding.
    const binding = { localDeviceId: controllerId, cloudDeviceId: controllerId, yardId }
    router.register(
      new ControllerCloudControlAdapter({ resolve: async () => binding }, () => cloud.controllerControl),
    )
    const service = new DeviceApplicationService(router, localDevices)
    const scope = { accountId, yardId, role, key: workspaceScopeKey(accountId, yardId), generation: 0 }
    // A failed listing leaves the hub as it was. Otherwise both lists are set in one step, so
    // subscribers see a single change and the store projects its inventory once.
    const refresh = async () => {
      const request = { yardId, requestId: createRequestId() }
      const list = await cloud.devices.listByYard(request).catch(() => null)
      if (list) set({ cloudDevices: list.items, devices: await localDevices.list(accountId, yardId) })
    }
    // Both lists begin empty; the controller appears only after a refresh.
    return {
      cloudDevices: [],
      devices: [],
      openWishes: {},
      ask: createWishes(Date.now, (openWishes) => set({ openWishes })).ask,
      refreshHomeDeviceList: refresh,
      refreshHomeDevices: refresh,
      forgetRemoval: vi.fn(),
      // The route preference and operation id are handed on as options, and the scope is fixed to
      // the yard and role chosen above.
      execute: (target, action, parameters, routePreference, operationId) =>
        service.execute(scope, target, action, parameters, { routePreference, operationId }),
    }
  })

  const store = createControllersStore({
    account,
    hub,
    localDevices,
    cloud: { isConfigured: () => true, client: () => cloud },
    // Resolves at once, so pauses between attempts cost a test no time.
    wait: async () => {},
  })

  return {
    account,
    backend,
    cloud,
    hub,
    localDevices,
    store,
    switches,
    get: store.getState,
    /** Until the controller's details are known. */
    async start() {
      // The store starts right here; only the function it returns is kept for the end of the test.
      // The order of the three steps matters: the store must be listening when the list arrives,
      // and the controller must be listed before its details are asked for.
      onTestFinished(store.start())
      await hub.getState().refreshHomeDeviceList()
      await store.getState().refreshDetail(controllerId)
    },
    /** Nothing else suffers from it. */
    befallNextCommand(fault: Fault) {
      // Keeps the present `execute` so that it can be put back. The fault stays set until the next
      // command settles, whether it succeeds or fails; then all faults are cleared, including
      // others that a test has set.
      const { execute } = hub.getState()
      switches.faults.set('controller-command-v1', fault)
      const isOver = () => {
        switches.faults.clear()
        hub.setState({ execute })
      }
      hub.setState({ execute: (...command) => execute(...command).finally(isOver) })
    },
    /** What the controller, or a lamp, really does. */
    stateOf(deviceId: string = controllerId) {
      // Due commands are carried out first, as the backend's state would otherwise lag behind what
      // was accepted. An unknown device gives undefined.
      carryOutDueCommands(backend.world, Date.now())
      return backend.world.devices.find(({ binding }) => binding?.deviceId === deviceId)?.state
    },
    // Throwing makes `waitFor` try again, until none of these targets is being changed or its time
    // limit is reached. Of the lamps, the first one is watched.
    untilIdle: () =>
      vi.waitFor(() => {
        const targets = ['master', 'groups', `group:${groupId}`, `child:${lampIds[0]}`] as const
        if (targets.some((target) => store.getState().isMutating(controllerId, target)))
          throw new Error('busy')
      }),
  }
}
