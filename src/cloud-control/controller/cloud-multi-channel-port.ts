// One door to everything that the cloud offers about multi-channel controllers.

import type { ControllerControlApi, CorvaneClient } from '../../cloud'
import type {
  ControllerCandidate,
  ControllerGroupRequest,
  ControllerGroupSnapshot,
  ControllerInventoryItem,
} from '../../domain'
import type { MultiChannelController } from './multi-channel-controller'
import { applyControllerGroupSnapshot, presentCloudControllers } from './presenters'

/** The cloud client, or as much of it as there is. */
type ControllerFamilies = Partial<
  Pick<CorvaneClient, 'controllers' | 'controllerGroups' | 'controllerOnboarding'>
> & {
  /**
   * Sending, status and history come together, but each of the other four may be missing by
   * itself. Callers have to check those members one by one, even when commands can be sent.
   */
  controllerControl?: Pick<ControllerControlApi, 'control' | 'status' | 'recent'> &
    Partial<Pick<ControllerControlApi, 'master' | 'closeObservation' | 'lighting' | 'lastLighting'>>
}

/**
 * Listing is left out because groups are read together with their controllers.
 */
export type ControllerGroupChange = Exclude<ControllerGroupRequest, { operation: 'list' }>

/**
 * One shape serves both actions, so the type can't demand a controller for a lamp; the import
 * checks that when it runs. For a bind, the controllerId is ignored.
 */
export type ControllerImport = {
  action: 'bind' | 'importChild'
  yardId: string
  thingId: string
  name: string
  areaId: string | null
  /** The controller that a lamp is imported under. */
  controllerId?: string | null
}

export type CloudMultiChannelPort = ReturnType<typeof createCloudMultiChannelPort>

/** Members that the client has no family for are undefined. */
export function createCloudMultiChannelPort(client: ControllerFamilies, createRequestId: () => string) {
  // The families are taken once, here. One that is added to the client later goes unnoticed until
  // a new port is made.
  const { controllers, controllerControl, controllerGroups, controllerOnboarding } = client

  // This throws at once instead of returning a rejected promise. Its callers are async functions,
  // which turn the error into a rejection.
  function queries() {
    if (controllers) return controllers
    throw new Error('controller_query_unavailable')
  }

  async function readPresented(
    yardId: string,
    isWanted: (controller: MultiChannelController) => boolean = () => true,
    withGroups = true,
  ): Promise<MultiChannelController[]> {
    // The whole inventory is read even for a single controller, since lamps are items of their
    // own. The filter then comes before the requests for history and groups, so these are spent on
    // wanted controllers only.
    const items = await readInventory(queries(), yardId, createRequestId)
    let views = presentCloudControllers(items).filter(isWanted)
    // Each call makes a new request id, so history and groups of the same controller are asked for
    // under different ids.
    const identify = ({ id }: MultiChannelController) => ({
      yardId,
      controllerId: id,
      requestId: createRequestId(),
    })

    if (controllerControl) {
      views = await completeEach(views, async (view) => ({
        ...view,
        operations: await controllerControl.recent(identify(view)),
      }))
    }
    // This pass builds on the views of the pass before. A controller whose groups fail therefore
    // still keeps its operations.
    if (controllerGroups && withGroups) {
      views = await completeEach(views, async (view) =>
        applyControllerGroupSnapshot(view, await controllerGroups.list(identify(view))),
      )
    }
    return views
  }

  return {
    mode: 'cloud' as const,
    writable: false as const,

    master: controllerControl?.master,
    control: controllerControl?.control,
    closeObservation: controllerControl?.closeObservation,
    lighting: controllerControl?.lighting,
    lastLighting: controllerControl?.lastLighting,
    operationStatus: controllerControl?.status,
    recentOperations: controllerControl?.recent,

    mutateGroup:
      controllerGroups &&
      (async (change: ControllerGroupChange): Promise<ControllerGroupSnapshot> => {
        // Each case narrows the change to the request type that its method takes.
        switch (change.operation) {
          case 'save':
            return controllerGroups.save(change)
          case 'resync':
            return controllerGroups.resync(change)
          case 'sync':
            return controllerGroups.sync(change)
          case 'remove':
            return controllerGroups.remove(change)
        }
      }),

    /** The yard's controllers with their lamps, and with their latest commands and groups where these can be read. */
    read: (yardId: string) => readPresented(yardId),

    /** The one controller, or none. */
    readDetail: (yardId: string, controllerId: string, withGroups = true) =>
      readPresented(yardId, ({ id }) => id === controllerId, withGroups),

    lookup: async (yardId: string, thingId: string) =>
      queries().lookup({ yardId, thingId, requestId: createRequestId() }),

    lookupBySerialNumber: async (yardId: string, serialNumber: string) =>
      queries().lookupBySerialNumber({ yardId, serialNumber, requestId: createRequestId() }),

    // Candidates are only looked up under a controller; nothing is bound until the import.
    async discover(yardId: string, controllerId: string): Promise<ControllerCandidate[]> {
      const { items } = await queries().discover({ yardId, controllerId, requestId: createRequestId() })
      return items
    },

    // The request id comes from the caller here, unlike in the reads, so the caller can repeat an
    // import under the same id.
    async import(request: ControllerImport, requestId: string): Promise<void> {
      if (!controllerOnboarding) throw new Error('controller_onboarding_unavailable')
      const { action, yardId, thingId, name, areaId, controllerId } = request
      const device = { yardId, thingId, name, areaId, requestId }
      if (action === 'bind') {
        await controllerOnboarding.bind(device)
        return
      }
      // An empty string is refused like a missing id, before anything is sent.
      if (!controllerId) throw new Error('controller_required')
      await controllerOnboarding.importChild({ ...device, controllerId })
    },

    /** Device commands go through the control router instead. */
    async execute(): Promise<never> {
      throw new Error('controller_control_unavailable')
    },
  }
}

/**
 * Follows the cursors to the end and gives the whole inventory or an error, never a part of it.
 */
async function readInventory(
  controllers: CorvaneClient['controllers'],
  yardId: string,
  createRequestId: () => string,
): Promise<ControllerInventoryItem[]> {
  const items = new Map<string, ControllerInventoryItem>()
  const cursors = new Set<string | null>()
  let cursor: string | null = null
  do {
    // The first request has the cursor null, and a null in an answer ends the loop before it gets
    // here. What this catches is a cursor that comes round again, which would otherwise keep the
    // loop going for ever.
    if (cursors.has(cursor)) throw new Error('controller_cursor_conflict')
    cursors.add(cursor)

    const page = await controllers.list({ yardId, cursor, requestId: createRequestId() })
    for (const item of page.items) {
      // An item of another yard or a device that was already listed spoils the whole read; a later
      // item never silently replaces an earlier one.
      if (item.yardId !== yardId || items.has(item.deviceId)) throw new Error('controller_inventory_conflict')
      items.set(item.deviceId, item)
    }
    cursor = page.nextCursor
  } while (cursor !== null)
  // A map keeps the order of insertion, so the controllers and lamps stay in the order of the
  // pages.
  return [...items.values()]
}

/** One after another. A controller whose turn fails stays as it is. */
async function completeEach(
  views: readonly MultiChannelController[],
  complete: (view: MultiChannelController) => Promise<MultiChannelController>,
): Promise<MultiChannelController[]> {
  const completed: MultiChannelController[] = []
  // The catch only sees rejections. Both callers pass async functions, so an error thrown while a
  // group snapshot is applied also ends up here and leaves the view as it was.
  for (const view of views) completed.push(await complete(view).catch(() => view))
  return completed
}
