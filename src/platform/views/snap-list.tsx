// A list that always comes to rest with one item in its middle.

import { type ReactNode, type Ref, useImperativeHandle, useRef } from 'react'
import { ScrollView, StyleSheet, View } from 'react-native'
import { type AdjustableOptions, adjustable } from './screen-reader-controls'

export type SnapListHandle = { scrollTo(offset: number, isAnimated: boolean): void }

/** Offsets are how far the list is scrolled; the speed at the end of a drag is 0 where the list stops at once. */
export type SnapListEvents = {
  touchStart(): void
  touchEnd(): void
  /** The system took the touch away. */
  abandon(): void
  dragBegin(): void
  dragEnd(offset: number, speed: number): void
  momentumBegin(): void
  momentumEnd(offset: number): void
  scroll(offset: number): void
  measureVisible(height: number): void
  measureContent(height: number): void
}

export type SnapListProps = {
  ref: Ref<SnapListHandle>
  /** Phones read it out as one control that can be turned: nobody swipes past a hundred items to reach what follows. */
  reading: AdjustableOptions
  itemHeight: number
  /** Free room above the first item and below the last. */
  inset: number
  initialOffset: number
  disabled?: boolean
  events: SnapListEvents
  children: ReactNode
}

export function SnapList(props: SnapListProps) {
  const { ref, reading, itemHeight, inset, initialOffset, disabled = false, events, children } = props
  const list = useRef<ScrollView>(null)
  useImperativeHandle(ref, () => ({
    scrollTo: (y, animated) => list.current?.scrollTo({ y, animated }),
  }))

  return (
    <View {...adjustable(reading)} style={styles.list}>
      <ScrollView
        ref={list}
        importantForAccessibility="no-hide-descendants"
        scrollEnabled={!disabled}
        nestedScrollEnabled
        bounces={false}
        overScrollMode="never"
        showsVerticalScrollIndicator={false}
        snapToInterval={itemHeight}
        decelerationRate="fast"
        scrollEventThrottle={32}
        contentOffset={{ x: 0, y: initialOffset }}
        style={styles.list}
        contentContainerStyle={{ paddingVertical: inset }}
        onTouchStart={() => events.touchStart()}
        onTouchEnd={() => events.touchEnd()}
        onTouchCancel={() => events.abandon()}
        onScrollBeginDrag={() => events.dragBegin()}
        onScrollEndDrag={({ nativeEvent }) =>
          events.dragEnd(nativeEvent.contentOffset.y, nativeEvent.velocity?.y ?? 0)
        }
        onMomentumScrollBegin={() => events.momentumBegin()}
        onMomentumScrollEnd={({ nativeEvent }) => events.momentumEnd(nativeEvent.contentOffset.y)}
        onScroll={({ nativeEvent }) => events.scroll(nativeEvent.contentOffset.y)}
        onLayout={({ nativeEvent }) => events.measureVisible(nativeEvent.layout.height)}
        onContentSizeChange={(_, height) => events.measureContent(height)}
      >
        {children}
      </ScrollView>
    </View>
  )
}

const styles = StyleSheet.create({ list: { flex: 1 } })
