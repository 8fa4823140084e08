import type { DeviceMetaPatch, MultiChannelPreviewDevice } from '../../../state/lamps'

/** Only what somebody has changed: everything else follows the controller, whoever changes it. */
export type SettingsEdits = DeviceMetaPatch

export const settingsForm = (
  { name, area, homeVisible }: MultiChannelPreviewDevice,
  edits: SettingsEdits,
): Required<SettingsEdits> => ({ name, area, homeVisible, ...edits })

/** A name loses the blanks around it; areas that nobody chose stay as they are. */
export const settingsPatch = ({ name, ...others }: SettingsEdits): DeviceMetaPatch => ({
  ...others,
  ...(name !== undefined && { name: name.trim() }),
})
