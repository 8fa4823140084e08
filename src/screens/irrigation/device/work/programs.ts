/*
 * Builds the commands around a controller's watering programs: choosing a slot, following the
 * season, reading back the running program and saving a backup. What they change is stored in the
 * repository, and `work.reload()` then brings it to the screen; only the choice of a slot is shown
 * before it is stored. A program told by the controller goes through `takeOver`, at once or after
 * the user has agreed to lose edits. `adoptRunning` catches nothing, so its errors reach its
 * caller.
 */
import { formatDate, tx } from '../../../../i18n'
import { isKnownToRun, isTouched, lastDownloadedProgram, type TidroProgram } from '../../../../irrigation'
import { trueNow } from '../../../../platform/clock'
import { createQueue } from '../../../../platform/queue'
import { isSame } from '../../../merge-edits'
import { learnRunningProgram } from '../../programs/running-program'
import { receiptSucceeded, resultValue } from '../../tidro'
import type { TidroDeviceCommands } from '../contract'
import { type DeviceWork, isReachable, mayEdit } from './context'

type ProgramCommands = Pick<
  TidroDeviceCommands,
  'onSelectSlot' | 'onSwitchProgram' | 'onFollowSeason' | 'onReadback' | 'onSaveBackup'
> & {
  /** Asks in the background which program the controller runs. */
  adoptRunning(): Promise<void>
}

export function programCommands(work: DeviceWork): ProgramCommands {
  const { get, set, repository, deviceId, notify } = work
  const inTurn = createQueue()

  // Takes `readAt` from outside, since the user may answer much later than the controller did.
  // Catches its own errors: called from the question's callback, it runs when the `try` of
  // `onReadback` is long over.
  async function takeOver(program: TidroProgram, readAt: number) {
    try {
      await repository.saveProgramConfirmed(deviceId, program, readAt)
      work.touch()
      await work.reload()
      notify(tx('tidro.programRead', { tag: program.tag }))
    } catch (error) {
      work.fail(error, 'tidro.programReadFailed')
    }
  }

  return {
    async onSwitchProgram(slot, isOn) {
      if (isOn) await get().onSelectSlot(slot)
      // The switch only selects, and whoever sees it off may think that nothing waters.
      const running = lastDownloadedProgram(get().confirmedPrograms)
      // Say the last downloaded program is in slot 2. Switching on slot 1, or switching off any
      // slot, tells that 2 keeps running; switching on slot 2 itself tells nothing.
      if (running && !(isOn && running.slot === slot)) {
        const { supportsStandby } = get().capabilities
        const key = supportsStandby ? 'tidro.programs.keepsRunning' : 'tidro.programs.keepsRunningNoPause'
        notify(tx(key, { tag: running.tag }), { variant: 'info' })
      }
    },

    // Makes a draft only, no command goes to the controller. False stands for an unknown slot, a
    // missing right to edit or a failure.
    async onFollowSeason(slot) {
      const program = get().programs.find((candidate) => candidate.slot === slot)
      if (!program || !mayEdit(work)) return false
      const parameters = { ...program.parameters, seasonalAdjustmentEnabled: true }
      try {
        await repository.saveProgramDraft(deviceId, { ...program, parameters })
        work.touch()
        await work.reload()
        return true
      } catch (error) {
        work.fail(error, 'tidro.editorScreen.saveFailedNotify')
        return false
      }
    },

    async onSelectSlot(slot) {
      const before = get().selectedSlot
      work.touch()
      set({ selectedSlot: slot })
      try {
        await repository.setSelectedProgramSlot(deviceId, slot)
        work.touch()
      } catch (error) {
        // Goes back only while this choice is still shown. Choose 1, then 2 while 1 is being
        // stored: if 1 fails, 2 stays selected.
        if (get().selectedSlot === slot) set({ selectedSlot: before })
        work.fail(error, 'tidro.programSelectFailed')
      }
    },

    async onReadback(askToReplace) {
      if (!isReachable(work)) return
      try {
        const receipt = await work.execute('irrigation.program.read', {})
        if (!receiptSucceeded(receipt)) return work.refuse(receipt)
        // A receipt may succeed and still say that the program can't be told. Anything but `true`
        // counts as no, also a missing value.
        if (resultValue(receipt, 'supported') !== true) return work.advise('tidro.programReadbackUnsupported')
        const told = resultValue(receipt, 'program') as TidroProgram | null
        const readAt = trueNow()
        // Stored before `told` is checked, so an empty controller is remembered too.
        await repository.saveRunningProgram(deviceId, told, readAt)
        work.touch()
        await work.reload()
        if (!told) return work.advise('tidro.programEmpty')
        // Looked up after the reload, and by slot: edits in another slot aren't in the way and
        // need no question.
        const draft = get().programs.find(({ slot }) => slot === told.slot)
        if (draft?.hasPendingChanges && isTouched(draft)) askToReplace(told.tag, () => takeOver(told, readAt))
        else await takeOver(told, readAt)
      } catch (error) {
        work.fail(error, 'tidro.programReadFailed')
      }
    },

    async adoptRunning() {
      const running = await learnRunningProgram(work.hub().getTidroSession(deviceId), repository, deviceId)
      // A background check that brings nothing new leaves the screen alone.
      if (isKnownToRun(running, lastDownloadedProgram(get().confirmedPrograms))) return
      work.touch()
      await work.reload()
    },

    async onSaveBackup() {
      if (!mayEdit(work)) return
      const { device, capabilities, selectedSlot, programs } = get()
      if (!device) return
      const { accountId, yardId, displayName } = device
      try {
        // Put together before waiting in the queue, so the backup holds what was there at the tap.
        const contents = {
          name: `${displayName} ${formatDate(trueNow())}`,
          model: capabilities.model,
          selectedProgramSlot: selectedSlot,
          programs: [...programs],
        }
        await inTurn(async () => {
          // Laying `contents` over `newest` keeps its other fields, so only name, model, slot and
          // programs decide. Without an earlier backup `newest` is undefined and the two differ.
          // The name holds the date, so unchanged programs are saved again once that text changes.
          const [newest] = await repository.listBackups(accountId, yardId, contents.model)
          // A second tap finds the backup of the first: nobody could remove another one.
          if (isSame({ ...newest, ...contents }, newest)) return
          await repository.createBackup({ accountId, yardId, ...contents })
        })
        await work.reload()
        // Also told when an equal backup was found: for the user it is saved either way.
        notify(tx('tidro.backupSaved'))
      } catch (error) {
        work.fail(error, 'tidro.backupFailed')
      }
    },
  }
}
