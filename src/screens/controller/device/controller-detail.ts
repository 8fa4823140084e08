import type { Readable } from '../../../state/active-workspace'
import type { ControllersState } from '../../../state/controllers'

type Controllers = Pick<ControllersState, 'find' | 'refreshDetail'>

/** The garden's device list tells of the controller, but not what hangs on it. */
export function isDetailMissing({ find }: Pick<Controllers, 'find'>, controllerId: string): boolean {
  const controller = find(controllerId)
  return controller !== null && controller.cloud === undefined
}

/**
 * Reads the detail once it's known to be missing, and also at once unless it is `onlyWhenMissing`: an editor keeps what it
 * began with. After a failure the store asks again. Nothing is read any more once the signal has fired.
 */
export function followDetail(
  controllers: Readable<Controllers>,
  controllerId: string,
  { signal, onlyWhenMissing = false }: { signal: AbortSignal; onlyWhenMissing?: boolean },
) {
  if (signal.aborted) return
  let wasMissing = false
  const read = () => void controllers.getState().refreshDetail(controllerId).catch(ignore)
  function follow() {
    const isMissing = isDetailMissing(controllers.getState(), controllerId)
    const isNews = isMissing && !wasMissing
    wasMissing = isMissing
    if (isNews) read()
  }
  if (!onlyWhenMissing) {
    wasMissing = true
    read()
  }
  signal.addEventListener('abort', controllers.subscribe(follow))
  follow()
}

const ignore = () => {}
