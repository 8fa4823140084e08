import { useEffect, useState } from 'react'

/** Counts whole seconds down to 0, also while the app is asleep. Setting the phone's clock back shortens the wait, too. */
export function useCountdown(lengthSeconds: number) {
  const [startedAt, setStartedAt] = useState(Date.now)
  const [now, setNow] = useState(startedAt)
  const passedSeconds = Math.floor(Math.abs(now - startedAt) / 1000)
  const seconds = Math.max(0, lengthSeconds - passedSeconds)
  const isOver = seconds === 0

  useEffect(() => {
    if (isOver) return
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [isOver])

  function restart() {
    const time = Date.now()
    setStartedAt(time)
    setNow(time)
  }

  return { seconds, restart }
}
