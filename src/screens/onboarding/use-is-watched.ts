import { useIsFocused } from '@react-navigation/native'
import { useSyncExternalStore } from 'react'
import { appState } from '../../platform/app-state'

/** Whether somebody sees this screen: no other one covers it, and the app is in the foreground. */
export function useIsWatched(): boolean {
  const isFocused = useIsFocused()
  const phase = useSyncExternalStore(appState.subscribe, appState.current, appState.current)
  return isFocused && phase === 'active'
}
