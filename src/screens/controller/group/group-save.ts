import { isPlainRecord } from '../../../domain'
import { tx } from '../../../i18n'
import type { Readable } from '../../../state/active-workspace'
import type { ControllersState } from '../../../state/controllers'
import type { LampGroup } from '../../../state/lamps'
import { groupContentOf } from '../../changed-group'
import { deleteJointly } from '../../joint-deletion'
import { createJointSave, type Editing } from '../../joint-save'

/** The cloud counts the changes of all groups of a controller together. */
export type StoredGroup = LampGroup & { revision?: number }

type GroupForm = Pick<LampGroup, 'name' | 'memberIds'>

type GroupsOfController = {
  controllers: Readable<
    Pick<ControllersState, 'find' | 'refreshGroups' | 'retryGroupMutation' | 'pendingGroupMutationIds'>
  >
  controllerId: string
}

type GroupSaveOptions = GroupsOfController &
  Editing<StoredGroup, GroupForm> & {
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
    findStored: (base) => findStored(options, group, base),
    readNewest: () => controllers.getState().refreshGroups(controllerId),
    choose,
    adopt,
    canSave: ({ memberIds }) => memberIds.length > 1,
  })

  return async (base: StoredGroup | null, { name, memberIds }: GroupForm): Promise<boolean> => {
    await settleLastChange(options)
    // Whoever changes any group of the controller outdates what a new one is saved with.
    if (!base) await controllers.getState().refreshGroups(controllerId)
    const saved = await saveJointly(base, { name: name.trim(), memberIds }, async (form) => {
      await send({ ...group, ...form })
      return true
    })
    return saved !== null
  }
}

/** The cloud keeps a lamp in one group only. Undefined where it has refused for another reason. */
export function whyRefused(
  { controllers, controllerId }: GroupsOfController,
  { id, memberIds }: Pick<LampGroup, 'id' | 'memberIds'>,
  failure: unknown,
): string | undefined {
  if (!isPlainRecord(failure) || failure.code !== 'conflict') return undefined
  const { groups = [] } = controllers.getState().find(controllerId) ?? {}
  const others = groups.filter(
    (group) => group.id !== id && group.memberIds.some((memberId) => memberIds.includes(memberId)),
  )
  if (others.length === 0) return undefined
  const names = others.map(({ name }) => name).join(tx('schedule.listJoin'))
  return tx('mcl.inOneGroupOnly', { groups: names, count: others.length })
}

/** Gives null once it's gone, and what somebody else has made of it meanwhile where it's still there. */
export async function deleteGroup(
  groups: GroupsOfController & { remove: (groupId: string) => Promise<void> | undefined },
  seen: LampGroup,
): Promise<LampGroup | null> {
  await settleLastChange(groups)
  const { controllers, controllerId, remove } = groups
  return deleteJointly<LampGroup>({
    seen,
    contentOf: groupContentOf,
    findStored: () => findStored(groups, seen, seen),
    readNewest: () => controllers.getState().refreshGroups(controllerId),
    remove: async ({ id }) => remove(id),
  })
}

/** A controller takes nothing new until it's known what became of the last change. */
async function settleLastChange({ controllers, controllerId }: GroupsOfController) {
  await controllers
    .getState()
    .retryGroupMutation(controllerId)
    .catch((failure) => {
      if (controllers.getState().pendingGroupMutationIds.has(controllerId)) throw failure
    })
}

function findStored<Unknown>(
  { controllers, controllerId }: GroupsOfController,
  { id, type }: Pick<LampGroup, 'id' | 'type'>,
  unknown: Unknown,
): StoredGroup | Unknown | null {
  const controller = controllers.getState().find(controllerId)
  // Until its groups are read, nobody knows what became of them: after another role, for one, they are read anew.
  if (!controller?.groupSnapshot) return unknown
  const stored = controller.groups.find((group) => group.id === id)
  if (!stored) return null
  const { name, memberIds } = stored
  return { id, type, name, memberIds, revision: controller.groupSnapshot.revision }
}
