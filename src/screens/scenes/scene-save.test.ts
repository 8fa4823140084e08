/*
 * Plays a scene save against the simulated garden while one of the scene's targets disappears. The
 * first attempt must fail but hand back a form without that target, and the second must store what
 * remains.
 */
import { expect, test } from 'vitest'
import { seeded } from '../../../dev/cloud/seed'
import { finished, hubGarden } from '../../simulator/hub-garden.fixture'
import type { SceneForm } from './scene-form'
import { createSceneSave } from './scene-save'

test('a target that somebody deletes while it joins a scene leaves the editor, and the rest can be saved', async () => {
  const { backend, openApp } = await hubGarden()
  const { hub, get, subscribe } = await openApp()
  const [patio] = seeded.stripIds
  const group = { name: 'Terrace', areaId: null, homeVisible: true, memberIds: [patio] }
  const groupId = await finished(hub.saveLightGroup(group))

  const onPatio = { deviceId: patio, targetKind: 'device', on: true } as const
  let form: SceneForm = {
    name: 'Evening',
    icon: '☀',
    actions: [onPatio, { deviceId: groupId, targetKind: 'light-group', on: true }],
  }
  const save = createSceneSave({
    hub: { getState: get, subscribe },
    newId: crypto.randomUUID(),
    choose: async () => null,
    // Stands in for the editor: what the save adopts becomes the form that the next attempt sends.
    adopt(joined) {
      form = joined
    },
  })
  // Deleted directly in the simulated backend, not through the hub that the save works with.
  backend.world.lightGroups = []
  await expect(finished(save(null, form))).rejects.toThrow('changed_meanwhile')
  expect(form.actions).toEqual([onPatio])
  // The same save function is used again, so the second attempt carries the same newId.
  await finished(save(null, form))
  expect(backend.world.scenes).toMatchObject([{ name: 'Evening', actions: [onPatio] }])
})
