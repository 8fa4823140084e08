import { NavigationContext } from '@react-navigation/native'
import { use, useEffect, useRef } from 'react'
import { screenReader } from '../platform/views/screen-reader'

/**
 * Has phones say what stands in an element with the role "status" or "alert"; with `onlyChanges` not what stands there at
 * first, which is read with the rest. Covered screens keep silent.
 */
export function useSpoken(text: string, { onlyChanges = false } = {}) {
  const navigation = use(NavigationContext)
  const last = useRef(onlyChanges ? text : '')
  useEffect(() => {
    const isNews = text !== '' && text !== last.current
    last.current = text
    if (isNews && (navigation?.isFocused() ?? true)) screenReader.announce(text)
  }, [text, navigation])
}
