// The multi-channel controllers of the active yard. They live in the cloud: the device hub lists them, and screens
// ask for the details of the one that they show.

import { createStore, type StoreApi } from 'zustand'
import { createRequestId } from '../../cloud'
import { sharedCloudAccess } from '../../device-hub'
import { askWhileMissing } from '../../platform/ask-again'
import { wait } from '../../platform/wait'
import { subscribeLocalDeviceRemovals } from '../../storage/local-device-removals'
import { LocalDeviceRepository } from '../../storage/local-device-repository'
import { gardenKey } from '../active-workspace'
import type { ControllersContext } from './context'
import type { ControllersState, ControllersValues, ControllerViews } from './contract'
import { ControllerSession } from './controller-session'
import { controllerValues, controllerViews } from './controller-views'
import { createControllerReads } from './reads'
import type { ControllersSurroundings } from './surroundings'
import { createControllerCommands } from './writes/commands'
import { createGroupChanges } from './writes/group-changes'
import { createLightingWrites } from './writes/lighting-writes'
import { createControllerOnboarding } from './writes/onboarding'

export type ControllersStore = StoreApi<ControllersState> & {
  /** Follows the account and the device hub. Gives the function that ends it. */
  start(): () => void
}

/**
 * The account and the hub have no defaults and must be passed; everything else may be replaced one
 * by one, as the tests do with the cloud and the waiting.
 */
type ControllersDependencies = Pick<ControllersSurroundings, 'account' | 'hub'> &
  Partial<ControllersSurroundings>

const localDevices = new LocalDeviceRepository()

export function createControllersStore(dependencies: ControllersDependencies): ControllersStore {
  // The spread comes last, so whatever the caller passes wins over the shared defaults.
  const surroundings: ControllersSurroundings = {
    cloud: sharedCloudAccess,
    localDevices,
    createRequestId,
    wait,
    ...dependencies,
  }
  const { account, hub, cloud } = surroundings

  let session: ControllerSession | null = null
  let scopeKey: string | null = null
  // Goes up whenever the garden key changes, even if no session results, so that work begun
  // earlier can tell that it belongs to a former visit.
  let visit = 0
  const role = () => account.getState().activeYard?.role ?? 'guest'

  const context: ControllersContext = {
    ...surroundings,
    // A function, not the value: the session is replaced when the account or yard changes, while
    // the actions below are created only once.
    session: () => session,
    role,
    visit: () => visit,
  }
  const published = (before?: ControllersState): ControllersValues & ControllerViews => {
    const { openWishes } = hub.getState()
    const values = controllerValues(session, openWishes, before)
    // The devices are passed as a function because the first call runs while the store is still
    // being created; reading `store` at that moment would throw.
    return { ...values, ...controllerViews(session, () => store.getState().devices, openWishes, role()) }
  }
  const store = createStore<ControllersState>()(() => ({
    ...published(),
    ...createControllerReads(context),
    ...createControllerCommands(context),
    ...createLightingWrites(context),
    ...createGroupChanges(context),
    ...createControllerOnboarding(context),
  }))
  const publish = () => store.setState(published)

  function followAccount() {
    const { authStatus, accountId, activeYard } = account.getState()
    const key = gardenKey({ accountId, activeYard })
    if (key !== scopeKey) visit += 1
    scopeKey = key

    const isOpen = authStatus === 'signed-in' && cloud.isConfigured()
    const scope = isOpen && accountId && activeYard ? { accountId, yardId: activeYard.id } : null
    // Without a scope and without a session both sides are undefined, so this returns too. A mere
    // change of role also ends here and keeps the session.
    if (scope?.accountId === session?.accountId && scope?.yardId === session?.yardId) return
    session?.end()
    // The session must be assigned before publishing, since `published` reads it from here.
    session = scope && new ControllerSession(scope, surroundings, publish)
    publish()
    session?.projectInventory()
  }

  function projectInventory() {
    // Taken before the session projects the inventory, because afterwards it could no longer be
    // seen who was offline.
    const { devices, refreshDetail } = store.getState()
    const away = devices.filter(({ online }) => online === 'offline')
    session?.projectInventory()
    // Only a step from 'offline' to 'online' counts: a controller that was online before and after
    // is not asked for its details again.
    const isBack = ({ id }: { id: string }) => session?.find(id)?.online === 'online'
    // Their lamps were away with them.
    for (const { id } of away.filter(isBack)) refreshDetail(id).catch(() => {})
  }

  return Object.assign(store, {
    start() {
      // Subscriptions report later changes only, so the present account has to be taken up first.
      followAccount()
      const ends = [
        account.subscribe((now, before) => {
          followAccount()
          // With the yard unchanged, `followAccount` publishes nothing, yet the views depend on
          // the role.
          if (now.activeYard?.role !== before.activeYard?.role) publish()
        }),
        hub.subscribe((now, before) => {
          if (now.cloudDevices !== before.cloudDevices || now.devices !== before.devices) {
            projectInventory()
          }
          if (now.openWishes !== before.openWishes) publish()
        }),
        subscribeLocalDeviceRemovals((removal) => session?.remove(removal)),
        askWhileMissing(
          store,
          ({ error }) => error !== null,
          () => store.getState().readMissingDetails(),
        ),
      ]
      // The subscriptions end first, so nothing can open a new session during the teardown. The
      // last publish shows the state without a session; a later start opens a new one, even for
      // the same garden.
      return () => {
        for (const end of ends) end()
        session?.end()
        session = null
        publish()
      }
    },
  })
}
