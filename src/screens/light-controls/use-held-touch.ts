import { useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import { Gesture, PointerType } from 'react-native-gesture-handler'
import type { Point } from './serpentine'

type HeldTouch = {
  onStart?: () => void
  /** Where the finger is, from the moment it comes down. */
  onTouch: (point: Point) => void
  /** Once for each start, also when the touch is taken away or the control itself disappears. */
  onEnd: () => void
}

/** A gesture that answers from the first moment on, and that no scrolling page takes over. */
export function useHeldTouch(isDisabled: boolean, newest: HeldTouch) {
  const callbacks = useRef(newest)
  useLayoutEffect(() => {
    callbacks.current = newest
  })

  const { gesture, end } = useMemo(() => {
    let last: Point | null = null

    function follow({ x, y }: Point) {
      if (!last || (last.x === x && last.y === y)) return
      last = { x, y }
      callbacks.current.onTouch(last)
    }

    function end() {
      if (!last) return
      last = null
      callbacks.current.onEnd()
    }

    const gesture = Gesture.Pan()
      .enabled(!isDisabled)
      .minDistance(0)
      .onBegin(({ x, y, pointerType }) => {
        // In browsers, Enter and the space bar come as touches too.
        if (pointerType === PointerType.KEY) return
        end()
        last = { x, y }
        callbacks.current.onStart?.()
        callbacks.current.onTouch(last)
      })
      .onStart(follow)
      .onUpdate(follow)
      .onFinalize(end)
    return { gesture, end }
  }, [isDisabled])

  useEffect(() => end, [end])

  return gesture
}
