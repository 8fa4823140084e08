import { useEffect, useRef } from 'react'
import { useCorvane } from '../../../state/account'
import { workspaceKey } from '../../../state/active-workspace'
import { useControllers, useControllersStore } from '../../../state/controllers'
import { isOver, useVisit } from '../../visit'

/**
 * The garden's device list tells of the controller, but not what hangs on it: until that was read, the detail is missing.
 * Reads it then, and otherwise whenever somebody comes, unless it is `onlyWhenMissing`: an editor keeps what it began with.
 */
export function useControllerDetail(
  controllerId: string,
  mode: 'cloud' | 'mock',
  { onlyWhenMissing = false } = {},
) {
  const controllers = useControllersStore()
  const workspace = useCorvane(workspaceKey)
  const { signal } = useVisit(workspace, controllerId)
  const isLoading = useControllers(({ loading }) => loading)
  const isMissing = useControllers(({ find }) => {
    const controller = find(controllerId)
    return controller !== null && controller.cloud === undefined
  })
  const readFor = useRef<AbortSignal | null>(null)
  // A failure stands in the place of what is missing.
  const read = () => void controllers.getState().refreshDetail(controllerId).catch(ignore)

  useEffect(() => {
    const isNew = !onlyWhenMissing && readFor.current !== signal
    if (mode === 'mock' || isOver(signal) || !(isNew || isMissing)) return
    readFor.current = signal
    controllers.getState().refreshDetail(controllerId).catch(ignore)
  }, [signal, isMissing, onlyWhenMissing, mode, controllers, controllerId])

  return { isMissing: mode === 'cloud' && isMissing, isLoading, read }
}

const ignore = () => {}
