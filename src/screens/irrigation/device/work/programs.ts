import { failureText } from '../../../../device-control'
import { formatDate, tx } from '../../../../i18n'
import { isKnownToRun, lastDownloadedProgram, type TidroProgram } from '../../../../irrigation'
import { receiptSucceeded, resultValue } from '../../tidro'
import type { TidroDeviceCommands } from '../contract'
import { type DeviceWork, isReachable, mayEdit } from './context'

type ProgramCommands = Pick<TidroDeviceCommands, 'onSelectSlot' | 'onReadback' | 'onSaveBackup'> & {
  /** Asks in the background which program the controller runs: somebody may have changed it on another phone. */
  adoptRunning(): Promise<void>
}

export function programCommands(work: DeviceWork): ProgramCommands {
  const { get, set, repository, deviceId, notify } = work

  return {
    async onSelectSlot(slot) {
      const before = get().selectedSlot
      work.touch()
      set({ selectedSlot: slot })
      try {
        await repository.setSelectedProgramSlot(deviceId, slot)
        work.touch()
      } catch (error) {
        if (get().selectedSlot === slot) set({ selectedSlot: before })
        work.fail(error, 'tidro.programSelectFailed')
      }
    },

    async onReadback() {
      if (!isReachable(work)) return
      try {
        const receipt = await work.execute('irrigation.program.read', {})
        if (!receiptSucceeded(receipt)) return work.refuse(receipt)
        if (resultValue(receipt, 'supported') !== true) return work.advise('tidro.programReadbackUnsupported')
        const program = resultValue(receipt, 'program') as TidroProgram | null
        if (program) await repository.saveProgramConfirmed(deviceId, program)
        else await repository.saveRunningProgram(deviceId, null)
        work.touch()
        await work.reload()
        if (program) notify(tx('tidro.programRead', { tag: program.tag }))
        else work.advise('tidro.programEmpty')
      } catch (error) {
        work.fail(error, 'tidro.programReadFailed')
      }
    },

    async adoptRunning() {
      const { isFocused, connected } = get()
      const session = work.hub().getTidroSession(deviceId)
      if (!isFocused || !connected || !session) return
      try {
        const program = await session.readProgram({ priority: 'background', interruptible: true })
        const isNews =
          program !== undefined && !isKnownToRun(program, lastDownloadedProgram(get().confirmedPrograms))
        if (!isNews) return
        await repository.saveRunningProgram(deviceId, program)
        work.touch()
        await work.reload()
      } catch (failure) {
        // It gives way to whatever the user does. After any other failure the next visit asks again.
        if (failureText(failure) === 'command_preempted_by_interactive') await this.adoptRunning()
      }
    },

    async onSaveBackup() {
      if (!mayEdit(work)) return
      const { device, capabilities, selectedSlot, programs } = get()
      if (!device) return
      const { accountId, yardId, displayName } = device
      try {
        await repository.createBackup({
          accountId,
          yardId,
          name: `${displayName} ${formatDate(Date.now())}`,
          model: capabilities.model,
          selectedProgramSlot: selectedSlot,
          programs: [...programs],
        })
        await work.reload()
        notify(tx('tidro.backupSaved'))
      } catch (error) {
        work.fail(error, 'tidro.backupFailed')
      }
    },
  }
}
