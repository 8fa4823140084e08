// Each throws the code of what the strip lacks. Until the session is initialised, everything is lacking.

import { ColorFeature, hasLightFeature, LightCapabilityFeature } from '../../../light-protocol'
import type { LightStripSession } from './light-strip-session'
import type { LightStripSessionSnapshot } from './snapshot'

/**
 * Each value is a bit mask that is tested against the colorFeatureMap told by the strip. The tests
 * for light commands show how they combine: a map of 1 has colours without whites, 16 has whites
 * without colours, and 17 has both.
 */
export const colorFeatures = { rgb: ColorFeature.hueSaturation, cw: ColorFeature.colorTemperature } as const

type LogicalColor = keyof typeof colorFeatures

/**
 * Besides throwing, this narrows the type, so that callers can go on without testing for null.
 */
export function requireSnapshot({
  snapshot,
}: Pick<LightStripSession, 'snapshot'>): LightStripSessionSnapshot {
  if (!snapshot) throw new Error('orvoble_session_not_initialized')
  return snapshot
}

export function requireDeviceId({ deviceId }: LightStripSession): string {
  if (deviceId === null) throw new Error('light_device_id_not_bound')
  return deviceId
}

export function requireLogicalColor(session: LightStripSession, mode: LogicalColor): void {
  if (!hasLogicalColor(session, mode)) throw new Error(`light_${mode}_unsupported`)
}

/**
 * A missing snapshot counts as a map of 0, so the answer is false for both modes and nothing is
 * thrown.
 */
export const hasLogicalColor = (
  { snapshot }: Pick<LightStripSession, 'snapshot'>,
  mode: LogicalColor,
): boolean => ((snapshot?.capabilities.colorFeatureMap ?? 0) & colorFeatures[mode]) !== 0

export const requireRecipeCapability = (session: LightStripSession) =>
  requireFeature(session, LightCapabilityFeature.builtinRecipe, 'light_recipe_unsupported')

/**
 * Music needs the recipe feature and also a music entry among the effects. Either one missing
 * gives the same code, so a caller can't tell them apart.
 */
export function requireMusicCapability(session: LightStripSession): void {
  requireFeature(session, LightCapabilityFeature.builtinRecipe, 'light_music_unsupported')
  const { effects } = requireSnapshot(session).capabilities
  if (effects.maximumVariants.music === undefined) throw new Error('light_music_unsupported')
}

/**
 * Both features must be there, and the shared code doesn't tell which one was missing.
 */
export function requireRecipeSceneStoreCapability(session: LightStripSession): void {
  const code = 'light_recipe_scene_store_unsupported'
  requireFeature(session, LightCapabilityFeature.builtinRecipe, code)
  requireFeature(session, LightCapabilityFeature.recipeSceneStore, code)
}

export const requireWifiProvisioningCapability = (session: LightStripSession) =>
  requireFeature(session, LightCapabilityFeature.wifiProvisioning, 'light_wifi_provisioning_unsupported')

export function requireScheduleCapability(session: LightStripSession): void {
  if (!supportsDeviceSchedules(session)) throw new Error('light_schedule_unsupported')
}

/**
 * The transport has to be current as well. After the session has closed, schedule calls therefore
 * fail with light_schedule_unsupported even though the strip itself can do schedules.
 */
export const supportsDeviceSchedules = ({ snapshot, transport }: LightStripSession): boolean =>
  snapshot !== null &&
  transport.isCurrent() &&
  hasLightFeature(snapshot.capabilities, LightCapabilityFeature.qelBody)

function requireFeature({ snapshot }: LightStripSession, feature: number, code: string): void {
  if (!snapshot || !hasLightFeature(snapshot.capabilities, feature)) throw new Error(code)
}
