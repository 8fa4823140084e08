/*
 * Tests the update service in two settings. With prepareStrip, a simulated strip, hub and updater
 * go through whole updates on advanced timers, which covers the order of phases, exclusivity,
 * retries and reconnecting. With scripted, the test itself answers the start call and sends the
 * reports, which covers orders of events that the simulator wouldn't give on demand. The last test
 * checks the client that filters raw reports before the service sees them.
 */
import { expect, test, vi } from 'vitest'
import { isLightOtaExclusive } from '../../../device-control'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'
import { createSimulatedLightOta } from '../../../simulator/light-strip/light-ota'
import {
  createGardenLightOtaClient,
  type LightOtaClient,
  type LightOtaProgressEvent,
} from './light-ota-client'
import { LightOtaService } from './light-ota-service'

const firmware = { uri: 'file', name: 'strip.bin', sizeBytes: 9_000 }
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** A strip of the garden, connected, and the updater of the same phone. */
async function prepareStrip() {
  const { strip, radio, openApp } = await hubGarden()
  const { hub, addStrip } = await openApp()
  const { id: deviceId } = await addStrip()
  // The updater gets the very strip that the hub is connected to, so a test can change the strip's
  // state in mid-transfer and read its firmware version afterwards.
  const ota = createSimulatedLightOta({ strips: [strip], pickFile: async () => firmware })
  const service = new LightOtaService(createGardenLightOtaClient(() => ota))
  const phases: string[] = []
  // The listener is called at once on subscribing, so the list starts with 'idle'. Each progress
  // report publishes the same phase again; only changes are noted.
  service.subscribe(({ phase }) => {
    if (phases.at(-1) !== phase) phases.push(phase)
  })
  // Wrapped in a mock so that tests can count how often the strip is sent into its update mode, or
  // make that fail.
  const enterOta = vi.fn(() => hub.prepareLightOta(deviceId))
  const request = {
    deviceId,
    recoveryPeripheralId: strip.id,
    coordination: {
      enterOta,
      disconnect: () => hub.disconnectDevice(deviceId),
      reconnect: () => hub.reconnectLightAfterOta(deviceId),
    },
  }
  return {
    strip,
    radio,
    hub,
    service,
    phases,
    request,
    enterOta,
    start: () => finished(service.start(request)),
  }
}

test('a strip is updated, and takes commands again', async () => {
  const { strip, service, phases, request, start, hub } = await prepareStrip()
  // Without a file, start throws before it publishes anything, so this attempt leaves no trace in
  // the phases checked below.
  await expect(start()).rejects.toThrow('ota_file_invalid')
  await service.pickFirmware()
  const started = start()
  await pass(0)
  expect(isLightOtaExclusive(request.deviceId)).toBe(true)
  await expect(service.pickFirmware()).rejects.toThrow('ota_already_running')
  await expect(service.start(request)).rejects.toThrow('ota_already_running')
  await expect(hub.connectDevice(request.deviceId)).rejects.toThrow('light_ota_in_progress')
  await started
  await pass(15_000)

  const transfer = ['connecting', 'discovering', 'starting', 'transferring', 'verifying', 'rebooting']
  // 'completed' comes twice: first as the transfer's last report, then from the service once its
  // attempts to reconnect are over.
  const after = ['completed', 'reconnecting', 'completed']
  expect(phases).toEqual(['idle', 'file-selected', 'preparing', ...transfer, ...after])
  // Changes are merged into the state, so the byte count outlasts the transfer, while the file is
  // cleared and has to be chosen again.
  expect(service.state).toMatchObject({ reconnected: true, firmware: null, bytesSent: 9_000 })
  expect(strip.hardware.firmwareVersion).toBe('1.4.1')
  expect(isLightOtaExclusive(request.deviceId)).toBe(false)
})

test('a strip that was interrupted is not sent into its update mode again, unless it has left it', async () => {
  const { strip, service, phases, start, enterOta } = await prepareStrip()
  await service.pickFirmware()
  await start()
  await pass(60)
  strip.state.isUpdatingFirmware = false
  await pass(100)
  expect(service.state).toMatchObject({ phase: 'failed', errorCode: 'ota_disconnected', firmware })

  // 'ota_disconnected' left the strip's target remembered, so this start goes straight there
  // without enterOta. Not finding the strip makes the service forget the target, and the start
  // after it has to call enterOta a second time.
  await expect(start()).rejects.toThrow('ota_target_not_found')
  expect(enterOta).toHaveBeenCalledTimes(1)
  await start()
  expect(enterOta).toHaveBeenCalledTimes(2)
  await pass(15_000)
  expect(phases.at(-1)).toBe('completed')
})

test('a strip that still waits for its update is found where it was last', async () => {
  const { strip, service, start, enterOta, hub, request } = await prepareStrip()
  await service.pickFirmware()
  await finished(hub.disconnectDevice(request.deviceId))
  strip.state.isUpdatingFirmware = true
  // A plain Error has no code, so its message serves as one. This one makes the service fall back
  // on the recoveryPeripheralId of the request.
  enterOta.mockRejectedValue(new Error('ota_connection_required'))
  await start()
  await pass(15_000)
  expect(service.state.phase).toBe('completed')
})

