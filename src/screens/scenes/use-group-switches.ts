/*
 * Gives components two functions for switching groups of lamps, one for app groups and one for the
 * groups of a single controller. Both start their run from the executions store.
 */
import type { ControllerGroup, MultiChannelController } from '../../cloud-control'
import { useErrorFeedback } from '../../state/error-feedback'
import { useGroupExecutionsStore } from '../../state/executions'
import { useToastStore } from '../../state/toast'
import { type AppLightGroup, useUnifiedGroupsStore } from '../../state/unified-groups'
import { switchLampGroup, tellOfRun } from './switch-lamp-group'

export type GroupSwitches = ReturnType<typeof useGroupSwitches>

/** For groups of lamps. */
export function useGroupSwitches() {
  const unifiedGroups = useUnifiedGroupsStore()
  const groups = useGroupExecutionsStore()
  // Read once without subscribing, so a new toast doesn't render the component again.
  const { notify } = useToastStore().getState()
  const reportError = useErrorFeedback()

  return {
    async appGroup(group: AppLightGroup, on: boolean) {
      // Asks the store at the moment of the press, not at render. When the answer is no, no run
      // starts and nothing is said.
      if (!unifiedGroups.getState().canControl(group.id, on)) return
      await tellOfRun({ notify, reportError }, groups.getState().app(group, on))
    },

    controllerGroup: (controller: MultiChannelController, group: ControllerGroup, on: boolean) =>
      switchLampGroup({ groups, notify, reportError }, controller, group, on),
  }
}
