// The app doesn't use this yet.

import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import type { LocalDevice, StripEffectRecord } from '../../domain'
import { useTx } from '../../i18n'
import { Placeholder } from '../../ui'
import {
  type HsvColor,
  hsvToRgb,
  InlineNotice,
  LightColorControlPanel,
  type LightSceneFilter,
  LightScenesPanel,
  type RgbColor,
  rgbToHsv,
  SliderCard,
  StripEffectSelectionLibrary,
  type StripLightingTab,
  StripLightingTabs,
} from '../light-controls'
import { NothingInCommon } from './nothing-in-common'
import {
  colorIntent,
  commonStripGroupLightingCapabilities,
  type StripGroupLightingCapabilities,
  type StripLightingIntent,
  stripGroupLightingDefault,
  stripGroupLightingIsValid,
  stripGroupSavedEffectIsValid,
  stripSceneLightingIntent,
  whiteIntent,
} from './strip-group-lighting'
import { StripsUnread } from './strips-unread'
import { useControlStates } from './use-control-states'
import { useFittingChoice } from './use-fitting-choice'

type Lighting = readonly StripLightingIntent[]
type StripLightingControlsProps = {
  strips: readonly LocalDevice[]
  value: Lighting | null
  /**
   * Kept beside `value`, not inside it, so the two can be set at the same time. The open tab
   * decides which one is judged.
   */
  savedEffect: StripEffectRecord | null
  onChange: (lighting: Lighting) => void
  onSavedEffectChange: (effect: StripEffectRecord | null) => void
  onValidityChange: (isValid: boolean) => void
  onWheelGestureChange: (isActive: boolean) => void
}

