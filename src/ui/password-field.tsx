/*
 * A password input with an eye button at its end that switches between hidden and readable text.
 * Whether it is readable is the field's own state; the text itself is handled through the props
 * passed on to Field.
 */
import { EyeIcon } from 'phosphor-react-native/src/icons/Eye'
import { EyeSlashIcon } from 'phosphor-react-native/src/icons/EyeSlash'
import { LockIcon } from 'phosphor-react-native/src/icons/Lock'
import { type Ref, useEffect, useState } from 'react'
import type { TextInput, TextInputProps } from 'react-native'
import { useTx } from '../i18n'
import { appState } from '../platform/app-state'
import { IconButton } from './buttons'
import { Field } from './field'

/**
 * These props are spread after the keyboard defaults, so they can replace `returnKeyType`, but
 * before `secureTextEntry`, which they can't.
 */
type PasswordFieldProps = TextInputProps & { label: string; inputRef?: Ref<TextInput>; error?: string }

/** Hidden until the user asks to see it, and again once the app leaves the front. */
export function PasswordField(props: PasswordFieldProps) {
  const t = useTx()
  const [isShown, setIsShown] = useState(false)
  // Subscribes once and unsubscribes on unmount. Coming back to the app doesn't reveal the text
  // again.
  useEffect(() => appState.subscribe((phase) => phase !== 'active' && setIsShown(false)), [])

  return (
    <Field
      returnKeyType="done"
      autoCapitalize="none"
      autoCorrect={false}
      {...props}
      secureTextEntry={!isShown}
      icon={LockIcon}
      end={
        <IconButton
          icon={isShown ? EyeSlashIcon : EyeIcon}
          variant="plain"
          size={20}
          diameter={44}
          aria-label={`${props.label} · ${t(isShown ? 'espTouch.hidePassword' : 'espTouch.showPassword')}`}
          disabled={props.editable === false}
          onPress={() => setIsShown(!isShown)}
        />
      }
    />
  )
}
