/*
 * Shows a controller's schedules together with the status of their transfer. The schedules, the
 * sync status and the uncertain ids come from the schedule store, the controller itself from the
 * controllers' state. A visit starts a refresh and an observation; when its time runs out, the
 * feedback is told so. The list appears only once a snapshot of the controller is there.
 */
import { useEffect, useState } from 'react'
import { useCorvane } from '../../../state/account'
import { workspaceKey } from '../../../state/active-workspace'
import { useControllerSchedules, useControllerSchedulesStore } from '../../../state/controller-schedules'
import { useControllers } from '../../../state/controllers'
import { useMayControl } from '../../../state/garden'
import type { AppNavigation } from '../../navigation'
import { controllerScheduleSeed, DeviceScheduleSection } from '../../schedules'
import { useVisit } from '../../visit'
import { startWatch } from '../../watch-window'
import { ControllerScheduleFeedback } from './controller-updates'

type ControllerDeviceScheduleSectionProps = {
  controllerId: string
  /** The whole controller's schedules unless an output is named. */
  outputId?: string
  navigation: AppNavigation
}

/** The schedules that the controller keeps itself. They are read anew, and watched for a while, on every visit. */
export function ControllerDeviceScheduleSection(props: ControllerDeviceScheduleSectionProps) {
  const { controllerId, outputId, navigation } = props
  const controller = useControllers(({ find }) => find(controllerId))
  const schedules = useControllerSchedules((state) => state.schedules)
  const syncStatus = useControllerSchedules(({ snapshots }) => snapshots.get(controllerId)?.sync.status)
  const isUncertain = useControllerSchedules(({ uncertainIds }) => uncertainIds.has(controllerId))
  const mayControl = useMayControl()
  // This hook has to stay above the early return, as hooks must run in the same order on each
  // render.
  const observationExpired = useObservedSchedules(controllerId, syncStatus === 'pending')
  if (!controller) return null

  const target = controllerScheduleSeed(controller, outputId)
  const status = (
    <ControllerScheduleFeedback
      controllerId={controllerId}
      controllerName={controller.name}
      online={controller.online}
      canEdit={mayControl}
      observationExpired={observationExpired}
    />
  )
  // Without a snapshot an empty list would look like a controller that has no schedules, so only
  // the status is shown.
  if (syncStatus === undefined) return status

  // Editing also stops while the last change is uncertain and once the sync is retired. The status
  // above is given `mayControl` alone.
  return (
    <DeviceScheduleSection
      target={target}
      schedules={schedules}
      canEdit={mayControl && !isUncertain && syncStatus !== 'retired'}
      status={status}
      onOpenSchedule={(scheduleId) =>
        navigation.navigate('ScheduleEditor', { scheduleId, source: 'detail', target })
      }
      onViewAll={(ref) => navigation.popTo('Tabs', { screen: 'Automation', params: { target: ref } })}
    />
  )
}

/** Whether the time to wait for the controller is over. It begins anew with whatever the controller has to take over. */
function useObservedSchedules(controllerId: string, isPending: boolean): boolean {
  const store = useControllerSchedulesStore()
  const workspace = useCorvane(workspaceKey)
  // `isPending` is one of the values that a visit is tied to, which lets the waiting time start
  // over when the sync becomes pending again.
  const { signal } = useVisit(workspace, controllerId, isPending)
  // The signal of the expired visit is kept instead of a flag. A later visit has another signal,
  // so the comparison below turns false without a reset.
  const [expiredVisit, setExpiredVisit] = useState<AbortSignal | null>(null)

  useEffect(() => {
    function begin() {
      const { refresh, observe } = store.getState()
      // A failure shows in the status.
      void refresh(controllerId).catch(() => {})
      // The refresh isn't awaited, so observing begins right away and doesn't depend on its
      // success.
      return observe(controllerId)
    }
    // What startWatch returns becomes the effect's cleanup, which React runs before the next watch
    // and when the screen goes away.
    return startWatch({ signal, begin, onExpired: () => setExpiredVisit(signal) })
  }, [signal, store, controllerId])

  return expiredVisit === signal
}
