/*
 * Plays the hub's light groups through in a simulated garden, from saving and removing them to
 * switching them over Bluetooth or through the cloud. Each test builds its own garden, opens an
 * app in it and bends the cloud or the strip with faults, delays and silence before it presses.
 * What comes of it is read in the answers, in the app's state and in the simulated cloud or strip,
 * because an answer alone doesn't prove that anything has been switched. Times are part of what is
 * tested, so the delays stand in relation to the limits for following a run and for waiting on an
 * answer.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { ask } from '../../../../dev/cloud/garden.fixture'
import { seeded } from '../../../../dev/cloud/seed'
import { beginLightOtaExclusivity } from '../../../device-control'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'

/**
 * For these two strips one id does for everything: it is accepted as a member by the hub, sent to
 * the cloud as it is, and found again as a key of `cloudPower`.
 */
const [patioStrip, fenceStrip] = seeded.stripIds

/**
 * The blanks around the name are there to be trimmed: the cloud is expected to hold 'Evening'.
 * Without an `id`, saving it makes a new group.
 */
const groupOf = (...memberIds: string[]) => ({
  name: ' Evening ',
  areaId: null,
  homeVisible: true,
  memberIds,
})

/** With a group of the strip that is in Bluetooth range. */
async function gardenWithGroup() {
  const garden = await hubGarden()
  const app = await garden.openApp()
  const device = await app.addStrip()
  // Saved by the id that the phone uses. Results name the strip by its `cloudDeviceId` instead.
  const groupId = await finished(app.hub.saveLightGroup(groupOf(device.id)))
  return { ...garden, ...app, device, groupId }
}

test('a new group whose answer got lost is there once after the second try', async () => {
  const { switches, backend, openApp } = await hubGarden()
  const { hub, get } = await openApp()
  // The cloud carries the save out, only the phone doesn't hear of it.
  switches.faults.set('light-groups-v1', 'answer-lost')
  await expect(finished(hub.saveLightGroup(groupOf(patioStrip)))).rejects.toThrow()
  switches.faults.clear()
  await finished(hub.refreshHomeDevices())
  // The refresh may have shown the group already, but this input still has no id. So the expected
  // revision is null again and the write has the same key as the lost one.
  const id = await finished(hub.saveLightGroup(groupOf(patioStrip)))
  // An array given to `toMatchObject` has to match in length too, so a second group from the
  // second try would fail here.
  expect(backend.world.lightGroups).toMatchObject([{ id, name: 'Evening' }])
  expect(get().lightGroups).toMatchObject([{ id, memberIds: [patioStrip], revision: 1 }])

  await finished(hub.saveLightGroup({ ...groupOf(patioStrip, fenceStrip), id }))
  expect(get().lightGroups).toMatchObject([{ id, memberIds: [patioStrip, fenceStrip], revision: 2 }])
  await finished(hub.removeLightGroup(id))
  expect(get().lightGroups).toEqual([])
})

test('a change whose answer got lost is made again after somebody else has changed the group', async () => {
  const { client, switches, openApp } = await hubGarden()
  const { hub, get } = await openApp()
  const id = await finished(hub.saveLightGroup(groupOf(patioStrip)))
  const change = { ...groupOf(patioStrip, fenceStrip), id }
  switches.faults.set('light-groups-v1', 'answer-lost')
  await expect(finished(hub.saveLightGroup(change))).rejects.toThrow()
  switches.faults.clear()

  const theirs = { id, name: 'Theirs', areaId: null, homeVisible: true, memberIds: [patioStrip] }
  // Revision 2 is accepted only if the lost change has arrived: the first save made revision 1,
  // the change made 2.
  await client.lightGroups?.save({ ...ask({}), expectedRevision: 2, group: theirs })
  await finished(hub.refreshHomeDevices())
  // After the refresh the phone expects the revision that the other save has made, no longer 1.
  // That gives the write another key, so it is sent anew and not taken for the try whose answer
  // got lost.
  await finished(hub.saveLightGroup(change))
  expect(get().lightGroups).toMatchObject([{ name: 'Evening', memberIds: [patioStrip, fenceStrip] }])
})

