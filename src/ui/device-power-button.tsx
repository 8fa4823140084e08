import { PowerIcon } from 'phosphor-react-native/src/icons/Power'
import { ActivityIndicator, StyleSheet } from 'react-native'
import { Pressable } from '../platform/views/pressable'

type DevicePowerButtonProps = {
  /** "mixed" where only some members of a group are on. */
  state: 'on' | 'off' | 'mixed' | 'unknown'
  onPress: () => void
  label: string
  disabled?: boolean
  /** Looks disabled, but a press tells why nothing is switched. */
  isRefusing?: boolean
  /** A command is on its way. */
  pending?: boolean
  /** Also takes a press while a command is on its way: the last one counts. */
  isReversible?: boolean
  scale?: number
  iconScale?: number
  elevated?: boolean
  circular?: boolean
}

/** Only reports a press: it changes when its owner passes the new state. */
export function DevicePowerButton(props: DevicePowerButtonProps) {
  const { state, onPress, label, disabled = false, isRefusing = false, pending = false } = props
  const { isReversible = false, scale = 1, iconScale = 1, elevated = false, circular = false } = props
  const isSelected = state === 'on' || state === 'mixed'
  const height = (circular ? 52 : 32) * scale

  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-selected={isSelected}
      aria-busy={pending}
      disabled={disabled || (pending && !isReversible)}
      hitSlop={8}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        { width: 52 * scale, height, borderRadius: height / 2 },
        styles[state],
        circular && styles.circular,
        circular && isSelected && styles.circularSelected,
        elevated && styles.elevated,
        elevated && isSelected && styles.elevatedSelected,
        (disabled || isRefusing) && styles.disabled,
        pressed && styles.pressed,
      ]}
    >
      {pending ? (
        // iOS draws it 20 wide whatever size is asked for.
        <ActivityIndicator color={selectedColor} style={{ transform: [{ scale: (16 / 20) * scale }] }} />
      ) : (
        <PowerIcon size={19 * scale * iconScale} color={isSelected ? selectedColor : '#838C93'} />
      )}
    </Pressable>
  )
}

const selectedColor = '#E8B25F'

const styles = StyleSheet.create({
  button: { alignItems: 'center', justifyContent: 'center' },
  off: { backgroundColor: 'rgba(37,47,55,0.55)' },
  on: { backgroundColor: 'rgba(178,134,75,0.20)' },
  mixed: { backgroundColor: 'rgba(178,134,75,0.12)' },
  unknown: { backgroundColor: 'rgba(85,96,105,0.22)' },
  circular: { backgroundColor: '#1B2630', borderWidth: 2, borderColor: 'rgba(160,171,180,0.34)' },
  circularSelected: { backgroundColor: 'rgba(62,51,36,0.96)', borderColor: 'rgba(212,166,93,0.48)' },
  elevated: { boxShadow: '0 10px 15px rgba(0,0,0,0.58)' },
  elevatedSelected: { boxShadow: '0 10px 15px rgba(212,166,93,0.52)' },
  disabled: { opacity: 0.42 },
  pressed: { opacity: 0.55 },
})
