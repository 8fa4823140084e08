// What the home tab switches and runs, one thing after the other, and what it says afterwards.

import type { CloudScene } from '../../cloud'
import type { LocalDevice } from '../../domain'
import { tx } from '../../i18n'
import { pressController, useControllersStore } from '../../state/controllers'
import { useDevicesStore } from '../../state/devices'
import { useErrorFeedback } from '../../state/error-feedback'
import { useSceneExecutionsStore } from '../../state/executions'
import { useGardenStore } from '../../state/garden'
import { homeShortcutKey } from '../../state/home-shortcut-favorites'
import { receiptFailure } from '../../state/receipt-failure'
import { useToastStore } from '../../state/toast'
import { refuseGuest } from '../refuse-guest'
import { cloudRunFeedback, type Switching, useGroupSwitches } from '../scenes'
import { useTurns } from '../use-turns'

export type HomeSwitches = ReturnType<typeof useHomeSwitches>

export function useHomeSwitches() {
  const turns = useTurns<Switching>()
  const groups = useGroupSwitches(turns)
  const garden = useGardenStore()
  const hub = useDevicesStore()
  const controllers = useControllersStore()
  const scenes = useSceneExecutionsStore()
  const { notify } = useToastStore().getState()
  const reportError = useErrorFeedback()

  return {
    turns,
    groups,

    async toggleStrip({ id: deviceId }: Pick<LocalDevice, 'id'>, on: boolean) {
      if (!garden.getState().canControl) return refuseGuest(notify)
      const press = hub.getState().askPower(deviceId, on)
      await turns.run(
        { key: deviceId, on },
        async (isStillHere) => {
          // On its own screen, the light may have been asked for something else meanwhile.
          if (!press.isLast()) return
          const receipt = await hub.getState().execute({ deviceId }, 'light.power.set', { on }, 'auto')
          const { status } = receipt
          if (status === 'failed' || status === 'ambiguous') throw receiptFailure(receipt, status)
          if (status === 'accepted' && isStillHere()) notify(tx('light.cloudPowerPending'))
        },
        { fallbackMessage: tx('devices.operationFailed') },
      )
      press.settle()
    },

    async toggleController(controllerId: string, on: boolean) {
      if (!garden.getState().canControl) return refuseGuest(notify)
      const press = controllers.getState()
      await pressController(press, controllerId, ({ setMaster }) => setMaster(controllerId, on), reportError)
    },

    async runScene(scene: CloudScene) {
      if (!garden.getState().canControl) return
      const key = homeShortcutKey({ kind: 'scene', id: scene.id })
      await turns.run({ key, on: null }, async (isStillHere) => {
        const run = await scenes.getState().execute(scene)
        if (!isStillHere()) return
        const { label, variant } = cloudRunFeedback(run, tx)
        notify(label, { variant })
        // The next press needn't wait until the cards show what the scene did.
        void hub.getState().refreshDevices()
      })
    },
  }
}