// Each row fails for one reason only, as the rest of the group is valid. `lightingDefaults: null`
// counts as given, since only undefined passes.
test.each([
  { who: 'guest', change: {}, refusal: 'guest_read_only' },
  { who: 'member', change: { lightingDefaults: null }, refusal: 'group_lighting_settings_unavailable' },
  { who: 'member', change: { memberIds: ['unknown'] }, refusal: 'cloud_binding_missing' },
] as const)('a group that a $who saves with $change is refused', async ({ who, change, refusal }) => {
  const { backend, openApp } = await hubGarden(who)
  const { hub } = await openApp()
  await expect(hub.saveLightGroup({ ...groupOf(patioStrip), ...change })).rejects.toThrow(refusal)
  expect(backend.world.lightGroups).toEqual([])
})

test('a strip whose firmware is being updated is left alone by its group', async () => {
  const { hub, device, groupId } = await gardenWithGroup()
  // It returns its own end, which is called after the test even if an expectation fails. Otherwise
  // the strip would stay reserved.
  onTestFinished(beginLightOtaExclusivity(device.id))
  const session = hub.getLightSession(device.id)
  if (!session) throw new Error('not_connected')
  const read = vi.spyOn(session, 'readBasicState')
  // Whether the press fails or not doesn't matter here, only that the strip isn't read.
  await finished(hub.executeLightGroupPower(groupId, true).catch(() => {}))
  // Another minute, so that a read which is merely put off would be noticed too.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(read).not.toHaveBeenCalled()
})

test('a group whose strips are all connected is switched over Bluetooth', async () => {
  const { hub, strip, device, groupId } = await gardenWithGroup()
  const [result] = await finished(hub.executeLightGroupPower(groupId, true))
  // Compared as a whole: a result over Bluetooth has no `runRequestId`, which those through the
  // cloud carry.
  expect(result).toEqual({
    deviceId: device.cloudDeviceId,
    name: 'Hedge',
    status: 'executed',
    errorCode: null,
    route: 'ble',
  })
  expect(strip.state.isOn).toBe(true)
  const brightness = { brightness: 40 }
  const [dimmed] = await finished(hub.executeLightGroupAction(groupId, 'light.brightness.set', brightness))
  expect(dimmed).toMatchObject({ status: 'executed', route: 'ble' })
})

test('a saved effect is played by a connected group, for as long as nobody changes the two', async () => {
  const { hub, switches, client, strip, device, groupId } = await gardenWithGroup()
  const segmentCount = hub.getLightSession(device.id)?.snapshot?.activeLogicalSegments ?? 0
  const effect = {
    id: null,
    expectedRevision: null,
    name: 'Red dot',
    content: {
      schemaVersion: 1 as const,
      kind: 'segment' as const,
      segmentCount,
      assignments: [{ index: 0, rgb: [255, 0, 0] as [number, number, number], relativeBrightness: 255 }],
    },
    profileRevision: null,
    activeSegmentCount: segmentCount,
  }
  const { id } = await finished(client.stripEffects.save(ask(effect)))
  // Group and effect are both at revision 1, so the two calls that name a 2 are refused, each for
  // its own part.
  const play = (groupRevision: number, effectRevision: number) => {
    const { signal } = new AbortController()
    return finished(hub.executeBluetoothLightGroupEffect(groupId, groupRevision, id, effectRevision, signal))
  }
  await expect(play(2, 1)).rejects.toThrow('light_group_revision_conflict')
  await expect(play(1, 2)).rejects.toThrow('effect_revision_conflict')
  expect(await play(1, 1)).toMatchObject([{ status: 'executed', route: 'ble' }])
  // What nobody painted is dark, whatever the strip showed before.
  const rest = { start: 1, count: segmentCount - 1, color: { brightness: 0 } }
  // One painted segment leaves the others as a single dark range: with 10 segments it starts at 1
  // and counts 9.
  expect(strip.state.show).toMatchObject({ kind: 'static', ranges: [{ start: 0, count: 1 }, rest] })

  // The page with the saved effects has read them.
  await finished(hub.stripCloud.listEffects(new AbortController().signal))
  // From here the effect can't be fetched, so it has to come from the list that was read just
  // before.
  switches.faults.set('*', 'dropped')
  expect(await play(1, 1)).toMatchObject([{ status: 'executed', route: 'ble' }])
})

test('when one of them keeps silent, it is disconnected and the cloud switches the group', async () => {
  const { hub, get, strip, radio, device, groupId } = await gardenWithGroup()
  strip.goSilent()
  const [result] = await finished(hub.executeLightGroupPower(groupId, true))
  expect(result).toMatchObject({ status: 'executed', route: 'cloud' })
  expect(radio.connectedIds).toEqual([])
  await vi.waitFor(() => expect(get().cloudPower[device.id]).toBe(true))
})

