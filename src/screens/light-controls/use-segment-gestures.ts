/*
 * Tells taps from strokes over a surface of segments and reports both to its owner. A pan and a
 * tap race; once the pan has moved far enough for its kind, a `SegmentStroke` takes over and gets
 * the segment under each new point. The gesture is built once per kind and disabled state, while
 * the owner's callbacks are read from a ref, so a drawing in mid-stroke doesn't interrupt the
 * finger.
 */
import { useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import { Gesture, type PanGesture, PointerType } from 'react-native-gesture-handler'
import { SegmentStroke } from './segment-stroke'
import { type Point, shouldCapturePaintSwipe, shouldCaptureSegmentSwipe } from './serpentine'

type SegmentSurface = {
  /**
   * Null where no segment lies, such as in a gap or past the end.
   */
  segmentAt: (point: Point) => number | null
  isSelected: (index: number) => boolean
  onStroke: (index: number, isSelected: boolean) => void
  onTap: (index: number) => void
  onActiveChange?: (isActive: boolean) => void
}

/**
 * When a moving finger draws. The phone decides by `recognise` whether the page may still scroll; `isStroke` says it
 * exactly.
 */
const kinds = {
  selection: {
    // Six sideways starts the stroke; eight up or down first gives the touch up, so the page can
    // scroll.
    recognise: (pan: PanGesture) => pan.activeOffsetX([-6, 6]).failOffsetY([-8, 8]),
    isStroke: shouldCaptureSegmentSwipe,
    fillsGaps: true,
  },
  paint: {
    recognise: (pan: PanGesture) => pan.minDistance(6),
    isStroke: shouldCapturePaintSwipe,
    fillsGaps: true,
  },
  grid: {
    recognise: (pan: PanGesture) => pan.activeOffsetX([-4, 4]).activeOffsetY([-4, 4]),
    // The larger of both distances counts, matching the offsets above: 3 across and 5 down is a
    // stroke, 4 and 4 is not yet.
    isStroke: (dx: number, dy: number) => Math.max(Math.abs(dx), Math.abs(dy)) > 4,
    fillsGaps: false,
  },
}

/** Taps and strokes over segments. */
export function useSegmentGestures(kind: keyof typeof kinds, isDisabled: boolean, newest: SegmentSurface) {
  const surface = useRef(newest)
  useLayoutEffect(() => {
    surface.current = newest
  })

  const { gesture, end } = useMemo(() => {
    const { recognise, isStroke, fillsGaps } = kinds[kind]
    let touchedAt: Point = { x: 0, y: 0 }
    let stroke: SegmentStroke | null = null
    let isActive = false

    // Reports changes only, so `end` may run repeatedly and the owner still hears one false for
    // each true.
    function setActive(value: boolean) {
      if (isActive === value) return
      isActive = value
      surface.current.onActiveChange?.(value)
    }

    function follow({ x, y }: Point) {
      if (!stroke) {
        // Measured from where the finger came down. If no segment lies there, the whole touch
        // draws nothing, even when it later crosses some.
        const first = surface.current.segmentAt(touchedAt)
        if (first === null || !isStroke(x - touchedAt.x, y - touchedAt.y)) return
        setActive(true)
        stroke = new SegmentStroke({
          fillsGaps,
          isSelected: (index) => surface.current.isSelected(index),
          onStroke: (index, isSelected) => surface.current.onStroke(index, isSelected),
        })
        // The touched segment comes first; otherwise the stroke would begin at the one reached
        // after the threshold.
        stroke.reach(first)
      }
      stroke.reach(surface.current.segmentAt({ x, y }))
    }

    function end() {
      stroke = null
      setActive(false)
    }

    const pan = recognise(Gesture.Pan().enabled(!isDisabled))
      .onBegin(({ x, y, pointerType }) => {
        if (pointerType === PointerType.KEY) return
        end()
        touchedAt = { x, y }
        // A drawing finger means no scrolling from its first moment on.
        if (kind === 'paint') setActive(true)
      })
      .onStart(follow)
      .onUpdate(follow)
      .onFinalize(end)

    // Holding still for up to a minute counts as a tap, but moving more than 8 doesn't.
    const tap = Gesture.Tap()
      .enabled(!isDisabled)
      .maxDistance(8)
      .maxDuration(60_000)
      .onEnd((point, isTap) => {
        // In browsers, Enter and the space bar come as taps too, but not at the segment that has the focus.
        if (!isTap || point.pointerType === PointerType.KEY) return
        const index = surface.current.segmentAt(point)
        if (index !== null) surface.current.onTap(index)
      })

    return { gesture: Gesture.Race(pan, tap), end }
  }, [kind, isDisabled])

  // Also ends a stroke when the gesture is rebuilt or the component goes, so the owner isn't left
  // believing that a finger is still active.
  useEffect(() => end, [end])

  return gesture
}
