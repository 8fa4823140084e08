/*
 * Holds the buttons under the record list: read the controller again, clear the records, and load
 * an older page. What each may do and whether it is busy comes from the shared device state, read
 * piece by piece through selectors. Clearing is the one action that asks for confirmation first.
 */
import { ArrowsClockwiseIcon } from 'phosphor-react-native/src/icons/ArrowsClockwise'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { tx, useTx } from '../../../i18n'
import { PrimaryButton, showDialog } from '../../../ui'
import { mayReadController, useTidroDevice } from '../device'

/** The controller's newest, or none at all. */
export function RecordActions() {
  const t = useTx()
  const mayRefresh = useTidroDevice(mayReadController)
  const isRefreshing = useTidroDevice((device) => device.refreshing)
  // Clearing needs both the right to edit and something to clear, so the button goes dead once the
  // last record is gone.
  const mayClear = useTidroDevice((device) => device.canEdit && device.records.length > 0)
  const onRefresh = useTidroDevice((device) => device.onRefresh)
  const onClearLocal = useTidroDevice((device) => device.onClearLocal)
  return (
    <>
      <PrimaryButton
        label={t(isRefreshing ? 'tidro.records.refreshing' : 'tidro.records.refresh')}
        icon={ArrowsClockwiseIcon}
        kind="secondary"
        isRunning={isRefreshing}
        disabled={!mayRefresh}
        onPress={onRefresh}
      />
      <PrimaryButton
        label={t('tidro.records.clearLocal')}
        icon={TrashIcon}
        kind="danger"
        disabled={!mayClear}
        onPress={() => confirmClearing(onClearLocal)}
      />
    </>
  )
}

/**
 * Vanishes when the cursor is null, which means no older page is left. The early return has to
 * stay below the hooks, as React needs the same hooks in each render.
 */
export function LoadMore({ isSearching }: { isSearching: boolean }) {
  const t = useTx()
  const hasMore = useTidroDevice((device) => device.cursor !== null)
  // The hook stands on the left of || on purpose: the other way round it would be skipped while
  // isSearching is true, and the order of hooks would change.
  const isLoading = useTidroDevice((device) => device.loadingMore) || isSearching
  const onLoadMore = useTidroDevice((device) => device.onLoadMore)
  if (!hasMore) return null
  return (
    <PrimaryButton
      label={t(isLoading ? 'tidro.records.loadingMore' : 'tidro.records.loadMore')}
      kind="secondary"
      isRunning={isLoading}
      onPress={onLoadMore}
    />
  )
}

/**
 * Runs from a press and not while rendering, so it takes its texts from tx instead of the hook
 * useTx.
 */
const confirmClearing = (clear: () => Promise<void>) =>
  showDialog({
    title: tx('tidro.records.clearTitle'),
    message: tx('tidro.records.clearBody'),
    buttons: [
      { text: tx('common.cancel'), style: 'cancel' },
      { text: tx('common.clear'), style: 'destructive', onPress: () => void clear() },
    ],
    isDismissable: true,
  })
