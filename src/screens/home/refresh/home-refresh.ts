// When pulling the list down reads everything anew, where the phone has no control of its own for it.

/** A list let go from here on is read anew. */
export const HOME_REFRESH_TRIGGER_DISTANCE = 64

/** The list follows the finger less than half the way, and only so far. */
export const homeRefreshPullDistance = (dy: number): number => Math.min(104, Math.max(0, dy * 0.46))

export const shouldStartHomeRefresh = (drag: {
  /** The touch began on the list, with nothing scrolled away above it. */
  startedAtTop: boolean
  refreshing: boolean
  dx: number
  dy: number
}): boolean => drag.startedAtTop && !drag.refreshing && drag.dy > 6 && Math.abs(drag.dy) > Math.abs(drag.dx)

export const usesNativeHomeRefresh = (platform: string): boolean => platform === 'android'
