/*
 * Ties each icon character that scenes store to the glyph, label and picture shown for it. The
 * list serves whoever offers the choices, and sceneIconOption finds the entry for a stored
 * character.
 */
import { MoonStarsIcon } from 'phosphor-react-native/src/icons/MoonStars'
import { PowerIcon } from 'phosphor-react-native/src/icons/Power'
import { SparkleIcon } from 'phosphor-react-native/src/icons/Sparkle'
import { SunHorizonIcon } from 'phosphor-react-native/src/icons/SunHorizon'
import type { ImageSourcePropType } from 'react-native'
import type { CloudScene } from '../../cloud'
import type { MessageKey } from '../../i18n'
import type { Icon } from '../../ui'

export type SceneIconOption = {
  /** As scenes store it. */
  value: CloudScene['icon']
  Icon: Icon
  nameKey: MessageKey
  /** What such a scene makes of a garden. */
  picture: ImageSourcePropType
}

/**
 * Kept apart from the list because it is used twice, as the third choice and as the fallback of
 * sceneIconOption.
 */
const sparkle: SceneIconOption = {
  value: '✧',
  Icon: SparkleIcon,
  nameKey: 'scenes.dinner',
  picture: require('../../assets/images/light-daily-dinner.jpg'),
}

/**
 * The choices appear in this order. Each picture needs a require with a literal path, as Metro
 * resolves them when it bundles.
 */
export const SCENE_ICON_OPTIONS: readonly SceneIconOption[] = [
  {
    value: '☀',
    Icon: SunHorizonIcon,
    nameKey: 'scenes.sunset',
    picture: require('../../assets/images/light-daily-warm-white.jpg'),
  },
  {
    value: '☾',
    Icon: MoonStarsIcon,
    nameKey: 'scenes.moonlight',
    picture: require('../../assets/images/light-daily-twilight.jpg'),
  },
  sparkle,
  {
    value: '⏻',
    Icon: PowerIcon,
    nameKey: 'scenes.scene',
    picture: require('../../assets/images/light-daily-pathway.jpg'),
  },
]

/**
 * Takes a plain string, so an unlisted character is allowed: '☾' finds the moonlight entry, while
 * '★' gets sparkle instead of undefined.
 */
export const sceneIconOption = (icon: string): SceneIconOption =>
  SCENE_ICON_OPTIONS.find(({ value }) => value === icon) ?? sparkle
