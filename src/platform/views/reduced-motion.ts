/*
 * Mirrors the system's reduced-motion setting in one module variable, which components and plain
 * code alike read without waiting.
 */
import { useSyncExternalStore } from 'react'
import { AccessibilityInfo } from 'react-native'

/**
 * False until the system first answers; `follow` then wakes whoever has subscribed by that time.
 */
let isOn = false
const listeners = new Set<() => void>()

function follow(isReduced: boolean) {
  isOn = isReduced
  for (const listener of listeners) listener()
}

AccessibilityInfo.addEventListener('reduceMotionChanged', follow)
AccessibilityInfo.isReduceMotionEnabled().then(follow)

/** The user's setting for less movement, which makes many people dizzy. */
export const reducedMotion = {
  isOn: () => isOn,
  subscribe(listener: () => void) {
    listeners.add(listener)
    return () => {
      listeners.delete(listener)
    }
  },
}

export const useReducedMotion = () => useSyncExternalStore(reducedMotion.subscribe, reducedMotion.isOn)
