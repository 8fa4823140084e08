// App scenes: saved in the cloud, and run over Bluetooth when all their strips are connected, else in the cloud.

import type { CloudScene, CloudSceneRun } from '../../../cloud'
import type { DeviceHubOperations } from '../../hub'
import type { HubContext, YardVisit } from '../../hub-context'
import { overtake } from '../asked-power'
import { requireCloudFamily } from '../cloud-family'
import { createCloudWriter } from '../cloud-writes'
import { doAllStripsAnswer, runOverBluetooth } from './bluetooth-batch'
import { followRun } from './cloud-runs'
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
      await write(['remove', key, sceneId], begin, ({ requestId, expectedRevision }) =>
        appScenes.remove({ yardId, sceneId, requestId, expectedRevision }),
      )
      visit.confirm()
      show(others(sceneId))
    }),

    executeCloudScene: hub.inYard(async (visit, sceneId, runRequestId = createRequestId()) => {
      const appScenes = requireCloudFamily(cloud, 'appScenes')
      const scene = findScene(hub, sceneId)
      overtake(hub, scene.actions)
      const direct = await tryOverBluetooth(hub, visit, scene)
      if (direct) return direct

      const { yardId } = visit.scope
      const request = { yardId, sceneId, requestId: runRequestId, expectedRevision: scene.revision }
      const run = await followRun(hub, visit, appScenes.execute(request), () =>
        appScenes.status({ yardId, sceneId, requestId: createRequestId(), runRequestId }),
      )
      await hub.cloudPower.readBackRun(visit, run.items)
      return run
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

/** Null when the scene has to run in the cloud. */
async function tryOverBluetooth(
  hub: HubContext,
  visit: YardVisit,
  scene: CloudScene,
): Promise<CloudSceneRun | null> {
  const steps = expandCloudSceneForLocal(scene, hub.inventory.cloudLightGroups(), hub.get().devices)
  const commands = steps?.map(({ command }) => command) ?? []
  const deviceIds = commands.map(({ target }) => target.deviceId)
  if (!steps || !(await doAllStripsAnswer(hub, visit, deviceIds))) return null
  const results = await runOverBluetooth(hub, visit, commands)
  return localAppSceneRun(scene, steps, results, hub.createRequestId())
}
