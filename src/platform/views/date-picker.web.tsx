import { type FormEvent, useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import { backButton } from '../back-button.web'
import { dialogStyles, keepReleaseOfEscape } from '../dialog.web'
import type { DatePickerProps } from './date-picker'

export type * from './date-picker'

export function DatePicker({
  date,
  minimumDate,
  title,
  confirmLabel,
  cancelLabel,
  onConfirm,
  onCancel,
}: DatePickerProps) {
  const dialog = useRef<HTMLDialogElement>(null)
  const titleId = useId()
  const [chosen, setChosen] = useState(() => textOf(date))

  const goBack = useEffectEvent(onCancel)
  useEffect(() => {
    dialog.current?.showModal()
    return backButton.add({ depth: () => 1, goBack: () => goBack() })
  }, [])

  // The browser has checked the date against the earliest one.
  function confirm(event: FormEvent) {
    event.preventDefault()
    onConfirm(dateOf(chosen))
  }

  return (
    <dialog
      ref={dialog}
      className="app-dialog"
      aria-labelledby={titleId}
      onCancel={onCancel}
      onKeyDown={({ key }) => {
        if (key === 'Escape') keepReleaseOfEscape()
      }}
    >
      <style href="app-date-picker" precedence="medium">
        {dialogStyles + styles}
      </style>
      <form className="content" onSubmit={confirm}>
        <h2 id={titleId}>{title}</h2>
        <input
          type="date"
          aria-labelledby={titleId}
          required
          value={chosen}
          min={minimumDate && textOf(minimumDate)}
          onChange={(event) => setChosen(event.target.value)}
        />
        <div className="buttons">
          <button type="button" className="cancel" onClick={onCancel}>
            {cancelLabel}
          </button>
          <button type="submit">{confirmLabel}</button>
        </div>
      </form>
    </dialog>
  )
}

/** Year, month and day of the user's own calendar. */
function textOf(date: Date): string {
  const parts = [date.getFullYear(), date.getMonth() + 1, date.getDate()]
  return parts.map((part, index) => String(part).padStart(index === 0 ? 4 : 2, '0')).join('-')
}

// At noon no change of the clocks can move it into the day before.
const dateOf = (text: string) => new Date(`${text}T12:00`)

const styles = `
  .app-dialog input[type="date"] { box-sizing: border-box; width: 100%; min-height: 48px; margin-top: 14px; padding: 0 12px;
    color: inherit; color-scheme: dark; background: #0E161D; border: 1px solid rgba(176, 188, 198, 0.18);
    border-radius: 13px; font: inherit; font-size: 16px }
`
