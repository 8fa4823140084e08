// One at a time: settings, name, PIN, battery reminder, removal.

import type { CommandReceipt } from '../../../../device-control'
import { type MessageKey, tx } from '../../../../i18n'
import type { TidroSettingsSnapshot } from '../../../../irrigation'
import { receiptSucceeded, resultValue } from '../../tidro'
import type { TidroDeviceCommands } from '../contract'
import { type DeviceWork, isReachable, mayChange, mayEdit } from './context'

type SettingsCommands = Pick<
  TidroDeviceCommands,
  | 'onReadSettings'
  | 'onWriteSettings'
  | 'onRename'
  | 'onPlace'
  | 'onUpdatePin'
  | 'onSaveBatteryReminder'
  | 'onRemove'
>

/**
 * Each command checks by itself whether it is allowed and then runs inside `busily`, which shares
 * one `busy` flag among all of them.
 */
export function settingsCommands(work: DeviceWork): SettingsCommands {
  const { get, set, repository, deviceId, notify } = work

  /** True once the operation has said that it is done. */
  async function busily(failure: MessageKey, operation: () => Promise<boolean>): Promise<boolean> {
    // A second call doesn't wait, it ends with false and without a message. Keep this check and
    // the `set` free of an `await` between them, or two calls could both pass.
    if (get().busy) return false
    set({ busy: true })
    try {
      // The `await` matters: without it a rejection would get past the `catch`, and `busy` would
      // be freed while the operation still runs.
      return await operation()
    } catch (error) {
      work.fail(error, failure)
      return false
    } finally {
      set({ busy: false })
    }
  }

  // Reading and writing end alike: stored is what the controller answered, not the patch that was
  // sent.
  async function keepSettings(receipt: CommandReceipt, done: MessageKey): Promise<boolean> {
    if (!receiptSucceeded(receipt)) {
      work.refuse(receipt)
      return false
    }
    const settings = resultValue(receipt, 'settings') as TidroSettingsSnapshot | null
    // Caught by `busily`, which tells it with the failure message of the command that asked.
    if (!settings) throw new Error('tidro_settings_result_missing')
    await repository.saveSettings(deviceId, settings)
    notify(tx(done))
    return true
  }

  return {
    async onReadSettings() {
      if (!isReachable(work)) return
      await busily('tidro.settingsReadFailed', async () =>
        keepSettings(await work.execute('irrigation.settings.read', {}), 'tidro.settingsRead'),
      )
    },

    async onWriteSettings(patch) {
      if (!mayChange(work)) return false
      return busily('tidro.settingsWriteFailed', async () =>
        keepSettings(await work.execute('irrigation.settings.write', { patch }), 'tidro.settingsConfirmed'),
      )
    },

    async onRename(displayName) {
      if (!mayEdit(work)) return false
      return busily('tidro.nicknameFailed', async () => {
        await work.hub().updateDevice(deviceId, { displayName })
        notify(tx('tidro.nicknameSaved'))
        return true
      })
    },

    async onPlace(place) {
      if (!mayEdit(work)) return false
      return busily('tidro.prefFailed', async () => {
        // Success is quiet here, unlike with a new name.
        await work.hub().updateDevice(deviceId, place)
        return true
      })
    },

    async onUpdatePin(pin) {
      const { canEdit, connected, device } = get()
      // A missing device fails here too, as undefined isn't 'stable'.
      if (!canEdit || !connected || device?.identityQuality !== 'stable') return false
      return busily('tidro.pinFailed', async () => {
        const receipt = await work.hub().updateTidroPin(deviceId, pin)
        if (receiptSucceeded(receipt)) notify(tx('tidro.pinUpdated'))
        else work.refuse(receipt)
        // A refusal doesn't throw; it has been told by now, and false lets the caller know.
        return receiptSucceeded(receipt)
      })
    },

    async onSaveBatteryReminder(reminder) {
      if (!mayEdit(work)) return false
      return busily('tidro.batteryReminderFailed', async () => {
        await repository.updateBatteryReminder(deviceId, reminder)
        work.touch()
        // Read back from the repository, so the screen shows what is stored and not what was asked
        // for.
        set({ batteryReminder: await repository.getBatteryReminder(deviceId) })
        notify(tx('tidro.batteryReminderSaved'))
        return true
      })
    },

    async onRemove() {
      // Goes by the right to edit alone and asks for no connection.
      if (!get().canEdit) return
      await busily('tidro.deleteFailed', async () => {
        await work.hub().removeDevice(deviceId)
        notify(tx('tidro.localDeleted'))
        // Comes last: if the removal fails, the user stays on the screen and sees the message.
        work.leave()
        return true
      })
    },
  }
}
