/*
 * Presses light groups and cloud scenes in a simulated garden and checks when each strip obeys,
 * what the press ends with and what the app shows afterwards. Most tests start from the same pair
 * of far strips; the last one mixes a strip added over Bluetooth with a far one. Trouble is set up
 * by changing the simulated switches, the network, the clock or the cloud client before the press
 * starts. The outcome is then read on two sides, from the simulated strips and from the hub's own
 * state, because the two can differ.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { LightState } from '../../../../dev/cloud/devices/devices'
import { seeded } from '../../../../dev/cloud/seed'
import { network } from '../../../platform/network.node'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'

const [patio, fence] = seeded.stripIds

/** Two strips that only the cloud reaches, and a scene that switches them on. */
async function farGroup() {
  const garden = await hubGarden()
  const app = await garden.openApp()
  const { hub } = app
  const group = { name: 'Evening', areaId: null, homeVisible: true, memberIds: [patio, fence] }
  const groupId = await finished(hub.saveLightGroup(group))
  const actions = group.memberIds.map((deviceId) => ({ deviceId, targetKind: 'device', on: true }) as const)
  const sceneId = await finished(hub.saveCloudScene({ name: 'Party', icon: '☾', actions }))
  // Reads the simulated strip itself and not the hub's store, so a test sees what the strip does
  // even where the app shows something else.
  const stateOf = (id: string) =>
    garden.backend.world.devices.find(({ binding }) => binding?.deviceId === id)?.state as LightState
  return { ...garden, ...app, groupId, sceneId, stateOf }
}

test('nobody waits for a strip that has lost power', async () => {
  const { hub, switches, groupId, sceneId, stateOf } = await farGroup()
  switches.deadDeviceIds.add(fence)
  // Each press asks for the opposite of the one before. A state left over from the previous round
  // therefore can't satisfy the wait below.
  const presses: [on: boolean, press: () => Promise<unknown>][] = [
    [true, () => hub.executeLightGroupPower(groupId, true)],
    [false, () => hub.executeLightGroupPower(groupId, false)],
    [true, () => hub.executeCloudScene(sceneId)],
    [false, () => hub.execute({ deviceId: patio }, 'light.power.set', { on: false })],
  ]
  for (const [on, press] of presses) {
    const pressedAt = Date.now()
    // The press isn't awaited, as it also covers the dead strip and may end much later or fail.
    // The empty catch keeps such a failure from surfacing as an unhandled rejection.
    press().catch(() => {})
    await vi.waitFor(() => expect(stateOf(patio).on).toBe(on))
    expect(Date.now() - pressedAt).toBeLessThan(1_000)
  }
})

test.each(['group', 'scene'])(
  'a strip that somebody else switches off right after its %s came on is shown as off',
  async (what) => {
    const { hub, get, groupId, sceneId, stateOf } = await farGroup()
    const press =
      what === 'group' ? hub.executeLightGroupPower(groupId, true) : hub.executeCloudScene(sceneId)
    // The other person's change has to come after the strip has obeyed, or the press would simply
    // overwrite it.
    await vi.waitFor(() => expect(stateOf(fence).on).toBe(true))
    // Goes past the hub: the app can learn of this only by asking how the strip is.
    Object.assign(stateOf(fence), { on: false })
    await finished<unknown>(press)
    await finished(new Promise((resolve) => setTimeout(resolve, 8_000)))
    // No wish may stay open, as the test is about what the strip does and no longer about what was
    // asked for.
    expect(get().openWishes).toEqual({})
    expect(get().cloudPower).toMatchObject({ [patio]: true, [fence]: false })
  },
)

test.each(['group', 'scene'])(
  'whoever presses a %s far from its strips and without a network is told to go closer',
  async (what) => {
    const { hub, switches, groupId, sceneId } = await farGroup()
    switches.faults.set('*', 'dropped')
    network.change(false)
    // The network object is shared by the whole test file, so it's switched back even when the
    // expectation below fails.
    onTestFinished(() => network.change(true))
    const press =
      what === 'group' ? hub.executeLightGroupPower(groupId, true) : hub.executeCloudScene(sceneId)
    await expect(finished<unknown>(press)).rejects.toThrow('ble_device_not_found')
  },
)

test.each(['group', 'scene'])(
  'a press on a %s is forgotten where the phone was locked before anything left',
  async (what) => {
    const { client, hub, groupId, sceneId, stateOf } = await farGroup()
    // The clock jumps by 70 seconds while the session is being looked up, which is how a phone
    // that slept between the press and its first request would see it. Only the first lookup is
    // replaced.
    vi.spyOn(client.auth, 'getSession').mockImplementationOnce(async () => {
      vi.setSystemTime(Date.now() + 70_000)
      return null
    })
    const press =
      what === 'group' ? hub.executeLightGroupPower(groupId, true) : hub.executeCloudScene(sceneId)
    await expect(finished<unknown>(press)).rejects.toThrow('wish_outdated')
    // The rejection alone wouldn't prove that nothing was sent.
    expect(stateOf(patio).on).toBe(false)
  },
)

test('a strip nearby isn’t told again what the cloud has taken over meanwhile', async () => {
  const { client, openApp, radio, strip, switches } = await hubGarden()
  const { hub, addStrip } = await openApp()
  const near = await addStrip()
  // Without this the strip would still have its link from being added, and the press wouldn't have
  // to connect first.
  await finished(hub.disconnectDevice(near.id))
  const group = { name: 'Evening', areaId: null, homeVisible: true, memberIds: [near.id, fence] }
  const groupId = await finished(hub.saveLightGroup(group))
  switches.delayMs = 3_000
  const { control } = client.lightGroups
  client.lightGroups.control = async (request) => {
    // The cloud gets the request at once; only its answer reaches the phone 1,200 ms late. In
    // between the phone can't tell that the cloud has taken over.
    const answer = await control(request)
    await new Promise((resolve) => setTimeout(resolve, 1_200))
    return answer
  }
  // Bound because it's called on its own below. The extra 500 ms are shorter than the 1,200 ms
  // above, so a link can be ready while the cloud's answer is still held back.
  const connect = radio.connect.bind(radio)
  radio.connect = async (...args) => {
    await new Promise((resolve) => setTimeout(resolve, 500))
    return connect(...args)
  }
  const results = await finished(hub.executeLightGroupPower(groupId, true))
  expect(results).toMatchObject([{ status: 'executed' }, { status: 'executed' }])
  await finished(new Promise((resolve) => setTimeout(resolve, 10_000)))
  // Both receipts say executed, yet the strip's Bluetooth side is still off: no command went to it
  // directly, not even in the ten seconds after the press.
  expect(strip.state.isOn).toBe(false)
})
