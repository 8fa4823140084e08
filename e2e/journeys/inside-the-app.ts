// Runs within the page, and finds through React what nobody can see from outside.

type Side = 'top' | 'bottom' | 'left' | 'right'

type Fiber = {
  memoizedProps?: {
    navigation?: { getState(): { routes: { name: string; params?: object }[] }; reset(state: object): void }
    route?: object
    maxFontSizeMultiplier?: number
    hitSlop?: number | Partial<Record<Side, number>> | null
  }
  type: unknown
  /** At the top: what is drawn now. */
  stateNode: { current: Fiber } | null
  child: Fiber | null
  sibling: Fiber | null
  return: Fiber | null
}

/** Puts a screen above the tabs, in place of all others. Gives the parameters of the one that was on top. */
export function openScreen([name, params]: [name: string, params: object | undefined]) {
  for (const text of document.querySelectorAll<HTMLElement>('[dir=auto]')) text.dataset.isOld = 'true'
  const root = document.getElementById('root') as unknown as Record<string, Fiber>
  const top = root[Object.keys(root).find((key) => key.startsWith('__reactContainer')) ?? '']
  const waiting: (Fiber | null | undefined)[] = [top?.stateNode?.current]
  while (waiting.length > 0) {
    const fiber = waiting.pop()
    if (!fiber) continue
    const { navigation, route } = fiber.memoizedProps ?? {}
    if (navigation && route) {
      const { routes } = navigation.getState()
      const below = name === 'Tabs' ? [] : routes.slice(0, 1)
      navigation.reset({ index: below.length, routes: [...below, { name, params }] })
      return routes.at(-1)?.params
    }
    waiting.push(fiber.sibling, fiber.child)
  }
  throw new Error('nothing can be opened yet')
}

/** Whether the screen that was opened last is drawn, and says the same for a while. */
export async function isAtRest() {
  const read = () =>
    [...document.querySelectorAll<HTMLElement>('[dir=auto]:not([data-is-old])')]
      .filter((text) => text.checkVisibility({ visibilityProperty: true }))
      .map((text) => text.textContent)
      .join()
  const before = read()
  await new Promise((resolve) => setTimeout(resolve, 200))
  return before !== '' && before === read()
}

/**
 * Texts and controls that stand outside of the screen, or beyond the edge of the card that holds them. And words that break in
 * their middle.
 */
export function findCutOffParts(enlargedBy: number): string[] {
  // What is typed into a field may be longer than it.
  const kinds = ':is(#root, [role=dialog]) :is([dir=auto]:not(input), [role=button], [role=radio])'
  const parts = [...document.querySelectorAll<HTMLElement>(kinds)].filter((part) =>
    part.checkVisibility({ visibilityProperty: true, opacityProperty: true }),
  )
  for (const part of parts) limitSize(part)
  return [
    ...parts.filter(isCutOff).map((part) => part.ariaLabel ?? part.textContent ?? ''),
    ...parts.filter((part) => part.dir === 'auto').flatMap(findBrokenWords),
  ]

  /** Browsers know nothing of the limit that some texts set to their growth. */
  function limitSize(text: HTMLElement) {
    const key = Object.keys(text).find((each) => each.startsWith('__reactFiber')) ?? ''
    let fiber: Fiber | null = (text as unknown as Record<string, Fiber>)[key]?.return ?? null
    while (fiber && typeof fiber.type !== 'string') {
      const limit = fiber.memoizedProps?.maxFontSizeMultiplier
      if (limit && limit < enlargedBy && !text.dataset.limited) {
        const { fontSize, lineHeight } = getComputedStyle(text)
        text.dataset.limited = 'true'
        text.style.fontSize = `${(Number.parseFloat(fontSize) / enlargedBy) * limit}px`
        text.style.lineHeight = `${(Number.parseFloat(lineHeight) / enlargedBy) * limit}px`
      }
      fiber = fiber.return
    }
  }

  /** Words of which one part stands on a line and the rest on the next. */
  function findBrokenWords(text: HTMLElement) {
    const broken: string[] = []
    // Addresses may break anywhere.
    if (text.textContent?.includes('@')) return broken
    for (const piece of text.childNodes) {
      if (piece.nodeType !== Node.TEXT_NODE) continue
      for (const { 0: word, index } of (piece.nodeValue ?? '').matchAll(/[\p{Script=Latin}\d]+/gu)) {
        const letters = document.createRange()
        letters.setStart(piece, index)
        letters.setEnd(piece, index + word.length)
        const lines = new Set([...letters.getClientRects()].map(({ top }) => Math.round(top)))
        if (lines.size > 1) broken.push(`broken: ${word} (${text.textContent})`)
      }
    }
    return broken
  }

  function isCutOff(text: HTMLElement) {
    const { left, right, top, bottom } = text.getBoundingClientRect()
    // Names may end in an ellipsis; a word that is wider than its place may not run out of it.
    const isShortened = getComputedStyle(text).textOverflow === 'ellipsis'
    if (!isShortened && text.scrollWidth > text.clientWidth + 1) return true
    for (let frame = text.parentElement; frame && frame.id !== 'root'; frame = frame.parentElement) {
      const { overflowX, overflowY, zIndex } = getComputedStyle(frame)
      // The rest can be scrolled to. A tab that isn't chosen lies behind the others.
      if (overflowX === 'auto' || zIndex === '-1') return false
      if (overflowY === 'hidden') {
        const edge = frame.getBoundingClientRect()
        if (left < edge.left - 2 || right > edge.right + 2 || bottom > edge.bottom + 2 || top < edge.top - 2)
          return true
      }
      if (overflowY === 'auto') break
    }
    return left < -1 || right > innerWidth + 1
  }
}

