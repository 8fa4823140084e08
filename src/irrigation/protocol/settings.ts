/*
 * Chooses the settings fields that suit a controller model, and reads settings back out of a
 * frame. Both go by the names in SETTINGS_KLV.
 */
import type { TidroModelCapabilities } from '../model/controller-model'
import type { TidroSettings } from '../model/settings'
import type { DecodedFrame } from './frame'
import { type KlvIdentity, namesOf, readFields, SETTINGS_KLV } from './klv'

/**
 * A setting without an entry here is listed for every model.
 */
const neededAbility: Partial<Record<keyof TidroSettings, keyof TidroModelCapabilities>> = {
  standby: 'supportsStandby',
  site1Mode: 'supportsSite1Mode',
  wiredRainSensorEnabled: 'supportsRainSensor',
  soilSensorThreshold: 'supportsSoilSensorSetting',
}

/** The fields of the settings that the model has. */
export const settingsFieldsOf = (model: TidroModelCapabilities): KlvIdentity[] =>
  namesOf(SETTINGS_KLV)
    .filter((name) => {
      const ability = neededAbility[name]
      return ability === undefined || model[ability]
    })
    .map((name) => SETTINGS_KLV[name])

/** The settings that the frame carries, perhaps none. */
export function parseSettingsResponsePatch(
  frame: Pick<DecodedFrame, 'fields'>,
  channelCount: number,
): Partial<TidroSettings> {
  const settings = readFields(frame, SETTINGS_KLV)
  const { manualDurationsSeconds } = settings
  if (!manualDurationsSeconds) return settings
  // A frame may carry more durations than there are channels: with two channels, [300, 60, 0, 0]
  // becomes [300, 60]. A shorter list isn't filled up.
  return { ...settings, manualDurationsSeconds: manualDurationsSeconds.slice(0, channelCount) }
}
