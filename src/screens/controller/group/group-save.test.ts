/*
 * Runs `createGroupSave` and `whyRefused` against the controllers fixture, for lamps that already
 * belong to another group, for a group list that has gone stale, and for a role that changes
 * midway. Each test first stores `lampGroup` and then saves through a joint save whose `send` goes
 * to the store's own `saveGroup`.
 */
import { beforeAll, expect, test } from 'vitest'
import { createRequestId } from '../../../cloud'
import { initI18nForTests } from '../../../i18n'
import {
  controllerId,
  lampGroup,
  openControllers,
  yardId,
} from '../../../state/controllers/controllers.fixture'
import { createGroupSave, whyRefused } from './group-save'

// `whyRefused` words its answer with `tx`, so the language must be set before the sentence can be
// compared.
beforeAll(() => initI18nForTests('en'))

test('whoever chooses lamps of another group hears which one it is', async () => {
  const { get, store: controllers, start, switches } = await openControllers()
  await start()
  await get().saveGroup(controllerId, lampGroup, createRequestId())
  // The spread keeps the members of `lampGroup` under a new id, and this overlap is what provokes
  // the conflict.
  const group = { ...lampGroup, type: 'rgbtw' as const, id: createRequestId(), name: 'Second' }
  const groups = { controllers, controllerId }
  const save = createGroupSave({
    ...groups,
    group,
    send: (wanted) => get().saveGroup(controllerId, wanted, createRequestId()),
    choose: async () => null,
    adopt: () => {},
  })
  // The catch turns the rejection into a value that `whyRefused` can examine. Had the save gone
  // through, it would get true, which is no failure record and gives undefined.
  const refusal = async () => whyRefused(groups, group, await save(null, group).catch((failure) => failure))
  expect(await refusal()).toContain(`“${lampGroup.name}”`)

  // The members still overlap, but the failure is now another one: overlap alone must not be given
  // as the reason.
  switches.faults.set('controller-groups-v1', 'refused')
  expect(await refusal()).toBeUndefined()
})

test('a new group is saved at once, also after somebody else has changed another one', async () => {
  const { cloud, get, store: controllers, start } = await openControllers()
  await start()
  await get().saveGroup(controllerId, lampGroup, createRequestId())
  const change = { yardId, controllerId, requestId: createRequestId(), expectedRevision: 1 }
  // Goes straight to the cloud and past the store, which is left with an outdated revision. The
  // save below succeeds because, without a base, it reads the groups again before sending.
  await cloud.controllerGroups.remove({ ...change, groupId: lampGroup.id })
  const group = { ...lampGroup, type: 'rgbtw' as const, id: createRequestId(), name: 'Second' }
  const save = createGroupSave({
    ...{ controllers, controllerId, group },
    send: (wanted) => get().saveGroup(controllerId, wanted, createRequestId()),
    choose: async () => null,
    adopt: () => {},
  })
  expect(await save(null, group)).toBe(true)
  // `toMatchObject` compares the length of arrays too, so this also shows that the removed group
  // has left the store.
  expect(get().find(controllerId)?.groups).toMatchObject([{ name: 'Second' }])
})

test('whoever has just become a guest isn’t told that their group is deleted', async () => {
  const { account, get, hub, store: controllers, start } = await openControllers()
  await start()
  await get().saveGroup(controllerId, lampGroup, createRequestId())
  const { revision } = get().find(controllerId)?.groupSnapshot ?? {}
  const base = { ...lampGroup, type: 'rgbtw' as const, revision }
  const save = createGroupSave({
    ...{ controllers, controllerId, group: base },
    send: (wanted) => get().saveGroup(controllerId, wanted, createRequestId()),
    choose: async () => null,
    adopt: () => {},
  })
  // The role must change before the list is read again, so that the controller comes back as a
  // guest sees it.
  account.setState({ activeYard: { id: yardId, role: 'guest' } })
  // In another role everything is read anew.
  hub.setState({ cloudDevices: [], devices: [] })
  await hub.getState().refreshHomeDeviceList()
  // The groups haven't been read in the new role, so `findStored` gives back the base instead of
  // null, which would mean deleted. The save therefore gets as far as sending, and its refusal is
  // what surfaces.
  await expect(save(base, { ...base, name: 'Second' })).rejects.toThrow(
    'controller_group_mutation_unavailable',
  )
})
