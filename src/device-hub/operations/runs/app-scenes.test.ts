/*
 * Exercises scenes and light groups through a hub on a simulated garden: saving, running and
 * removing them, with lost answers, slow lists and changes made by others. The backend's world is
 * changed directly to play another person, while the hub's store still holds what the phone last
 * knew. A press sends that known revision, so the tests can tell a refusal, the reading of the new
 * state and the next press apart.
 */
import { expect, test, vi } from 'vitest'
import { seeded } from '../../../../dev/cloud/seed'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'
import { holdAnswers } from '../../../state/account/phone.fixture'

const [patioStrip, fenceStrip] = seeded.stripIds

/**
 * The spaces around the name are deliberate: the scene has to come back as 'Evening'.
 */
const sceneOf = (deviceId: string, on = true) => ({
  name: ' Evening ',
  icon: '☾' as const,
  actions: [{ deviceId, targetKind: 'device' as const, on }],
})

test('a new scene whose answer got lost is there once after the second try', async () => {
  const { switches, openApp } = await hubGarden()
  const { hub, get } = await openApp()
  // The scene reaches the cloud and only its answer is lost, so the phone sees a failure although
  // the scene exists.
  switches.faults.set('app-scenes-v1', 'answer-lost')
  await expect(finished(hub.saveCloudScene(sceneOf(patioStrip)))).rejects.toThrow()
  switches.faults.clear()
  await finished(hub.refreshHomeDevices())
  const id = await finished(hub.saveCloudScene(sceneOf(patioStrip)))
  // One entry at revision 1 shows that the second try neither made another scene nor saved the
  // first one again.
  expect(get().cloudScenes).toMatchObject([{ id, name: 'Evening', revision: 1 }])

  // With an id and no revision, the save takes revision 1 from the stored scene, and the cloud
  // makes it 2.
  await finished(hub.saveCloudScene({ ...sceneOf(patioStrip, false), id }))
  expect(get().cloudScenes).toMatchObject([{ id, revision: 2, actions: [{ on: false }] }])
  await finished(hub.removeCloudScene(id))
  expect(get().cloudScenes).toEqual([])
})

test('what was saved or deleted shows at once, however long the lists take', async () => {
  const { client, openApp } = await hubGarden()
  const { hub, get } = await openApp()
  // No device list can arrive until the release below, so whatever shows before that comes from
  // the confirmed writes themselves.
  const held = holdAnswers(client.devices, 'listByYard')
  const group = { name: 'Terrace', areaId: null, homeVisible: true, memberIds: [patioStrip] }
  const sceneId = await finished(hub.saveCloudScene(sceneOf(patioStrip)))
  const groupId = await finished(hub.saveLightGroup(group))
  await finished(hub.updateDevice(patioStrip, { displayName: 'Pergola' }))
  expect(get()).toMatchObject({
    cloudScenes: [{ id: sceneId, name: 'Evening' }],
    lightGroups: [{ id: groupId, name: 'Terrace' }],
    devices: expect.arrayContaining([expect.objectContaining({ displayName: 'Pergola' })]),
  })
  await finished(hub.removeCloudScene(sceneId))
  await finished(hub.removeLightGroup(groupId))
  expect(get()).toMatchObject({ cloudScenes: [], lightGroups: [] })
  // Lets the held requests finish, so that none is left open when the test ends.
  held.release()
})

test('a scene runs over Bluetooth when all its strips are connected, else in the cloud', async () => {
  const { strip, openApp } = await hubGarden()
  const { hub, addStrip } = await openApp()
  const { cloudDeviceId } = await addStrip()
  const deviceId = cloudDeviceId ?? ''
  const group = { name: 'Hedge', areaId: null, homeVisible: true, memberIds: [deviceId] }
  const groupId = await finished(hub.saveLightGroup(group))
  // Both actions reach the same strip, first on through the group and then off directly. The last
  // one counts, so the strip ends up off, yet each action gets its own item in the answer.
  const actions = [
    { deviceId: groupId, targetKind: 'light-group', on: true } as const,
    { deviceId, targetKind: 'device', on: false } as const,
  ]
  const sceneId = await finished(hub.saveCloudScene({ ...sceneOf(deviceId), actions }))
  const direct = await finished(hub.executeCloudScene(sceneId))
  expect(direct).toMatchObject({
    sceneId,
    dispatchComplete: true,
    items: [
      { deviceId, status: 'executed', actionIndex: 0, on: true },
      { deviceId, status: 'executed', actionIndex: 1, on: false },
    ],
  })
  expect(strip.state.isOn).toBe(false)
  // A run over Bluetooth never reaches the cloud, so the cloud has no status for it.
  expect(await finished(hub.getCloudSceneStatus(sceneId))).toBeNull()

  // Without the link the same scene has to take the way through the cloud, which then does have a
  // status.
  await finished(hub.disconnectDevice(deviceId))
  await finished(hub.executeCloudScene(sceneId))
  expect(await finished(hub.getCloudSceneStatus(sceneId))).toMatchObject({ sceneId })
})

