import { useDeferredValue, useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react'
// biome-ignore lint/style/noRestrictedImports: a wheel's rows have their own sizes
import { StyleSheet, Text, View } from 'react-native'
import { useTx } from '../../i18n'
import { Pressable } from '../../platform/views/pressable'
import { SnapList, type SnapListHandle } from '../../platform/views/snap-list'
import { darkColors } from '../theme'
import { WheelGesture, type WheelSetup } from './wheel-gesture'

/** One wheel. */
export type WheelColumnDescription = {
  /** For screen readers, and to tell the wheels of one picker apart. */
  label: string
  values: readonly number[]
  /** May be missing from the values; then nothing is marked. */
  value: number
  /** Smaller values can't be chosen. Only for ascending values. */
  minimumValue?: number
  /** Hears what the user has settled on, when it is another value. */
  onChange: (value: number) => void
  format?: (value: number) => string
  /** A short unit, such as "h". */
  suffix?: string
}

export type WheelLook = {
  itemHeight: number
  visibleRows: number
  /** Rows far from the middle are fainter. */
  fades?: boolean
}

type WheelColumnProps = WheelColumnDescription & {
  look: WheelLook
  followsMovement: boolean
  disabled: boolean
  setGesture: (label: string, isActive: boolean) => void
}

export function WheelColumn(props: WheelColumnProps) {
  const { label, values, value, minimumValue, onChange, format = String, suffix } = props
  const { look, followsMovement, disabled, setGesture } = props
  const { itemHeight, visibleRows } = look
  const t = useTx()
  const list = useRef<SnapListHandle>(null)
  const [, compareWithOwner] = useReducer((count: number) => count + 1, 0)

  const setup: WheelSetup = { itemHeight, values, value, minimumValue, followsMovement }
  const outputs = {
    onChange(chosen: number) {
      onChange(chosen)
      // An owner that keeps its value isn't drawn again, and the wheel has to go back.
      compareWithOwner()
    },
    onActiveChange: (isActive: boolean) => setGesture(label, isActive),
    scrollTo: (offset: number, isAnimated: boolean) => list.current?.scrollTo(offset, isAnimated),
  }
  const [gesture] = useState(() => new WheelGesture(setup, outputs))
  useLayoutEffect(() => gesture.update(setup, outputs))
  useEffect(() => () => gesture.abandon(), [gesture])

  const selectedIndex = values.indexOf(value)
  const restingIndex = Math.max(0, selectedIndex)
  const inset = ((visibleRows - 1) / 2) * itemHeight
  // Nobody waits for items that can't be seen yet: they come once the others stand.
  const hasAll = useDeferredValue(true, false)
  const first = hasAll ? 0 : Math.max(0, restingIndex - visibleRows)
  const end = hasAll ? values.length : Math.min(values.length, restingIndex + visibleRows + 1)
  const reading = {
    label: t('common.wheel', { label }),
    minimum: 0,
    maximum: values.length - 1,
    now: restingIndex,
    text: [format(value), suffix].filter(Boolean).join(' '),
    disabled,
    increaseLabel: t('common.increase'),
    decreaseLabel: t('common.decrease'),
    onStep: (steps: number) => gesture.tap(Math.min(values.length - 1, Math.max(0, restingIndex + steps))),
  }

  return (
    <View style={[styles.column, { height: visibleRows * itemHeight }]}>
      <SnapList
        ref={list}
        reading={reading}
        itemHeight={itemHeight}
        inset={inset}
        initialOffset={restingIndex * itemHeight}
        disabled={disabled}
        events={gesture}
      >
        {first > 0 && <View style={{ height: first * itemHeight }} />}
        {values.slice(first, end).map((item, place) => {
          const index = first + place
          return (
            <WheelItem
              key={item}
              label={label}
              text={format(item)}
              height={itemHeight}
              isSelected={index === selectedIndex}
              isFocusable={index === restingIndex}
              isFar={look.fades === true && Math.abs(index - restingIndex) > 1}
              disabled={disabled || (minimumValue !== undefined && item < minimumValue)}
              onPress={() => gesture.tap(index)}
            />
          )
        })}
        {end < values.length && <View style={{ height: (values.length - end) * itemHeight }} />}
      </SnapList>
      {suffix ? (
        <View style={[styles.suffix, { top: inset, height: itemHeight }]}>
          <Text maxFontSizeMultiplier={1.3} style={styles.suffixText}>
            {suffix}
          </Text>
        </View>
      ) : null}
    </View>
  )
}

type WheelItemProps = {
  label: string
  text: string
  height: number
  isSelected: boolean
  /** By keyboard. */
  isFocusable: boolean
  isFar: boolean
  disabled: boolean
  onPress: () => void
}

const WheelItem = ({
  label,
  text,
  height,
  isSelected,
  isFocusable,
  isFar,
  disabled,
  onPress,
}: WheelItemProps) => (
  <Pressable
    focusable={isFocusable}
    role="button"
    aria-label={`${label} ${text}`}
    aria-selected={isSelected}
    disabled={disabled}
    onPress={onPress}
    style={[styles.item, { height }, isFar && styles.far, disabled && styles.disabled]}
  >
    <Text maxFontSizeMultiplier={1.3} numberOfLines={1} style={[styles.text, isSelected && styles.selected]}>
      {text}
    </Text>
  </Pressable>
)

const styles = StyleSheet.create({
  column: { flex: 1 },
  item: { alignItems: 'center', justifyContent: 'center', paddingHorizontal: 4, outlineOffset: -3 },
  far: { opacity: 0.4 },
  disabled: { opacity: 0.25 },
  text: { fontSize: 17, fontVariant: ['tabular-nums'], color: darkColors.mutedStrong },
  selected: { fontSize: 22, fontWeight: '600', color: darkColors.amberBright },
  // Smaller than the number, it is moved down to the same baseline.
  suffix: {
    position: 'absolute',
    right: '10%',
    justifyContent: 'center',
    paddingTop: 6,
    pointerEvents: 'none',
  },
  suffixText: { fontSize: 13, color: darkColors.mutedStrong },
})
