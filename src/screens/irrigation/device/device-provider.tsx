/*
 * Makes one controller's store when a screen mounts, passes it to the children by context, and
 * lets it live and pause with that screen.
 */
import { useIsFocused } from '@react-navigation/native'
import { type ReactNode, useEffect, useState } from 'react'
import { useDevicesStore } from '../../../state/devices'
import { useErrorFeedback } from '../../../state/error-feedback'
import { useToast } from '../../../state/toast'
import { useAppNavigation } from '../../navigation'
import { tidroRepository } from '../repository'
import { useTidroSources } from '../tidro'
import { createTidroDevice } from './create-tidro-device'
import { provideTidroDevice } from './device-context'

/** Each screen has its own; they share the session, the hub and the phone's copy. */
export function TidroDeviceProvider({ deviceId, children }: { deviceId: string; children: ReactNode }) {
  const sources = useTidroSources()
  const hub = useDevicesStore()
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()
  const navigation = useAppNavigation()
  const isFocused = useIsFocused()
  // The initializer runs once per mount, so a deviceId that changes later doesn't reach the store.
  const [device] = useState(() =>
    createTidroDevice({
      ...sources,
      hub,
      deviceId,
      repository: tidroRepository,
      notify,
      reportError,
      // Whoever has gone on to another screen stays there.
      leave: () => navigation.isFocused() && navigation.popToTop(),
    }),
  )
  // What start() returns serves as the effect's cleanup. It stands before the focus effect, so the
  // store is already followed when the page first counts as focused.
  useEffect(() => device.start(), [device])
  useEffect(() => device.setFocused(isFocused), [device, isFocused])

  return provideTidroDevice(device, children)
}
