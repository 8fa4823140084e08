import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { Gesture } from 'react-native-gesture-handler'
import { awaitLateTap } from './late-taps'
import { isClosingDrag, SheetMotion } from './sheet-motion'

type SheetWishes = {
  visible: boolean
  lowestDim: number
  /** After a close that the user asked for. */
  onClose: () => void
  /** Asked before a close that the user asks for; exactly false keeps the sheet. */
  onRequestClose?: () => unknown
  /** After every close, whoever asked for it. */
  onDismiss?: () => void
}

/** Brings a panel in and out as the caller and the user's finger want it. */
export function useSheet({ visible, lowestDim, ...newestCallbacks }: SheetWishes) {
  const [motion] = useState(() => new SheetMotion(lowestDim))
  const [presence, setPresence] = useState<Presence>(visible ? shown : hidden)

  const callbacks = useRef(newestCallbacks)
  useLayoutEffect(() => {
    callbacks.current = newestCallbacks
  })

  useLayoutEffect(() => {
    if (visible) {
      setPresence(shown)
      motion.open()
    } else if (motion.isOpen) {
      setPresence(leaving)
      motion.close(() => setPresence({ ...hidden, closedBy: 'caller' }))
    }
  }, [visible, motion])

  useEffect(() => () => motion.halt(), [motion])

  const { isMounted, isLeaving } = presence
  useLayoutEffect(() => {
    if (isLeaving) awaitLateTap()
  }, [isLeaving])

  // By now the window is gone, so the callbacks may open the next one.
  useEffect(() => {
    if (presence.closedBy === 'user') callbacks.current.onClose()
    if (presence.closedBy) callbacks.current.onDismiss?.()
  }, [presence])

  const { requestClose, dragGesture } = useMemo(() => {
    function requestClose() {
      if (!motion.isOpen) return
      if (callbacks.current.onRequestClose?.() === false) return motion.springBack()
      setPresence(leaving)
      motion.close(() => setPresence({ ...hidden, closedBy: 'user' }))
    }

    // The gesture's own translation starts only when it is recognised.
    let touchedAt = 0
    let distance = 0
    const dragGesture = Gesture.Pan()
      .activeOffsetY(5)
      .failOffsetX([-32, 32])
      .onBegin(({ absoluteY }) => {
        touchedAt = absoluteY
        distance = 0
      })
      .onStart(() => motion.startDrag())
      .onUpdate(({ absoluteY }) => {
        distance = absoluteY - touchedAt
        motion.drag(distance)
      })
      .onFinalize(({ velocityY }, isReleased) => {
        if (isReleased && isClosingDrag(distance, velocityY)) requestClose()
        else motion.springBack()
      })

    return { requestClose, dragGesture }
  }, [motion])

  return { isMounted, isLeaving, motion, requestClose, dragGesture }
}

type Presence = { isMounted: boolean; isLeaving: boolean; closedBy: 'user' | 'caller' | null }

const shown: Presence = { isMounted: true, isLeaving: false, closedBy: null }
const leaving: Presence = { ...shown, isLeaving: true }
const hidden: Presence = { ...shown, isMounted: false }
