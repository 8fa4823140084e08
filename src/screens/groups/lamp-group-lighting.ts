// The app doesn't use this yet.

// The lighting that a group of controller lamps starts with: only what every member can show.

import { type ControllerPreviewSettings, parseControllerPreview } from '../../domain'
import { commonControllerLightingCapabilities, type GroupDeviceOption } from '../../state/unified-groups'

const usual = { brightness: 50, speed: 60 }

/** Null where the members have nothing in common. */
export function controllerGroupLightingDefault(
  members: readonly GroupDeviceOption[],
): ControllerPreviewSettings | null {
  const { preview, color, temperature } = commonControllerLightingCapabilities(members)
  if (!preview) return null
  if (members[0]?.type !== 'tw' && color) {
    return { mode: 'single', colors: [{ hue: 0, saturation: 100 }], ...usual }
  }
  return temperature && { mode: 'cct', kelvin: temperature.minimumKelvin, ...usual }
}

export function controllerGroupLightingIsValid(
  members: readonly GroupDeviceOption[],
  lighting: ControllerPreviewSettings | null,
): boolean {
  const { preview, color, effect, temperature } = commonControllerLightingCapabilities(members)
  if (!lighting || !isWellFormed(lighting) || !preview) return false
  if (lighting.mode === 'cct') {
    return (
      temperature !== null &&
      lighting.kelvin >= temperature.minimumKelvin &&
      lighting.kelvin <= temperature.maximumKelvin
    )
  }
  return members[0]?.type === 'rgbtw' && color && (lighting.mode === 'single' || effect)
}

function isWellFormed(lighting: ControllerPreviewSettings): boolean {
  try {
    parseControllerPreview(lighting)
    return true
  } catch {
    return false
  }
}
