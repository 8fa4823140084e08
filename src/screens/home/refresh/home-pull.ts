// Pulling the list down where the phone has no control of its own for it: the list follows the finger, stays a little
// lower while it is read anew, and springs back.

import { Animated, PanResponder } from 'react-native'
import { animatesNatively } from '../../../platform/views/animation'
import { scaled } from '../home-scale'
import {
  HOME_REFRESH_TRIGGER_DISTANCE,
  homeRefreshPullDistance,
  shouldStartHomeRefresh,
} from './home-refresh'

/** How far down the list waits while it is read anew. */
const settleDistance = scaled(48)

export type HomePull = ReturnType<typeof createHomePull>

export function createHomePull(refresh: () => Promise<void>) {
  const offset = new Animated.Value(0)
  /** Where the list begins on an unscrolled page. */
  let listTop = 0
  let scrollOffset = 0
  let startedAtTop = false
  let refreshing = false

  const springBack = () =>
    Animated.spring(offset, {
      toValue: 0,
      speed: 20,
      bounciness: 0,
      useNativeDriver: animatesNatively,
    }).start()

  function settleAndRefresh() {
    refreshing = true
    Animated.timing(offset, {
      toValue: settleDistance,
      duration: 140,
      useNativeDriver: animatesNatively,
    }).start()
    void refresh().finally(() => {
      refreshing = false
      springBack()
    })
  }

  const { panHandlers } = PanResponder.create({
    onStartShouldSetPanResponderCapture({ nativeEvent }) {
      startedAtTop = scrollOffset <= 0 && nativeEvent.pageY >= listTop
      return false
    },
    onMoveShouldSetPanResponderCapture: (_event, { dx, dy }) =>
      shouldStartHomeRefresh({ startedAtTop, refreshing, dx, dy }),
    onPanResponderMove: (_event, { dy }) => offset.setValue(homeRefreshPullDistance(dy)),
    onPanResponderRelease(_event, { dy }) {
      if (homeRefreshPullDistance(dy) >= HOME_REFRESH_TRIGGER_DISTANCE) settleAndRefresh()
      else springBack()
    },
    onPanResponderTerminate: springBack,
    onPanResponderTerminationRequest: () => false,
  })

  return {
    panHandlers,
    /** The list is pulled down by so much. */
    offset,
    /** For the spinner above the list. */
    spinnerOpacity: offset.interpolate({
      inputRange: [0, settleDistance],
      outputRange: [0, 1],
      extrapolate: 'clamp',
    }),
    placeList(top: number) {
      listTop = top
    },
    scroll(offset: number) {
      scrollOffset = Math.max(0, offset)
    },
  }
}
