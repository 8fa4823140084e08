import { type Ref, useId } from 'react'
import { StyleSheet, Text, TextInput, type TextInputProps, View } from 'react-native'
import { darkColors, radii } from './theme'

type FieldProps = TextInputProps & { label: string; inputRef?: Ref<TextInput>; error?: string }

export function Field({ label, inputRef, error, style, ...input }: FieldProps) {
  const errorId = useId()
  // Browsers tie the message to the input by its id, phones read it as the input's hint.
  const complaint = error
    ? { accessibilityHint: error, 'aria-invalid': true, 'aria-describedby': errorId }
    : undefined

  return (
    <View style={styles.field}>
      <Text style={styles.label}>{label}</Text>
      <TextInput
        ref={inputRef}
        aria-label={label}
        placeholderTextColor={darkColors.muted}
        selectionColor={darkColors.amber}
        {...input}
        {...complaint}
        style={[styles.input, error ? styles.refused : null, style]}
      />
      {error ? (
        <Text role="alert" id={errorId} style={styles.error}>
          {error}
        </Text>
      ) : null}
    </View>
  )
}

const styles = StyleSheet.create({
  field: { gap: 8 },
  label: { fontSize: 12, lineHeight: 18, fontWeight: '600', color: darkColors.mutedStrong },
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
  refused: { borderColor: darkColors.danger },
  error: { fontSize: 12, lineHeight: 18, color: darkColors.danger },
})