test('without a session every press says so, not only the first', async () => {
  const { backend, openApp } = await hubGarden()
  const { hub } = await openApp()
  const sceneId = await finished(hub.saveCloudScene(sceneOf(patioStrip)))
  const group = { name: 'Terrace', areaId: null, homeVisible: true, memberIds: [patioStrip] }
  const groupId = await finished(hub.saveLightGroup(group))
  // Ends the session on the cloud's side only: the phone still believes that it is signed in.
  backend.world.sessions = []
  const isOver = { code: 'unauthenticated' }
  await expect(finished(hub.executeCloudScene(sceneId))).rejects.toMatchObject(isOver)
  // The second press must fail on its own account and not hang on the first run or pass in
  // silence.
  await expect(finished(hub.executeCloudScene(sceneId))).rejects.toMatchObject(isOver)
  await expect(finished(hub.executeLightGroupPower(groupId, true))).rejects.toMatchObject(isOver)
})

test('what somebody else has deleted goes from this phone too once it is pressed', async () => {
  const { backend, openApp } = await hubGarden()
  const { hub, get } = await openApp()
  const group = { name: 'Terrace', areaId: null, homeVisible: true, memberIds: [patioStrip] }
  const sceneId = await finished(hub.saveCloudScene(sceneOf(patioStrip)))
  const groupId = await finished(hub.saveLightGroup(group))

  // The scene and the group are still in the phone's store when they are pressed, so it is the
  // cloud that has to say they are gone.
  const gone = { code: 'not_found', serverCode: 'gone_meanwhile' }
  backend.world.scenes = []
  await expect(finished(hub.executeCloudScene(sceneId))).rejects.toMatchObject(gone)
  // The press is refused first and the list may follow a little later, hence the waiting.
  await vi.waitFor(() => expect(get().cloudScenes).toEqual([]))
  backend.world.lightGroups = []
  await expect(finished(hub.executeLightGroupPower(groupId, true))).rejects.toMatchObject(gone)
  await vi.waitFor(() => expect(get().lightGroups).toEqual([]))
})

test('what somebody else has changed is read before it can be run, and then it runs as it is now', async () => {
  const { backend, openApp } = await hubGarden()
  const { hub, get } = await openApp()
  const group = { name: 'Terrace', areaId: null, homeVisible: true, memberIds: [patioStrip] }
  const sceneId = await finished(hub.saveCloudScene(sceneOf(patioStrip)))
  const groupId = await finished(hub.saveLightGroup(group))

  const changed = { code: 'conflict', serverCode: 'changed_before_press' }
  const [scene] = backend.world.scenes
  const [terrace] = backend.world.lightGroups
  // Somebody else's version: the same id, another strip and revision 2, while the phone still
  // knows revision 1. The first press is therefore refused instead of switching a strip the user
  // didn't expect.
  backend.world.scenes = [{ ...scene, ...sceneOf(fenceStrip), revision: 2 }] as typeof backend.world.scenes
  await expect(finished(hub.executeCloudScene(sceneId))).rejects.toMatchObject(changed)
  await vi.waitFor(() => expect(get().cloudScenes).toMatchObject([{ revision: 2 }]))
  // By now the phone knows revision 2, so the same press goes through, with one item for the one
  // strip.
  expect((await finished(hub.executeCloudScene(sceneId))).items).toMatchObject([{ status: 'executed' }])

  // The group grows from one member to two, so the length of the later answer shows which version
  // was run.
  backend.world.lightGroups = [
    { ...terrace, memberIds: [patioStrip, fenceStrip], revision: 2 },
  ] as typeof backend.world.lightGroups
  await expect(finished(hub.executeLightGroupPower(groupId, true))).rejects.toMatchObject(changed)
  await vi.waitFor(() => expect(get().lightGroups).toMatchObject([{ revision: 2 }]))
  // Two results, one for each member of the new version. The old one would have given a single
  // result.
  expect(await finished(hub.executeLightGroupPower(groupId, true))).toHaveLength(2)
})
