import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { cardReading } from '../../../platform/views/card-reading'
import { darkColors, GlassCard, type Icon, radii, Text } from '../../../ui'

type AutomationCardProps = {
  icon: Icon
  title: string
  /** When and on what. */
  detail: string
  isOn: boolean
  /** What happens, each in a field of its own. */
  actions: readonly string[]
  /** At the end of the title's line. */
  end: ReactNode
  /** Whether `end` or `status` can be pressed by themselves. */
  holdsControls?: boolean
  status?: ReactNode
  onPress: () => void
  'aria-label'?: string
}

export function AutomationCard(props: AutomationCardProps) {
  const { icon: CardIcon, title, detail, isOn, actions, end, holdsControls, status, onPress } = props
  return (
    <GlassCard
      flat
      holdsControls={holdsControls}
      aria-label={props['aria-label']}
      onPress={onPress}
      style={styles.card}
    >
      <View style={styles.head}>
        <CardIcon size={20} color={isOn ? darkColors.amberText : darkColors.muted} />
        <Text
          {...(holdsControls && cardReading.name)}
          kind="name"
          maxFontSizeMultiplier={1.5}
          numberOfLines={2}
          style={styles.title}
        >
          {title}
        </Text>
        {end}
      </View>
      <Text kind="label" numberOfLines={3}>
        {detail}
      </Text>
      {status}
      <View style={styles.actions}>
        {actions.map((action, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two actions may read alike
          <Text key={place} color={isOn ? 'text' : 'mutedStrong'} style={styles.action}>
            {action}
          </Text>
        ))}
      </View>
    </GlassCard>
  )
}

const styles = StyleSheet.create({
  card: { gap: 2, paddingHorizontal: 14, paddingTop: 10, paddingBottom: 14 },
  // With large text what stands at the end goes below.
  head: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    justifyContent: 'flex-end',
    columnGap: 10,
    minHeight: 31,
  },
  title: { flexGrow: 1, flexBasis: 110 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 6, marginTop: 8 },
  action: {
    paddingHorizontal: 10,
    paddingVertical: 5,
    borderRadius: radii.sm,
    overflow: 'hidden',
    fontVariant: ['tabular-nums'],
    backgroundColor: darkColors.cardSecondary,
  },
})
