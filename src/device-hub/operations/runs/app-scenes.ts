// App scenes: saved in the cloud, and run strip by strip where that is quicker or the only way, else in the cloud.

import type { CloudScene, CloudSceneRun } from '../../../cloud'
import type { ScopeCheck } from '../../../device-control'
import type { DeviceHubOperations } from '../../hub'
import type { HubContext, YardVisit } from '../../hub-context'
import { requireCloudFamily } from '../cloud-family'
import { createCloudWriter, isListed } from '../cloud-writes'
import { runNewest } from './cloud-runs'
import { expandCloudSceneForLocal, localAppSceneRun } from './local-runs'
import { pressStrips, type Receipts } from './press-strips'

type Operations = Pick<
  DeviceHubOperations,
  'saveCloudScene' | 'removeCloudScene' | 'executeCloudScene' | 'getCloudSceneStatus'
>

export function createAppSceneOperations(hub: HubContext): Operations {
  const { cloud, inventory, createRequestId } = hub
  // Made once and shared by saving and removing, so that a second try meets the same writer as the
  // first.
  const write = createCloudWriter()

  const others = (sceneId: string) => hub.get().cloudScenes.filter(({ id }) => id !== sceneId)
  /** What the cloud has just confirmed. Everything else that may have changed comes in its own time. */
  function show(cloudScenes: CloudScene[]) {
    hub.set({ cloudScenes })
    // Not awaited: the caller gets its answer even if the lists take long, and the confirmed scene
    // is already in the store.
    void inventory.showChange()
  }

  const readStatus = hub.inYard(async (visit, sceneId: string | null, runRequestId: string | null) => {
    // Two different ids: requestId belongs to this question, while runRequestId names the run it
    // asks about and may be null.
    const request = { yardId: visit.scope.yardId, sceneId, requestId: createRequestId(), runRequestId }
    return visit.after(requireCloudFamily(cloud, 'appScenes').status(request))
  })

  return {
    saveCloudScene: hub.changingYard(async (visit, { id, revision, icon, ...input }) => {
      const appScenes = requireCloudFamily(cloud, 'appScenes')
      const { yardId, key } = visit.scope
      // Trimmed and copied before it is used, so the key of the write and what is sent are the
      // same: ' Evening ' and 'Evening' count as one content. Later changes to the caller's list
      // of actions don't reach it.
      const content = {
        name: input.name.trim(),
        icon,
        actions: input.actions.map((action) => ({ ...action })),
      }
      const stored = hub.get().cloudScenes.find((scene) => scene.id === id)
      // The caller's revision wins, then that of the scene in the store, then null for a scene
      // that is new. Editing a scene stored at revision 1 without naming a revision thus sends 1.
      const expectedRevision = revision ?? stored?.revision ?? null
      // A new scene gets its id here and not from the cloud, so a repeated request can name the
      // same scene. It's a function, so the writer decides when new ids are made.
      const begin = () => ({
        requestId: createRequestId(),
        recordId: id ?? createRequestId(),
        expectedRevision,
      })
      // The first argument tells writes apart: the same yard, scene, revision and content mean the
      // same write, and a change in any of them means another.
      const saved = await write(
        ['save', key, id, expectedRevision, content],
        begin,
        ({ recordId, ...identity }) =>
          appScenes.save({ yardId, ...identity, scene: { id: recordId, ...content } }),
        async (scene) => isListed(scene, await appScenes.list({ yardId, requestId: createRequestId() })),
      )
      // The scene is saved in the cloud by now. A changed scope only keeps it from being shown in
      // the wrong yard.
      visit.confirm()
      // The old copy is taken out first, so an edited scene is listed once. It moves to the end of
      // the list.
      show([...others(saved.id), saved])
      return saved.id
    }),

    removeCloudScene: hub.changingYard(async (visit, sceneId) => {
      const appScenes = requireCloudFamily(cloud, 'appScenes')
      // An unknown scene is refused here, before the cloud is asked. The revision goes along, so
      // the removal refers to the scene as this phone knows it.
      const { revision } = findScene(hub, sceneId)
      const { yardId, key } = visit.scope
      const begin = () => ({ requestId: createRequestId(), recordId: sceneId, expectedRevision: revision })
      await write(['remove', key, sceneId, revision], begin, ({ requestId, expectedRevision }) =>
        appScenes.remove({ yardId, sceneId, requestId, expectedRevision }),
      )
      visit.confirm()
      show(others(sceneId))
    }),

    executeCloudScene: hub.inYard((visit, sceneId, runRequestId = createRequestId()) =>
      run(hub, visit, findScene(hub, sceneId), runRequestId),
    ),

    // Without a cloud there are no runs to ask about, so the answer is null and not an error.
    getCloudSceneStatus: async (sceneId = null, runRequestId = null) =>
      cloud.isConfigured() ? readStatus(sceneId, runRequestId) : null,
  }
}

