import { StyleSheet } from 'react-native'
import { darkColors, radii } from './theme'

/** The look of every editor that chooses a group's members. */
export const groupMembershipEditorStyles = StyleSheet.create({
  page: { gap: 12, paddingTop: 12 },
  /** Around the fields in the form's card. */
  fields: { gap: 14, padding: 14 },

  members: { gap: 10, marginTop: 12 },
  toolbar: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    columnGap: 12,
  },
  title: { maxWidth: '100%' },
  rows: { gap: 8 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 59,
    paddingVertical: 9,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderColor: 'transparent',
    borderRadius: radii.lg,
    backgroundColor: darkColors.cardPrimary,
  },
  rowChosen: { borderColor: 'rgba(222,179,101,0.42)', backgroundColor: darkColors.amberSoft },
  texts: { flex: 1, gap: 2 },
  dot: { width: 6, height: 6, borderRadius: 3, backgroundColor: darkColors.muted },
  dotOn: { backgroundColor: darkColors.amberBright },

  footer: { alignItems: 'center', gap: 12 },
  save: { flexGrow: 1, flexBasis: 120 },
  // With large text it stands alone, below.
  dissolve: { marginLeft: 'auto', borderRadius: radii.md },

  disabled: { opacity: 0.42 },
})
