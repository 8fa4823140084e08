import { createContext, type FocusEvent, type RefObject, use, useEffect, useRef } from 'react'
import { type TextProps, View } from 'react-native'
import type { PageProps } from './page'

export type * from './page'

// A page that opens without taking the focus is silent, and the next Tab begins elsewhere.

const PageContext = createContext<{ view: RefObject<HTMLElement | null>; isInFront: boolean } | null>(null)

const appName = document.title

/** In front again, it gives the focus back to what opened the page above it. */
export function Page(props: PageProps) {
  const isInFront = (use(PageContext)?.isInFront ?? true) && props.isInFront
  const view = useRef<HTMLElement>(null)
  const opener = useRef<HTMLElement>(null)

  useEffect(() => {
    if (isInFront) opener.current?.focus({ preventScroll: true })
  }, [isInFront])

  const focus = {
    onFocus({ currentTarget, target }: FocusEvent<HTMLElement>) {
      // Sheets tell of theirs too, and lie elsewhere.
      if (currentTarget.contains(target)) opener.current = target
    },
    onBlur({ currentTarget, relatedTarget: next }: FocusEvent<HTMLElement>) {
      // What opens another page now isn't on this one.
      if (isInFront && next && !currentTarget.contains(next) && !isInDialog(next)) opener.current = null
    },
  }
  return (
    <PageContext value={{ view, isInFront }}>
      <View {...props} {...(focus as object)} ref={view as RefObject<never>} />
    </PageContext>
  )
}

/** The window's title says it too, and it takes the focus unless something on the page has it already. */
export function usePageTitle(title: string): TextProps {
  const { view, isInFront = false } = use(PageContext) ?? {}
  const heading = useRef<HTMLElement>(null)

  useEffect(() => {
    if (!isInFront || title === '') return
    document.title = `${title} · ${appName}`

    function takeFocus() {
      const { activeElement } = document
      const isTaken = view?.current?.contains(activeElement) || isInDialog(activeElement)
      if (!isTaken) heading.current?.focus({ preventScroll: true })
    }
    // First comes what the page gives the focus back to.
    queueMicrotask(takeFocus)
    // The sheet that opened the page may still be on its way out.
    const sheets = new MutationObserver((changes) => {
      const isGone = changes.some(({ removedNodes }) => removedNodes.length > 0)
      if (isGone && document.activeElement === document.body) takeFocus()
    })
    sheets.observe(document.body, { childList: true })
    return () => sheets.disconnect()
  }, [view, isInFront, title])

  return { role: 'heading', 'aria-level': 1, tabIndex: -1, ref: heading } as object
}

const isInDialog = (element: Element | null) => Boolean(element?.closest('dialog, [role=dialog]'))
