import { NavigationContext } from '@react-navigation/native'
import { use, useEffect } from 'react'
import { screenReader } from '../platform/views/screen-reader'

/** Has phones say what stands in an element with the role "status" or "alert". Covered screens keep silent. */
export function useSpoken(text: string) {
  const navigation = use(NavigationContext)
  useEffect(() => {
    if (text && (navigation?.isFocused() ?? true)) screenReader.announce(text)
  }, [text, navigation])
}
