import { QuestionIcon } from 'phosphor-react-native/src/icons/Question'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { darkColors, IconButton, Row, useErrorFeedback } from '../../../ui'
import { type ConfirmResult, type TidroWheelColumn, TidroWheelSheet } from '../kit'

type SettingRowProps = {
  title: string
  value: string
  /** Behind a question mark at the end of the row. */
  help?: string
  /** Where its wheels stand when they open; null while it can't be changed. */
  columns: TidroWheelColumn[] | null
  onConfirm: (indices: number[]) => ConfirmResult
}

/** Shows a setting, and its wheels when it is pressed. */
export function SettingRow({ title, value, help, columns, onConfirm }: SettingRowProps) {
  const [openColumns, setOpenColumns] = useState<TidroWheelColumn[] | null>(null)
  const row = (
    <Row title={title} value={value} onPress={columns ? () => setOpenColumns(columns) : undefined} />
  )
  return (
    <>
      {help ? (
        <View style={styles.line}>
          <View style={styles.row}>{row}</View>
          <HelpButton title={title} help={help} />
        </View>
      ) : (
        row
      )}
      {openColumns && (
        <TidroWheelSheet
          title={title}
          columns={openColumns}
          onClose={() => setOpenColumns(null)}
          onConfirm={onConfirm}
        />
      )}
    </>
  )
}

function HelpButton({ title, help }: { title: string; help: string }) {
  const tell = useErrorFeedback()
  return (
    <IconButton
      icon={QuestionIcon}
      variant="plain"
      size={18}
      diameter={44}
      aria-label={`${title} · ?`}
      onPress={() => tell(undefined, { title, message: help, variant: 'info' })}
    />
  )
}

const styles = StyleSheet.create({
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingRight: 4,
    borderBottomWidth: StyleSheet.hairlineWidth,
    marginBottom: -StyleSheet.hairlineWidth,
    borderBottomColor: darkColors.lineStrong,
  },
  row: { flex: 1 },
})
