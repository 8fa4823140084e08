import { useEffect, useState } from 'react'
import { trueNow } from '../platform/clock'
import { repeatWhileSeen } from '../platform/repeat'

/** The time in milliseconds, told anew every minute. */
export function useNow(): number {
  const [now, setNow] = useState(trueNow)

  useEffect(() => repeatWhileSeen(60_000, () => setNow(trueNow())), [])
  return now
}
