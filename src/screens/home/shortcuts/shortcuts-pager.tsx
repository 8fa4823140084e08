/*
 * Shows items four to a page in a sideways scroller with dots below. A swipe reports its offset,
 * from which the page is worked out; a step on the dots goes the other way, from page to offset.
 * Both rest on the same interval, a page's width plus the gap, so that page n begins at n times
 * the interval. When the interval or the number of pages changes, an effect puts the scroller back
 * on its page.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { type NativeScrollEvent, type NativeSyntheticEvent, ScrollView, StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { reducedMotion } from '../../../platform/views/reduced-motion'
import { adjustable } from '../../../platform/views/screen-reader-controls'
import { darkColors, useWindowSize } from '../../../ui'
import { dottedPages, pagesOf, pageWithin } from './pager-rules'

type HomeShortcutsPagerProps<Item> = {
  items: readonly Item[]
  /** Draws a tile, with its key. */
  renderItem: (item: Item) => ReactNode
  scale?: number
}

/** Four tiles to a page, which are swiped sideways. */
export function HomeShortcutsPager<Item>({ items, renderItem, scale = 1 }: HomeShortcutsPagerProps<Item>) {
  const windowSize = useWindowSize()
  // Null until the first layout has told the real width.
  const [measuredWidth, setMeasuredWidth] = useState<number | null>(null)
  const [lastPage, setLastPage] = useState(0)
  const scroller = useRef<ScrollView>(null)

  const pages = pagesOf(items)
  const pageCount = pages.length
  // The remembered page can lie past the end once favourites are gone: with 2 remembered and two
  // pages left, this gives 1.
  const page = pageWithin(lastPage, pageCount)
  // Until measured, the width is guessed from the window: 390 wide at scale 1 gives 362. At least
  // 1 keeps the interval above zero, since follow divides by it.
  const width = measuredWidth ?? Math.max(1, windowSize.width - 28 * scale)
  const gap = 16 * scale
  const interval = width + gap

  // The page stays the same one when its place changes, and the last one takes the place of one that is gone.
  const place = useRef({ page, interval, pageCount })
  // A change of page alone doesn't scroll: it came from a swipe or a step that moves the scroller
  // already, and a jump here would cut that movement short. The place is noted before the early
  // return, so the next run compares with the latest one.
  useEffect(() => {
    const before = place.current
    place.current = { page, interval, pageCount }
    if (before.interval === interval && before.pageCount === pageCount) return
    scroller.current?.scrollTo({ x: page * interval, animated: false })
  }, [page, interval, pageCount])

  function follow({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) {
    // Rounding changes the page halfway: with an interval of 378, an offset of 180 is still page 0
    // and 200 is page 1.
    setLastPage(pageWithin(Math.round(nativeEvent.contentOffset.x / interval), pageCount))
  }

  function turnTo(wanted: number) {
    // A step beyond either end stays on the first or last page. With reduced motion the scroller
    // jumps instead of gliding.
    const next = pageWithin(wanted, pageCount)
    setLastPage(next)
    scroller.current?.scrollTo({ x: next * interval, animated: !reducedMotion.isOn() })
  }

  // Stands below the hooks, which React needs to run in the same order each time, also while there
  // are no items.
  if (pageCount === 0) return null
  return (
    <View
      onLayout={({ nativeEvent }) => {
        // A layout without width is passed over, so the last useful measure stays.
        if (nativeEvent.layout.width > 0) setMeasuredWidth(nativeEvent.layout.width)
      }}
    >
      <ScrollView
        ref={scroller}
        horizontal
        nestedScrollEnabled
        directionalLockEnabled
        scrollEnabled={pageCount > 1}
        // Phones go by the interval, browsers by the pages' edges.
        pagingEnabled
        snapToInterval={interval}
        disableIntervalMomentum
        decelerationRate="fast"
        bounces={false}
        overScrollMode="never"
        showsHorizontalScrollIndicator={false}
        scrollEventThrottle={16}
        onScroll={follow}
      >
        {pages.map((tiles, index) => (
          <View
            // biome-ignore lint/suspicious/noArrayIndexKey: a page is its place
            key={index}
            aria-hidden={index !== page}
            importantForAccessibility={index === page ? 'auto' : 'no-hide-descendants'}
            style={[
              styles.page,
              { width, rowGap: 6 * scale, marginRight: index === pageCount - 1 ? 0 : gap },
            ]}
          >
            {tiles.map(renderItem)}
          </View>
        ))}
      </ScrollView>
      <PageDots page={page} pageCount={pageCount} scale={scale} onTurn={turnTo} />
    </View>
  )
}

type PageDotsProps = { page: number; pageCount: number; scale: number; onTurn: (page: number) => void }

function PageDots({ page, pageCount, scale, onTurn }: PageDotsProps) {
  const t = useTx()
  // Screen readers hear pages counted from 1, while onStep adds its steps to the page counted from
  // 0.
  const turning = adjustable({
    label: t('home.favoritePages'),
    minimum: 1,
    maximum: pageCount,
    now: page + 1,
    text: `${page + 1} / ${pageCount}`,
    disabled: false,
    increaseLabel: t('common.next'),
    decreaseLabel: t('common.back'),
    onStep: (steps) => onTurn(page + steps),
  })

  // A single page has no dots and can't be adjusted, yet the row keeps its height.
  return (
    <View {...(pageCount > 1 && turning)} style={[styles.dots, { height: 24 * scale }]}>
      {dottedPages(page, pageCount).map((dotted) => (
        <View
          key={dotted}
          style={[styles.dot, { width: 5 * scale, height: 5 * scale }, dotted === page && styles.shown]}
        />
      ))}
    </View>
  )
}

const styles = StyleSheet.create({
  page: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
    alignContent: 'flex-start',
  },
  dots: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 6 },
  dot: { borderRadius: 3, backgroundColor: darkColors.muted, opacity: 0.5 },
  shown: { backgroundColor: darkColors.amberBright, opacity: 1 },
})
