import { useShallow } from 'zustand/react/shallow'
import { useControllers } from '../state/controllers'
import { useAskAgain } from './ask-again'
import { isPartAway } from './controller/device/controller-detail'

/** What is offline can't be switched. Whoever has plugged it in again waits for it here. */
export function useControllerReturn() {
  const awayIds = useControllers(
    useShallow((all) => all.devices.map(({ id }) => id).filter((id) => isPartAway(all, id))),
  )
  const refreshDetail = useControllers((all) => all.refreshDetail)
  useAskAgain(awayIds.length > 0, () =>
    Promise.all(awayIds.map((id) => refreshDetail(id, { withGroups: false }))),
  )
}
