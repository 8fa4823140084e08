import { useFocusEffect } from '@react-navigation/native'
import { useCallback, useEffect, useRef } from 'react'
import { useCorvane } from '../../state/account'
import { useDevices } from '../../state/devices'
import { useAppNavigation } from '../navigation'
import { perGarden } from '../per-garden'
import { isOver, useVisit } from '../visit'
import { HomePage } from './home-page'
import { DevicesHomePlaceholder, YardHomeState } from './home-states'

/** The first tab. */
export const DevicesHome = perGarden(DevicesHomeContent)

export function DevicesHomeContent() {
  const isSignedIn = useCorvane(({ authStatus }) => authStatus === 'signed-in')
  const dataReady = useCorvane((account) => account.dataReady)
  const hasYards = useCorvane(({ yards }) => yards.length > 0)
  const error = useCorvane((account) => account.error)
  const refresh = useCorvane((account) => account.refresh)

  // A build without a backend shows its demo gardens, whoever looks.
  if (!isSignedIn) return <HomePage />
  if (!dataReady) {
    return error ? (
      <YardHomeState kind="error" message={error} onPrimary={() => refresh()} />
    ) : (
      <DevicesHomePlaceholder />
    )
  }
  return hasYards ? <GardenOfToday /> : <NoGardenYet />
}

/** Others may change anything meanwhile: whoever comes back to the tab sees it, as whoever comes back to the app does. */
function GardenOfToday() {
  const refreshHome = useCorvane((account) => account.refreshHome)
  const refreshHomeDevices = useDevices((hub) => hub.refreshHomeDevices)
  const isFirstLook = useRef(true)

  useFocusEffect(
    useCallback(() => {
      if (!isFirstLook.current) {
        void refreshHome()
        void refreshHomeDevices()
      }
      isFirstLook.current = false
    }, [refreshHome, refreshHomeDevices]),
  )

  return <HomePage />
}

/** Somebody may share one with the user at any time, so every look at the tab asks for it. */
function NoGardenYet() {
  const navigation = useAppNavigation()
  const refresh = useCorvane((account) => account.refresh)
  const { signal } = useVisit()

  useEffect(() => {
    if (!isOver(signal)) void refresh()
  }, [signal, refresh])

  return <YardHomeState kind="empty" onPrimary={() => navigation.navigate('CreateYard')} />
}
