/*
 * Checks that a deletion goes by what the user was shown, for scenes, light groups, effects and
 * the lamp groups of a controller. The first three share one test: each entry of `kinds` saves a
 * thing in a simulated garden and gives a function that stands for pressing "Delete", which the
 * test calls again and again while it changes the backend in between. Lamp groups have a test of
 * their own, since they are saved and deleted through their controller's store.
 */
import { expect, test } from 'vitest'
import { seeded } from '../../dev/cloud/seed'
import { createRequestId } from '../cloud'
import { defaultStripRecipe } from '../domain'
import { finished, hubGarden } from '../simulator/hub-garden.fixture'
import {
  controllerId,
  groupId,
  lampGroup,
  openControllers,
  yardId,
} from '../state/controllers/controllers.fixture'
import { deleteGroup as deleteLampGroup } from './controller/group/group-save'
import { deleteGroup } from './light/groups/group-save'
import { createEffectRequests } from './light-controls/effects/effect-requests'
import { deleteScene } from './scenes/scene-save'

type Named = { name: string }

/** Whoever has pressed "Delete" goes on from what they were shown then. Gives what it's called now; null once it's gone. */
function deletion<Thing extends Named>(
  first: Thing | undefined,
  remove: (seen: Thing) => Promise<Thing | null>,
) {
  // Carried from one press to the next: once a changed thing has been given back, the next press
  // starts from that one.
  let seen = first
  return async () => {
    if (!seen) throw new Error('nothing to delete')
    // If this fails, `seen` stays as it was, so the next press tries again with the same thing.
    const changed = await finished(remove(seen))
    seen = changed ?? seen
    return changed?.name ?? null
  }
}

type Garden = Awaited<ReturnType<typeof hubGarden>>
const [patio] = seeded.stripIds

/**
 * `service` is the key under which the test sets a fault, so it has to fit what `open` deletes
 * through.
 */
const kinds = {
  scenes: {
    service: 'app-scenes-v1',
    async open({ openApp }: Garden) {
      const { hub, ...store } = await openApp()
      const actions = [{ deviceId: patio, targetKind: 'device', on: true } as const]
      await finished(hub.saveCloudScene({ name: 'Evening', icon: '☀', actions }))
      const readable = { getState: store.get, subscribe: store.subscribe }
      // Takes the first entry of the list, which is the scene just saved only if none was there
      // before. The test therefore empties the backend before it opens the garden again.
      return deletion(store.get().cloudScenes[0], (seen) => deleteScene(readable, seen))
    },
  },
  lightGroups: {
    service: 'light-groups-v1',
    async open({ openApp }: Garden) {
      const { hub, ...store } = await openApp()
      const group = { name: 'Evening', areaId: null, homeVisible: true, memberIds: [patio] }
      await finished(hub.saveLightGroup(group))
      const readable = { getState: store.get, subscribe: store.subscribe }
      return deletion(store.get().lightGroups[0], (seen) => deleteGroup(readable, seen))
    },
  },
  effects: {
    service: 'light-effects-v1',
    async open({ openApp }: Garden) {
      const { stripCloud } = (await openApp()).hub
      const { signal } = new AbortController()
      const requests = createEffectRequests(createRequestId)
      const recipe = defaultStripRecipe()
      const compatibility = { profileRevision: 'profile', activeSegmentCount: 20 }
      const copy = requests.saveCopy(stripCloud, 'Evening', recipe, compatibility, signal)
      // Here the first thing seen is the answer to the save itself, not an entry read from a
      // store.
      return deletion(await finished(copy), (seen) => requests.remove(stripCloud, seen, signal))
    },
  },
}

test.each(['scenes', 'lightGroups', 'effects'] as const)(
  '%s that somebody else has changed are shown before they are deleted, and gone is gone',
  async (kind) => {
    const garden = await hubGarden()
    const { world } = garden.backend
    const { open, service } = kinds[kind]
    const removeChanged = await open(garden)
    // Written straight into the backend's data, past the app, which still holds the thing as
    // 'Evening'.
    Object.assign(world[kind][0] ?? {}, { name: 'Night', revision: 2 })
    expect(await removeChanged()).toBe('Night')
    expect(world[kind]).toHaveLength(1)
    // The first press was answered with 'Night' and deleted nothing; this one starts from 'Night'
    // and goes through.
    expect(await removeChanged()).toBeNull()
    expect(world[kind]).toEqual([])

    const removeGone = await open(garden)
    world[kind] = []
    expect(await removeGone()).toBeNull()

    // The first press fails and tells the user so. The second must end with null and not with an
    // error, and nothing may be left in the backend.
    const removeUnheard = await open(garden)
    garden.switches.faults.set(service, 'answer-lost')
    await expect(removeUnheard()).rejects.toThrow()
    garden.switches.faults.clear()
    expect(await removeUnheard()).toBeNull()
    expect(world[kind]).toEqual([])
  },
)

test('a group of lamps too, whatever others do to the other groups of its controller', async () => {
  const { backend, cloud, store, get, start } = await openControllers()
  await start()
  const [one = '', other = ''] = lampGroup.memberIds
  await get().saveGroup(controllerId, lampGroup, createRequestId())
  const groups = {
    controllers: store,
    controllerId,
    // Each attempt gets a request id of its own, so that a second one isn't taken for a repetition
    // of the first.
    remove: (id: string) => get().deleteGroup(controllerId, id, createRequestId()),
  }
  // Looks into the backend, not the phone's store, so the checks below see what is really stored.
  const stored = () => backend.world.controllers[controllerId]?.groups
  // Saves through the cloud directly, not through the store's `saveGroup`, as another phone would.
  // `expectedRevision` has to be the group's current one: 1 after the first save, 2 after the
  // first renaming.
  const renameElsewhere = (name: string, expectedRevision: number) => {
    const group = { id: groupId, kind: 'rgbtw-light' as const, name, memberIds: [one, other] }
    return cloud.controllerGroups.save({
      ...{ yardId, controllerId, requestId: createRequestId(), expectedRevision, group },
    })
  }
  const [seen] = get().find(controllerId)?.groups ?? []
  if (!seen) throw new Error('no group')
  await renameElsewhere('Night', 1)
  const changed = await deleteLampGroup(groups, seen)
  expect(changed).toMatchObject({ name: 'Night' })
  expect(stored()).toHaveLength(1)

  // As it was shown, under another number.
  await renameElsewhere('Night', 2)
  // The name and lamps are those of `changed`, so the newer revision alone doesn't make the user
  // look again. Had `changed` been null, this line would pass without deleting anything; the check
  // for 'Night' above rules that out.
  expect(changed && (await deleteLampGroup(groups, changed))).toBeNull()
  expect(stored()).toEqual([])
  // `seen` still says what the group was at first, but a group that is gone gives null whatever
  // was seen.
  expect(await deleteLampGroup(groups, seen)).toBeNull()
})
