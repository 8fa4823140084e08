// The app doesn't use this yet.

import { StyleSheet } from 'react-native'
import { darkColors, typography } from './theme'

/** What a style sheet may take over. Texts themselves are written with `Text`. */
export const uiStyles = StyleSheet.create({
  pageTitle: { fontSize: typography.title, lineHeight: 30, fontWeight: '600', color: darkColors.text },
  sectionTitle: { fontSize: typography.section, lineHeight: 22, fontWeight: '600', color: darkColors.text },
  cardTitle: { fontSize: 15, lineHeight: 22, fontWeight: '600', color: darkColors.text },
  body: { fontSize: typography.body, lineHeight: 20, color: darkColors.mutedStrong },
  meta: { fontSize: typography.meta, lineHeight: 17, color: darkColors.muted },
  amberText: { color: darkColors.amberText },
  row: { flexDirection: 'row', alignItems: 'center' },
  gap8: { gap: 8 },
  gap12: { gap: 12 },
})
