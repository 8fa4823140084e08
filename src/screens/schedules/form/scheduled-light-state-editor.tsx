/*
 * Edits an explicit look: its brightness and one effect, which is a static color, a preset scene
 * or something saved. The look belongs to the owner; edits go out through `onChange` as a new
 * state and come back as `value`. Only the tab picked by hand and the scene filter are kept here.
 * The target's capabilities decide which controls appear and are also passed to the helpers that
 * build the new state. Changing the tab can change the look as well, because `show` runs it
 * through `withMode`.
 */
import { type ReactNode, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import type { ScheduledLightEffect } from '../../../domain'
import { type MessageKey, useTx } from '../../../i18n'
import { LIGHT_SCENE_CATALOG } from '../../../light-protocol'
import { ChoiceRow, GlassCard, Segments, Text } from '../../../ui'
import {
  atFullValue,
  type HsvColor,
  hsvToRgb,
  LightColorPicker,
  type LightSceneFilter,
  LightScenesPanel,
  PercentSlider,
  type RgbColor,
  rgbToHsv,
  SliderCard,
} from '../../light-controls'
import type { EditedLightState } from '../editor/contract'
import { hasRgb, type ScheduledColorChannel, type ScheduleTargetOption } from '../model'
import {
  brightnessOf,
  deviceScenesOf,
  type LightMode,
  lightModes,
  naturalMode,
  shownRgb,
  withColorLevels,
  withEffect,
  withMode,
} from './light-state-modes'

/**
 * Leaves out the states of other modes, so that the code below can read the effect and the
 * brightness without asking for the mode first.
 */
export type ExplicitEditedState = Extract<EditedLightState, { mode: 'explicit' }>

export type ScheduledLightStateEditorProps = {
  target: Pick<ScheduleTargetOption, 'lightCapabilities'>
  value: ExplicitEditedState
  onChange: (state: ExplicitEditedState) => void
  /** Chooses among the effects that the cloud keeps. */
  cloudSources?: ReactNode
  onControlGestureChange?: (isActive: boolean) => void
}

/** How a strip looks when the schedule switches it on. */
export function ScheduledLightStateEditor(props: ScheduledLightStateEditorProps) {
  const { target, value, onChange, cloudSources, onControlGestureChange } = props
  const { lightCapabilities: capabilities } = target
  const t = useTx()
  // Null until somebody picks a tab. Up to then the tab follows from the value and may move when
  // the value changes; afterwards the picked one stays, whatever the value becomes.
  const [chosenMode, setChosenMode] = useState<LightMode | null>(null)
  const [filter, setFilter] = useState<LightSceneFilter>('all')
  // Depends on the value as well as on the capabilities. An empty list hides the tabs, but `mode`
  // still decides which panel is drawn.
  const modes = lightModes(capabilities, value)
  const mode = chosenMode ?? naturalMode(capabilities, value)
  const { effect } = value

  function show(next: LightMode) {
    // Pressing the open tab must neither fix it in `chosenMode` nor send the look through
    // `withMode`.
    if (next === mode) return
    setChosenMode(next)
    const changed = withMode(value, next, capabilities)
    // Compares by identity: when `withMode` hands back the very same object, the look has not
    // changed and the owner hears of no edit.
    if (changed !== value) onChange(changed)
  }

  const choose = (chosen: ScheduledLightEffect) => onChange(withEffect(value, chosen, capabilities))
  // Keeps the order of the catalog. Without capabilities the condition is undefined for each
  // scene, which leaves the list empty.
  const scenes = LIGHT_SCENE_CATALOG.filter(({ descriptor }) =>
    capabilities?.supportedSceneIds.includes(descriptor.sceneId),
  )

  // The brightness is rounded first and then kept at 1 or above: a level of 54.6 goes out as 55,
  // and 0.4, which rounds to 0, goes out as 1.
  return (
    <View style={styles.editor}>
      {capabilities?.brightness && (
        <SliderCard
          label={t('schedule.brightness')}
          minimum={1}
          value={brightnessOf(value)}
          onChange={(level) => onChange({ ...value, brightness: Math.max(1, Math.round(level)) })}
        />
      )}
      {modes.length > 0 && (
        <Segments
          options={modes.map((each) => ({ value: each, label: t(modeKeys[each]) }))}
          value={mode}
          onChange={show}
        />
      )}
      {mode === 'effect' && (
        <LightScenesPanel
          borderless
          scenes={scenes}
          filter={filter}
          onFilter={setFilter}
          selected={
            effect?.kind === 'preset-scene'
              ? scenes.find(({ descriptor }) => descriptor.sceneId === effect.sceneId)
              : null
          }
          onApply={({ descriptor: { sceneId } }) => {
            // Applying the scene that is already set would build an equal but new effect, and the
            // owner would take it for an edit.
            if (effect?.kind !== 'preset-scene' || effect.sceneId !== sceneId) {
              choose({ kind: 'preset-scene', sceneId })
            }
          }}
        />
      )}
      {mode === 'library' && (
        <SavedEffects value={value} target={target} cloudSources={cloudSources} onChoose={choose} />
      )}
      {mode === 'static' && effect?.kind === 'static-color' && (
        <StaticColor
          effect={effect}
          channels={capabilities?.colorChannels ?? []}
          onChange={(levels) => onChange({ ...value, effect: withColorLevels(effect, levels) })}
          onGestureChange={onControlGestureChange}
        />
      )}
    </View>
  )
}

/**
 * As a `Record` over the modes, this stops compiling when a mode is added without a label.
 */
const modeKeys: Record<LightMode, MessageKey> = {
  static: 'light.modeColor',
  effect: 'rudidevLight.presets',
  library: 'rudidevLight.saved',
}

type SavedEffectsProps = Pick<ScheduledLightStateEditorProps, 'value' | 'target' | 'cloudSources'> & {
  onChoose: (effect: ScheduledLightEffect) => void
}

/**
 * Puts the cloud's chooser, if there is one, above the choices that the device itself offers.
 * Without the chooser, a cloud effect that is already set is only named in a line of text, since
 * none of the rows below stands for it.
 */
function SavedEffects({ value: { effect }, target, cloudSources, onChoose }: SavedEffectsProps) {
  const t = useTx()
  const { lightCapabilities } = target
  // Has to be exactly true, so a missing capability offers no default.
  const offersDefault = lightCapabilities?.defaultRecipe === true
  const scenes = deviceScenesOf(lightCapabilities)
  // The id alone is not enough, as the group counts too. An effect without `groupId` belongs to
  // group 0: one with only `sceneId` 3 matches scene 3 of group 0 but not scene 3 of group 2.
  const isChosen = (scene: (typeof scenes)[number]) =>
    effect?.kind === 'saved-device-scene' &&
    effect.sceneId === scene.sceneId &&
    (effect.groupId ?? 0) === scene.groupId

  return (
    <>
      {cloudSources}
      {!cloudSources && effect?.kind === 'library-effect' && <Text>{t('schedule.libraryEffect')}</Text>}
      {!cloudSources && effect?.kind === 'device-scene' && <Text>{t('schedule.cloudDeviceScene')}</Text>}
      {(offersDefault || scenes.length > 0) && (
        <View role="radiogroup" style={styles.choices}>
          {offersDefault && (
            <ChoiceRow
              title={t('schedule.defaultRecipe')}
              isChosen={effect?.kind === 'default-recipe'}
              onPress={() => {
                if (effect?.kind !== 'default-recipe') onChoose({ kind: 'default-recipe' })
              }}
            />
          )}
          {scenes.map((scene) => {
            const { groupId, sceneId: id } = scene
            return (
              <ChoiceRow
                key={`${groupId}:${id}`}
                title={
                  groupId === 0
                    ? t('schedule.savedDeviceScene', { id })
                    : t('schedule.savedDeviceSceneGroup', { groupId, id })
                }
                isChosen={isChosen(scene)}
                onPress={() => {
                  if (isChosen(scene)) return
                  // Group 0 is written as no `groupId` at all, the form that `isChosen` reads back
                  // as 0. Scene 3 of group 2 carries `groupId: 2`, while in group 0 spreading
                  // `false` adds no key.
                  onChoose({ kind: 'saved-device-scene', sceneId: id, ...(groupId !== 0 && { groupId }) })
                }}
              />
            )
          })}
        </View>
      )}
    </>
  )
}

type StaticColorProps = {
  effect: Extract<ScheduledLightEffect, { kind: 'static-color' }>
  channels: readonly ScheduledColorChannel[]
  /**
   * Gets just the channels that were touched: one from a slider, as a whole number up to 255, or
   * red, green and blue together from the color picker. The parent combines them with the present
   * effect through `withColorLevels`.
   */
  onChange: (levels: Partial<Record<ScheduledColorChannel, number>>) => void
  onGestureChange?: (isActive: boolean) => void
}

function StaticColor({ effect, channels, onChange, onGestureChange }: StaticColorProps) {
  const { color } = effect
  const t = useTx()
  const isRgb = hasRgb(channels)
  // The picker already covers red, green and blue, so sliders remain for the others. Where
  // `hasRgb` says no, there is no picker, and whichever of the three the light has gets a slider
  // too.
  const sliders = isRgb ? channels.filter((channel) => !isRgbChannel(channel)) : channels
  const rgb = shownRgb(effect)
  const apply = ({ red, green, blue }: RgbColor) => onChange({ red, green, blue })
  // The wheel sets hue and saturation; the color is taken to full value before it is turned into
  // RGB. Presets and colors applied directly go to `apply` as they are. Changes along the way and
  // the completed one both come through here.
  const applyFromWheel = (hsv: HsvColor) => apply(hsvToRgb(atFullValue(hsv)))

  return (
    <>
      {isRgb && (
        <GlassCard flat style={styles.card}>
          <LightColorPicker
            borderless
            selected={rgb}
            hsv={rgbToHsv(rgb)}
            onHsvChange={applyFromWheel}
            onHsvComplete={applyFromWheel}
            onPreset={apply}
            onApplyColor={apply}
            onGestureActiveChange={onGestureChange}
          />
        </GlassCard>
      )}
      {sliders.length > 0 && (
        <GlassCard flat style={styles.card}>
          {sliders.map((channel) => (
            <PercentSlider
              key={channel}
              label={t(channelKeys[channel])}
              value={color[channel]}
              maximum={255}
              suffix=""
              onChange={(level) => onChange({ [channel]: Math.round(level) })}
            />
          ))}
        </GlassCard>
      )}
    </>
  )
}

const isRgbChannel = (channel: ScheduledColorChannel) =>
  channel === 'red' || channel === 'green' || channel === 'blue'

const channelKeys: Record<ScheduledColorChannel, MessageKey> = {
  red: 'schedule.channelRed',
  green: 'schedule.channelGreen',
  blue: 'schedule.channelBlue',
  white: 'schedule.channelWhite',
  coolWhite: 'schedule.channelCoolWhite',
  warmWhite: 'schedule.channelWarmWhite',
  yellow: 'schedule.channelYellow',
}

const styles = StyleSheet.create({
  editor: { gap: 12 },
  card: { gap: 14, padding: 14 },
  choices: { gap: 8 },
})
