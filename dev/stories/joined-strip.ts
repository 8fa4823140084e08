// One strip that the cloud and Bluetooth both reach: what one of them changes, the other one sees.

import {
  defaultStripMusicConfig,
  type LightStripRecipe,
  lightStripReferenceRevision,
  presetKeyOfFingerprint,
  presetParametersForRevision,
} from '../../src/domain'
import {
  builtinSceneIdForRecipe,
  LIGHT_RECIPE_MUSIC_TEMPLATES,
  LIGHT_SCENE_CATALOG,
  recipeTemplateForBuiltinSceneId,
} from '../../src/light-protocol'
import { SimulatedLightStrip } from '../../src/simulator/light-strip/light-strip'
import type { StripShow } from '../../src/simulator/light-strip/light-strip-state'
import { type Device, isoTime, type LightState } from '../cloud/devices/devices'
import { builtInFingerprint } from '../cloud/devices/strip-controls'
import { stripOperations } from '../cloud/devices/strip-operations'
import type { openCloud } from '../cloud/server'
import { time } from './simulated-time'

/** The cloud's word for the light's values, and the strip's own. */
const values = { on: 'isOn', level: 'level', hue: 'hue', saturation: 'saturation', mireds: 'mireds' } as const

/**
 * Turns fields of the cloud's device into views of a simulated strip. The device object is changed
 * in place, so whoever holds it sees the strip from then on, and values written to the light go to
 * the strip through `useRemote`. A device without a binding gets an empty `deviceId`.
 */
export function joinStrip({ switches }: Pick<ReturnType<typeof openCloud>, 'switches'>, device: Device) {
  const mac = device.macAddress.split(':').map((byte) => Number.parseInt(byte, 16))
  const strip = new SimulatedLightStrip({ id: device.macAddress, mac })
  const light = device.state as LightState
  const deviceId = device.binding?.deviceId ?? ''
  const isOnline = () => !switches.offlineDeviceIds.has(deviceId)

  /** While the strip is offline, the cloud knows what it heard last. */
  const heard: Record<string, unknown> = {}
  function join(record: object, name: string, read: () => unknown, write: (value: never) => void) {
    Object.defineProperty(record, name, {
      enumerable: true,
      get() {
        // Being offline is noticed on reading, so the cloud keeps the value of the last read while
        // online, not the one from the moment the strip went offline. A strip that was switched on
        // between the two still reads as off.
        if (isOnline()) heard[name] = read()
        return heard[name]
      },
      set: write,
    })
  }

  // The strip takes over the light's values first. Once the fields are joined below, reading them
  // gives the strip's values, and the light's original ones could no longer be copied.
  Object.assign(strip.state, {
    isOn: light.on,
    level: light.level,
    hue: light.hue,
    saturation: light.saturation,
    mireds: light.mireds,
  })
  for (const [name, own] of Object.entries(values)) {
    // Taken before `join` replaces the property, so that a strip that is offline from the start
    // has something to show.
    heard[name] = light[name as keyof typeof values]
    join(
      light,
      name,
      () => strip.state[own],
      (value) => strip.useRemote({ [own]: value }),
    )
  }
  joinShow(strip, (...how) => join(light, ...how))
  let version = device.stateVersion
  heard.stateVersion = version
  // Every change of the light counts, whoever has made it.
  join(
    device,
    'stateVersion',
    () => version + strip.state.stateRevision,
    () => {
      // The written value is ignored; an assignment just adds one. With a version of 5 and a strip
      // revision of 3 the cloud reads 8, and after one assignment it reads 9, whatever was
      // assigned.
      version += 1
    },
  )
  // Each of them reaches the cloud with its time.
  let reported = { revision: strip.state.stateRevision, at: device.observedAt }
  join(
    device,
    'observedAt',
    () => {
      const revision = strip.state.stateRevision
      // The time is that of the first online read that finds a new revision. Further reads of the
      // same revision repeat it, so looking at the device doesn't make it appear newer.
      if (revision !== reported.revision) reported = { revision, at: isoTime(time.now) }
      return reported.at
    },
    () => {},
  )
  return { strip, device, deviceId, name: device.binding?.name ?? '' }
}

/** What plays goes by other records in the cloud than on the strip. */
function joinShow(
  strip: SimulatedLightStrip,
  join: (name: string, read: () => unknown, write: (value: never) => void) => void,
) {
  // Leads from a show, by object identity, to its recipe in the cloud's form. The weak keys let go
  // of shows that nothing else holds.
  const cloudRecipes = new WeakMap<object, unknown>()
  const { state } = strip
  function showOf(recipe: LightStripRecipe): StripShow {
    const key = presetKeyOfFingerprint(builtInFingerprint(recipe) ?? '')
    const scene = LIGHT_SCENE_CATALOG.find((one) => one.key === key)
    // A recipe that matches no scene of the catalog counts as music and gets the first music
    // template.
    const template = scene
      ? recipeTemplateForBuiltinSceneId(scene.descriptor.sceneId)
      : LIGHT_RECIPE_MUSIC_TEMPLATES[0]
    if (!template) throw new Error('recipe_template_missing')
    const show = { kind: 'recipe' as const, recipe: template.recipe }
    cloudRecipes.set(show, recipe)
    return show
  }
  join(
    'recipe',
    () => {
      const { show } = state
      if (show?.kind !== 'recipe') return null
      // A show that didn't come through `showOf` has no cloud recipe yet. It is derived once per
      // show object, so later reads return the same recipe object.
      if (!cloudRecipes.has(show)) cloudRecipes.set(show, cloudRecipeOf(builtinSceneIdForRecipe(show.recipe)))
      return cloudRecipes.get(show)
    },
    (recipe: LightState['recipe']) => strip.useRemote({ show: recipe && showOf(recipe) }),
  )
  join(
    'isPainted',
    () => state.show?.kind === 'static',
    (isPainted: boolean) => {
      // Clearing the flag ends a painted show, but hands back another show as it is.
      const other = state.show?.kind === 'static' ? null : state.show
      strip.useRemote({ show: isPainted ? { kind: 'static', ranges: [] } : other })
    },
  )
  join(
    'colorMode',
    () => (state.colorMode === 'temperature' ? 'cct' : 'rgb'),
    (mode: LightState['colorMode']) =>
      strip.useRemote({ colorMode: mode === 'cct' ? 'temperature' : 'hueSaturation' }),
  )
}

/** What is no built-in scene is music. */
function cloudRecipeOf(sceneId: number | null) {
  const { applyPreset, configureMusic } = stripOperations
  const key = LIGHT_SCENE_CATALOG.find(({ descriptor }) => descriptor.sceneId === sceneId)?.key
  if (!key) return configureMusic?.change({ configuration: defaultStripMusicConfig() }).recipe
  const parameters = presetParametersForRevision(key, lightStripReferenceRevision)
  const preset = { key, catalogRevision: lightStripReferenceRevision, ...parameters }
  return applyPreset?.change(preset).recipe
}
