import { StyleSheet, View } from 'react-native'
import { Field, Text } from '../../ui'

type EmailFieldProps = {
  label: string
  placeholder: string
  value: string
  onChange: (text: string) => void
  onSubmit: () => void
  error?: string
  /** Below the field while nothing is wrong. */
  hint?: string
}

/** Somebody else's address: the phone's own user is not suggested. */
export const EmailField = ({ onChange, onSubmit, hint, ...field }: EmailFieldProps) => (
  <View style={styles.field}>
    <Field
      {...field}
      keyboardType="email-address"
      autoComplete="off"
      autoCapitalize="none"
      autoCorrect={false}
      returnKeyType="done"
      onChangeText={onChange}
      onSubmitEditing={onSubmit}
    />
    {hint && !field.error ? <Text kind="detail">{hint}</Text> : null}
  </View>
)

const styles = StyleSheet.create({
  field: { gap: 8 },
})
