import { useEffect, useRef } from 'react'
import { AccessibilityInfo, type View } from 'react-native'

/** For a control that somebody has just asked for: keys and screen readers go on from there. */
export function useNewFocus(isNew: boolean): object {
  const ref = useRef<View>(null)
  useEffect(() => {
    if (isNew && ref.current) AccessibilityInfo.sendAccessibilityEvent(ref.current, 'focus')
  }, [isNew])
  return { ref }
}
