import { useEffect } from 'react'
import { useCorvane } from '../state/account'
import { isOver, useVisit } from './visit'

/** Members and roles may have changed on other phones, the user's own among them: whoever comes to the page sees it. */
export function useFreshGarden() {
  const refresh = useCorvane((account) => account.refresh)
  const { signal } = useVisit()

  useEffect(() => {
    if (!isOver(signal)) void refresh()
  }, [signal, refresh])
}
