// Writes a firmware file to a simulated strip that waits in its update mode.

import type { FirmwareFile, LightOta } from '../../platform/light-ota'
import { callListeners } from '../../platform/listeners'
import { wait } from '../../platform/wait'
import type { SimulatedLightStrip } from './light-strip'

const sectorBytes = 4096

/**
 * Picking a file notes its size, `start()` checks and launches the transfer, and listeners hear of
 * each step. One update runs at a time, whichever strip it is for.
 */
export function createSimulatedLightOta({
  strips,
  pickFile = pickFileInBrowser,
  stepMs = 25,
}: {
  strips: readonly SimulatedLightStrip[]
  pickFile?: () => Promise<FirmwareFile | null>
  /** How long each phase and each sector takes. */
  stepMs?: number
}): LightOta {
  const listeners = new Set<(event: unknown) => void>()
  const sizes = new Map<string, number>()
  let taskCount = 0
  let isRunning = false

  async function transfer(taskId: string, strip: SimulatedLightStrip, totalBytes: number) {
    // 9,000 bytes make 3 sectors, the last of them not full.
    const sectorCount = Math.ceil(totalBytes / sectorBytes)
    async function tell(phase: string, details: object = {}) {
      // The wait comes before the check, so a strip that leaves its update mode meanwhile fails
      // before the phase is told.
      await wait(stepMs)
      if (!strip.state.isUpdatingFirmware) throw new Error('ota_disconnected')
      callListeners(listeners, { taskId, phase, totalBytes, sectorCount, ...details })
    }

    for (const phase of ['connecting', 'discovering', 'starting']) await tell(phase)
    for (let sectorIndex = 0; sectorIndex < sectorCount; sectorIndex++) {
      const bytesSent = Math.min(totalBytes, (sectorIndex + 1) * sectorBytes)
      await tell('transferring', { bytesSent, sectorIndex, sectorRetryCount: 0 })
    }
    for (const phase of ['verifying', 'rebooting']) await tell(phase, { bytesSent: totalBytes })
    // Reached only when every phase went through; a failed transfer leaves the version as it was.
    strip.hardware.firmwareVersion = nextVersion(strip.hardware.firmwareVersion)
    strip.state.isUpdatingFirmware = false
  }

  return {
    async pickFirmware() {
      const file = await pickFile()
      // `start()` knows a file only by this entry. Cancelling adds none and returns null.
      if (file) sizes.set(file.uri, file.sizeBytes)
      return file
    },

    async start(peripheralId, fileUri) {
      const totalBytes = sizes.get(fileUri)
      const strip = strips.find(({ id, state }) => id === peripheralId && state.isUpdatingFirmware)
      if (isRunning) throw new Error('ota_already_running')
      if (totalBytes === undefined) throw new Error('ota_file_invalid')
      if (totalBytes === 0) throw new Error('ota_file_empty')
      if (!strip) throw new Error('ota_target_not_found')

      // Nothing is awaited between the checks and this line, so two calls can't both get through.
      isRunning = true
      const taskId = `simulated-${++taskCount}`
      // Not awaited: the caller gets the task's id at once, and success or failure arrives as the
      // last event.
      transfer(taskId, strip, totalBytes).then(
        () => end({ taskId, phase: 'completed', bytesSent: totalBytes, totalBytes }),
        (error: Error) => end({ taskId, phase: 'failed', code: error.message, retryable: true }),
      )
      return { taskId }
    },

    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }

  function end(event: object) {
    // Cleared before the listeners are called, so one of them may start the next update straight
    // away.
    isRunning = false
    callListeners(listeners, event)
  }
}

/** "1.4.0" becomes "1.4.1". */
const nextVersion = (version: string) => version.replace(/\d+$/, (last) => String(Number(last) + 1))

function pickFileInBrowser(): Promise<FirmwareFile | null> {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = '.bin'
  return new Promise((resolve) => {
    // Without this, closing the dialog would leave the caller waiting for ever.
    input.oncancel = () => resolve(null)
    input.onchange = () => {
      const file = input.files?.[0]
      // The object URL serves as the `uri` under which the size is kept.
      resolve(file ? { uri: URL.createObjectURL(file), name: file.name, sizeBytes: file.size } : null)
    }
    input.click()
  })
}
