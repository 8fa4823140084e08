import { QuestionIcon } from 'phosphor-react-native/src/icons/Question'
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { darkColors, IconButton, useErrorFeedback } from '../../../ui'

type HelpColumnProps = {
  title?: string
  /** What the row's setting does; the column stays empty where the title says enough. */
  help?: string
  /** Some row of the list has help. */
  isNeeded: boolean
  children: ReactNode
}

/** Question marks at the end of a list's rows, apart from them: what is inside a button can't be pressed by itself. */
export function HelpColumn({ title, help, isNeeded, children }: HelpColumnProps) {
  const t = useTx()
  const tell = useErrorFeedback()
  if (!isNeeded) return children
  return (
    <View style={styles.line}>
      <View style={styles.row}>{children}</View>
      <View style={styles.column}>
        {help && (
          <IconButton
            icon={QuestionIcon}
            variant="plain"
            size={18}
            diameter={44}
            aria-label={`${title} · ${t('tidro.settings.help')}`}
            onPress={() => tell(undefined, { title, message: help, variant: 'info' })}
          />
        )}
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row' },
  row: { flex: 1 },
  // Goes on with the line below the row.
  column: {
    width: 46,
    justifyContent: 'center',
    marginBottom: -StyleSheet.hairlineWidth,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: darkColors.lineStrong,
  },
})
