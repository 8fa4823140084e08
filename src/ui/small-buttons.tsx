import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useTx } from '../i18n'
import type { Icon } from './icons'
import { Pressable } from './pressable'
import { Text } from './text'
import { darkColors, radii } from './theme'

type SmallButtonProps = {
  label: string
  icon?: Icon
  /** What screen readers say, where the label alone doesn't tell what it is for. */
  'aria-label'?: string
  disabled?: boolean
  /** Looks disabled, but a press tells why nothing happens. */
  isRefusing?: boolean
  /** Its work is on the way: it keeps its size and shows a spinner. */
  isRunning?: boolean
  /** What it set going is still going. */
  isOn?: boolean
  onPress: () => void
}

/** The grey button inside a card. */
export const SmallButton = (props: SmallButtonProps) => {
  const { label, icon: ButtonIcon, disabled = false, isRefusing = false, onPress } = props
  const { isRunning = false, isOn = false } = props
  return (
    <Pressable
      role="button"
      aria-label={props['aria-label']}
      aria-busy={isRunning}
      disabled={disabled || isRunning}
      hitSlop={8}
      onPress={onPress}
      style={[styles.small, isOn && styles.on, (disabled || isRefusing) && styles.disabled]}
    >
      <View style={[styles.content, isRunning && styles.hidden]}>
        {ButtonIcon && <ButtonIcon size={12} weight="fill" color={darkColors.text} />}
        <Text kind="label" isStrong color="text" maxFontSizeMultiplier={1.4} style={styles.shrinking}>
          {label}
        </Text>
      </View>
      {isRunning && <ActivityIndicator size="small" color={darkColors.text} style={styles.spinner} />}
    </Pressable>
  )
}

type PowerPairProps = {
  /** What is switched, for screen readers. */
  name: string
  disabled?: boolean
  /** A command is on its way. */
  pending?: boolean
  onChange: (isOn: boolean) => void
}

/** For what can be switched without telling whether it is on. */
export function PowerPair({ name, disabled = false, pending = false, onChange }: PowerPairProps) {
  const t = useTx()
  return (
    <View role="group" aria-label={name} aria-busy={pending} style={styles.pair}>
      {[true, false].map((isOn) => (
        <Pressable
          key={String(isOn)}
          role="button"
          testID={isOn ? 'child-power-on' : 'child-power-off'}
          aria-label={`${name} · ${t(isOn ? 'power.turnOn' : 'power.turnOff')}`}
          disabled={disabled || pending}
          hitSlop={{ top: 6, bottom: 6 }}
          onPress={() => onChange(isOn)}
          style={[
            styles.half,
            isOn ? styles.firstHalf : styles.secondHalf,
            (disabled || pending) && styles.disabled,
          ]}
        >
          <Text kind="label" isStrong color="text" maxFontSizeMultiplier={1.2} style={styles.shrinking}>
            {t(isOn ? 'power.turnOn' : 'power.turnOff')}
          </Text>
        </Pressable>
      ))}
    </View>
  )
}

const grey = 'rgba(160,171,180,0.14)'

const styles = StyleSheet.create({
  small: {
    alignItems: 'center',
    justifyContent: 'center',
    minWidth: 52,
    maxWidth: '100%',
    minHeight: 32,
    paddingHorizontal: 12,
    paddingVertical: 6,
    borderRadius: radii.pill,
    backgroundColor: grey,
  },
  on: { backgroundColor: darkColors.amberSoft },
  content: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  hidden: { opacity: 0 },
  spinner: { position: 'absolute', transform: [{ scale: 0.8 }] },
  shrinking: { flexShrink: 1 },
  pair: { flexDirection: 'row', gap: 2 },
  half: {
    minHeight: 32,
    justifyContent: 'center',
    paddingHorizontal: 10,
    backgroundColor: grey,
    outlineOffset: -3,
  },
  // Round by themselves: a frame that cut their corners would cut off the touches around them, too.
  firstHalf: { borderTopLeftRadius: radii.pill, borderBottomLeftRadius: radii.pill },
  secondHalf: { borderTopRightRadius: radii.pill, borderBottomRightRadius: radii.pill },
  disabled: { opacity: 0.42 },
})
