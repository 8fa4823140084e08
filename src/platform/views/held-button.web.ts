/** Until the mouse has moved this far, its button only presses. */
const slack = 6

type Drag = {
  /** How far the list has to scroll from where it was. */
  move(distance: number): void
  end(): void
}

/** Lets a mouse with its button held do what a finger does. `end` follows only where something moved. */
export function followHeldButton(press: PointerEvent, axis: 'clientX' | 'clientY', { move, end }: Drag) {
  if (press.pointerType !== 'mouse' || press.button !== 0) return
  const held = new AbortController()
  const { signal } = held
  let isMoving = false

  function follow(pointer: PointerEvent) {
    const distance = press[axis] - pointer[axis]
    isMoving ||= Math.abs(distance) >= slack
    if (isMoving) move(distance)
  }
  function release() {
    held.abort()
    if (!isMoving) return
    end()
    keepClick()
  }

  window.addEventListener('pointermove', follow, { signal })
  window.addEventListener('pointerup', release, { signal })
  window.addEventListener('pointercancel', release, { signal })
  // Neither texts nor pictures are taken along.
  for (const type of ['selectstart', 'dragstart']) {
    window.addEventListener(type, (event) => event.preventDefault(), { signal })
  }
}

/** What lies beneath wasn't meant to be pressed. The click, if any, comes at once. */
function keepClick() {
  const kept = new AbortController()
  window.addEventListener('click', (click) => click.stopPropagation(), { capture: true, signal: kept.signal })
  setTimeout(() => kept.abort())
}
