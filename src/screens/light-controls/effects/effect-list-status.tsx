import { useEffect, useState } from 'react'
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native'
import { useTx } from '../../../i18n'
import { darkColors, Notice, SmallButton } from '../../../ui'
import type { EffectListState } from './effect-list'

type EffectCountProps = { list: Pick<EffectListState, 'records' | 'isLoaded' | 'isLoading'> }

/** How many effects there are. */
export function EffectCount({ list: { records, isLoaded, isLoading } }: EffectCountProps) {
  const t = useTx()
  if (isLoaded) {
    const count = records.length
    return (
      <Text role="status" style={styles.text}>
        {count > 0 ? t('stripCloud.effectCount', { count }) : t('stripCloud.emptyEffects')}
      </Text>
    )
  }
  return isLoading ? <LateSpinner /> : null
}

/** Quick answers need no spinner. */
const patienceMs = 200

function LateSpinner() {
  const t = useTx()
  const [isLate, setIsLate] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setIsLate(true), patienceMs)
    return () => clearTimeout(timer)
  }, [])

  return (
    <View role="status" style={styles.line}>
      {isLate && (
        <>
          <ActivityIndicator size="small" color={darkColors.mutedStrong} style={styles.small} />
          <Text style={styles.text}>{t('stripCloud.loadingEffects')}</Text>
        </>
      )}
    </View>
  )
}

type LoadFailureProps = { disabled?: boolean; onReload: () => void }

export function LoadFailure({ disabled, onReload }: LoadFailureProps) {
  const t = useTx()
  return (
    <Notice title={t('stripCloud.loadFailed')}>
      <View style={styles.reload}>
        <SmallButton label={t('stripCloud.reload')} disabled={disabled} onPress={onReload} />
      </View>
    </Notice>
  )
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 7, minHeight: 18 },
  small: { transform: [{ scale: 0.7 }] },
  text: { fontSize: 12, lineHeight: 18, color: darkColors.mutedStrong },
  reload: { flexDirection: 'row', marginTop: 6 },
})
