import { useState } from 'react'
import { Row } from '../../../ui'
import { type ConfirmResult, type TidroWheelColumn, TidroWheelSheet } from '../kit'

type SettingRowProps = {
  title: string
  value: string
  subtitle?: string
  /** Something has to be done about it. */
  isUrgent?: boolean
  /** Where its wheels stand when they open; null where it can't be changed. */
  columns: TidroWheelColumn[] | null
  /** It can be changed in a moment. */
  busy: boolean
  onConfirm: (indices: number[]) => ConfirmResult
}

/** Shows a setting, and its wheels when it is pressed. */
export function SettingRow(props: SettingRowProps) {
  const { title, value, subtitle, isUrgent, columns, busy, onConfirm } = props
  const [openColumns, setOpenColumns] = useState<TidroWheelColumn[] | null>(null)
  const open = () => !busy && setOpenColumns(columns)
  return (
    <>
      <Row
        title={title}
        value={value}
        subtitle={subtitle}
        danger={isUrgent}
        onPress={columns ? open : undefined}
      />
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
