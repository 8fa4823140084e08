import { type RefObject, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import {
  Dimensions,
  Keyboard,
  type KeyboardEvent,
  type KeyboardMetrics,
  type LayoutChangeEvent,
  Platform,
  type ScrollView,
  type ScrollViewProps,
  TextInput,
  View,
  type ViewProps,
} from 'react-native'

/** The keyboard on the screen. `coveredHeight` is how much of the window's lower end it hides, 0 without one. */
export type SoftKeyboard = {
  coveredHeight(): number
  subscribe(listener: () => void): () => void
}

export const softKeyboard: SoftKeyboard = {
  coveredHeight: () => heightOf(Keyboard.metrics()),
  subscribe(listener) {
    const subscriptions = [
      Keyboard.addListener('keyboardDidShow', listener),
      Keyboard.addListener('keyboardDidHide', listener),
    ]
    return () => {
      for (const subscription of subscriptions) subscription.remove()
    }
  },
}

/**
 * Keeps its content above the keyboard. React Native's KeyboardAvoidingView overlooks a keyboard that was there first,
 * and on Android leaves a gap as high as the system's bars when the keyboard has gone.
 */
export function AboveKeyboard({ style, ...props }: ViewProps) {
  const [paddingBottom, setPaddingBottom] = useState(softKeyboard.coveredHeight)

  useEffect(() => {
    function moveAlong(keyboard: KeyboardEvent, height: number) {
      Keyboard.scheduleLayoutAnimation(keyboard)
      setPaddingBottom(height)
    }
    // Only iOS announces its keyboard's movements.
    const announcements = [
      Keyboard.addListener('keyboardWillShow', (event) => moveAlong(event, heightOf(event.endCoordinates))),
      Keyboard.addListener('keyboardWillHide', (event) => moveAlong(event, 0)),
    ]
    const unsubscribe = softKeyboard.subscribe(() => setPaddingBottom(softKeyboard.coveredHeight()))

    return () => {
      for (const announcement of announcements) announcement.remove()
      unsubscribe()
    }
  }, [])

  return <View {...props} style={[style, { paddingBottom }]} />
}

/**
 * How much lower the keyboard makes every page. On Android this keeps the field in use and the page's own buttons in
 * sight; iOS scrolls to the field by itself.
 */
export const useLostHeight = () =>
  useSyncExternalStore(
    softKeyboard.subscribe,
    Platform.OS === 'android' ? softKeyboard.coveredHeight : () => 0,
  )

/** For a scroll area that the keyboard makes lower. Only Android then keeps the field in use in sight by itself. */
export function useFieldInSight(area: RefObject<ScrollView | null>) {
  const offset = useRef(0)

  function onLayout({ nativeEvent: { layout } }: LayoutChangeEvent) {
    const native = area.current?.getNativeScrollRef()
    if (Platform.OS === 'android' || !native) return
    TextInput.State.currentlyFocusedInput()?.measureLayout(native, (_left, top, _width, height) => {
      const lowestOffset = top + height + 12 - layout.height
      if (lowestOffset > offset.current) area.current?.scrollTo({ y: lowestOffset })
    })
  }
  const onScroll: ScrollViewProps['onScroll'] = ({ nativeEvent }) => {
    offset.current = nativeEvent.contentOffset.y
  }

  return { onLayout, onScroll }
}

function heightOf(keyboard: KeyboardMetrics | undefined) {
  // In a split screen it may stand over the other app: Android then reports no height, or less.
  if (!keyboard || keyboard.height <= 0) return 0
  // Android counts the height from its navigation bar up, and the window reaches below that bar.
  return Platform.OS === 'android' ? Dimensions.get('screen').height - keyboard.screenY : keyboard.height
}
