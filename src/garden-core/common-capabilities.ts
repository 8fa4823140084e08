/*
 * Reduces the abilities of several lights to what can be offered for them together. Flags must
 * hold on every light, temperature ranges are intersected, and presets count only when the lights
 * share one catalogue revision.
 */
import type { LightPresetCapability, SharedLightCapabilities } from './workspace'

/** What all of these lights can do; null when one of them is unknown. */
export function commonLightCapabilities(
  lights: readonly (SharedLightCapabilities | null)[],
): SharedLightCapabilities | null {
  const known = lights.filter((light) => light !== null)
  const [first] = known
  // An empty list gives null too, as there is no first light.
  if (!first || known.length < lights.length) return null

  const canAll = (name: 'power' | 'brightness' | 'rgb' | 'diy' | 'stopColorShow') =>
    known.every((light) => light[name] === true)
  const { presetCatalogRevision } = first
  // Presets are matched by key, which is done only within one catalogue revision. Lights that
  // differ get no presets and an undefined revision.
  const shareCatalog = known.every((light) => light.presetCatalogRevision === presetCatalogRevision)
  return {
    ...(known.some(({ stopColorShow }) => stopColorShow !== undefined) && {
      stopColorShow: canAll('stopColorShow'),
    }),
    ...(presetCatalogRevision !== undefined && {
      presetCatalogRevision: shareCatalog ? presetCatalogRevision : undefined,
    }),
    power: canAll('power'),
    brightness: canAll('brightness'),
    rgb: canAll('rgb'),
    diy: canAll('diy'),
    colorTemperature: commonTemperatures(known),
    presets: shareCatalog ? commonPresets(first.presets, known) : [],
  }
}

function commonTemperatures(lights: readonly SharedLightCapabilities[]) {
  // Lights without a range drop out here, and the comparison of lengths below then gives null.
  // Ranges of 2000 to 6000 and 3000 to 9000 leave 3000 to 6000.
  const ranges = lights.flatMap(({ colorTemperature }) => colorTemperature ?? [])
  const minimumKelvin = Math.max(...ranges.map((range) => range.minimumKelvin))
  const maximumKelvin = Math.min(...ranges.map((range) => range.maximumKelvin))
  const isCommon = ranges.length === lights.length && minimumKelvin <= maximumKelvin
  return isCommon ? { minimumKelvin, maximumKelvin } : null
}

/** Of each preset, only what may be changed on every light. */
function commonPresets(
  presets: readonly LightPresetCapability[],
  lights: readonly SharedLightCapabilities[],
): LightPresetCapability[] {
  return presets.flatMap((preset) => {
    const own = lights.flatMap((light) => light.presets.find(({ key }) => key === preset.key) ?? [])
    if (own.length < lights.length) return []
    // The masks are combined bit by bit: 6 and 3 leave 2.
    return [{ ...preset, editable: own.reduce((mask, { editable }) => mask & editable, preset.editable) }]
  })
}
