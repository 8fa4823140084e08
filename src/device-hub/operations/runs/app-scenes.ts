// App scenes: saved in the cloud, and run strip by strip where that is quicker or the only way, else in the cloud.

import type { CloudScene, CloudSceneRun } from '../../../cloud'
import type { DeviceHubOperations } from '../../hub'
import type { HubContext, YardVisit } from '../../hub-context'
import type { Wish } from '../../wishes'
import { requireCloudFamily } from '../cloud-family'
import { createCloudWriter } from '../cloud-writes'
import { runNewest, runStrips } from './cloud-runs'
import { expandCloudSceneForLocal, localAppSceneRun } from './local-runs'

type Operations = Pick<
  DeviceHubOperations,
  'saveCloudScene' | 'removeCloudScene' | 'executeCloudScene' | 'getCloudSceneStatus'
>

export function createAppSceneOperations(hub: HubContext): Operations {
  const { cloud, inventory, createRequestId } = hub
  const write = createCloudWriter()

  const others = (sceneId: string) => hub.get().cloudScenes.filter(({ id }) => id !== sceneId)
  /** What the cloud has just confirmed. Everything else that may have changed comes in its own time. */
  function show(cloudScenes: CloudScene[]) {
    hub.set({ cloudScenes })
    void inventory.showChange()
  }

  const readStatus = hub.inYard(async (visit, sceneId: string | null, runRequestId: string | null) => {
    const request = { yardId: visit.scope.yardId, sceneId, requestId: createRequestId(), runRequestId }
    return visit.after(requireCloudFamily(cloud, 'appScenes').status(request))
  })

  return {
    saveCloudScene: hub.changingYard(async (visit, { id, revision, icon, ...input }) => {
      const appScenes = requireCloudFamily(cloud, 'appScenes')
      const { yardId, key } = visit.scope
      const content = {
        name: input.name.trim(),
        icon,
        actions: input.actions.map((action) => ({ ...action })),
      }
      const stored = hub.get().cloudScenes.find((scene) => scene.id === id)
      const expectedRevision = revision ?? stored?.revision ?? null
      const begin = () => ({
        requestId: createRequestId(),
        recordId: id ?? createRequestId(),
        expectedRevision,
      })
      const saved = await write(
        ['save', key, id, expectedRevision, content],
        begin,
        ({ recordId, ...identity }) =>
          appScenes.save({ yardId, ...identity, scene: { id: recordId, ...content } }),
      )
      visit.confirm()
      show([...others(saved.id), saved])
      return saved.id
    }),

    removeCloudScene: hub.changingYard(async (visit, sceneId) => {
      const appScenes = requireCloudFamily(cloud, 'appScenes')
      const { revision } = findScene(hub, sceneId)
      const { yardId, key } = visit.scope
      const begin = () => ({ requestId: createRequestId(), recordId: sceneId, expectedRevision: revision })
      await write(['remove', key, sceneId, revision], begin, ({ requestId, expectedRevision }) =>
        appScenes.remove({ yardId, sceneId, requestId, expectedRevision }),
      )
      visit.confirm()
      show(others(sceneId))
    }),

    executeCloudScene: hub.inYard((visit, sceneId, runRequestId = createRequestId()) => {
      const known = findScene(hub, sceneId)
      const wished = wishedByStrip(hub, known)
      const { yardId } = visit.scope
      return hub.get().ask(
        [...wished.keys()],
        (id) => ({ on: wished.get(id) === true }),
        (wish) =>
          runNewest(hub, {
            known,
            run: (scene) => run(hub, visit, scene, { runRequestId, wished, wish }),
            list: () => requireCloudFamily(cloud, 'appScenes').list({ yardId, requestId: createRequestId() }),
            meaningOf: ({ actions }) => actions,
          }),
      )
    }),

    getCloudSceneStatus: async (sceneId = null, runRequestId = null) =>
      cloud.isConfigured() ? readStatus(sceneId, runRequestId) : null,
  }
}

function findScene({ get }: HubContext, sceneId: string): CloudScene {
  const scene = get().cloudScenes.find(({ id }) => id === sceneId)
  if (!scene) throw new Error('scene_not_found')
  return scene
}

/** Of several actions for one strip, the last one counts. Strips that this phone doesn't know go by their cloud ids. */
function wishedByStrip({ get }: HubContext, { actions }: CloudScene): ReadonlyMap<string, boolean> {
  const { devices, lightGroups } = get()
  const stripsOf = ({ targetKind, deviceId }: CloudScene['actions'][number]) => {
    if (targetKind === 'light-group') return lightGroups.find(({ id }) => id === deviceId)?.memberIds
    const strip = devices.find(({ cloudDeviceId }) => cloudDeviceId?.trim() === deviceId)
    return strip && [strip.id]
  }
  return new Map(
    actions.flatMap((action) =>
      (stripsOf(action) ?? [action.deviceId]).map((id) => [id, action.on] as const),
    ),
  )
}

type SceneRun = { runRequestId: string; wished: ReadonlyMap<string, boolean>; wish: Wish }

async function run(
  hub: HubContext,
  visit: YardVisit,
  scene: CloudScene,
  { runRequestId, wished, wish }: SceneRun,
): Promise<CloudSceneRun> {
  const steps = expandCloudSceneForLocal(scene, hub.inventory.cloudLightGroups(), hub.get().devices)
  const { id: sceneId, revision: expectedRevision } = scene
  const appScenes = () => requireCloudFamily(hub.cloud, 'appScenes')
  const request = () => ({ yardId: visit.scope.yardId, requestId: hub.createRequestId() })
  return runStrips(hub, visit, wish, {
    commands: steps?.map(({ command }) => command) ?? null,
    answerOf: (results) => localAppSceneRun(scene, steps ?? [], results, hub.createRequestId()),
    start: () => appScenes().execute({ ...request(), sceneId, requestId: runRequestId, expectedRevision }),
    readStatus: () => appScenes().status({ ...request(), sceneId, runRequestId }),
    wished,
  })
}
