/*
 * Shows the state of a command as an icon with a message, and has the message spoken. The state
 * picks icon and colour from `looks`, while the wording comes wholly from the caller.
 */
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { CircleNotchIcon } from 'phosphor-react-native/src/icons/CircleNotch'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { StyleSheet, View } from 'react-native'
import { darkColors, Text, useSpoken } from '../../ui'

export type OperationState = 'idle' | 'working' | 'confirmed' | 'failed' | 'ambiguous'

export type OperationProgressProps = { state: OperationState; message?: string }

/** One line that tells how a command fares. */
export function OperationProgress({ state, message = '' }: OperationProgressProps) {
  // Each second of a countdown would be read out.
  useSpoken(state === 'working' && /\d/.test(message) ? '' : message)
  // Stands after `useSpoken`, because a hook has to run on every render. An idle state that has a
  // message is still shown.
  if (state === 'idle' && !message) return null
  const { icon: StateIcon, color } = looks[state]

  return (
    <View role="status" style={styles.line}>
      <StateIcon size={16} color={color} />
      <Text kind="label" style={[styles.shrinking, { color }]}>
        {message}
      </Text>
    </View>
  )
}

/**
 * Indexed by `OperationState` with no fallback, so a new state needs its entry here. 'failed' and
 * 'ambiguous' look alike; only the message tells them apart.
 */
const looks = {
  idle: { icon: WarningCircleIcon, color: darkColors.amberBright },
  working: { icon: CircleNotchIcon, color: darkColors.amberBright },
  confirmed: { icon: CheckIcon, color: darkColors.success },
  failed: { icon: WarningCircleIcon, color: darkColors.danger },
  ambiguous: { icon: WarningCircleIcon, color: darkColors.danger },
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 7, minHeight: 28 },
  shrinking: { flexShrink: 1 },
})
