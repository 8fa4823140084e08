import { useEffect, useState } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { darkColors, Text } from '../../ui'

type LateSpinnerProps = {
  /** What takes so long. */
  label: string
  /** The label is only spoken, where there is no room for it. */
  isWordless?: boolean
}

/** Quick answers need no spinner. */
const usualPatienceMs = 200

/** Whether the component has been there for a moment. */
export function useIsLate(patienceMs = usualPatienceMs): boolean {
  const [isLate, setIsLate] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setIsLate(true), patienceMs)
    return () => clearTimeout(timer)
  }, [patienceMs])
  return isLate
}

export function LateSpinner({ label, isWordless = false }: LateSpinnerProps) {
  const isLate = useIsLate()

  return (
    <View role="status" style={styles.line}>
      {isLate && (
        <>
          <ActivityIndicator
            // Beside the words it has nothing to say.
            aria-hidden={!isWordless}
            size="small"
            color={darkColors.mutedStrong}
            aria-label={isWordless ? label : undefined}
            style={styles.small}
          />
          {!isWordless && (
            <Text kind="label" style={styles.shrinking}>
              {label}
            </Text>
          )}
        </>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 7, minHeight: 18 },
  small: { transform: [{ scale: 0.7 }] },
  shrinking: { flexShrink: 1 },
})
