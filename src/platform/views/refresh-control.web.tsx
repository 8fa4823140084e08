import { type ReactNode, useRef, useState } from 'react'
import { ActivityIndicator, type GestureResponderEvent, StyleSheet, View } from 'react-native'
import type { RefreshControlProps } from './refresh-control'

export type * from './refresh-control'

const pullLength = 70

/** Scroll views put themselves inside it. A finger that pulls the list's beginning down far enough refreshes. */
export function RefreshControl(props: RefreshControlProps & { children?: ReactNode }) {
  const { refreshing, onRefresh, tintColor, progressViewOffset = 0, enabled = true, style, children } = props
  const frame = useRef<View>(null)
  const start = useRef<number | null>(null)
  const [pulled, setPulled] = useState(0)

  function begin({ nativeEvent }: GestureResponderEvent) {
    const list = (frame.current as unknown as HTMLElement).firstElementChild
    const isAtTop = list?.scrollTop === 0
    start.current = enabled && !refreshing && isAtTop ? heightOf(nativeEvent) : null
  }
  function pull({ nativeEvent }: GestureResponderEvent) {
    if (start.current !== null)
      setPulled(Math.min(Math.max(0, heightOf(nativeEvent) - start.current), pullLength))
  }
  function letGo() {
    if (pulled === pullLength) onRefresh?.()
    start.current = null
    setPulled(0)
  }

  return (
    <View
      ref={frame}
      style={style}
      onTouchStart={begin}
      onTouchMove={pull}
      onTouchEnd={letGo}
      onTouchCancel={() => setPulled(0)}
    >
      {children}
      {(refreshing || pulled > 0) && (
        <View
          style={[
            styles.spinner,
            { top: progressViewOffset + 12, opacity: refreshing ? 1 : pulled / pullLength },
          ]}
        >
          <ActivityIndicator color={tintColor ?? 'white'} animating={refreshing} hidesWhenStopped={false} />
        </View>
      )}
    </View>
  )
}

const heightOf = ({ touches }: GestureResponderEvent['nativeEvent']) => touches[0]?.pageY ?? 0

const styles = StyleSheet.create({
  spinner: { position: 'absolute', alignSelf: 'center', pointerEvents: 'none' },
})