function findScene({ get }: HubContext, sceneId: string): CloudScene {
  const scene = get().cloudScenes.find(({ id }) => id === sceneId)
  if (!scene) throw new Error('scene_not_found')
  return scene
}

/** Of several actions for one strip, the last one counts. What this phone doesn't know goes by its cloud id. */
function wishedByStrip({ get }: HubContext, { actions }: CloudScene): ReadonlyMap<string, boolean> {
  const { devices, lightGroups } = get()
  const stripsOf = ({ targetKind, deviceId }: CloudScene['actions'][number]) => {
    // For a group the action's deviceId holds the id of the group, whose members are the strips
    // meant.
    if (targetKind === 'light-group') return lightGroups.find(({ id }) => id === deviceId)?.memberIds
    const strip = devices.find(({ cloudDeviceId }) => cloudDeviceId?.trim() === deviceId)
    return strip && [strip.id]
  }
  // A later entry for the same key replaces the earlier one in a Map: a group with strip A on,
  // followed by A off, leaves A with false.
  return new Map(
    actions.flatMap((action) => {
      const strips = stripsOf(action) ?? []
      // An unknown strip or group, and a group without members, falls back to the id in the
      // action, so the wish isn't lost.
      return (strips.length > 0 ? strips : [action.deviceId]).map((id) => [id, action.on] as const)
    }),
  )
}

async function run(
  hub: HubContext,
  visit: YardVisit,
  known: CloudScene,
  runRequestId: string,
): Promise<CloudSceneRun> {
  // Null becomes an empty list. The steps only shape the answer of a local run, while the commands
  // come from wishedByStrip.
  const steps = expandCloudSceneForLocal(known, hub.inventory.cloudLightGroups(), hub.get().devices) ?? []
  // Looked up only when it is called, so a run that stays on Bluetooth doesn't fail for want of
  // the cloud's scenes.
  const appScenes = () => requireCloudFamily(hub.cloud, 'appScenes')
  const request = () => ({ yardId: visit.scope.yardId, requestId: hub.createRequestId() })
  async function start({ id: sceneId, revision: expectedRevision }: CloudScene, assertWanted: ScopeCheck) {
    // Checked right before sending, so a press that is no longer wanted doesn't start a run.
    assertWanted()
    // The run's id replaces the fresh one from request(), since readStatus later asks for the run
    // by that id. The expected revision lets the cloud refuse a scene that has changed.
    return appScenes().execute({ ...request(), sceneId, requestId: runRequestId, expectedRevision })
  }
  const press = {
    commands: new Map(
      [...wishedByStrip(hub, known)].map(([id, on]) => [
        id,
        { action: 'light.power.set' as const, parameters: { on } },
      ]),
    ),
    answerOf(receipts: Receipts) {
      // One result for each step and not for each strip: two steps for one strip share its
      // receipt. A step without a receipt gives null.
      const results = steps.map(({ command }) => {
        const receipt = receipts.get(command.target.deviceId)
        return receipt ? { command, receipt } : null
      })
      return localAppSceneRun(known, steps, results, hub.createRequestId())
    },
    start: (assertWanted: ScopeCheck) =>
      runNewest(hub, {
        known,
        run: (scene) => start(scene, assertWanted),
        list: () => appScenes().list(request()),
        // Only the actions are handed over as the meaning of a scene. Its name and icon are left
        // out.
        meaningOf: ({ actions }) => actions,
      }),
    readStatus: () => appScenes().status({ ...request(), sceneId: known.id, runRequestId }),
  }
  // One press goes in, so the one answer that belongs to it is taken out.
  const [answer] = await pressStrips(hub, visit, [press])
  return answer as CloudSceneRun
}
