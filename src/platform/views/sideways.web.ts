// Fingers push a list sideways. With a mouse it follows the held button and the wheel.

import { followHeldButton } from './held-button.web'

document.addEventListener('pointerdown', (press) => {
  const list = press.pointerType === 'mouse' ? listAround(press.target) : null
  if (list) followButton(list, press)
})

// Only above such a list does a browser have to wait for what becomes of the wheel.
const listsWithWheel = new WeakSet<HTMLElement>()
document.addEventListener('pointerover', ({ pointerType, target }) => {
  const list = pointerType === 'mouse' ? listAround(target) : null
  if (!list || listsWithWheel.has(list)) return
  listsWithWheel.add(list)
  list.addEventListener('wheel', (event) => followWheel(list, event), { passive: false })
})

function listAround(target: EventTarget | null): HTMLElement | null {
  let element = target instanceof Element ? target : null
  // A field or slider in it follows the mouse itself.
  if (element?.matches('input, textarea')) return null
  while (element && !isSideways(element)) element = element.parentElement
  return element instanceof HTMLElement ? element : null
}

const isSideways = (element: Element) =>
  getComputedStyle(element).overflowX === 'auto' && element.scrollWidth > element.clientWidth

function followButton(list: HTMLElement, press: PointerEvent) {
  // The last page may still be on its way.
  list.style.scrollSnapType = ''
  const start = list.scrollLeft
  const pageWise = isPageWise(list)
  followHeldButton(press, 'clientX', {
    move(distance) {
      list.style.scrollSnapType = 'none'
      list.scrollLeft = start + distance
    },
    end() {
      const way = Math.sign(list.scrollLeft - start)
      if (pageWise && way !== 0) turnPage(list, way)
      else list.style.scrollSnapType = ''
    },
  })
}

/** Beyond its ends, and once the page itself is on the move, the wheel goes on turning the page. */
function followWheel(list: HTMLElement, event: WheelEvent) {
  const { deltaX, deltaY, cancelable, shiftKey, ctrlKey } = event
  // Touch pads push sideways by themselves, and tell of small steps.
  const isWheel = deltaX === 0 && Math.abs(deltaY) >= 40
  if (!isWheel || !cancelable || shiftKey || ctrlKey) return
  const room = deltaY > 0 ? list.scrollWidth - list.clientWidth - list.scrollLeft : list.scrollLeft
  if (room < 1) return
  event.preventDefault()
  if (isPageWise(list)) turnPage(list, Math.sign(deltaY))
  else list.scrollBy({ left: deltaY, behavior: 'smooth' })
}

const isPageWise = (list: HTMLElement) => getComputedStyle(list).scrollSnapType.includes('mandatory')

/** To the next beginning of a page in that direction. */
function turnPage(list: HTMLElement, direction: number) {
  const pages = [...(list.firstElementChild?.children ?? [])].map((page) => (page as HTMLElement).offsetLeft)
  const here = list.scrollLeft
  const next = direction > 0 ? pages.find((place) => place > here) : pages.findLast((place) => place < here)
  const left = next ?? here
  const end = () => {
    if (Math.abs(list.scrollLeft - left) > 1) return
    list.style.scrollSnapType = ''
    list.removeEventListener('scrollend', end)
  }
  list.addEventListener('scrollend', end)
  // React Native puts a `scrollTo` of its own in place of the browser's.
  list.scroll({ left, behavior: 'smooth' })
}
