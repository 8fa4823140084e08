// Turns a schedule that the cloud keeps for a light strip into one of the app.

import type { LightCalendarScheduleSnapshot } from '../../../cloud'
import type {
  ExplicitLightState,
  LightScheduleEffect,
  LightScheduleState,
  ScheduleDefinition,
  ScheduledLightEffect,
} from '../../../domain'
import { LIGHT_SCENE_CATALOG } from '../../../light-protocol'
import { CloudScheduleUnsupportedError } from './cloud-schedule-errors'
import { fromCloudColor, scheduleFromCloud } from './cloud-schedule-parts'
import { scheduleDefinitionToCloud } from './schedule-to-cloud'

/** The id that a schedule of the cloud has on this phone. */
export const cloudLocalScheduleId = (id: string) => `cloud:${id}`

/**
 * The definition gets a local id such as "cloud:abc", while its delivery binding keeps "abc" and
 * the revision. Saving it again reads those from the binding, so the prefix never travels to the
 * cloud. Throws if a preset isn't in the scene catalog.
 */
export function cloudScheduleSnapshotToDefinition({
  snapshot,
  localDeviceId,
  targetName,
  targetDetail,
}: {
  snapshot: LightCalendarScheduleSnapshot
  localDeviceId: string
  targetName: string
  targetDetail: string
}): ScheduleDefinition {
  const light = { id: localDeviceId, name: targetName, detail: targetDetail }
  const definition = scheduleFromCloud(snapshot, light, toLightState)
  return { ...definition, id: cloudLocalScheduleId(definition.id) }
}

/** As the cloud gives back what it's sent. */
export function lightScheduleAsKept(definition: ScheduleDefinition): ScheduleDefinition {
  // The conversion gives a null id to a schedule without a binding, but reading needs a string, so
  // the local id fills in. A schedule that the cloud can't express throws here.
  const schedule = { ...scheduleDefinitionToCloud(definition), id: definition.id }
  const light = { id: '', name: '', detail: '' }
  const kept = scheduleFromCloud({ schedule, sync: { status: 'pending' } }, light, toLightState)
  // Only these three fields are taken over. The blank light, the pending status and the binding
  // made from them are dropped, and the caller's own stay.
  const { name, repeatRule, actions } = kept
  return { ...definition, name, repeatRule, actions }
}

/**
 * Brightness and effect are left out when the cloud gives none, so no keys with undefined values
 * arise.
 */
const toLightState = ({
  brightness,
  effect,
}: Extract<LightScheduleState, { power: 'on' }>): ExplicitLightState => ({
  mode: 'explicit',
  ...(brightness !== undefined && { brightness }),
  ...(effect && { effect: toLocalEffect(effect) }),
})

function toLocalEffect(effect: LightScheduleEffect): ScheduledLightEffect {
  switch (effect.kind) {
    case 'app-preset': {
      const { selection } = effect
      const scene = LIGHT_SCENE_CATALOG.find(({ key }) => key === selection.key)
      if (!scene) throw new CloudScheduleUnsupportedError('cloud-schedule-advanced-state-unsupported')
      // The cloud's selection is kept beside the scene id, so that saving again sends the same
      // catalog revision and parameters instead of the current reference ones. It is copied, so
      // the definition and the snapshot don't share these objects.
      return {
        kind: 'preset-scene',
        sceneId: scene.descriptor.sceneId,
        cloudSelection: { ...selection, parameters: { ...selection.parameters } },
      }
    }
    case 'static-color':
      return fromCloudColor(effect)
    case 'library-effect':
      return { ...effect }
    case 'device-scene':
      return { ...effect, source: { ...effect.source } }
  }
}
