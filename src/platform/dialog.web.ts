import type { DialogButton, ShowDialog } from './dialog'

export type * from './dialog'

// The browser's own modal dialog keeps the focus inside and lies above everything, sheets too.
export const showDialog: ShowDialog = ({ title, message, buttons, isDismissable = false, onDismiss }) => {
  const dialog = document.createElement('dialog')
  dialog.className = 'app-dialog'
  dialog.setAttribute('role', 'alertdialog')

  const heading = element('h2', title)
  heading.id = `dialog-title-${++shownCount}`
  dialog.setAttribute('aria-labelledby', heading.id)
  dialog.append(styles(), heading)
  if (message) {
    const text = element('p', message)
    text.id = `dialog-text-${shownCount}`
    dialog.setAttribute('aria-describedby', text.id)
    dialog.append(text)
  }

  let chosen: DialogButton | null = null
  const row = document.createElement('div')
  for (const button of buttons) {
    const control = element('button', button.text)
    control.className = button.style ?? 'default'
    control.addEventListener('click', () => {
      chosen = button
      dialog.close()
    })
    row.append(control)
  }
  dialog.append(row)

  // Escape closes a dialog twice pressed even when this event is cancelled, so it is stopped at the key.
  dialog.addEventListener('keydown', (event) => {
    if (event.key === 'Escape' && !isDismissable) event.preventDefault()
  })
  dialog.addEventListener('click', (event) => {
    if (event.target === dialog && isDismissable) dialog.close()
  })
  dialog.addEventListener('close', () => {
    dialog.remove()
    if (chosen) chosen.onPress?.()
    else onDismiss?.()
  })

  document.body.append(dialog)
  dialog.showModal()
}

let shownCount = 0

function element<Name extends keyof HTMLElementTagNameMap>(name: Name, text: string) {
  const created = document.createElement(name)
  created.textContent = text
  return created
}

const styles = () =>
  element(
    'style',
    `.app-dialog { box-sizing: border-box; width: min(320px, calc(100vw - 40px)); padding: 20px; color: #F3F2EE;
      background: #182129; border: 1px solid rgba(176, 188, 198, 0.18); border-radius: 18px; font: 14px/1.45 system-ui, sans-serif }
    .app-dialog::backdrop { background: rgba(0, 0, 0, 0.6) }
    .app-dialog h2 { margin: 0; font-size: 17px; line-height: 1.35 }
    .app-dialog p { margin: 8px 0 0; color: #AAB1B8; white-space: pre-line }
    .app-dialog div { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 18px }
    .app-dialog button { min-height: 44px; padding: 0 16px; color: #DEB365; background: none; border: 0;
      border-radius: 13px; font: inherit; font-weight: 600; cursor: pointer }
    .app-dialog button:hover { background: rgba(222, 179, 101, 0.12) }
    .app-dialog button:focus-visible { outline: 2px solid #E8BC70 }
    .app-dialog button.cancel { color: #AAB1B8 }
    .app-dialog button.destructive { color: #E59A8D }`,
  )
