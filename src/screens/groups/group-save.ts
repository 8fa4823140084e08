// The app doesn't use this yet.

// Saves a group of light strips with the device hub, or one of controller lamps with the groups' own store. An attempt
// whose outcome is open is repeated as it was, so that no second group comes of it.

import { isGroupRefused, UnansweredWrites } from '../../cloud'
import { failureText } from '../../device-control'
import type { LightGroupSaveInput } from '../../device-hub'
import { type ControllerPreviewSettings, GardenError, type StripEffectRecord } from '../../domain'
import type { MessageKey } from '../../i18n'
import type { AppLightGroupSaveInput, GroupDeviceOption } from '../../state/unified-groups'
import type { StripLightingIntent } from './strip-group-lighting'

export type GroupDraft = {
  name: string
  isFavorite: boolean
  /** All of one type. */
  members: readonly GroupDeviceOption[]
  lampLighting: ControllerPreviewSettings | null
  stripLighting: readonly StripLightingIntent[] | null
  savedEffect: StripEffectRecord | null
}

export type GroupSaverDependencies = {
  /** Of the group that is changed; none for a new one. */
  groupId: string | undefined
  saveLightGroup(input: LightGroupSaveInput): Promise<string>
  saveAppGroup(input: AppLightGroupSaveInput): Promise<{ id: string }>
  createId(): string
}

export type SavedGroup = { kind: 'strip-group' | 'app-group'; id: string }

export function createGroupSaver(dependencies: GroupSaverDependencies) {
  const { groupId, saveLightGroup, saveAppGroup, createId } = dependencies
  /** Kept also after a conflict: whatever is tried again is still the same group. */
  let newGroupId: string | null = null
  const unanswered = new UnansweredWrites<string>(() => {
    throw new GardenError('group_save_result_unconfirmed')
  })

  async function saveStripGroup(draft: GroupDraft): Promise<SavedGroup | null> {
    const { name, isFavorite, members, stripLighting, savedEffect } = draft
    if (savedEffect) throw new GardenError('group_lighting_settings_unavailable')
    if (!stripLighting) return null
    const definition = {
      name: name.trim(),
      areaId: null,
      homeVisible: isFavorite,
      memberIds: members.flatMap(({ strip }) => strip?.id ?? []),
      lightingDefaults: stripLighting,
    }
    newGroupId ??= createId()
    const group = { id: groupId ?? newGroupId, ...definition }
    const firstRequestId = unanswered.begin('', definition, createId)
    const send = (requestId: string) => saveLightGroup({ requestId, ...group })
    const isRefusal = (failure: unknown) => isUnavailable(failure) || isGroupRefused(failure)
    const id = await unanswered.send('', firstRequestId, send, isRefusal)
    return { kind: 'strip-group', id }
  }

  async function saveLampGroup(draft: GroupDraft): Promise<SavedGroup | null> {
    const { name, isFavorite, members, lampLighting: lighting } = draft
    const type = members[0]?.type
    if (!lighting || (type !== 'tw' && type !== 'rgbtw')) return null
    const { id } = await saveAppGroup({
      ...(groupId !== undefined && { id: groupId }),
      name: name.trim(),
      type,
      homeVisible: isFavorite,
      members: members.flatMap(({ controller, endpoint }) =>
        controller ? { controllerId: controller.id, childDeviceId: endpoint.id } : [],
      ),
      lighting,
    })
    return { kind: 'app-group', id }
  }

  /** Null when the draft has no lighting yet. */
  return (draft: GroupDraft) =>
    draft.members[0]?.type === 'light-strip' ? saveStripGroup(draft) : saveLampGroup(draft)
}

/** Nothing was sent. */
const isUnavailable = (failure: unknown) =>
  ['cloud_feature_unavailable', 'group_lighting_settings_unavailable'].includes(failureText(failure))

/** Null where the failure's own message says enough. */
export function groupSaveMessageKey(failure: unknown): MessageKey | null {
  if (isUnavailable(failure)) return 'unifiedGroup.settingsUnavailable'
  return failureText(failure) === 'group_save_result_unconfirmed' ? 'unifiedGroup.saveUnconfirmed' : null
}
