/*
 * Runs the simulated firmware update against a simulated strip, once to its end and once through
 * its failures. A helper gathers the events and gives a promise for the last one, because
 * `start()` returns while the transfer is still going on. The file must be picked before it can be
 * started, and the strip must stay in its update mode throughout.
 */
import { expect, test } from 'vitest'
import { createSimulatedLightOta } from './light-ota'
import { SimulatedLightStrip } from './light-strip'

const firmware = { uri: 'firmware', name: 'strip.bin', sizeBytes: 9_000 }

function updater(strip: SimulatedLightStrip) {
  const ota = createSimulatedLightOta({ strips: [strip], pickFile: async () => firmware, stepMs: 0 })
  const events: { phase: string; bytesSent?: number; code?: string }[] = []
  const ended = new Promise<void>((resolve) => {
    ota.subscribe((event) => {
      events.push(event as (typeof events)[number])
      if (['completed', 'failed'].includes(events.at(-1)?.phase ?? '')) resolve()
    })
  })
  return { ota, events, ended }
}

test('a strip in its update mode takes the whole file and has new firmware afterwards', async () => {
  const strip = new SimulatedLightStrip({ state: { isUpdatingFirmware: true } })
  const { ota, events, ended } = updater(strip)
  await ota.pickFirmware()
  await ota.start(strip.id, firmware.uri)
  await ended
  const written = events.filter(({ phase }) => phase === 'transferring').map(({ bytesSent }) => bytesSent)
  // Two full sectors of 4,096 bytes, then the remaining 808.
  expect(written).toEqual([4_096, 8_192, 9_000])
  expect(events.at(-1)?.phase).toBe('completed')
  expect(strip.hardware.firmwareVersion).toBe('1.4.1')
})

test('a strip that is on its way or has left its update mode fails with its code', async () => {
  const strip = new SimulatedLightStrip()
  const { ota, events, ended } = updater(strip)
  // The missing file is reported before the strip that isn't ready, so picking it brings out the
  // second error.
  await expect(ota.start(strip.id, firmware.uri)).rejects.toThrow('ota_file_invalid')
  await ota.pickFirmware()
  await expect(ota.start(strip.id, firmware.uri)).rejects.toThrow('ota_target_not_found')

  strip.state.isUpdatingFirmware = true
  await ota.start(strip.id, firmware.uri)
  // Leaving the mode midway makes the next step fail, and the old version stays.
  strip.state.isUpdatingFirmware = false
  await ended
  expect(events.at(-1)).toMatchObject({ phase: 'failed', code: 'ota_disconnected' })
  expect(strip.hardware.firmwareVersion).toBe('1.4.0')
})
