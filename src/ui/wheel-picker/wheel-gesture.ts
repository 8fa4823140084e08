// Follows the finger on one wheel, and tells on which item it comes to rest. A phone reports a fling in several ways and
// sometimes forgets its end, so the first of two signs counts: the list's own word, or a moment without movement.

export type WheelSetup = {
  itemHeight: number
  /** Ascending where there is a minimum. */
  values: readonly number[]
  value: number
  /** Smaller items can't be chosen. */
  minimumValue?: number
  /** Reports each item that passes, not only the one at rest. */
  followsMovement?: boolean
}

export type WheelOutputs = {
  onChange(value: number): void
  /** True from the first touch until the wheel rests. */
  onActiveChange(isActive: boolean): void
  scrollTo(offset: number, isAnimated: boolean): void
}

const settleDelayMs = 180
const restingSpeed = 0.01

export class WheelGesture {
  #setup: WheelSetup
  #outputs: WheelOutputs
  #isActive = false
  #isTouching = false
  #isDragging = false
  /** Let go with speed: the list will glide. */
  #isReleased = false
  #isGliding = false
  #offset: number
  #settleTimer: ReturnType<typeof setTimeout> | null = null
  /** The height of the visible part, and of all items with the room around them. */
  #measured = { visible: 0, content: 0 }

  constructor(setup: WheelSetup, outputs: WheelOutputs) {
    this.#setup = setup
    this.#outputs = outputs
    this.#offset = this.restingOffset
  }

  /** Where the value stands in the middle. */
  get restingOffset(): number {
    const { values, value, itemHeight } = this.#setup
    return Math.max(0, values.indexOf(value)) * itemHeight
  }

  /** Drawing the same wheel again leaves a moving one alone; with anything else it goes to its new value. */
  update(setup: WheelSetup, outputs: WheelOutputs) {
    this.#outputs = outputs
    const isSame = isSameWheel(setup, this.#setup)
    this.#setup = setup
    if (isSame) return
    this.abandon()
    this.#align()
  }

  measureVisible(height: number) {
    this.#measured.visible = height
    this.#align()
  }

  measureContent(height: number) {
    this.#measured.content = height
    this.#align()
  }

  touchStart() {
    this.#begin({ isDragging: false })
  }

  dragBegin() {
    this.#begin({ isDragging: true })
  }

  scroll(offset: number) {
    if (!this.#isActive || !(this.#isDragging || this.#isGliding)) return
    this.#offset = offset
    if (this.#setup.followsMovement) this.#report(this.#itemAt(offset).index)
    if (this.#isGliding) this.#settleSoon()
  }

  dragEnd(offset: number, speed: number) {
    if (!this.#isActive || !this.#isDragging) return
    this.#offset = offset
    this.#isTouching = false
    this.#isDragging = false
    if (Math.abs(speed) < restingSpeed) return this.#settle(offset)
    this.#isReleased = true
    this.#settleSoon()
  }

  momentumBegin() {
    if (!this.#isActive || this.#isHeld) return
    this.#isReleased = false
    this.#isGliding = true
    this.#outputs.onActiveChange(true)
    this.#settleSoon()
  }

  momentumEnd(offset: number) {
    if (!this.#isHeld && (this.#isGliding || this.#isReleased)) this.#settle(offset)
  }

  touchEnd() {
    this.#isTouching = false
    if (!this.#isDragging && !this.#isReleased && !this.#isGliding) this.abandon()
  }

  /** Also for a touch that the system took away. */
  abandon() {
    this.#cancelTimer()
    this.#isActive = false
    this.#isTouching = false
    this.#isDragging = false
    this.#isReleased = false
    this.#isGliding = false
    this.#outputs.onActiveChange(false)
  }

  tap(index: number) {
    if (index < this.minimumIndex) return
    this.abandon()
    this.#offset = index * this.#setup.itemHeight
    this.#report(index)
    this.#outputs.scrollTo(this.#offset, true)
  }

  get minimumIndex(): number {
    const { values, minimumValue } = this.#setup
    return minimumValue === undefined
      ? 0
      : Math.max(
          0,
          values.findIndex((value) => value >= minimumValue),
        )
  }

  get #isHeld() {
    return this.#isTouching || this.#isDragging
  }

  #begin({ isDragging }: { isDragging: boolean }) {
    this.#cancelTimer()
    this.#isActive = true
    this.#isTouching = true
    this.#isDragging = isDragging
    this.#isReleased = false
    this.#isGliding = false
    this.#outputs.onActiveChange(true)
  }

  #align() {
    const { values, itemHeight } = this.#setup
    const { visible, content } = this.#measured
    // The room above and below the items makes up for the visible rows but one.
    const fullHeight = values.length * itemHeight + visible - itemHeight
    if (this.#isActive || visible <= 0 || content < fullHeight - 0.5) return
    this.#offset = this.restingOffset
    this.#outputs.scrollTo(this.#offset, false)
  }

  #settleSoon() {
    this.#cancelTimer()
    if (this.#isHeld) return
    this.#settleTimer = setTimeout(() => this.#settle(this.#offset), settleDelayMs)
  }

  #cancelTimer() {
    if (this.#settleTimer) clearTimeout(this.#settleTimer)
    this.#settleTimer = null
  }

  #settle(offset: number) {
    if (!this.#isActive) return
    const { index, rawIndex } = this.#itemAt(offset)
    this.abandon()
    if (index !== rawIndex) {
      this.#offset = index * this.#setup.itemHeight
      this.#outputs.scrollTo(this.#offset, true)
    }
    this.#report(index)
  }

  /** The nearest item that can be chosen. */
  #itemAt(offset: number) {
    const { values, itemHeight } = this.#setup
    const rawIndex = Math.round(offset / itemHeight)
    return { rawIndex, index: Math.min(values.length - 1, Math.max(this.minimumIndex, rawIndex)) }
  }

  /** What the wheel itself reports is no news to it when its owner passes it back. */
  #report(index: number) {
    const value = this.#setup.values[index]
    if (value === undefined || value === this.#setup.value) return
    this.#setup = { ...this.#setup, value }
    this.#outputs.onChange(value)
  }
}

const isSameWheel = (a: WheelSetup, b: WheelSetup) =>
  a.itemHeight === b.itemHeight &&
  a.value === b.value &&
  a.minimumValue === b.minimumValue &&
  a.values.length === b.values.length &&
  a.values.every((value, index) => value === b.values[index])
