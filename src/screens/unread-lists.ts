import { useControllers } from '../state/controllers'
import { useDevices } from '../state/devices'
import { useUnifiedGroups } from '../state/unified-groups'

/** Whether some of the garden's devices and groups couldn't be read. Their stores ask for them again. */
export function useHasUnreadLists(): boolean {
  const isHubUnread = useDevices(({ error }) => error !== null)
  const isControllerUnread = useControllers(({ error }) => error !== null)
  const areGroupsUnread = useUnifiedGroups(({ error }) => error !== null)
  return isHubUnread || isControllerUnread || areGroupsUnread
}
