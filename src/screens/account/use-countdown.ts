/*
 * Works out the seconds left from a start time and a steady clock instead of counting ticks, so
 * late or skipped ticks add no error.
 */
import { useEffect, useState } from 'react'
import { steadyNow } from '../../platform/clock'

/** Counts whole seconds down to 0, also while the app is asleep. */
export function useCountdown(lengthSeconds: number) {
  const [startedAt, setStartedAt] = useState(steadyNow)
  const [now, setNow] = useState(startedAt)
  // With a length of 60 and 1,500 ms gone, this is 1 and 59 are left.
  const passedSeconds = Math.floor((now - startedAt) / 1000)
  const seconds = Math.max(0, lengthSeconds - passedSeconds)
  const isOver = seconds === 0

  useEffect(() => {
    if (isOver) return
    const timer = setInterval(() => setNow(steadyNow()), 1000)
    return () => clearInterval(timer)
  }, [isOver])

  function restart() {
    // One reading for both, so that it restarts at exactly the full length.
    const time = steadyNow()
    setStartedAt(time)
    setNow(time)
  }

  return { seconds, restart }
}
