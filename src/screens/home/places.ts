// Nothing on the home tab may move under the finger: cards and tiles stand where they stood the last time, and what is new
// comes behind them until the next start.

import { useEffect, useState } from 'react'
import { useCorvane } from '../../state/account'
import { type HomePlaces, homePlaces } from '../../state/home-places'
import type { HomeReading } from './refresh/use-home-refresh'

export const noPlaces: HomePlaces = { cards: [], tiles: [] }

/** Null in a garden that this phone has never shown; undefined until that is known. For a screen that begins anew in each. */
export function useRememberedPlaces(): HomePlaces | null | undefined {
  const garden = useGardenKey()
  const [places, setPlaces] = useState(() => (garden ? homePlaces.find(garden) : noPlaces))

  useEffect(() => {
    if (garden && places === undefined) void homePlaces.read(garden).then(setPlaces)
  }, [garden, places])

  return places
}

/** Keeps them for the next start. Null for what isn't shown as a whole. */
export function useRemembering(reading: HomeReading, { cards, tiles }: Nullable<HomePlaces>) {
  const garden = useGardenKey()
  const isKnown = reading === 'done' || (reading === 'failed' && Boolean(cards?.length || tiles?.length))

  useEffect(() => {
    if (garden && isKnown && cards && tiles) homePlaces.remember(garden, { cards, tiles }).catch(() => {})
  }, [garden, isKnown, cards, tiles])
}

type Nullable<Values> = { [Name in keyof Values]: Values[Name] | null }

function useGardenKey() {
  const accountId = useCorvane((account) => account.accountId)
  const yardId = useCorvane((account) => account.activeYard?.id ?? null)
  return accountId !== null && yardId !== null ? { accountId, yardId } : null
}

/** Gives the keys in their places, also those of things that aren't there now. */
export function useLastingOrder(keys: readonly string[], atFirst: readonly string[]): readonly string[] {
  const [order, setOrder] = useState(atFirst)
  const now = withNewBehind(order, keys)
  if (now !== order) setOrder(now)
  return now
}

function withNewBehind(order: readonly string[], keys: readonly string[]): readonly string[] {
  const placed = new Set(order)
  const added = keys.filter((key) => !placed.has(key))
  return added.length > 0 ? [...order, ...added] : order
}
