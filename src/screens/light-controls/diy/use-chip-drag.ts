/*
 * Builds a pan gesture that starts after a long press and writes the finger's offset straight into
 * an `Animated.ValueXY`, so moving causes no render. React state changes just when the lift begins
 * or ends. On release `onDrop` gets the final offset first, and then `land` puts the position back
 * to zero.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { Animated } from 'react-native'
import { Gesture } from 'react-native-gesture-handler'

type Drag = { x: number; y: number }
type DragCallbacks = { onDrop: (drag: Drag) => void; onActiveChange?: (isActive: boolean) => void }

const longPressMs = 320

/** Lifts something after a long press. It follows the finger without being drawn anew, and then returns to its place. */
export function useChipDrag(isDisabled: boolean, newest: DragCallbacks) {
  const [position] = useState(() => new Animated.ValueXY())
  const [isLifted, setIsLifted] = useState(false)
  const callbacks = useRef(newest)
  useLayoutEffect(() => {
    // Keeps the callbacks current without rebuilding the gesture, which would happen if they were
    // dependencies of the memo.
    callbacks.current = newest
  })

  const { gesture, land, wasDragged } = useMemo(() => {
    let isActive = false
    // The browser's click comes right after the finger has gone.
    let hasMoved = false
    const forget = () => {
      hasMoved = false
    }

    function setActive(value: boolean) {
      // `land` also runs for presses that were not lifted and on cleanup, so unchanged values must
      // not reach `onActiveChange`.
      if (isActive === value) return
      isActive = value
      setIsLifted(value)
      callbacks.current.onActiveChange?.(value)
    }

    function land() {
      position.setValue({ x: 0, y: 0 })
      setActive(false)
    }

    const gesture = Gesture.Pan()
      .enabled(!isDisabled)
      .activateAfterLongPress(longPressMs)
      .onStart(() => {
        hasMoved = true
        setActive(true)
      })
      .onUpdate(({ translationX, translationY }) => position.setValue({ x: translationX, y: translationY }))
      .onEnd(({ translationX, translationY }) =>
        callbacks.current.onDrop({ x: translationX, y: translationY }),
      )
      .onFinalize(() => {
        land()
        // Waits for a later task, so that a click handler can still ask `wasDragged`.
        setTimeout(forget)
      })
    return { gesture, land, wasDragged: () => hasMoved }
  }, [isDisabled, position])

  // Lands the chip on unmount or when `isDisabled` changes, so nobody is left believing that a
  // drag goes on.
  useEffect(() => land, [land])

  return { gesture, position, isLifted, wasDragged }
}
