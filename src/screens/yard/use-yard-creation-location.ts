import { useIsFocused } from '@react-navigation/native'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { createYardPositionStore, reading } from './yard-position'

/** The phone's position for a new garden of the account, read while the screen is in front. */
export function useYardCreationLocation(accountId: string | null) {
  const isFocused = useIsFocused()
  const [position] = useState(() => createYardPositionStore())
  const held = useStore(position)

  useEffect(() => {
    if (isFocused) return position.follow(accountId)
  }, [position, accountId, isFocused])

  const { point, error, loading } = held.accountId === accountId ? held : reading(accountId)
  return { point, error, loading, retry: position.retry }
}
