import { useIsFocused } from '@react-navigation/native'
import { useEffect, useEffectEvent } from 'react'
import { useDevicesStore } from '../../../state/devices'
import { tidroRepository } from '../repository'
import { useTidroController } from '../tidro'
import { learnRunningProgram } from './running-program'

/**
 * Another phone may have written the program anew since this one was here. So the controller is asked whenever the screen
 * comes into view, or the controller into reach.
 */
export function useRunningProgram(deviceId: string, onLearned: () => Promise<void>) {
  const hub = useDevicesStore()
  const isFocused = useIsFocused()
  const { connected } = useTidroController(deviceId)
  const readAgain = useEffectEvent(onLearned)

  useEffect(() => {
    if (!isFocused || !connected) return
    learnRunningProgram(hub.getState().getTidroSession(deviceId), tidroRepository, deviceId)
      .then(() => readAgain())
      .catch(() => {})
  }, [hub, deviceId, isFocused, connected])
}
