// How each light plays music, for as long as the app runs.

import type { CommandReceipt, LightMusicCommand, LightMusicConfig } from '../../device-control'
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

/** How each light plays, as far as it has told or taken it. */
const played = new Map<string, Partial<LightMusicConfig>>()

/** How many changes are on their way to each light. */
const underWay = new Map<string, number>()

/** What a light tells again is no news, nor is what the user sees already, or anything that is about to change. */
export function newsOfMusic(lightId: string, report: Partial<LightMusicConfig>): Partial<LightMusicConfig> {
  const before = played.get(lightId)
  const changed = differences(report, before)
  played.set(lightId, { ...before, ...changed })
  return underWay.get(lightId) ? {} : differences(changed, configs.get(lightId))
}

/** To be called once no music plays any more. */
export const forgetPlayedMusic = (lightId: string) => void played.delete(lightId)

/** Every way to play that a light is asked for goes through here. */
export async function askForMusic(
  lightId: string,
  config: LightMusicConfig,
  send: (parameters: LightMusicCommand) => Promise<CommandReceipt>,
): Promise<CommandReceipt> {
  underWay.set(lightId, (underWay.get(lightId) ?? 0) + 1)
  try {
    const receipt = await send(musicCommandParameters(config, true))
    if (receipt.status === 'confirmed') played.set(lightId, config)
    // Nobody knows yet whether it takes it: all that it tells next is news.
    if (receipt.status === 'accepted') played.delete(lightId)
    return receipt
  } finally {
    underWay.set(lightId, (underWay.get(lightId) ?? 1) - 1)
  }
}

/** After a change that the light didn't take. While no music plays, the user's choice stays for the next start. */
export function returnToPlayedMusic(lightId: string): LightMusicConfig {
  const config = musicConfigForDevice(lightId)
  const { inputSource, ...others } = played.get(lightId) ?? {}
  saveMusicConfig(lightId, { ...config, ...differences(others, config) })
  return musicConfigForDevice(lightId)
}

/** The settings that make the light play in another way than the known ones. */
function differences(
  settings: Partial<LightMusicConfig>,
  known: Partial<LightMusicConfig> = {},
): Partial<LightMusicConfig> {
  const [now, before] = [asPlayed(settings), asPlayed(known)]
  const isOther = (name: string) => textOf(now, name) !== textOf(before, name)
  return Object.fromEntries(Object.entries(settings).filter(([name]) => isOther(name)))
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

/** A list of colours needs no single one beside it. */
type MusicSettings = Omit<LightMusicConfig, 'color'> & Partial<Pick<LightMusicConfig, 'color'>>

export function musicCommandParameters(config: MusicSettings, enabled: boolean): LightMusicCommand {
  const { effect, sensitivity, intensity, colorMode, direction, inputSource, color } = config
  const colors = config.colors.length > 0 || !color ? config.colors : [color]
  return {
    enabled,
    effect,
    sensitivity,
    intensity,
    colorMode,
    direction,
    source: inputSource === 'phone' ? 'phone-microphone' : 'controller-microphone',
    ...(colorMode === 'manual' && {
      ...(color && { color: playedColor(color) }),
      colors: colors.map(playedColor),
    }),
  }
}
