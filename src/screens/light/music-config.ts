// How each light plays music, for as long as the app runs.

import type { LightMusicCommand, LightMusicConfig } from '../../device-control'
import { withWhitesMixedIn } from './segment-colors'

export type { LightMusicCommand, LightMusicConfig } from '../../device-control'

const color = (red: number, green: number, blue: number) => ({ red, green, blue, white: 0 })

export const DEFAULT_MUSIC_CONFIG: LightMusicConfig = {
  effect: 'rhythm',
  sensitivity: 70,
  intensity: 85,
  colorMode: 'automatic',
  direction: 'outward',
  inputSource: 'device',
  colors: [
    color(255, 64, 64),
    color(255, 160, 48),
    color(255, 224, 64),
    color(64, 220, 120),
    color(64, 160, 255),
    color(128, 96, 255),
    color(224, 96, 255),
  ],
  color: color(255, 64, 64),
}

const configs = new Map<string, LightMusicConfig>()

export const musicConfigForDevice = (lightId: string): LightMusicConfig =>
  configs.get(lightId) ?? DEFAULT_MUSIC_CONFIG

export function saveMusicConfig(lightId: string, config: LightMusicConfig): void {
  configs.set(lightId, config)
}

/** What each light last told of it. */
const reports = new Map<string, Partial<LightMusicConfig>>()

/**
 * What a light tells again is no news: the user may have chosen something else since, which the light gets with the next
 * start. Nor is what it has just been asked for, or what the user sees already.
 */
export function newsOfMusic(
  lightId: string,
  report: Partial<LightMusicConfig>,
  asked: Partial<LightMusicConfig> = {},
): Partial<LightMusicConfig> {
  const before = reports.get(lightId) ?? {}
  reports.set(lightId, report)
  const known = [before, asked, configs.get(lightId) ?? {}].map(asPlayed)
  const isNews = (name: string) => known.every((config) => textOf(config, name) !== textOf(report, name))
  return Object.fromEntries(Object.entries(report).filter(([name]) => isNews(name)))
}

const textOf = (config: Partial<LightMusicConfig>, name: string) =>
  JSON.stringify(config[name as keyof LightMusicConfig])

/** Music is played in red, green and blue alone. */
const asPlayed = ({ color, colors, ...others }: Partial<LightMusicConfig>): Partial<LightMusicConfig> => ({
  ...others,
  ...(color && { color: playedColor(color) }),
  ...(colors && { colors: colors.map(playedColor) }),
})

const playedColor = (color: LightMusicConfig['color']) => ({ ...withWhitesMixedIn(color), white: 0 })

export function musicCommandParameters(config: LightMusicConfig, enabled: boolean): LightMusicCommand {
  const { effect, sensitivity, intensity, colorMode, direction, inputSource } = config
  return {
    enabled,
    effect,
    sensitivity,
    intensity,
    colorMode,
    direction,
    source: inputSource === 'phone' ? 'phone-microphone' : 'controller-microphone',
    ...(colorMode === 'manual' && {
      color: playedColor(config.color),
      colors: (config.colors.length > 0 ? config.colors : [config.color]).map(playedColor),
    }),
  }
}
