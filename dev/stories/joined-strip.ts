// One strip that the cloud and Bluetooth both reach: what one of them changes, the other one sees.

import { SimulatedLightStrip } from '../../src/simulator/light-strip/light-strip'
import { type Device, isoTime, type LightState } from '../cloud/devices/devices'
import type { openCloud } from '../cloud/server'
import { time } from './simulated-time'

/** The cloud's word for the light's values, and the strip's own. */
const values = { on: 'isOn', level: 'level', hue: 'hue', saturation: 'saturation', mireds: 'mireds' } as const

export function joinStrip({ switches }: Pick<ReturnType<typeof openCloud>, 'switches'>, device: Device) {
  const mac = device.macAddress.split(':').map((byte) => Number.parseInt(byte, 16))
  const strip = new SimulatedLightStrip({ id: device.macAddress, mac })
  const light = device.state as LightState
  const deviceId = device.binding?.deviceId ?? ''
  const isOnline = () => !switches.offlineDeviceIds.has(deviceId)

  /** While the strip is offline, the cloud knows what it heard last. */
  const heard: Record<string, unknown> = {}
  function join(record: object, name: string, read: () => unknown, write: (value: never) => void) {
    Object.defineProperty(record, name, {
      enumerable: true,
      get() {
        if (isOnline()) heard[name] = read()
        return heard[name]
      },
      set: write,
    })
  }

  Object.assign(strip.state, {
    isOn: light.on,
    level: light.level,
    hue: light.hue,
    saturation: light.saturation,
    mireds: light.mireds,
  })
  for (const [name, own] of Object.entries(values)) {
    heard[name] = light[name as keyof typeof values]
    join(
      light,
      name,
      () => strip.state[own],
      (value) => strip.useRemote({ [own]: value }),
    )
  }
  let version = device.stateVersion
  heard.stateVersion = version
  // Every change of the light counts, whoever has made it.
  join(
    device,
    'stateVersion',
    () => version + strip.state.stateRevision,
    () => {
      version += 1
    },
  )
  // Each of them reaches the cloud with its time.
  let reported = { revision: strip.state.stateRevision, at: device.observedAt }
  join(
    device,
    'observedAt',
    () => {
      const revision = strip.state.stateRevision
      if (revision !== reported.revision) reported = { revision, at: isoTime(time.now) }
      return reported.at
    },
    () => {},
  )
  return { strip, device, deviceId, name: device.binding?.name ?? '' }
}
