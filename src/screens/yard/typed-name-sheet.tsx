/*
 * Wraps a confirm sheet in a text field and allows the confirmation only once the right name is
 * typed. The typed text lives here and is cleared whenever the sheet is hidden, so each opening
 * starts blank.
 */
import { type ComponentProps, useEffect, useRef, useState } from 'react'
import { Keyboard, type TextInput } from 'react-native'
import { useTx } from '../../i18n'
import { ConfirmSheet, Field } from '../../ui'
import { isTypedName } from '../typed-name'

type TypedNameSheetProps = Omit<ComponentProps<typeof ConfirmSheet>, 'canConfirm'> & {
  label: string
  /** What has to be typed. */
  name: string
  /** The keyboard comes up by itself. */
  asksAtOnce?: boolean
}

/** The keyboard waits until the sheet stands. */
const openingMs = 320

/** For what would be bad to do by mistake: it asks for the garden's name. */
export function TypedNameSheet(props: TypedNameSheetProps) {
  // onConfirm and onClose are taken out because both are wrapped below; the rest goes to the sheet
  // unchanged, visible and isRunning included.
  const { label, name, asksAtOnce = false, onConfirm, onClose, children, ...sheet } = props
  const { visible, isRunning } = sheet
  const t = useTx()
  const [typed, setTyped] = useState('')
  const input = useRef<TextInput>(null)
  const isRight = isTypedName(typed, name)

  useEffect(() => {
    if (!visible) return setTyped('')
    if (!asksAtOnce) return
    const timer = setTimeout(() => input.current?.focus(), openingMs)
    // Closing the sheet within the 320 ms cancels the focus, so the keyboard doesn't come up for a
    // sheet that has gone.
    return () => clearTimeout(timer)
  }, [visible, asksAtOnce])

  function confirm() {
    Keyboard.dismiss()
    // The keyboard's done key also lands here, without passing the sheet's button. The name and
    // the running state are therefore checked again.
    if (isRight && !isRunning) onConfirm()
  }
  function close() {
    Keyboard.dismiss()
    onClose()
  }

  return (
    <ConfirmSheet {...sheet} canConfirm={isRight} onConfirm={confirm} onClose={close}>
      {children}
      <Field
        inputRef={input}
        label={label}
        placeholder={name}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="done"
        submitBehavior="submit"
        editable={!isRunning}
        value={typed}
        onChangeText={setTyped}
        onSubmitEditing={confirm}
        error={typed !== '' && !isRight ? t('yards.nameMismatch') : undefined}
      />
    </ConfirmSheet>
  )
}
