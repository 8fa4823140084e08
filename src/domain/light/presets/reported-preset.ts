import { lightStripBuiltInFingerprint } from '../color-show/fingerprints'
import { toDeviceColor } from '../strip-color'
import { lightStripReferenceCatalog } from './preset-catalog'

/** A strip reports the settings that it plays, but not what they are called. Null for settings of the user's own. */
export function presetKeyOfFingerprint(fingerprint: string): string | null {
  for (const [key, { effect, variant, speed, intensity, direction, colors }] of lightStripReferenceCatalog) {
    const settings = {
      payloadVersion: 1,
      effect,
      variant,
      speed,
      intensity,
      direction,
      paletteId: 0,
    } as const
    const preset = lightStripBuiltInFingerprint({ ...settings, colors: colors.map(toDeviceColor) })
    if (preset === fingerprint) return key
  }
  return null
}
