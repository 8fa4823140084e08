import { useSyncExternalStore } from 'react'
import { View, type ViewProps } from 'react-native'
import type { SoftKeyboard } from './soft-keyboard'

export type * from './soft-keyboard'

// Phones' browsers lay their keyboard over the page and only shrink the part of it that can be seen.
export const softKeyboard: SoftKeyboard = {
  coveredHeight() {
    const seen = window.visualViewport
    if (seen?.scale !== 1) return 0
    return Math.max(0, Math.round(window.innerHeight - seen.offsetTop - seen.height))
  },
  subscribe(listener) {
    const changes = new AbortController()
    window.visualViewport?.addEventListener('resize', listener, changes)
    window.visualViewport?.addEventListener('scroll', listener, changes)
    return () => changes.abort()
  },
}

export function AboveKeyboard({ style, ...props }: ViewProps) {
  const paddingBottom = useSyncExternalStore(softKeyboard.subscribe, softKeyboard.coveredHeight)
  return <View {...props} style={[style, { paddingBottom }]} />
}

export const useLostHeight = () => 0

export const useFieldInSight = () => ({})
