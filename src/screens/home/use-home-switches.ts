// What the home tab switches and runs, and what it says afterwards.

import { type ControllerCommands, pressController, useControllersStore } from '../../state/controllers'
import { useErrorFeedback } from '../../state/error-feedback'
import { useGardenStore } from '../../state/garden'
import { useToastStore } from '../../state/toast'
import { refuseGuest } from '../refuse-guest'
import { useLampGroupSwitch, useLightSwitches } from '../scenes'

/**
 * Taken from the hook's result, so a switch added there reaches the tiles' props by itself.
 */
export type HomeSwitches = ReturnType<typeof useHomeSwitches>

export function useHomeSwitches() {
  const lampGroup = useLampGroupSwitch()
  const lights = useLightSwitches()
  const garden = useGardenStore()
  const controllers = useControllersStore()
  const { notify } = useToastStore().getState()
  const reportError = useErrorFeedback()

  return {
    lampGroup,
    lights,

    async toggleController(controllerId: string, on: boolean) {
      // Read from the store at the moment of the press, so a right that changed since the last
      // render counts. A refused press sends no command.
      if (!garden.getState().canControl) return refuseGuest(notify)
      // Sends the wanted state and not a toggle, so the result doesn't depend on what the
      // controller was doing before.
      const setMaster = (commands: ControllerCommands) => commands.setMaster(controllerId, on)
      await pressController(controllers.getState(), controllerId, 'master', setMaster, reportError)
    },
  }
}