test('a strip that stays away after its update is tried five times', async () => {
  const { service, start, request } = await prepareStrip()
  const reconnect = vi.fn(async () => {
    throw new Error('ble_device_not_found')
  })
  request.coordination.reconnect = reconnect
  await service.pickFirmware()
  await start()
  // The first attempt comes 2,500 ms after the transfer's end and four more follow 1,000 ms apart.
  // The fifth is thus due at 6,500 ms, within the 2,700 + 4,000 ms that pass here. An attempt that
  // fails at its first call makes no second one, so calls equal attempts.
  await pass(2_700)
  expect(reconnect).toHaveBeenCalledTimes(1)
  await pass(4_000)
  expect(service.state).toMatchObject({ phase: 'completed', reconnected: false })
  expect(reconnect).toHaveBeenCalledTimes(5)
})

/** An updater that says what the test wants. */
function scripted(answer: () => Promise<{ taskId: string }>) {
  let tell: (event: LightOtaProgressEvent) => void = () => {}
  const client: LightOtaClient = {
    pickFirmware: async () => firmware,
    start: answer,
    subscribe(listener) {
      tell = listener
      return () => {}
    },
  }
  const service = new LightOtaService(client)
  const coordination = {
    enterOta: async () => 'strip',
    disconnect: async () => {},
    reconnect: async () => {},
  }
  return {
    service,
    // Looks tell up at each call: the service subscribes only when a transfer begins, and until
    // then the variable holds a function that does nothing.
    tell: (event: LightOtaProgressEvent) => tell(event),
    start: (deviceId: string) => service.start({ deviceId, recoveryPeripheralId: '', coordination }),
  }
}

test('reports may come before the answer, and those of other transfers don’t count', async () => {
  let answer = (_task: { taskId: string }) => {}
  const { service, tell, start } = scripted(() => new Promise((resolve) => (answer = resolve)))
  await service.pickFirmware()
  const started = start('hedge')
  await vi.waitFor(() => expect(isLightOtaExclusive('hedge')).toBe(true))
  // Exclusivity begins before enterOta and disconnect are awaited. One more turn of the event loop
  // lets these finish, so that the service is subscribed and answer is the real resolver.
  await new Promise((resolve) => setTimeout(resolve))
  tell({ taskId: 'a', phase: 'connecting' })
  // The first report has made 'a' the task of this transfer, so this one is dropped.
  tell({ taskId: 'b', phase: 'transferring' })
  expect(service.state).toMatchObject({ taskId: 'a', phase: 'connecting' })
  answer({ taskId: 'b' })
  await expect(started).rejects.toThrow('ota_task_mismatch')
  expect(service.state).toMatchObject({ phase: 'failed', errorCode: 'ota_task_mismatch', retryable: true })
  // The task id still matches; the report is ignored because the failure has ended the run.
  tell({ taskId: 'a', phase: 'transferring' })
  expect(service.state.phase).toBe('failed')
})

test('an ended update of another strip is forgotten, a running one is not', async () => {
  const { service, tell, start } = scripted(async () => ({ taskId: 'a' }))
  await service.pickFirmware()
  // No strip has been updated yet, so deviceId is null and the chosen file stays.
  service.prepareForDevice('path')
  expect(service.state.phase).toBe('file-selected')
  await start('hedge')
  tell({ taskId: 'a', phase: 'transferring', bytesSent: 100 })
  service.prepareForDevice('path')
  expect(service.state.phase).toBe('transferring')
  tell({ taskId: 'a', phase: 'failed', code: 'ota_write_failed' })
  // The failure stays for its own strip; only the page of another one resets the state to idle.
  service.prepareForDevice('hedge')
  expect(service.state.errorCode).toBe('ota_write_failed')
  service.prepareForDevice('path')
  expect(service.state).toMatchObject({ phase: 'idle', firmware: null, deviceId: null })
})

test('reports are checked, and without an updater there is no file to choose', async () => {
  let tell: (report: unknown) => void = () => {}
  const events: unknown[] = []
  const native = {
    pickFirmware: async () => null,
    start: async () => ({ taskId: '' }),
    subscribe(listener: typeof tell) {
      tell = listener
      return () => {}
    },
  }
  createGardenLightOtaClient(() => native).subscribe((event) => events.push(event))
  // Four that are dropped: two that are no records, one without a task id, and one with a phase
  // that only the service itself uses.
  for (const report of [null, 'completed', { phase: 'failed' }, { taskId: 'a', phase: 'reconnecting' }])
    tell(report)
  tell({ taskId: 'a', phase: 'failed', code: 7, retryable: 'yes', bytesSent: Number.NaN, totalBytes: 5 })
  expect(events).toEqual([{ taskId: 'a', phase: 'failed', totalBytes: 5 }])

  // The updater is looked up at each call, so creating the client works and only choosing a file
  // is rejected.
  const service = new LightOtaService(createGardenLightOtaClient(() => null))
  await expect(service.pickFirmware()).rejects.toThrow('ota_native_unavailable')
  expect(service.state.phase).toBe('idle')
})
