// From the command to switch a light to the first byte at the radio, as on a phone in use: a thousand devices in a
// database file, a log that is full, and pauses between the commands. The radio takes no time, so all of it is our own
// work.

import { DEVICE_DIAGNOSTIC_MAX_TOTAL_BYTES, LocalDeviceDiagnostics, SharedBleCentral } from '../src/ble'
import type { WorkspaceScope } from '../src/device-control'
import { createDeviceRuntime } from '../src/device-hub'
import { files } from '../src/platform/files'
import { wait } from '../src/platform/wait'
import { SimulatedLightStrip } from '../src/simulator/light-strip/light-strip'
import { SimulatedRadio } from '../src/simulator/radio/radio'
import { lightStrip } from '../src/storage/database.fixture'

const deviceCount = 1000
const commands = 300
const firstCommands = 20
const pauseMs = 30

const scope: WorkspaceScope = {
  accountId: 'account',
  yardId: 'yard',
  role: 'owner',
  key: 'account:yard',
  generation: 1,
}

/** In milliseconds, the shortest first. */
export async function measureCommands(): Promise<number[]> {
  await fillLog()
  const strip = new SimulatedLightStrip()
  const radio = new SimulatedRadio()
  radio.add(strip)
  const central = new SharedBleCentral({ manager: radio, diagnostics: new LocalDeviceDiagnostics() })
  const { applicationService, ensureRuntimeRegistered, lightRuntime, localDevices } =
    createDeviceRuntime(central)
  ensureRuntimeRegistered()
  lightRuntime.setTimeZoneResolver(() => 'Europe/Madrid')
  await localDevices.save(lightStrip({ peripheralLocator: strip.id }))
  await localDevices.syncCloudDevices(Array.from({ length: deviceCount - 1 }, cloudStrip))

  let firstWriteAt: number | null = null
  const write = radio.write.bind(radio)
  radio.write = (...args) => {
    firstWriteAt ??= performance.now()
    return write(...args)
  }
  const delays: number[] = []
  for (let index = 0; index < firstCommands + commands; index++) {
    await wait(pauseMs)
    firstWriteAt = null
    const startedAt = performance.now()
    const { status, errorMessage } = await applicationService.execute(
      scope,
      { deviceId: 'strip' },
      'light.power.set',
      { on: index % 2 === 0 },
    )
    if (status !== 'confirmed' || firstWriteAt === null) throw new Error(`${status}: ${errorMessage}`)
    // The first one opens the link.
    if (index >= firstCommands) delays.push(firstWriteAt - startedAt)
  }
  return delays.sort((a, b) => a - b)
}

const cloudStrip = (_: unknown, index: number) => ({
  accountId: scope.accountId,
  yardId: scope.yardId,
  deviceId: `strip-${index}`,
  cloudBound: true,
  areaId: null,
  kind: 'light-strip' as const,
  driverId: 'strip-driver',
  model: 'Strip',
  displayName: `Strip ${index}`,
})

async function fillLog() {
  const folder = `${files.documentsFolder}/device-diagnostics`
  const fileBytes = 524_288
  const day = new Date().toISOString().slice(0, 10)
  await files.makeFolder(folder)
  for (let number = 0; number < DEVICE_DIAGNOSTIC_MAX_TOTAL_BYTES / fileBytes; number++) {
    const name = `device-events-${day}-${String(number).padStart(3, '0')}.jsonl`
    await files.write(`${folder}/${name}`, `${'-'.repeat(fileBytes - 1)}\n`)
  }
}