test('the cloud run is followed until it ends, and given up after 15 seconds', async () => {
  const { switches, openApp } = await hubGarden()
  const { hub } = await openApp()
  const groupId = await finished(hub.saveLightGroup(groupOf(patioStrip, fenceStrip)))
  // Five seconds are longer than a strip is given at first sight of a status, but well within the
  // 15 for which a run is followed.
  switches.delayMs = 5_000
  switches.offlineDeviceIds.add(fenceStrip)
  const results = await finished(hub.executeLightGroupAction(groupId, 'light.effect.stop', {}))
  expect(results.map(({ status }) => status)).toEqual(['executed', 'not_sent'])
  switches.delayMs = 60_000
  const [pending] = await finished(hub.executeLightGroupPower(groupId, true))
  expect(pending?.status).toBe('pending')
  // No run is named here, so the cloud is asked for the group's status in general. The empty
  // object only demands that there is a second member.
  expect(await finished(hub.getLightGroupStatus(groupId))).toMatchObject([{ status: 'pending' }, {}])
})

test('a strip that is away is listened for only once', async () => {
  const { switches, openApp } = await hubGarden()
  const { hub } = await openApp()
  const groupId = await finished(hub.saveLightGroup(groupOf(fenceStrip)))
  switches.offlineDeviceIds.add(fenceStrip)
  await finished(hub.refreshHomeDevices())
  const timePress = async () => {
    const pressedAt = Date.now()
    await finished(hub.executeLightGroupPower(groupId, true))
    return Date.now() - pressedAt
  }
  // The operands are evaluated from left to right, so the first press is the one that has to take
  // at least two seconds longer.
  expect((await timePress()) - (await timePress())).toBeGreaterThanOrEqual(2_000)
})

test('a change of yard ends the wait for the cloud', async () => {
  const { switches, openApp } = await hubGarden()
  const { hub, enterYard } = await openApp()
  const groupId = await finished(hub.saveLightGroup(groupOf(patioStrip)))
  switches.delayMs = 5_000
  // Not awaited yet: the yard has to change while the press is still under way.
  const switching = hub.executeLightGroupPower(groupId, true)
  enterYard({ id: 'another' })
  await expect(finished(switching)).rejects.toThrow('wish_outdated')
})

test('strips that answer late are shown as they are in the end', async () => {
  const { switches, openApp } = await hubGarden()
  const { hub, get } = await openApp()
  const groupId = await finished(hub.saveLightGroup(groupOf(fenceStrip)))
  // Longer than the 15 seconds of following, so the press returns 'pending' and the strips obey
  // only afterwards.
  switches.delayMs = 20_000
  const [pending] = await finished(hub.executeLightGroupPower(groupId, true))
  const receipt = await finished(hub.execute({ deviceId: patioStrip }, 'light.power.set', { on: false }))
  expect([pending?.status, receipt.status]).toEqual(['pending', 'accepted'])
  await finished(new Promise((resolve) => setTimeout(resolve, 50_000)))
  expect(get().cloudPower).toMatchObject({ [fenceStrip]: true, [patioStrip]: false })
})

test.each([
  { action: 'light.power.set', parameters: { on: true } },
  // It comes on by what was asked for before.
  { action: 'light.brightness.set', parameters: { brightness: 40 } },
] as const)(
  'strips whose group never hears of its $action are shown as they are in the end',
  async (order) => {
    const { backend, client, openApp } = await hubGarden()
    const { hub, get } = await openApp()
    const groupId = await finished(hub.saveLightGroup(groupOf(fenceStrip)))
    // Taken out before the spy replaces it, so that the mock calls the real one and not itself.
    const { control } = client.lightGroups
    vi.spyOn(client.lightGroups, 'control').mockImplementation(async (request) => {
      await control(request)
      const strip = backend.world.devices.find(({ binding }) => binding?.deviceId === fenceStrip)
      if (strip) Object.assign(strip.state, { on: true })
      // The order has been carried out, but this promise never settles. The press ends by the
      // limit of 10 seconds for an answer, as 'answer_timeout'.
      return new Promise(() => {})
    })
    const running = hub.executeLightGroupAction(groupId, order.action, order.parameters)
    await expect(finished(running)).rejects.toThrow('answer_timeout')
    // Nobody presses again. The state has to be corrected by what the hub reads by itself after
    // the failure.
    await finished(new Promise((resolve) => setTimeout(resolve, 50_000)))
    expect(get().cloudPower).toMatchObject({ [fenceStrip]: true })
  },
)
