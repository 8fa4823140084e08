/*
 * Gives the home cards their device pictures. The paths are written out in full because the React
 * Native bundler resolves each require while it builds, so a path can't be put together from a
 * channel's type.
 */
import type { ImageSourcePropType } from 'react-native'
import type { YardChannel } from '../../../state/garden'

export const stripPicture: ImageSourcePropType = require('../../../assets/images/devices/sunset-strip-thumbnail.jpg')
export const irrigationPicture: ImageSourcePropType = require('../../../assets/images/devices/irrigation-controller.jpg')
export const controllerPicture: ImageSourcePropType = require('../../../assets/images/devices/controller.jpg')

/**
 * The Record makes the compiler ask for a picture when a channel type is added. Two types borrow a
 * device's picture.
 */
export const channelPictures: Record<YardChannel['type'], ImageSourcePropType> = {
  喷泉: require('../../../assets/images/devices/fountain.jpg'),
  灌溉: irrigationPicture,
  庭院门: require('../../../assets/images/devices/garden-gate.jpg'),
  车库门: require('../../../assets/images/devices/garage-door.jpg'),
  电磁阀: require('../../../assets/images/devices/valve.jpg'),
  其他: controllerPicture,
}
