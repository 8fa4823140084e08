// What the home tab switches and runs, one thing at a time, and what it says afterwards.

import type { CloudScene } from '../../cloud'
import type { CommandStatus } from '../../device-control'
import type { LocalDevice } from '../../domain'
import { type MessageKey, tx } from '../../i18n'
import { useControllersStore } from '../../state/controllers'
import { useDevicesStore } from '../../state/devices'
import { useSceneExecutionsStore } from '../../state/executions'
import { useGardenStore } from '../../state/garden'
import { homeShortcutKey } from '../../state/home-shortcut-favorites'
import { type ToastVariant, useToastStore } from '../../state/toast'
import { type OneAction, useOneAction, useRunning } from '../one-action'
import { receiptFailure } from '../receipt-failure'
import { refuseGuest } from '../refuse-guest'
import { cloudRunFeedback, type Switching, useGroupSwitches } from '../scenes'

export type HomeSwitches = ReturnType<typeof useHomeSwitches>

export function useHomeSwitches() {
  const action = useOneAction<Switching>()
  const groups = useGroupSwitches(action)
  const garden = useGardenStore()
  const hub = useDevicesStore()
  const controllers = useControllersStore()
  const scenes = useSceneExecutionsStore()
  const { notify } = useToastStore().getState()

  return {
    action,
    groups,

    async toggleStrip({ id: deviceId }: Pick<LocalDevice, 'id'>, on: boolean) {
      if (!garden.getState().canControl) return refuseGuest(notify)
      await action.run(
        { key: deviceId, on },
        async (isStillHere) => {
          const receipt = await hub.getState().execute({ deviceId }, 'light.power.set', { on }, 'auto')
          const { status } = receipt
          if (status === 'failed' || status === 'ambiguous') throw receiptFailure(receipt, status)
          if (status === 'accepted' && isStillHere()) notify(tx('light.cloudPowerPending'))
        },
        { fallbackMessage: tx('devices.operationFailed') },
      )
    },

    async toggleController(controllerId: string, on: boolean) {
      if (!garden.getState().canControl) return refuseGuest(notify)
      await action.run({ key: controllerId, on }, async (isStillHere) => {
        const { status } = await controllers.getState().setMaster(controllerId, on)
        const { text, variant } = controllerResults[status]
        if (isStillHere()) notify(tx(text), { variant })
      })
    },

    async runScene(scene: CloudScene) {
      if (!garden.getState().canControl) return
      const key = homeShortcutKey({ kind: 'scene', id: scene.id })
      await action.run({ key, on: null }, async (isStillHere) => {
        const run = await scenes.getState().execute(scene)
        if (!isStillHere()) return
        const { label, variant } = cloudRunFeedback(run, tx)
        notify(label, { variant })
        // The next tap needn't wait until the cards show what the scene did.
        action.release()
        await hub.getState().refreshDevices()
      })
    },
  }
}

const controllerResults: Record<CommandStatus, { text: MessageKey; variant?: ToastVariant }> = {
  confirmed: { text: 'controllerCloud.confirmed' },
  accepted: { text: 'controllerCloud.accepted' },
  ambiguous: { text: 'controllerCloud.ambiguous', variant: 'warning' },
  failed: { text: 'controllerCloud.failed', variant: 'error' },
}

/** Null unless this tile or card is at work. */
export const useBusy = (action: OneAction<Switching>, key: string): Switching | null =>
  useRunning(action, (running) => (running?.key === key ? running : null))
