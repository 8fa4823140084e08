import { Animated, Dimensions, Easing } from 'react-native'
import { animatesNatively } from '../../platform/views/animation'
import { reducedMotion } from '../../platform/views/reduced-motion'

const closingDistance = 108
const closingSpeedPerSecond = 780

/**
 * Where a sheet's panel is and how dark its backdrop. On its way out a sheet takes no drags any more, so it always
 * ends hidden or, when it is opened again, fully shown. Users who want less movement see it fade instead.
 */
export class SheetMotion {
  /** How far the panel is moved down; 0 when it is fully shown. */
  readonly offset = new Animated.Value(hiddenOffset())
  readonly opacity = new Animated.Value(1)
  readonly dim = new Animated.Value(0)
  readonly #lowestDim: number
  #phase: 'hidden' | 'open' | 'closing' = 'hidden'
  #openingFrame = 0

  /** `lowestDim` is what a drag leaves of the backdrop's opacity. */
  constructor(lowestDim: number) {
    this.#lowestDim = lowestDim
  }

  get isOpen() {
    return this.#phase === 'open'
  }

  open() {
    this.halt()
    this.#phase = 'open'
    this.offset.setValue(hiddenOffset())
    this.dim.setValue(0)
    this.#openingFrame = requestAnimationFrame(() => {
      const fades = reducedMotion.isOn()
      this.opacity.setValue(fades ? 0 : 1)
      if (fades) this.offset.setValue(0)
      Animated.parallel([
        fades ? timing(this.opacity, 1, 180) : timing(this.offset, 0, 300, Easing.bezier(0.22, 1, 0.36, 1)),
        timing(this.dim, 1, 220, Easing.out(Easing.quad)),
      ]).start()
    })
  }

  /** Calls `onHidden` unless the sheet is opened again or removed on the way. */
  close(onHidden: () => void) {
    if (!this.isOpen) return
    this.halt()
    this.#phase = 'closing'
    Animated.parallel([
      reducedMotion.isOn()
        ? timing(this.opacity, 0, 180)
        : timing(this.offset, hiddenOffset(), 220, Easing.bezier(0.4, 0, 1, 1)),
      timing(this.dim, 0, 180, Easing.out(Easing.quad)),
    ]).start(({ finished }) => {
      if (!finished) return
      this.#phase = 'hidden'
      onHidden()
    })
  }

  /** Stops everything where it is. */
  halt() {
    cancelAnimationFrame(this.#openingFrame)
    this.offset.stopAnimation()
    this.opacity.stopAnimation()
    this.dim.stopAnimation()
  }

  startDrag() {
    if (this.isOpen) this.halt()
  }

  drag(distance: number) {
    if (!this.isOpen) return
    const offset = Math.max(0, distance)
    const fullFade = Math.max(0.72 * windowHeight(), 420)
    this.offset.setValue(offset)
    this.dim.setValue(Math.max(this.#lowestDim, 1 - offset / fullFade))
  }

  springBack() {
    if (!this.isOpen) return
    this.halt()
    Animated.parallel([
      Animated.spring(this.offset, springToRest),
      timing(this.dim, 1, 160),
      timing(this.opacity, 1, 160),
    ]).start()
  }
}

export const isClosingDrag = (distance: number, speedPerSecond: number) =>
  distance > closingDistance || speedPerSecond > closingSpeedPerSecond

const springToRest = {
  toValue: 0,
  damping: 24,
  stiffness: 260,
  mass: 0.9,
  useNativeDriver: animatesNatively,
}

const windowHeight = () => Dimensions.get('window').height

// The whole panel is below the edge, with some room to spare.
const hiddenOffset = () => windowHeight() + 48

const timing = (
  value: Animated.Value,
  toValue: number,
  duration: number,
  easing?: (share: number) => number,
) => Animated.timing(value, { toValue, duration, easing, useNativeDriver: animatesNatively })
