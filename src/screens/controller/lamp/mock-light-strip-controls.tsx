// The app doesn't use this yet.

import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { LIGHT_SCENE_CATALOG, type LightSceneCatalogEntry } from '../../../light-protocol'
import {
  type LampPatch,
  lampColorFromRgb,
  type MultiChannelLamp,
  rgbFromLampColor,
} from '../../../state/lamps'
import { GlassCard, Notice, PrimaryButton } from '../../../ui'
import {
  hsvToRgb,
  LightColorPicker,
  type LightSceneFilter,
  LightScenesPanel,
  type RgbColor,
  rgbToHsv,
  SliderCard,
  StripEffectSelectionLibrary,
  StripLightingTabs,
} from '../../light-controls'

/**
 * Values and callbacks for the controls; nothing here writes to the lamp itself, so a change shows
 * for good once `source` comes back with it.
 */
type MockLightStripControlsProps = {
  source: MultiChannelLamp
  /**
   * Picks the label of the brightness slider and nothing else.
   */
  isGroup: boolean
  /**
   * While this is true, no scene or library effect is shown as selected, since `source` can't
   * speak for every member of the group.
   */
  mixed: boolean
  disabled: boolean
  onPatch: (patch: LampPatch) => void
  onGestureChange: (isActive: boolean) => void
}

type Page = 'color' | 'scenes' | 'library'

/**
 * Read once, as the initial state of `page`, so a later change of `stripFeature` doesn't move
 * somebody to another tab. Any feature besides 'library' and 'scene' opens the colour page.
 */
const firstPage = ({ stripFeature }: MultiChannelLamp): Page => {
  if (stripFeature === 'library') return 'library'
  return stripFeature === 'scene' ? 'scenes' : 'color'
}

/** For a strip or a group of strips that can be tried without hardware: every change is made at once. */
export function MockLightStripControls(props: MockLightStripControlsProps) {
  const { source, isGroup, mixed, disabled, onGestureChange } = props
  const t = useTx()
  const [page, setPage] = useState(() => firstPage(source))
  const [filter, setFilter] = useState<LightSceneFilter>('recommended')
  // `known` is the brightness last seen in `source`, `shown` is where the slider stands. Dragging
  // from 40 to 70 gives known 40 and shown 70; when `source` then reports 70, both become 70.
  // Until `source` changes, the slider stays where it was left.
  const [brightness, setBrightness] = useState({ known: source.brightness, shown: source.brightness })
  // Setting state while rendering makes React render again at once, without an effect. `known` has
  // to take the new value here, or the condition would stay true and the rendering would never
  // settle.
  if (brightness.known !== source.brightness) {
    setBrightness({ known: source.brightness, shown: source.brightness })
  }
  // Every patch of this component passes here, so a callback that still arrives after the controls
  // were disabled changes nothing.
  const send = (patch: LampPatch) => {
    if (!disabled) props.onPatch(patch)
  }
  // Enables the stop button. A mixed group enables it too, as a member may be playing something
  // that `source` doesn't show.
  const isPlaying = source.stripSceneId !== null || Boolean(source.stripLibraryEffect)

  return (
    <View style={styles.controls}>
      <SliderCard
        label={t(isGroup ? 'groups.unifiedBrightness' : 'light.brightness')}
        value={brightness.shown}
        minimum={1}
        disabled={disabled}
        onChange={(shown) => setBrightness((before) => ({ ...before, shown }))}
        onComplete={(percent) => send({ brightness: percent })}
      />
      <StripLightingTabs value={page} onChange={setPage} />
      {mixed && <Notice tone="info" title={t('mcl.groupMixedWarn')} />}
      {page === 'color' && (
        <StripColor
          key={source.colors.map(({ hex }) => hex).join()}
          source={source}
          disabled={disabled}
          onColor={(color) => send(colorPatch(color))}
          onGestureChange={onGestureChange}
        />
      )}
      {page === 'scenes' && (
        <>
          <LightScenesPanel
            scenes={LIGHT_SCENE_CATALOG}
            filter={filter}
            selected={
              mixed
                ? null
                : LIGHT_SCENE_CATALOG.find(({ descriptor }) => descriptor.sceneId === source.stripSceneId)
            }
            disabled={disabled}
            onFilter={setFilter}
            onApply={(scene) => send(scenePatch(scene))}
          />
          <PrimaryButton
            kind="secondary"
            label={t('light.stopScene')}
            disabled={disabled || !(isPlaying || mixed)}
            onPress={() => send({ ...withoutEffect, stripFeature: 'color', effect: 'static' })}
          />
        </>
      )}
      {page === 'library' && (
        <StripEffectSelectionLibrary
          selectedEffect={mixed ? null : source.stripLibraryEffect}
          disabled={disabled}
          selectLabel={t('light.diy.applyProgram')}
          onSelect={({ id, revision, name }) =>
            send({
              ...withoutEffect,
              stripFeature: 'library',
              stripLibraryEffect: { id, revision, name },
              on: true,
            })
          }
        />
      )}
    </View>
  )
}

