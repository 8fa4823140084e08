/*
 * Draws the top card of a light's page: a garden picture with the current effect, the power button
 * and the connection line over it. The text and controls come in as props, while the picture and
 * the age of the power state are read from the stores, so the card must stand inside the light's
 * control provider.
 */
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { formatDayAndTime, useTx } from '../../../i18n'
import { useOldStripPowerAt } from '../../../state/devices'
import { darkColors, Picture, radii, Text, useWindowSize } from '../../../ui'
import { RUDIDEV_LIGHT_SCENE_IMAGES, rgbToHex } from '../../light-controls'
import { isShownOn, shownColor, shownDailyPreset, shownScene } from '../control/shown-effect'
import { dailyPresetPictures, nightGardenPicture } from './daily-preset-pictures'
import { useLight } from './light-control-context'

type LightHeroProps = {
  currentEffect: string
  power: ReactNode
  connection: ReactNode
}

/** What the light does now, as a picture of the garden. */
export function LightHero({ currentEffect, power, connection }: LightHeroProps) {
  const t = useTx()
  const isNarrow = useWindowSize().width < 360
  // Null means no old reading is being shown, and the heading says "current". Otherwise the
  // heading carries the day and time the state dates from.
  const oldAt = useOldStripPowerAt(useLight(({ light }) => light.device?.id ?? ''))
  return (
    <View style={styles.hero}>
      <GardenPicture />
      <View style={styles.foot}>
        <View style={styles.texts}>
          <Text color="textWarm">
            {oldAt === null
              ? t('rudidevLight.current')
              : t('connection.asOf', { time: formatDayAndTime(oldAt) })}
          </Text>
          <Text kind={isNarrow ? 'title' : 'headline'} numberOfLines={2} maxFontSizeMultiplier={1.25}>
            {currentEffect}
          </Text>
        </View>
        {power}
      </View>
      {connection}
    </View>
  )
}

/** The garden in the current light, which follows a finger on the colour wheel. */
function GardenPicture() {
  const isOn = useLight(isShownOn)
  const scene = useLight(shownScene)
  const preset = useLight(shownDailyPreset)
  const color = useLight(shownColor)
  // A scene's picture goes before a daily preset's. A scene without an entry in the image table
  // falls through, first to the preset and then to the night garden.
  const effectPicture =
    (scene && RUDIDEV_LIGHT_SCENE_IMAGES[scene.key]) || (preset && dailyPresetPictures[preset.id])

  // The tint belongs to the night garden alone: an effect's picture keeps its own colours, even
  // when a colour is known.
  return (
    <Picture
      source={effectPicture ?? nightGardenPicture}
      isLit={isOn}
      tint={effectPicture || !color ? null : rgbToHex(color)}
      shade="intoGround"
      style={styles.picture}
    />
  )
}

/**
 * The picture is absolute and takes no room, so the top padding of 96 pushes the text down to its
 * lower part. At the minimum height of 200 the picture's 164 leave 36 of plain card below it.
 */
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
})
