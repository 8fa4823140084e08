import type { LightPresetSelection } from './schedule-state'

/** Each channel 0 to 255. */
export type ScheduledLightColor = {
  red: number
  green: number
  blue: number
  white: number
  coolWhite: number
  warmWhite: number
  yellow: number
}

export type ScheduledLightEffect =
  /** `cloudSelection` is kept from a schedule read from the cloud, to be sent back as it was. */
  | { kind: 'preset-scene'; sceneId: number; cloudSelection?: LightPresetSelection }
  | {
      kind: 'static-color'
      /** The channels that the colour drives, whatever their values: red 1, green 2, blue 4, white 8 and so on. */
      colorChannelMask: number
      color: ScheduledLightColor
      /** Kept from a schedule read from the cloud, to be sent back as it was. */
      cloudColor?: { hueDegrees: number; saturationPercent: number }
    }
  | { kind: 'library-effect'; id: string; revision: number }
  | { kind: 'device-scene'; source: { commandExecutionId: string; hash: string } }
  /** The device's own default effect. */
  | { kind: 'default-recipe' }
  /** A scene saved on the device; without a group, it is in group 0. */
  | { kind: 'saved-device-scene'; sceneId: number; groupId?: number }

/** How a light looks when a schedule switches it on: as described, or as it was last. */
export type ExplicitLightState =
  { mode: 'explicit'; brightness?: number; effect?: ScheduledLightEffect } | { mode: 'restore' }
