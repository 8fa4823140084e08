import { useEffect, useState } from 'react'
import { repeatWhileSeen } from '../platform/repeat'

/** The time in milliseconds, told anew every minute. */
export function useNow(): number {
  const [now, setNow] = useState(Date.now)

  useEffect(() => repeatWhileSeen(60_000, () => setNow(Date.now())), [])
  return now
}
