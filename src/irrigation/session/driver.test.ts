/*
 * Checks how the driver recognises a controller from its advertisement alone, without a
 * connection. A simulated controller is put on a simulated radio, a scan picks it up, and
 * mapAdvertisement turns the result into what match and tidroDiscoveryIdentity get.
 */
import { describe, expect, test } from 'vitest'
import { mapAdvertisement } from '../../ble/advertisement'
import type { BluetoothDevice } from '../../platform/bluetooth'
import {
  SimulatedIrrigationController,
  type SimulatedIrrigationControllerOptions,
} from '../../simulator/irrigation-controller/irrigation-controller'
import { SimulatedRadio } from '../../simulator/radio/radio'
import { tidroBleDriver, tidroDiscoveryIdentity } from './driver'

const id = 'e2f6c1d0-3a5b-4c7d-8e9f-001122334455'

/** What the phone makes of the controller's advertisement. */
async function heard(options: SimulatedIrrigationControllerOptions) {
  const radio = new SimulatedRadio()
  radio.add(new SimulatedIrrigationController({ id, ...options }))
  // Settles with the first device heard, and the controller is the only one on this radio. A scan
  // error rejects instead.
  const device = await new Promise<BluetoothDevice>((onDevice, onError) => {
    void radio.startScan({ allowDuplicates: false, balanced: false }, { onDevice, onError })
  })
  await radio.stopScan()
  return mapAdvertisement(device, 0)
}

describe('a controller is recognised wherever it puts its address', () => {
  test.each(['manufacturer-data', 'service-data', 'service-uuids', 'raw-record'] as const)(
    '%s',
    async (addressPlace) => {
      const advertisement = await heard({ addressPlace })
      expect(tidroBleDriver.match(advertisement)).toEqual({
        confidence: 100,
        hardwareMac: 'A4:C1:38:0F:42:40',
        modelHint: 'RQ164TN',
      })
      expect(tidroDiscoveryIdentity(advertisement)).toMatchObject({
        advertised: { channelCount: 4, firmwareVersion: '01.02' },
        displayAddress: 'A4:C1:38:0F:42:40',
        defaultName: 'RQ164TN-000000',
      })
    },
  )

  test('only the phone knows it, or nobody', async () => {
    const quiet = { addressPlace: 'nowhere', advertisesService: false } as const
    // Here the id itself is an address. It ends in 41 instead of the 40 seen above, which shows
    // that the result comes from the id, in capitals.
    const address = await heard({ ...quiet, id: 'a4:c1:38:0f:42:41' })
    expect(tidroBleDriver.match(address)).toEqual({
      confidence: 96,
      hardwareMac: 'A4:C1:38:0F:42:41',
      modelHint: 'RQ164TN',
    })
    // The usual id is no address, so hardwareMac is left out while the model is still recognised.
    expect(tidroBleDriver.match(await heard(quiet))).toEqual({ confidence: 96, modelHint: 'RQ164TN' })
  })
})

test('other devices are not claimed', async () => {
  // Both names are replaced, since the advertised local name could still give the model away. The
  // rest stays as the simulated controller sent it.
  const stranger = { ...(await heard({})), name: 'RQ163TN', localName: null }
  expect(tidroBleDriver.match(stranger)).toBeNull()
  expect(tidroDiscoveryIdentity(stranger)).toBeNull()
})
