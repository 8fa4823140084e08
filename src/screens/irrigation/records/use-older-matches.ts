import { useEffect, useState } from 'react'
import { useTidroDevice } from '../device'
import type { RecordFilters } from './use-record-list'

/**
 * Filters see only what is loaded. So while they leave nothing of it, older pages are read, until one has something or
 * none is left. True while that goes on. A page that can't be read ends it, until somebody filters anew or loads more.
 */
export function useOlderMatches(filters: RecordFilters, hasMatches: boolean): boolean {
  const cursor = useTidroDevice((device) => device.cursor)
  const isLoading = useTidroDevice((device) => device.loadingMore)
  const onLoadMore = useTidroDevice((device) => device.onLoadMore)
  const [tried, setTried] = useState<{ cursor: typeof cursor; filters: RecordFilters }>()

  const wasTried = tried?.cursor === cursor && tried?.filters === filters
  const isSearching = !hasMatches && cursor !== null && (isLoading || !wasTried)

  useEffect(() => {
    if (!isSearching || isLoading) return
    setTried({ cursor, filters })
    void onLoadMore()
  }, [isSearching, isLoading, cursor, filters, onLoadMore])

  return isSearching
}
