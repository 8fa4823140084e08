/*
 * Gathers the stores and the ways to tell an outcome, and hands them to switchLampGroup, so that
 * whoever draws a group names only the controller, the group and the wanted state. What
 * switchLampGroup returns is passed on as it is.
 */
import type { ControllerGroup, MultiChannelController } from '../../cloud-control'
import { useControllersStore } from '../../state/controllers'
import { useErrorFeedback } from '../../state/error-feedback'
import { useGroupExecutionsStore } from '../../state/executions'
import { useToastStore } from '../../state/toast'
import { useStillHere } from '../still-here'
import { switchLampGroup } from './switch-lamp-group'

export type LampGroupSwitch = ReturnType<typeof useLampGroupSwitch>

export function useLampGroupSwitch() {
  const groups = useGroupExecutionsStore()
  const controllers = useControllersStore()
  // Read from the store without listening to it: a new toast by itself doesn't draw the caller
  // anew.
  const { notify } = useToastStore().getState()
  const reportError = useErrorFeedback()
  const keepWatch = useStillHere()

  return (controller: MultiChannelController, group: ControllerGroup, on: boolean) =>
    switchLampGroup({ groups, controllers, notify, reportError, keepWatch }, controller, group, on)
}
