import { useEffect, useState } from 'react'

const readingMs = 400

/** Nobody has read yet what has just appeared: a press then was meant for what stood in its place. */
export function useIsUnread(): boolean {
  const [isUnread, setIsUnread] = useState(true)
  useEffect(() => {
    const timer = setTimeout(() => setIsUnread(false), readingMs)
    return () => clearTimeout(timer)
  }, [])
  return isUnread
}
