import { useCorvane } from '../../../state/account'
import { useControllerSchedules } from '../../../state/controller-schedules'
import { useControllers } from '../../../state/controllers'
import { useDevices } from '../../../state/devices'
import { useGarden } from '../../../state/garden'
import { type AutomationKind, hasSomethingToAutomate } from './shown-automations'
import type { useScheduleReads } from './use-schedule-reads'

/** Nobody is told that there is nothing, or sent to add a device, before that is known. */
export function useReadingProgress(kind: AutomationKind, reads: ReturnType<typeof useScheduleReads>) {
  const yard = useGarden(({ activeYard }) => activeYard)
  const hasGarden = useGarden(({ activeYardId }) => activeYardId !== '')
  const isGardenKnown = useCorvane(({ authStatus, dataReady }) => authStatus !== 'signed-in' || dataReady)
  const controllers = useControllers((state) => state.devices)
  const devices = useDevices((hub) => hub.devices)
  const areDevicesUnread = useDevices((hub) => hub.error !== null)
  const isStripUnread = devices.some(({ id }) => id in reads.readErrors)
  const areControllersUnread = useControllerSchedules(({ errors }) => errors.size > 0)
  const hasDevices = hasSomethingToAutomate({ controllers, devices, yard })
  const areDevicesAwaited = useDevices((hub) => hub.loading && !hasDevices)

  const ofDevices = progressOf({
    isWaiting: !isGardenKnown || areDevicesAwaited,
    hasFailed: areDevicesUnread && !hasDevices,
  })
  const ofSchedules = progressOf({
    isWaiting: hasGarden && reads.isFirstRead,
    hasFailed: areDevicesUnread || areControllersUnread || isStripUnread,
  })
  return {
    progress: ofDevices !== 'read' || kind === 'state-change' ? ofDevices : ofSchedules,
    lacksDevices: ofDevices === 'read' && !hasDevices,
  }
}

const progressOf = ({ isWaiting, hasFailed }: { isWaiting: boolean; hasFailed: boolean }) =>
  isWaiting ? 'waiting' : hasFailed ? 'failed' : 'read'
