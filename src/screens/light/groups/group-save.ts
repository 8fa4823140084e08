import type { DeviceHub, YardLightGroup } from '../../../device-hub'
import type { Readable } from '../../../state/active-workspace'
import { createJointSave, type Editing, readNewestLists } from '../../joint-save'

type GroupForm = Pick<YardLightGroup, 'name' | 'homeVisible'> & { memberIds: readonly string[] }

type GroupSaveOptions = Editing<YardLightGroup, GroupForm> & {
  hub: Readable<Pick<DeviceHub, 'lightGroups' | 'saveLightGroup' | 'refreshDevices' | 'error'>>
  /** A new group has its id from the start: a save whose answer got lost, tried again, is still the same group. */
  newId: string
}

/** Gives the group's id; null when the user would rather not save. */
export function createGroupSave({ hub, newId, choose, adopt }: GroupSaveOptions) {
  const saveJointly = createJointSave<YardLightGroup, GroupForm>({
    formOf: ({ name, memberIds, homeVisible }) => ({ name, memberIds, homeVisible }),
    keyOf: (memberId) => memberId,
    findStored(base) {
      const groupId = base?.id ?? newId
      return hub.getState().lightGroups.find(({ id }) => id === groupId) ?? null
    },
    readNewest: () => readNewestLists(hub),
    choose,
    adopt,
    canSave: ({ memberIds }) => memberIds.length > 0,
  })

  return (base: YardLightGroup | null, form: GroupForm) =>
    saveJointly(base, { ...form, name: form.name.trim() }, (wanted, stored) =>
      hub.getState().saveLightGroup({ id: stored?.id ?? newId, areaId: stored?.areaId ?? null, ...wanted }),
    )
}