/** The look of a group of light strips: a colour, a scene, or an effect from the garden's library. */
export function StripLightingControls(props: StripLightingControlsProps) {
  const { strips, value, savedEffect, onChange, onSavedEffectChange, onValidityChange } = props
  const t = useTx()
  const { states, retry } = useControlStates(strips.map(({ id }) => id))
  // Worked out on the first render only: a saved effect wins over a scene, and anything else opens
  // the colours.
  const [tab, setTab] = useState<StripLightingTab>(() => {
    if (savedEffect) return 'library'
    return value?.some(({ operation }) => operation === 'applyPreset') ? 'scenes' : 'color'
  })
  // Starts at full red even when `value` holds a colour. Colors shows the value's own hue first
  // and uses this only when there is none.
  const [wheel, setWheel] = useState<HsvColor>({ hue: 0, saturation: 1, value: 1 })

  // Before the states arrive, the empty list leads to capabilities that are not ready, which the
  // check further down turns into a placeholder.
  const capabilities = commonStripGroupLightingCapabilities(strips, states ?? [])
  const isValid = stripGroupLightingIsValid(capabilities, value)
  // The default stands in for a value that these strips cannot show, so the controls below work on
  // lighting that fits.
  const effective = isValid ? value : stripGroupLightingDefault(capabilities)
  const suits = (effect: StripEffectRecord) => stripGroupSavedEffectIsValid(strips, states ?? [], effect)
  const isLibrary = tab === 'library'
  // On the library tab the saved effect is judged, on the others the intents. The call stands
  // above the early returns because hooks must run in the same order on each render.
  useFittingChoice<Lighting>({
    isValid: isLibrary ? savedEffect !== null && suits(savedEffect) : isValid,
    // An effect of the library is never chosen for anybody.
    effective: isLibrary ? null : effective,
    onChange,
    onValidityChange,
  })

  // Two situations end here. States that arrived but leave a strip unknown offer a retry; no
  // states yet means that reading is still going on.
  if (!capabilities.ready) {
    const hint = t('unifiedGroup.capabilitiesUnavailableHint')
    return states ? <StripsUnread hint={hint} onRetry={retry} /> : <Reading />
  }
  if (!effective) return <NothingInCommon onValidityChange={onValidityChange} />

  const { brightness, look } = partsOf(effective)
  // Replaces the whole lighting, so a new look never sits beside the old one. The present
  // brightness is sent along where the group shares it: at 70, choosing a scene gives brightness
  // 70 followed by the scene.
  const show = (next: StripLightingIntent) =>
    onChange([
      ...(capabilities.brightness ? [{ operation: 'setBrightness', brightness } as const] : []),
      next,
    ])
  // A saturation of 0.5 becomes 50 percent. The wheel's own value is ignored, because brightness
  // belongs to the slider.
  const wheelIntent = (color: HsvColor) =>
    colorIntent({ hueDegrees: color.hue, saturationPercent: color.saturation * 100 }, brightness)

  function chooseTab(next: StripLightingTab) {
    setTab(next)
    // Opening the library changes no lighting and keeps a chosen effect. The other tabs clear the
    // effect, since it would otherwise remain beside the intents.
    if (next === 'library') return
    onSavedEffectChange(null)
    const { temperature, rgb, scenes } = capabilities
    const isPreset = look?.operation === 'applyPreset'
    const [scene] = scenes
    // A look that already suits the new tab is kept. Scenes begin with the first shared one only
    // if no scene is set, and colours begin with the warmest shared white, or the wheel's colour,
    // only after a scene or an effect. `savedEffect` is still this render's value here, although
    // it has just been cleared through the callback.
    if (next === 'scenes') {
      if (!isPreset && scene) show(stripSceneLightingIntent(scene))
    } else if (isPreset || savedEffect) {
      if (temperature) show(whiteIntent(temperature.minimumKelvin, brightness))
      else if (rgb) show(wheelIntent(wheel))
    }
  }

  return (
    <View style={styles.controls}>
      {capabilities.brightness && (
        <SliderCard
          label={t('groups.unifiedBrightness')}
          value={brightness}
          minimum={1}
          onChange={(percent) => onChange(withBrightness(effective, percent))}
        />
      )}
      <StripLightingTabs value={tab} onChange={chooseTab} />
      {tab === 'library' && (
        <StripEffectSelectionLibrary
          selectedEffect={savedEffect}
          effectIssue={(effect) => (suits(effect) ? null : t('groups.noEffectsHint'))}
          onSelect={onSavedEffectChange}
        />
      )}
      {tab === 'scenes' && (
        <Scenes
          capabilities={capabilities}
          chosenKey={look?.operation === 'applyPreset' ? look.key : null}
          onChoose={(intent) => {
            // A scene takes the place of a saved effect, so both callbacks are needed.
            onSavedEffectChange(null)
            show(intent)
          }}
        />
      )}
      {tab === 'color' && (
        <Colors
          capabilities={capabilities}
          look={look}
          brightness={brightness}
          wheel={wheel}
          onWheel={setWheel}
          onShow={show}
          wheelIntent={wheelIntent}
          onWheelGestureChange={props.onWheelGestureChange}
        />
      )}
    </View>
  )
}

/**
 * Splits the list into its look and one brightness. A separate brightness wins, then the colour's
 * own, then 50: a lone colour at 30 gives 30, and a lone scene gives 50.
 */
function partsOf(lighting: Lighting) {
  const look = lighting.find(({ operation }) => operation !== 'setBrightness') ?? null
  const own = lighting.find((intent) => intent.operation === 'setBrightness')?.brightness
  const ofColor = look?.operation === 'setGlobalColor' ? look.color.brightnessPercent : undefined
  return { look, brightness: own ?? ofColor ?? 50 }
}

/**
 * Writes the percentage in both places, so the separate brightness and the colour's cannot
 * disagree. Moving from 50 to 80 turns white at 50 into white at 80, while a scene passes through
 * unchanged.
 */
const withBrightness = (lighting: Lighting, percent: number): Lighting => [
  { operation: 'setBrightness', brightness: percent },
  ...lighting
    .filter(({ operation }) => operation !== 'setBrightness')
    .map((intent) =>
      intent.operation === 'setGlobalColor'
        ? { ...intent, color: { ...intent.color, brightnessPercent: percent } }
        : intent,
    ),
]

type ScenesProps = {
  capabilities: StripGroupLightingCapabilities
  chosenKey: string | null
  onChoose: (intent: StripLightingIntent) => void
}

