// A list that may be long, within a page that holds other things too. Of its blocks of lines only those near the screen are
// drawn; the others keep their room.

import { createContext, Fragment, type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { View } from 'react-native'
import { useWindowSize } from '../platform/views/window-size'
import { blocksBetween, blocksOf, heightOf } from './row-blocks'

/** Called whenever the page has scrolled. */
export const PageScrolling = createContext<Set<() => void>>(new Set())

type LongRowsProps<Item> = {
  items: readonly Item[]
  keyOf: (item: Item) => string
  /** Between two lines. */
  gap?: number
  renderItem: (item: Item) => ReactNode
}

/** Lines for a card on a `Screen`. */
export function LongRows<Item>({ items, keyOf, gap = 0, renderItem }: LongRowsProps<Item>) {
  const list = useRef<View>(null)
  const scrolling = useContext(PageScrolling)
  const screenHeight = useWindowSize().height
  /** Of the blocks that have been drawn. */
  const [known, setKnown] = useState<readonly (number | undefined)[]>([])
  const [near, setNear] = useState({ first: 0, end: 1 })

  const blocks = blocksOf(items)
  const heights = blocks.map((block, place) => known[place] ?? heightOf(block, gap))
  const heightBetween = (first: number, end: number) =>
    heights.slice(first, end).reduce((sum, height) => sum + height, 0)

  function look() {
    list.current?.measureInWindow((_left, top) => {
      const next = blocksBetween(heights, -top - screenHeight / 2, -top + screenHeight * 1.5)
      if (next.first !== near.first || next.end !== near.end) setNear(next)
    })
  }
  function measure(place: number, height: number) {
    if (known[place] !== height) setKnown((before) => Object.assign([...before], { [place]: height }))
  }
  useEffect(() => {
    look()
    scrolling.add(look)
    return () => void scrolling.delete(look)
  })

  return (
    <View ref={list} onLayout={look}>
      <View style={{ height: heightBetween(0, near.first) }} />
      {blocks.slice(near.first, near.end).map((block, index) => {
        const place = near.first + index
        return (
          <View
            key={place}
            onLayout={({ nativeEvent }) => measure(place, nativeEvent.layout.height)}
            style={{ gap, paddingBottom: place < blocks.length - 1 ? gap : 0 }}
          >
            {block.map((item) => (
              <Fragment key={keyOf(item)}>{renderItem(item)}</Fragment>
            ))}
          </View>
        )
      })}
      <View style={{ height: heightBetween(near.end, blocks.length) }} />
    </View>
  )
}
