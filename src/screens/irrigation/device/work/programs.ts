import { tx } from '../../../../i18n'
import type { TidroProgram } from '../../../../irrigation'
import { receiptSucceeded, resultValue } from '../../tidro'
import type { TidroDeviceCommands } from '../contract'
import { type DeviceWork, isReachable, mayEdit } from './context'

type ProgramCommands = Pick<TidroDeviceCommands, 'onSelectSlot' | 'onReadback' | 'onSaveBackup'>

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
        if (!program) return work.advise('tidro.programEmpty')
        await repository.saveProgramConfirmed(deviceId, program)
        work.touch()
        await work.reload()
        notify(tx('tidro.programRead', { tag: program.tag }))
      } catch (error) {
        work.fail(error, 'tidro.programReadFailed')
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
          name: `${displayName} ${new Date().toLocaleDateString()}`,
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