function Scenes({ capabilities: { scenes }, chosenKey, onChoose }: ScenesProps) {
  const t = useTx()
  // Local to the tab, so leaving the scenes and coming back starts at the recommended ones again.
  const [filter, setFilter] = useState<LightSceneFilter>('recommended')
  // The check before applying compares objects, not keys, so the panel has to hand back an entry
  // of this very list. A chosen key that is not shared leaves nothing selected.
  return (
    <LightScenesPanel
      scenes={scenes}
      filter={filter}
      selected={scenes.find(({ key }) => key === chosenKey)}
      emptyState={{ title: t('groups.noEffects'), body: t('groups.noEffectsHint') }}
      onFilter={setFilter}
      onApply={(scene) => scenes.includes(scene) && onChoose(stripSceneLightingIntent(scene))}
    />
  )
}

type ColorsProps = {
  capabilities: StripGroupLightingCapabilities
  look: StripLightingIntent | null
  brightness: number
  wheel: HsvColor
  onWheel: (color: HsvColor) => void
  onShow: (intent: StripLightingIntent) => void
  wheelIntent: (color: HsvColor) => StripLightingIntent
  onWheelGestureChange: (isActive: boolean) => void
}

function Colors(props: ColorsProps) {
  const { capabilities, look, brightness, wheel, onWheel, onShow, wheelIntent } = props
  const t = useTx()
  const { rgb, temperature } = capabilities
  // Only this tab is empty then. The members may still share scenes or suit an effect from the
  // library.
  if (!rgb && !temperature) {
    return <InlineNotice title={t('groups.noCommonColor')} body={t('groups.noCommonColorHint')} />
  }

  const color = look?.operation === 'setGlobalColor' ? look.color : null
  // A stored hue is shown as it is: hue 120 at 50 percent becomes 120 and 0.5. Under white or a
  // scene the last wheel colour is shown.
  const shownWheel: HsvColor =
    color?.mode === 'hueSaturation'
      ? { hue: color.hueDegrees, saturation: color.saturationPercent / 100, value: 1 }
      : wheel
  const kelvin = color?.mode === 'colorTemperature' ? color.kelvin : temperature?.minimumKelvin

  // The wheel remembers the colour as well, so that it is still there after a change to white.
  function choose(next: HsvColor) {
    onWheel(next)
    onShow(wheelIntent(next))
  }
  const chooseRgb = (next: RgbColor) => choose(rgbToHsv(next))
  /** Lights take whole steps of red, green and blue. */
  const chooseOnWheel = (next: HsvColor) => chooseRgb(hsvToRgb(next))
  const showWhite = (next: number) => onShow(whiteIntent(next, brightness))

  // Change and completion share their handlers, so values in the middle of a gesture reach the
  // lighting just like the last one. The panel also stands on white when the group has no shared
  // colour, whatever the look is.
  return (
    <LightColorControlPanel
      scope="whole"
      showScopeTabs={false}
      showSyncStatus={false}
      selected={hsvToRgb(shownWheel)}
      hsv={shownWheel}
      rgbAvailable={rgb}
      cctAvailable={temperature !== null}
      colorMode={color?.mode === 'colorTemperature' || !rgb ? 'cct' : 'rgb'}
      cctKelvin={kelvin}
      cctMinimumKelvin={temperature?.minimumKelvin}
      cctMaximumKelvin={temperature?.maximumKelvin}
      disabled={false}
      onColorMode={(mode) => {
        // Coming from white, this restores the last wheel colour at the present brightness. The
        // other way begins at the lowest shared kelvin.
        if (mode === 'rgb') onShow(wheelIntent(shownWheel))
        else if (temperature) showWhite(temperature.minimumKelvin)
      }}
      onCctChange={showWhite}
      onCctComplete={showWhite}
      onHsvChange={chooseOnWheel}
      onHsvComplete={chooseOnWheel}
      onWheelGestureChange={props.onWheelGestureChange}
      onPreset={chooseRgb}
      onApplyColor={chooseRgb}
    />
  )
}

function Reading() {
  const t = useTx()
  return <Placeholder count={2} label={t('unifiedGroup.loadingCapabilities')} />
}

const styles = StyleSheet.create({
  controls: { gap: 12 },
})
