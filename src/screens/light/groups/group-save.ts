import { isGone } from '../../../cloud'
import type { DeviceHub, YardLightGroup } from '../../../device-hub'
import type { Readable } from '../../../state/active-workspace'
import { groupContentOf } from '../../changed-group'
import { deleteJointly } from '../../joint-deletion'
import { createJointSave, type Editing, readNewestLists } from '../../joint-save'
import { presentMembers } from './group-members'

type GroupForm = Pick<YardLightGroup, 'name' | 'homeVisible'> & { memberIds: readonly string[] }

type GroupSaveOptions = Editing<YardLightGroup, GroupForm> & {
  hub: Readable<
    Pick<
      DeviceHub,
      'devices' | 'cloudDevicesHasMore' | 'lightGroups' | 'saveLightGroup' | 'refreshDevices' | 'error'
    >
  >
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
    saveJointly(base, { ...form, name: form.name.trim() }, async (wanted, stored) => {
      const save = (memberIds: readonly string[]) => {
        const { id = newId, areaId = null } = stored ?? {}
        return hub.getState().saveLightGroup({ id, areaId, ...wanted, memberIds })
      }
      try {
        return await save(wanted.memberIds)
      } catch (failure) {
        if (!isGone(failure)) throw failure
        // Somebody has just removed one of the strips.
        await readNewestLists(hub)
        const { devices, cloudDevicesHasMore } = hub.getState()
        // Where only some are listed, the others may be there.
        if (cloudDevicesHasMore) throw failure
        const memberIds = presentMembers(devices, wanted.memberIds)
        if (memberIds.length === wanted.memberIds.length) throw failure
        if (memberIds.length === 0) throw new Error('changed_meanwhile')
        return save(memberIds)
      }
    })
}

/** Gives null once it's gone, and what somebody else has made of it meanwhile where it's still there. */
export const deleteGroup = (
  hub: Readable<Pick<DeviceHub, 'lightGroups' | 'removeLightGroup' | 'refreshDevices' | 'error'>>,
  seen: YardLightGroup,
): Promise<YardLightGroup | null> =>
  deleteJointly({
    seen,
    contentOf: groupContentOf,
    findStored: () => hub.getState().lightGroups.find(({ id }) => id === seen.id) ?? null,
    readNewest: () => readNewestLists(hub),
    remove: ({ id }) => hub.getState().removeLightGroup(id),
  })