/**
 * Controls without a name, with the same one as another, inside another one, or too small for a thumb. And a page of which a
 * screen reader says nothing when it opens.
 */
export function findUnclearControls(): string[] {
  const kinds = '[role=button], [role=checkbox], [role=radio], [role=switch], [role=tab], input, textarea'
  const sheet = document.querySelector('[role=dialog]')
  const controls = [...(sheet ?? document).querySelectorAll<HTMLElement>(kinds)].filter(isShown)
  const names = controls.map((control) => control.ariaLabel ?? control.textContent ?? '')
  const isSilent = document.activeElement === document.body
  const unclear = controls.flatMap((control, place) => {
    const name = names[place] ?? ''
    const isLikeAnother = controls.some(
      (other, otherPlace) => otherPlace < place && other.role === control.role && names[otherPlace] === name,
    )
    return [
      !name.trim() && `no name: ${control.parentElement?.textContent}`,
      isLikeAnother && `twice: ${name}`,
      control.parentElement?.closest(kinds) && `inside another: ${name}`,
      isTooSmall(control) && `too small: ${name}`,
    ].filter((complaint) => typeof complaint === 'string')
  })
  return isSilent ? ['silent: nothing has the focus', ...unclear] : unclear

  function isShown(control: HTMLElement) {
    if (!control.checkVisibility({ visibilityProperty: true })) return false
    for (let frame: HTMLElement | null = control; frame; frame = frame.parentElement) {
      // A tab that isn't chosen lies behind the others.
      if (frame.ariaHidden === 'true' || getComputedStyle(frame).zIndex === '-1') return false
    }
    return true
  }

  function isTooSmall(control: HTMLElement) {
    // All of a card takes the touches for its name. Sliders are lower, and as wide as there is room.
    if (control.dir === 'auto' || control.matches('[type=range]')) return false
    const around = touchesAround(control)
    const { left, right, top, bottom } = control.getBoundingClientRect()
    let [highest, lowest] = [top - around.top, bottom + around.bottom]
    for (let frame = control.parentElement; frame; frame = frame.parentElement) {
      if (frame.scrollHeight > frame.clientHeight + 1) break
      if (getComputedStyle(frame).overflowY === 'visible') continue
      const edge = frame.getBoundingClientRect()
      highest = Math.max(highest, edge.top)
      lowest = Math.min(lowest, edge.bottom)
    }
    // Seven days in a row leave a little less than 44 to each.
    return Math.min(right - left + around.left + around.right, lowest - highest) < 43.5
  }

  /** Phones take touches beside a control, too. */
  function touchesAround(control: HTMLElement): Record<Side, number> {
    const key = Object.keys(control).find((each) => each.startsWith('__reactFiber')) ?? ''
    let fiber: Fiber | null = (control as unknown as Record<string, Fiber>)[key]?.return ?? null
    while (fiber && typeof fiber.type !== 'string') {
      const slop = fiber.memoizedProps?.hitSlop
      if (typeof slop === 'number') return { top: slop, bottom: slop, left: slop, right: slop }
      if (slop) return { top: 0, bottom: 0, left: 0, right: 0, ...slop }
      fiber = fiber.return
    }
    return { top: 0, bottom: 0, left: 0, right: 0 }
  }
}
