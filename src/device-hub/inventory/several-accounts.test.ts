/*
 * Switches one phone between two accounts of the same simulated yard and back. Each refresh must
 * show the same cloud devices, commands must work for the second account, and neither account's
 * records may be lost to the other.
 */
import { expect, test } from 'vitest'
import { seeded } from '../../../dev/cloud/seed'
import { finished, hubGarden } from '../../simulator/hub-garden.fixture'

const { controllerId, member, stripIds } = seeded

test('the next account on the same phone has the cloud’s devices too, under records of its own', async () => {
  const { accountId, openApp } = await hubGarden()
  const { account, hub, get, runtime } = await openApp()
  const first = get().devices

  account.setState({ accountId: member.id })
  await finished(hub.refreshHomeDevices())
  const second = get().devices
  expect(get().error).toBeNull()
  // Compared by cloud id and sorted, since neither local ids nor order need match between
  // accounts.
  expect(second.map(({ cloudDeviceId }) => cloudDeviceId).sort()).toEqual(
    first.map(({ cloudDeviceId }) => cloudDeviceId).sort(),
  )

  // Screens of controllers know them by their cloud ids only.
  const strip = second.find(({ cloudDeviceId }) => cloudDeviceId === stripIds[0])
  const confirmed = { status: 'confirmed' }
  expect(
    await finished(hub.execute({ deviceId: strip?.id ?? '' }, 'light.power.set', { on: true })),
  ).toMatchObject(confirmed)
  expect(
    await finished(hub.execute({ deviceId: controllerId }, 'controller.power.set', { on: false })),
  ).toMatchObject(confirmed)

  account.setState({ accountId })
  await finished(hub.refreshHomeDevices())
  // The same local ids show that the first account's records were found again, not created anew.
  expect(new Set(get().devices.map(({ id }) => id))).toEqual(new Set(first.map(({ id }) => id)))
  // The second account's records stay stored while the first is active.
  expect(await runtime.localDevices.list(member.id, seeded.yardId)).toHaveLength(first.length)
})
