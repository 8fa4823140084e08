/*
 * Watches what the store holds of one controller and tells a screen whether its detail is missing,
 * whether reading it has failed, and how to read it again. In cloud mode an effect hands the
 * reading to `followDetail`, together with the signal of the current visit. The answers are
 * derived from the controllers store on each render, so the hook keeps no state of its own.
 */
import { useEffect } from 'react'
import { useCorvane } from '../../../state/account'
import { workspaceKey } from '../../../state/active-workspace'
import { useControllers, useControllersStore } from '../../../state/controllers'
import { useVisit } from '../../visit'
import { followDetail, isDetailMissing } from './controller-detail'

/** What hangs on the controller. It is read whenever somebody comes, unless it is `onlyWhenMissing`. */
export function useControllerDetail(
  controllerId: string,
  mode: 'cloud' | 'mock',
  { onlyWhenMissing = false } = {},
) {
  const controllers = useControllersStore()
  const workspace = useCorvane(workspaceKey)
  const { signal } = useVisit(workspace, controllerId)
  const isMissing = useControllers((all) => isDetailMissing(all, controllerId))
  const isUnread = useControllers(
    (all) => all.isUnread(controllerId, 'details') || all.isUnread(controllerId, 'groups'),
  )
  const isLoading = useControllers(({ loading }) => loading)

  // The effect returns no cleanup: ending a reading that is no longer wanted is left to `signal`.
  useEffect(() => {
    if (mode === 'cloud') followDetail(controllers, controllerId, { signal, onlyWhenMissing })
  }, [signal, onlyWhenMissing, mode, controllers, controllerId])

  // A failure is inferred, not recorded: details or groups are unread while the store's `loading`
  // is off.
  return {
    isMissing: mode === 'cloud' && isMissing,
    hasFailed: isUnread && !isLoading,
    // Nobody awaits this call, so a rejection has to be swallowed here or it would surface as an
    // unhandled one. The screen learns of a failure through `hasFailed`.
    read: () => void controllers.getState().refreshDetail(controllerId).catch(ignore),
  }
}

const ignore = () => {}
