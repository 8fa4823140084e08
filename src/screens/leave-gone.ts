import { useIsFocused } from '@react-navigation/native'
import { useEffect, useRef, useState } from 'react'
import { useCorvaneStore } from '../state/account'
import { watchGarden } from '../state/active-workspace'
import { useDevices } from '../state/devices'
import { tellGone } from '../state/error-feedback'
import { useToast } from '../state/toast'
import { useAppNavigation } from './navigation'

/**
 * Once somebody else has removed the device that a page is about, the page says so by its name and closes. Null while the
 * user removes it here.
 */
export function useLeaveRemovedDevice(deviceId: string | null) {
  const navigation = useAppNavigation()
  const name = useDevices(({ devices, loading, error }) => {
    if (deviceId === null) return null
    const device = devices.find(({ id, cloudDeviceId }) => id === deviceId || cloudDeviceId === deviceId)
    if (!device) return devices.length === 0 && (loading || error !== null) ? null : undefined
    // Nobody else can remove what only this phone knows.
    return device.cloudDeviceId ? device.displayName : null
  })
  useLeaveGone(name, navigation.popToTop)
}

/** The same for anything in the garden. `name` is undefined where it isn't there, and null while that isn't known. */
export function useLeaveGone(name: string | null | undefined, leave: () => void) {
  const account = useCorvaneStore()
  const notify = useToast((toasts) => toasts.notify)
  const isFocused = useIsFocused()
  const [isSameGarden] = useState(() => watchGarden(account))
  const knownName = useRef<string>(undefined)

  useEffect(() => {
    if (name) knownName.current = name
    if (name !== undefined || knownName.current === undefined) return
    if (!isFocused || !isSameGarden()) return
    tellGone(knownName.current, notify)
    knownName.current = undefined
    leave()
  })
}
