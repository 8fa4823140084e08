import { type KeyboardEvent, useEffect, useImperativeHandle, useLayoutEffect, useRef } from 'react'
import { followHeldButton } from './held-button.web'
import type { SnapListEvents, SnapListProps } from './snap-list'

export type * from './snap-list'

const snapType = 'y mandatory'

// Browsers tell of touches and of scrolling, but not of drags and glides: those are read from both. A mouse's wheel is
// a fling without a finger.
export function SnapList(props: SnapListProps) {
  const { ref, reading, itemHeight, inset, disabled = false, events, children } = props
  const list = useRef<HTMLDivElement>(null)
  useImperativeHandle(ref, () => ({
    scrollTo: (top, isAnimated) =>
      list.current?.scrollTo({ top, behavior: isAnimated ? 'smooth' : 'instant' }),
  }))

  const newestEvents = useRef(events)
  useLayoutEffect(() => {
    newestEvents.current = events
  })
  useEffect(() => (list.current ? follow(list.current, () => newestEvents.current) : undefined), [])

  const snap = { scrollSnapType: snapType, scrollPaddingTop: inset, pointerEvents: 'auto' } as const
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't scroll everywhere
    <div
      ref={list}
      role="group"
      aria-label={reading.label}
      onKeyDown={chooseByKey}
      className="snap-list"
      style={disabled ? { overflowY: 'hidden', pointerEvents: 'none' } : snap}
    >
      <style href="snap-list" precedence="medium">
        {styles}
      </style>
      <div style={{ paddingBlock: inset, '--item-height': `${itemHeight}px` } as object}>{children}</div>
    </div>
  )
}

const stepsByKey = new Map([
  ['ArrowDown', 1],
  ['ArrowUp', -1],
  ['PageDown', 5],
  ['PageUp', -5],
  ['End', Number.POSITIVE_INFINITY],
  ['Home', Number.NEGATIVE_INFINITY],
])

/** Only the chosen item takes the focus, which goes along with the choice. */
function chooseByKey(event: KeyboardEvent) {
  const steps = stepsByKey.get(event.key)
  const chosen = event.target as HTMLElement
  if (!steps || !chosen.parentElement) return
  // Or else the list would scroll by itself, past the choice.
  event.preventDefault()
  const items = [
    ...chosen.parentElement.querySelectorAll<HTMLElement>(':scope > [role=button]:not([aria-disabled=true])'),
  ]
  const next = items.indexOf(chosen) + steps
  const item = items[Math.max(0, Math.min(items.length - 1, next))]
  item?.click()
  item?.focus({ preventScroll: true })
}

const styles = `
  .snap-list { flex: 1 1 0; min-height: 0; overflow-y: auto; overscroll-behavior: contain; scrollbar-width: none }
  .snap-list > div { display: flex; flex-direction: column; align-items: stretch }
  .snap-list > div > * { scroll-snap-align: start; scroll-snap-stop: normal }`

function follow(list: HTMLElement, events: () => SnapListEvents): () => void {
  const ended = new AbortController()
  const passive = { signal: ended.signal, passive: true }
  let isTouched = false
  let isDragged = false

  function touch() {
    isTouched = true
    isDragged = false
    events().touchStart()
  }
  function release() {
    events().dragEnd(list.scrollTop, 1)
    events().momentumBegin()
  }

  list.addEventListener('touchstart', touch, passive)
  list.addEventListener(
    'touchend',
    () => {
      isTouched = false
      if (isDragged) release()
      else events().touchEnd()
    },
    passive,
  )
  list.addEventListener(
    'pointerdown',
    (press) => {
      const start = list.scrollTop
      followHeldButton(press, 'clientY', {
        move(distance) {
          if (!isTouched) {
            touch()
            isDragged = true
            events().dragBegin()
          }
          // Or else the list would jump from item to item.
          list.style.scrollSnapType = 'none'
          list.scrollTop = start + distance
        },
        end() {
          isTouched = false
          events().dragEnd(list.scrollTop, 0)
        },
      })
    },
    passive,
  )
  list.addEventListener(
    'touchcancel',
    () => {
      isTouched = false
      events().abandon()
    },
    passive,
  )
  list.addEventListener(
    'wheel',
    () => {
      events().touchStart()
      events().dragBegin()
      release()
    },
    passive,
  )
  list.addEventListener(
    'scroll',
    () => {
      if (isTouched && !isDragged) {
        isDragged = true
        events().dragBegin()
      }
      events().scroll(list.scrollTop)
    },
    passive,
  )
  list.addEventListener(
    'scrollend',
    () => {
      if (!isTouched) list.style.scrollSnapType = snapType
      events().momentumEnd(list.scrollTop)
    },
    passive,
  )

  const sizes = new ResizeObserver(() => {
    events().measureVisible(list.clientHeight)
    events().measureContent(list.scrollHeight)
  })
  sizes.observe(list)
  if (list.lastElementChild) sizes.observe(list.lastElementChild)

  return () => {
    ended.abort()
    sizes.disconnect()
  }
}
