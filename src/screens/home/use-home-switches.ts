// What the home tab switches and runs, one thing after the other, and what it says afterwards.

import { type CloudScene, userErrorCode } from '../../cloud'
import type { CommandStatus } from '../../device-control'
import type { LocalDevice } from '../../domain'
import { type MessageKey, tx } from '../../i18n'
import { useControllersStore } from '../../state/controllers'
import { useDevicesStore } from '../../state/devices'
import { useSceneExecutionsStore } from '../../state/executions'
import { useGardenStore } from '../../state/garden'
import { homeShortcutKey } from '../../state/home-shortcut-favorites'
import { receiptFailure } from '../../state/receipt-failure'
import { type ToastVariant, useToastStore } from '../../state/toast'
import { until } from '../in-turn'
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
      await turns.run({ key: controllerId, on }, async (isStillHere) => {
        // The last switch may be on its way to the outputs.
        await until(controllers, ({ canSetMaster }) => canSetMaster(controllerId))
        const receipt = await controllers.getState().setMaster(controllerId, on)
        const { status } = receipt
        const failure = receiptFailure(receipt, status)
        if (status !== 'confirmed' && isForUser(failure)) throw failure
        const { text, variant } = controllerResults[status]
        if (isStillHere()) notify(tx(text), { variant })
      })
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

/** Signing in again, or another network, would help. */
const isForUser = (failure: Error) =>
  ['unauthenticated', 'runtime_unavailable'].includes(userErrorCode(failure) ?? '')

const controllerResults: Record<CommandStatus, { text: MessageKey; variant?: ToastVariant }> = {
  confirmed: { text: 'controllerCloud.confirmed' },
  accepted: { text: 'controllerCloud.accepted' },
  ambiguous: { text: 'controllerCloud.ambiguous', variant: 'warning' },
  failed: { text: 'controllerCloud.failed', variant: 'error' },
}
