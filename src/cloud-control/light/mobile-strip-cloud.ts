// What a light strip's screens learn from the cloud: the yard's saved effects, and what the strip itself holds.

import type { CorvaneClient, LightControlState, StripRecipeReadState, StripSceneRef } from '../../cloud'
import type { ScopeCheck } from '../../device-control'
import { lightStripReferenceRevision } from '../../domain'
import { enterWorkspace } from './active-workspace'
import type { LightCloudBinding } from './light-cloud-binding'
import { createStripEffectLibrary, type StripEffectLibraryOptions } from './strip-effect-library'
import { createStripSceneQueries, type StoredStripScene } from './strip-scene-queries'

/**
 * The client must offer `light`, while `stripEffects` may be absent.
 */
type MobileStripCloudOptions = Omit<StripEffectLibraryOptions, 'client'> & {
  client: () => Pick<CorvaneClient, 'light'> & Partial<Pick<CorvaneClient, 'stripEffects'>>
  binding: (localDeviceId: string) => Promise<LightCloudBinding | null>
}

export type MobileStripCloud = ReturnType<typeof createMobileStripCloud>

export function createMobileStripCloud(options: MobileStripCloudOptions) {
  const { client, binding, requestId } = options

  // Ties a local device to the scope in force on entry. The returned `check` belongs to that scope
  // and signal, and callers repeat it after each wait.
  async function findStrip(localDeviceId: string, signal: AbortSignal) {
    const { scope, check } = enterWorkspace(signal, options)
    const found = await binding(localDeviceId)
    check()
    // The yard must match. A binding without an account suits any account in that yard, one with
    // an account only its own. No binding gives `undefined` for the yard and fails the same way.
    const isOurs =
      found?.yardId === scope.yardId && (found.accountId === null || found.accountId === scope.accountId)
    if (!isOurs) throw new Error('cloud_binding_missing')
    return { yardId: found.yardId, deviceId: found.cloudDeviceId, check }
  }

  /** Each question and each look for its answer asks first whether it's still wanted. */
  const queries = (check: ScopeCheck) =>
    createStripSceneQueries(client().light, () => {
      // Throwing here keeps the question from getting a request id.
      check()
      return requestId()
    })

  async function readableGroups({ yardId, deviceId, check }: Awaited<ReturnType<typeof findStrip>>) {
    const { sceneQueryControl }: LightControlState = await client().light.getControlState({
      yardId,
      deviceId,
      requestId: requestId(),
      contractRevision: lightStripReferenceRevision,
    })
    check()
    // An empty list of groups passes; only an absent or unavailable control is refused.
    if (!sceneQueryControl?.available) throw new Error('cloud_feature_unavailable')
    return sceneQueryControl.groups
  }

  return {
    ...createStripEffectLibrary(options),

    /** The scenes stored on the strip. */
    async sceneMembers(localDeviceId: string, signal: AbortSignal): Promise<StripSceneRef[]> {
      const strip = await findStrip(localDeviceId, signal)
      const groups = await readableGroups(strip)
      const { yardId, deviceId, check } = strip
      const members = await queries(check).members(yardId, deviceId, groups, signal)
      // Checked once more, so an answer that arrives after a change of yard is dropped rather than
      // shown.
      check()
      return members
    },

    async sceneSource(
      localDeviceId: string,
      ref: StripSceneRef,
      signal: AbortSignal,
    ): Promise<StoredStripScene> {
      const strip = await findStrip(localDeviceId, signal)
      const groups = await readableGroups(strip)
      // Refused here, before the strip is troubled with a scene in a group it can't read.
      if (!groups.includes(ref.groupId)) throw new Error('cloud_feature_unavailable')
      const { yardId, deviceId, check } = strip
      const scene = await queries(check).read(yardId, deviceId, ref, signal)
      check()
      return scene
    },

    /** What the strip plays now. */
    async refreshRecipe(localDeviceId: string, signal: AbortSignal): Promise<StripRecipeReadState> {
      // The groups aren't read first, since what is playing isn't asked for by group.
      const { yardId, deviceId, check } = await findStrip(localDeviceId, signal)
      const recipeState = await queries(check).refresh(yardId, deviceId, signal)
      check()
      return recipeState
    },
  }
}
