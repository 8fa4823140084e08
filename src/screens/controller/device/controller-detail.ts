import { askWhileMissing, winterPauseMs } from '../../../platform/ask-again'
import type { Readable } from '../../../state/active-workspace'
import type { ControllersState } from '../../../state/controllers'

type Controllers = Pick<ControllersState, 'find' | 'isUnread' | 'refreshDetail'>

/** The garden's device list tells of the controller, but not what hangs on it. */
export function isDetailMissing({ find }: Pick<Controllers, 'find'>, controllerId: string): boolean {
  const controller = find(controllerId)
  return controller !== null && controller.cloud === undefined
}

/** Whether its switches, or those of a lamp, are locked. What couldn't be read says nothing, and the store asks for that. */
export function isPartAway(
  { find, isUnread }: Pick<Controllers, 'find' | 'isUnread'>,
  controllerId: string,
): boolean {
  const controller = find(controllerId)
  if (!controller || isUnread(controllerId, 'details')) return false
  const lamps = controller.endpoints.map(({ cloud }) => cloud?.online)
  return [controller.online, ...lamps].includes('offline')
}

/**
 * Reads the detail once it's known to be missing, and also at once unless it is `onlyWhenMissing`: an editor keeps what it
 * began with. After a failure the store asks again. As long as something is offline it's read now and then: whoever has
 * plugged it in again waits for it here. Nothing is read any more once the signal has fired.
 */
export function followDetail(
  controllers: Readable<Controllers>,
  controllerId: string,
  { signal, onlyWhenMissing = false }: { signal: AbortSignal; onlyWhenMissing?: boolean },
) {
  if (signal.aborted) return
  let wasMissing = false
  const refresh = () => controllers.getState().refreshDetail(controllerId)
  const read = () => void refresh().catch(ignore)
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
  const isAway = (state: Controllers) => isPartAway(state, controllerId)
  signal.addEventListener('abort', askWhileMissing(controllers, isAway, refresh, winterPauseMs))
  follow()
}

const ignore = () => {}
