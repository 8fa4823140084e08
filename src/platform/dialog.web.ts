import { backButton } from './back-button.web'
import type { DialogButton, ShowDialog } from './dialog'

export type * from './dialog'

// The browser's own modal dialog keeps the focus inside and lies above everything, sheets too.
export const showDialog: ShowDialog = ({ title, message, buttons, isDismissable = false, onDismiss }) => {
  const id = `dialog-${++shownCount}`
  const dialog = create('dialog', { className: 'app-dialog', role: 'alertdialog' })
  dialog.setAttribute('aria-labelledby', `${id}-title`)

  let chosen: DialogButton | null = null
  function choose(button: DialogButton | null) {
    chosen = button
    dialog.close()
  }

  const isStacked = buttons.length > 2
  const focused = firstFocused(buttons)
  const controls = (isStacked ? cancelLast(buttons) : buttons).map((button) =>
    create('button', {
      textContent: button.text,
      className: button.style ?? 'default',
      autofocus: button === focused,
      onclick: () => choose(button),
    }),
  )

  const content = create('div', { className: 'content' })
  const row = create('div', { className: isStacked ? 'buttons stacked' : 'buttons' })
  row.append(...controls)
  content.append(create('h2', { id: `${id}-title`, textContent: title }))
  if (message) {
    content.append(create('p', { id: `${id}-message`, textContent: message }))
    dialog.setAttribute('aria-describedby', `${id}-message`)
  }
  content.append(row)
  dialog.append(create('style', { textContent: dialogStyles }), content)

  // The second half of a double tap was meant for what opened the dialog.
  let isUnread = true
  content.style.pointerEvents = 'none'
  setTimeout(() => {
    isUnread = false
    content.style.pointerEvents = ''
  }, doubleTapMs)
  dialog.onclick = (event) => {
    if (event.target === dialog && isDismissable && !isUnread) choose(null)
  }
  const cancel = buttons.find(isCancel) ?? null
  const canLeave = isDismissable || cancel !== null
  function leave() {
    if (canLeave) choose(isDismissable ? null : cancel)
  }
  dialog.onkeydown = (event) => {
    if (event.key !== 'Escape') return
    // Left to itself, a browser closes the dialog at the second try whatever we say.
    event.preventDefault()
    if (canLeave) keepReleaseOfEscape()
    leave()
  }
  // The back gesture of a phone's browser.
  dialog.oncancel = (event) => {
    event.preventDefault()
    leave()
  }
  dialog.onclose = () => {
    dialog.remove()
    catchLateTap()
    forgetLayer()
    if (chosen) chosen.onPress?.()
    else onDismiss?.()
  }

  document.body.append(dialog)
  dialog.showModal()
  const forgetLayer = backButton.add({ depth: () => Number(dialog.open), goBack: leave })
}

let shownCount = 0

/** As long as the second half of a slow one may take. */
const doubleTapMs = 400

/** It was meant for the dialog, not for what comes into sight. */
function catchLateTap() {
  const catcher = create('div', {})
  catcher.style.cssText = 'position: fixed; inset: 0; z-index: 10000'
  document.body.append(catcher)
  setTimeout(() => catcher.remove(), doubleTapMs)
}

const isCancel = ({ style }: DialogButton) => style === 'cancel'

const cancelLast = (buttons: readonly DialogButton[]) =>
  buttons.toSorted((one, other) => Number(isCancel(one)) - Number(isCancel(other)))

/** Enter must not destroy anything by itself. */
const firstFocused = (buttons: readonly DialogButton[]) =>
  buttons.some(({ style }) => style === 'destructive')
    ? buttons.find(({ style }) => style !== 'destructive')
    : buttons.findLast((button) => !isCancel(button))

/** The key is still down when the dialog has gone. Whatever lies beneath would take its release for its own. */
export function keepReleaseOfEscape() {
  const keep = (event: KeyboardEvent) => {
    if (event.key === 'Escape') event.stopPropagation()
  }
  window.addEventListener('keyup', keep, { capture: true, once: true })
}

const create = <Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  properties: Partial<HTMLElementTagNameMap[Name]>,
) => Object.assign(document.createElement(name), properties)

export const dialogStyles = `
  .app-dialog { box-sizing: border-box; width: min(320px, 100vw - 40px); padding: 0; color: #F3F2EE; background: #182129;
    border: 1px solid rgba(176, 188, 198, 0.18); border-radius: 20px; overflow-wrap: break-word;
    font: 14px/1.45 -apple-system, BlinkMacSystemFont, "Segoe UI", Roboto, Helvetica, Arial, sans-serif }
  .app-dialog::backdrop { background: rgba(1, 4, 8, 0.7) }
  @media (min-width: 600px) { .app-dialog::backdrop { width: 430px; margin: 0 auto } }
  .app-dialog .content { padding: 22px 20px 14px }
  .app-dialog h2 { margin: 0; font-size: 17px; font-weight: 600; line-height: 1.35 }
  .app-dialog p { margin: 8px 0 0; color: #AAB1B8; white-space: pre-line }
  .app-dialog .buttons { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 4px; margin: 16px -8px 0 }
  .app-dialog .stacked { flex-direction: column; align-items: flex-end }
  .app-dialog button { min-height: 44px; padding: 0 12px; color: #E8BC70; background: none; border: 0;
    border-radius: 13px; font: inherit; font-weight: 600; cursor: pointer }
  .app-dialog button:hover { background: rgba(222, 179, 101, 0.12) }
  .app-dialog button.cancel { color: #AAB1B8 }
  .app-dialog button.destructive { color: #E59A8D }`