type StripColorProps = {
  source: MultiChannelLamp
  disabled: boolean
  onColor: (color: RgbColor) => void
  onGestureChange: (isActive: boolean) => void
}

/**
 * The parent gives this a key made of the strip's colour codes, so a changed colour list mounts it
 * afresh.
 */
function StripColor({ source, disabled, onColor, onGestureChange }: StripColorProps) {
  // Runs once per mount; without that key the wheel would keep the old colour. An empty `colors`
  // falls back to `color`. The wheel is held as HSV because a grey or white in RGB has no hue to
  // return to. Dragging moves this state alone, and a patch follows when the drag completes.
  const [wheel, setWheel] = useState(() => rgbToHsv(rgbFromLampColor(source.colors[0] ?? source.color)))
  return (
    <GlassCard flat style={styles.color}>
      <LightColorPicker
        selected={hsvToRgb(wheel)}
        hsv={wheel}
        disabled={disabled}
        onHsvChange={setWheel}
        onHsvComplete={(color) => onColor(hsvToRgb(color))}
        onGestureActiveChange={onGestureChange}
        onPreset={onColor}
        onApplyColor={onColor}
      />
    </GlassCard>
  )
}

/**
 * Spread first in a patch, so that fields written after it win: choosing a library effect replaces
 * the null of `stripLibraryEffect` given here.
 */
const withoutEffect = {
  stripScene: 'none',
  stripSceneId: null,
  stripLibraryEffect: null,
  musicActive: false,
} as const satisfies LampPatch

/**
 * Replaces the whole colour list with one colour and turns the lamp on, whereas stopping a scene
 * leaves `on` as it was.
 */
const colorPatch = (color: RgbColor): LampPatch => ({
  ...withoutEffect,
  colors: [lampColorFromRgb(color)],
  colorMode: 'rgb',
  stripFeature: 'color',
  effect: 'static',
  on: true,
})

/**
 * The order matters: `defaultDirection` of a scene is an index into this list, so 1 means
 * 'reverse'.
 */
const directions = ['forward', 'reverse', 'ping-pong'] as const

/**
 * A scene brings its own default speed, intensity and direction, replacing what was set before. A
 * direction outside the list, such as 3, becomes 'forward'.
 */
const scenePatch = ({ descriptor }: LightSceneCatalogEntry): LampPatch => ({
  stripFeature: 'scene',
  stripSceneId: descriptor.sceneId,
  stripLibraryEffect: null,
  speed: descriptor.defaultSpeed,
  sceneIntensity: descriptor.defaultIntensity,
  sceneDirection: directions[descriptor.defaultDirection] ?? 'forward',
  musicActive: false,
  on: true,
})

const styles = StyleSheet.create({
  controls: { gap: 12 },
  color: { padding: 14 },
})
