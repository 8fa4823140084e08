import { NavigationContext } from '@react-navigation/native'
import { use, useEffect } from 'react'
import { screenReader } from '../platform/views/screen-reader'

/** For screen readers that don't watch live regions. Covered screens keep silent. */
export function useSpoken(text: string) {
  const navigation = use(NavigationContext)
  useEffect(() => {
    if (text && (navigation?.isFocused() ?? true)) screenReader.announce(text)
  }, [text, navigation])
}
