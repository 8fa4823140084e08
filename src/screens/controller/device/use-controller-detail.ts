import { useEffect, useRef } from 'react'
import { useCorvane } from '../../../state/account'
import { workspaceKey } from '../../../state/active-workspace'
import { useControllers, useControllersStore } from '../../../state/controllers'
import { useDevices } from '../../../state/devices'
import { isOver, useVisit } from '../../visit'

/**
 * The garden's device list tells of the controller, but not what hangs on it: until that was read, the detail is missing.
 * Reads it then, and otherwise whenever somebody comes or the cloud answers again, unless it is `onlyWhenMissing`: an editor keeps what it began with.
 */
export function useControllerDetail(
  controllerId: string,
  mode: 'cloud' | 'mock',
  { onlyWhenMissing = false } = {},
) {
  const controllers = useControllersStore()
  const workspace = useCorvane(workspaceKey)
  const isCloudSilent = useDevices((hub) => hub.isCloudSilent)
  const { signal } = useVisit(workspace, controllerId, isCloudSilent)
  const isMissing = useControllers(({ find }) => {
    const controller = find(controllerId)
    return controller !== null && controller.cloud === undefined
  })
  // It stands in the place of what is missing, until somebody reads anew.
  const hasError = useControllers(({ error }) => error !== null)
  const isLoading = useControllers(({ loading }) => loading)
  const readFor = useRef<AbortSignal | null>(null)
  const read = () => void controllers.getState().refreshDetail(controllerId).catch(ignore)

  useEffect(() => {
    const isNew = readFor.current !== signal
    const isWanted = isNew ? isMissing || !onlyWhenMissing : isMissing && !hasError
    if (mode === 'mock' || isOver(signal) || !isWanted) return
    readFor.current = signal
    controllers.getState().refreshDetail(controllerId).catch(ignore)
  }, [signal, isMissing, hasError, onlyWhenMissing, mode, controllers, controllerId])

  return { isMissing: mode === 'cloud' && isMissing, hasFailed: hasError && !isLoading, read }
}

const ignore = () => {}
