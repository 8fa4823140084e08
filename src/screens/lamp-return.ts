import { useShallow } from 'zustand/react/shallow'
import { winterPauseMs } from '../platform/ask-again'
import { useControllers } from '../state/controllers'
import { useAskAgain } from './ask-again'
import { isPartAway } from './controller/device/controller-detail'

/** A lamp that is offline can't be switched. Whoever has plugged it in again waits for it here, as for any other device. */
export function useLampReturn() {
  const controllerIds = useControllers(
    useShallow((all) =>
      all.devices.flatMap(({ id, online }) => (online !== 'offline' && isPartAway(all, id) ? [id] : [])),
    ),
  )
  const refreshDetail = useControllers((all) => all.refreshDetail)
  const readDetails = () => Promise.all(controllerIds.map((id) => refreshDetail(id, { withGroups: false })))
  useAskAgain(controllerIds.length > 0, readDetails, winterPauseMs)
}
