import type { LightMusicCommand } from '../../../device-control'
import { defaultStripMusicConfig, type StripMusicConfig, validateStripMusicConfig } from '../../../domain'
import { demand } from './strip-command'

/** The only source that works through the cloud: the phone would have to stream what it hears. */
export const controllerMicrophone = 'controller-microphone'

/** How the strip is to follow the music, in the cloud's terms. */
export function cloudMusicConfiguration(parameters: LightMusicCommand): StripMusicConfig {
  const { effect = 'rhythm', sensitivity, intensity, direction = 'outward', colorMode } = parameters
  const configuration = {
    effect,
    sensitivity,
    intensity,
    inputSource: 'device',
    direction: cloudDirections.get(direction),
    colors: colorMode === 'manual' ? manualColors(parameters) : defaultStripMusicConfig().colors,
  }
  const candidate: unknown = configuration
  demand(validateStripMusicConfig(candidate), 'music_configuration_invalid')
  return candidate
}

const cloudDirections: ReadonlyMap<unknown, string> = new Map([
  ['inward', 'to-center'],
  ['outward', 'from-center'],
  ['left', 'reverse'],
  ['right', 'forward'],
])

function manualColors({ color, colors }: LightMusicCommand) {
  const chosen = colors?.length ? colors : color ? [color] : []
  demand(
    chosen.every(({ white }) => !white),
    'light_cloud_music_white_unsupported',
  )
  return chosen.map(({ red, green, blue }) => [red, green, blue])
}
