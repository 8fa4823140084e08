import {
  type ReactNode,
  type Ref,
  type RefObject,
  useEffect,
  useId,
  useImperativeHandle,
  useRef,
} from 'react'
import { StyleSheet, TextInput, type TextInputProps, View } from 'react-native'
import type { Icon } from './icons'
import { SpokenText } from './spoken-text'
import { Text } from './text'
import { darkColors, radii } from './theme'

type FieldProps = TextInputProps & {
  label: string
  /** Screen readers still say it: for a search, whose placeholder tells as much. */
  hidesLabel?: boolean
  inputRef?: Ref<TextInput>
  error?: string
  /** Before the text. */
  icon?: Icon
  /** A round button 44 wide after the text. */
  end?: ReactNode
}

export function Field(props: FieldProps) {
  const { label, hidesLabel = false, inputRef, error, icon: FieldIcon, end, style, ...input } = props
  const errorId = useId()
  const ownRef = useRef<TextInput>(null)
  useImperativeHandle(inputRef, () => ownRef.current as TextInput)
  useComplaintInSight(ownRef, input.value, error)
  // Browsers tie the message to the input by its id, phones read it as the input's hint.
  const complaint = error
    ? { accessibilityHint: error, 'aria-invalid': true, 'aria-describedby': errorId }
    : undefined

  return (
    <View style={styles.field}>
      {!hidesLabel && (
        // The input says it.
        <Text kind="label" isStrong aria-hidden>
          {label}
        </Text>
      )}
      {/* The text runs between both, so that the whole box takes touches and the focus ring. */}
      <View>
        <TextInput
          ref={ownRef}
          aria-label={label}
          placeholderTextColor={darkColors.muted}
          selectionColor={darkColors.amber}
          {...input}
          {...complaint}
          style={[
            styles.input,
            FieldIcon && styles.afterIcon,
            end ? styles.beforeEnd : null,
            error ? styles.refused : null,
            style,
          ]}
        />
        {FieldIcon && (
          <View style={styles.icon}>
            <FieldIcon size={20} color={darkColors.muted} />
          </View>
        )}
        {end ? <View style={styles.end}>{end}</View> : null}
      </View>
      {error ? (
        <SpokenText kind="label" color="danger" role="alert" id={errorId}>
          {error}
        </SpokenText>
      ) : null}
    </View>
  )
}

/** A complaint that didn't come by typing answers a button, which may stand far below the field or its keyboard. */
function useComplaintInSight(input: RefObject<TextInput | null>, value?: string, error?: string) {
  const before = useRef({ value, error })
  useEffect(() => {
    const { value: lastValue, error: lastError } = before.current
    before.current = { value, error }
    if (!error || lastError || value !== lastValue) return
    // What has the focus already isn't scrolled to.
    input.current?.blur()
    input.current?.focus()
  }, [input, value, error])
}

const styles = StyleSheet.create({
  field: { gap: 8 },
  input: {
    minHeight: 49,
    paddingVertical: 0,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderColor: 'transparent',
    borderRadius: radii.md,
    fontSize: 15,
    color: darkColors.text,
    backgroundColor: darkColors.input,
  },
  afterIcon: { paddingLeft: 44 },
  beforeEnd: { paddingRight: 48 },
  icon: {
    position: 'absolute',
    left: 14,
    top: 0,
    bottom: 0,
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  end: { position: 'absolute', right: 2, top: 0, bottom: 0, justifyContent: 'center' },
  refused: { borderColor: darkColors.danger },
})
