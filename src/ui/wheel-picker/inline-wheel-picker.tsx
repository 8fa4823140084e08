import { useEffect, useLayoutEffect, useRef } from 'react'
import { StyleSheet, View } from 'react-native'
import { darkColors, radii } from '../theme'
import { WheelColumn, type WheelColumnDescription, type WheelLook } from './wheel-column'

type InlineWheelPickerProps = {
  /** From left to right. */
  columns: readonly WheelColumnDescription[]
  /** "tall" is for sheets, which have the room. */
  appearance?: keyof typeof looks
  /** Reports every item that passes the middle, for owners that may be asked for their value at any moment. */
  followsMovement?: boolean
  disabled?: boolean
  /** True while any wheel is touched or moves: a page below should hold still then. */
  onGestureChange?: (isMoving: boolean) => void
}

/** Numbers on wheels, side by side. Each shows its owner's value and reports what the user settles on. */
export function InlineWheelPicker(props: InlineWheelPickerProps) {
  const {
    columns,
    appearance = 'default',
    followsMovement = false,
    disabled = false,
    onGestureChange,
  } = props
  const look: WheelLook = looks[appearance]
  const bandTop = ((look.visibleRows - 1) / 2) * look.itemHeight

  const movingWheels = useRef(new Set<string>())
  const newestReport = useRef(onGestureChange)
  useLayoutEffect(() => {
    newestReport.current = onGestureChange
  })
  useEffect(() => {
    const moving = movingWheels.current
    return () => {
      moving.clear()
      newestReport.current?.(false)
    }
  }, [])

  function setGesture(label: string, isActive: boolean) {
    if (isActive) movingWheels.current.add(label)
    else movingWheels.current.delete(label)
    newestReport.current?.(movingWheels.current.size > 0)
  }

  return (
    <View style={styles.picker}>
      <View style={[styles.band, { top: bandTop, height: look.itemHeight }]} />
      {columns.map((column) => (
        <WheelColumn
          key={column.label}
          {...column}
          look={look}
          followsMovement={followsMovement}
          disabled={disabled}
          setGesture={setGesture}
        />
      ))}
    </View>
  )
}

const looks = {
  default: { itemHeight: 40, visibleRows: 3 },
  embedded: { itemHeight: 36, visibleRows: 5, fades: true },
  tall: { itemHeight: 40, visibleRows: 5 },
} satisfies Record<string, WheelLook>

const styles = StyleSheet.create({
  picker: {
    flexDirection: 'row',
    paddingHorizontal: 8,
    overflow: 'hidden',
    borderRadius: radii.lg,
    backgroundColor: darkColors.cardPrimary,
  },
  band: {
    position: 'absolute',
    left: 8,
    right: 8,
    borderRadius: radii.sm,
    backgroundColor: darkColors.amberSoft,
  },
})
