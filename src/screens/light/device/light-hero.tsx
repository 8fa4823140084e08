import type { ReactNode } from 'react'
import { type ImageSourcePropType, StyleSheet, Text, View } from 'react-native'
import { useTx } from '../../../i18n'
import { darkColors, Picture, radii, useWindowSize } from '../../../ui'

type LightHeroProps = {
  currentEffect: string
  isOn: boolean
  picture: ImageSourcePropType
  /** In which the picture is bathed, where it has no light of its own. */
  tint?: string | null
  power: ReactNode
  connection: ReactNode
}

/** What the light does now, as a picture of the garden. */
export function LightHero({ currentEffect, isOn, picture, tint, power, connection }: LightHeroProps) {
  const t = useTx()
  const isNarrow = useWindowSize().width < 360
  return (
    <View style={styles.hero}>
      <Picture source={picture} isLit={isOn} tint={tint} shade="intoGround" style={styles.picture} />
      <View style={styles.foot}>
        <View style={styles.texts}>
          <Text style={styles.label}>{t('rudidevLight.current')}</Text>
          <Text
            numberOfLines={2}
            maxFontSizeMultiplier={1.25}
            style={[styles.name, isNarrow && styles.smallName]}
          >
            {currentEffect}
          </Text>
        </View>
        {power}
      </View>
      {connection}
    </View>
  )
}

const styles = StyleSheet.create({
  hero: {
    minHeight: 200,
    justifyContent: 'flex-end',
    gap: 8,
    padding: 14,
    paddingTop: 96,
    paddingBottom: 10,
    overflow: 'hidden',
    borderRadius: radii.xxl,
    backgroundColor: darkColors.cardSecondary,
  },
  picture: { position: 'absolute', top: 0, left: 0, right: 0, height: 164 },
  foot: { flexDirection: 'row', alignItems: 'flex-end', gap: 12 },
  texts: { flex: 1 },
  label: { fontSize: 13, lineHeight: 20, color: darkColors.textWarm },
  name: { fontSize: 28, lineHeight: 36, fontWeight: '600', color: darkColors.text },
  smallName: { fontSize: 22, lineHeight: 30 },
})
