import type { Readable } from '../../../state/active-workspace'
import type { ControllersState } from '../../../state/controllers'
import type { LampGroup } from '../../../state/lamps'
import { createJointSave, type Editing } from '../../joint-save'

/** The cloud counts the changes of all groups of a controller together. */
export type StoredGroup = LampGroup & { revision?: number }

type GroupForm = Pick<LampGroup, 'name' | 'memberIds'>

type GroupSaveOptions = Editing<StoredGroup, GroupForm> & {
  controllers: Readable<
    Pick<ControllersState, 'find' | 'refreshGroups' | 'retryGroupMutation' | 'pendingGroupMutationIds'>
  >
  controllerId: string
  /** Of a new group, too. */
  group: Pick<LampGroup, 'id' | 'type'>
  send: (group: LampGroup) => Promise<void> | undefined
}

/** Gives whether it was saved: the user may have closed a question. */
export function createGroupSave(options: GroupSaveOptions) {
  const { controllers, controllerId, group, send, choose, adopt } = options
  const saveJointly = createJointSave<StoredGroup, GroupForm>({
    formOf: ({ name, memberIds }) => ({ name, memberIds }),
    keyOf: (memberId) => memberId,
    findStored(base) {
      const controller = controllers.getState().find(controllerId)
      // Then nobody knows what became of its groups.
      if (!controller) return base
      const stored = controller.groups.find(({ id }) => id === group.id)
      if (!stored) return null
      const { name, memberIds } = stored
      return { ...group, name, memberIds, revision: controller.groupSnapshot?.revision }
    },
    readNewest: () => controllers.getState().refreshGroups(controllerId),
    choose,
    adopt,
    canSave: ({ memberIds }) => memberIds.length > 1,
  })

  /** A controller takes nothing new until it's known what became of the last change. */
  async function settleLastChange() {
    await controllers
      .getState()
      .retryGroupMutation(controllerId)
      .catch((failure) => {
        if (controllers.getState().pendingGroupMutationIds.has(controllerId)) throw failure
      })
  }

  return async (base: StoredGroup | null, { name, memberIds }: GroupForm): Promise<boolean> => {
    await settleLastChange()
    const saved = await saveJointly(base, { name: name.trim(), memberIds }, async (form) => {
      await send({ ...group, ...form })
      return true
    })
    return saved !== null
  }
}
