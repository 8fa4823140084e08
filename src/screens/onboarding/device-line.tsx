import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { darkColors, GlassCard, type Icon, radii, Text } from '../../ui'

type DeviceLineProps = {
  icon: Icon
  name: string
  details: readonly string[]
  /** Beside the name. */
  status?: ReactNode
  /** There is nothing to do with it. */
  isQuiet?: boolean
  /** Something happens with it right now. */
  isActive?: boolean
  onPress?: () => void
  /** At the right end. */
  children?: ReactNode
}

/** A card with one device, or with the search for them. */
export const DeviceLine = (props: DeviceLineProps) => {
  const { icon: LineIcon, name, details, status, isQuiet, isActive, onPress, children } = props
  return (
    <GlassCard flat onPress={onPress} style={styles.card}>
      <View style={[styles.tile, isActive && styles.activeTile]}>
        <LineIcon size={22} color={isQuiet ? darkColors.muted : darkColors.amberText} />
      </View>
      <View style={styles.texts}>
        <View style={styles.nameLine}>
          <Text
            kind="name"
            color={isQuiet ? 'mutedStrong' : 'text'}
            maxFontSizeMultiplier={1.5}
            style={styles.name}
          >
            {name}
          </Text>
          {status}
        </View>
        {details.map((detail) => (
          <Text key={detail} kind="detail">
            {detail}
          </Text>
        ))}
      </View>
      {children}
    </GlassCard>
  )
}

const styles = StyleSheet.create({
  // With large text what stands at the end goes below.
  card: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignContent: 'center',
    justifyContent: 'flex-end',
    alignItems: 'center',
    gap: 12,
    minHeight: 72,
    paddingHorizontal: 14,
    paddingVertical: 12,
  },
  tile: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.md,
    backgroundColor: darkColors.cardSecondary,
  },
  activeTile: { backgroundColor: darkColors.amberSoft },
  texts: { flexGrow: 1, flexBasis: 100, gap: 2 },
  // With large text the status goes below.
  nameLine: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, rowGap: 2 },
  name: { flexShrink: 1, minWidth: 0 },
})
