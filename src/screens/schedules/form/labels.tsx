import type { ReactNode } from 'react'
import { StyleSheet, Text } from 'react-native'
import { darkColors, SpokenText } from '../../../ui'

/** Above one control of a form. */
export const Label = ({ children }: { children: ReactNode }) => (
  <Text role="heading" style={styles.label}>
    {children}
  </Text>
)

export const Hint = ({ children }: { children: ReactNode }) => <Text style={styles.hint}>{children}</Text>

/** Why something can't be done. */
export const Warning = ({ children }: { children: string }) => (
  <SpokenText role="alert" style={styles.warning}>
    {children}
  </SpokenText>
)

const styles = StyleSheet.create({
  label: { fontSize: 12, lineHeight: 18, fontWeight: '600', color: darkColors.mutedStrong },
  hint: { fontSize: 13, lineHeight: 20, color: darkColors.mutedStrong },
  warning: { fontSize: 13, lineHeight: 20, color: darkColors.danger },
})
