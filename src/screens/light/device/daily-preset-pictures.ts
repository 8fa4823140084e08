/*
 * Gives each daily preset its bundled picture, and the Record type makes a preset without one a
 * compile error.
 */
import type { ImageSourcePropType } from 'react-native'
import type { DailyLightPreset } from '../daily-presets'

/**
 * A constant of its own, as it is exported and also serves `welcome`.
 */
export const nightGardenPicture: ImageSourcePropType = require('../../../assets/images/night-garden-hero.jpg')

export const dailyPresetPictures: Record<DailyLightPreset['id'], ImageSourcePropType> = {
  warmWhite: require('../../../assets/images/light-daily-warm-white.jpg'),
  welcome: nightGardenPicture,
  dinner: require('../../../assets/images/light-daily-dinner.jpg'),
  pathway: require('../../../assets/images/light-daily-pathway.jpg'),
  twilight: require('../../../assets/images/light-daily-twilight.jpg'),
  glimmer: require('../../../assets/images/light-daily-glimmer.jpg'),
}
