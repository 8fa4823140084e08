// The app doesn't use this yet.

import { useErrorFeedback } from '../../state/error-feedback'
import { useGroupExecutionsStore } from '../../state/executions'
import { useToastStore } from '../../state/toast'
import { type AppLightGroup, useUnifiedGroupsStore } from '../../state/unified-groups'
import { useStillHere } from '../still-here'
import { tellOfRun } from './switch-lamp-group'

/** Switches a group of lamps on several controllers, and says how it went. */
export function useAppGroupSwitch() {
  const unifiedGroups = useUnifiedGroupsStore()
  const groups = useGroupExecutionsStore()
  const { notify } = useToastStore().getState()
  const reportError = useErrorFeedback()
  const keepWatch = useStillHere()

  return async (group: AppLightGroup, on: boolean) => {
    if (!unifiedGroups.getState().canControl(group.id, on)) return
    await tellOfRun({ notify, reportError, keepWatch }, groups.getState().app(group, on))
  }
}
