// The instruments, each with this light's values and actions.

import { useState } from 'react'
import { useTx } from '../../../i18n'
import { LIGHT_SCENE_CATALOG } from '../../../light-protocol'
import { PrimaryButton } from '../../../ui'
import {
  CloudStripLibrary,
  LightColorControlPanel,
  LightDoodlePanel,
  LightMusicPanel,
  type LightSceneFilter,
  LightScenesPanel,
  lightEmitterControls,
} from '../../light-controls'
import { useAppNavigation } from '../../navigation'
import { isShownOn, shownScene } from '../control/shown-effect'
import { useLight, useLightControl, useMusic, useSegments } from './light-control-context'

/**
 * Options for where the colour panel stands; the light's own values come from the provider.
 */
type LightColorPanelProps = {
  /** Single segments can be coloured too. */
  hasSegments?: boolean
  /**
   * The home page sets it, where the panel is shown inside a bottom sheet.
   */
  borderless?: boolean
}

/**
 * Joins two sources for one panel: the light's state for the whole strip, and the segment state
 * for its parts. Wheel, temperature and emitter changes come as a pair of callbacks, one while the
 * finger moves and one when it lets go, and both must stay wired for a drag to be completed.
 */
export function LightColorPanel({ hasSegments = false, borderless }: LightColorPanelProps) {
  const control = useLightControl()
  const { segments } = control
  const light = useLight((state) => state.light)
  const can = useLight((state) => state.can)
  const scope = useLight((state) => state.scope)
  const color = useLight((state) => state.color)
  const hsv = useLight((state) => state.hsv)
  const whites = useLight((state) => state.whites)
  const colorMode = useLight((state) => state.colorMode)
  const kelvin = useLight((state) => state.kelvin)
  // Takes the whole segment state, so each change to it renders this panel again.
  const { selected, preview, paints, brightness, syncState } = useSegments((state) => state)

  const isWhole = scope === 'whole'
  // Segment controls need both the right to control and segment support. The count is read from
  // `can.segments` only when that is available, and otherwise comes from the strip's general
  // `segmentCount`.
  const areSegmentsLocked = !light.canControl || !can.segments.available
  const segmentCount = can.segments.available ? can.segments.segmentCount : can.segmentCount
  // Turns each segment's 0 to 255 brightness into a percentage. 128 gives 12800 / 255 = 50.2,
  // rounded to 50. A segment without a paint, or whose paint has no brightness, counts as 255 and
  // so shows 100.
  const relativeBrightness = new Map(
    Array.from({ length: segmentCount }, (_, index) => [
      index,
      Math.round(((paints.get(index)?.brightness ?? 255) * 100) / 255),
    ]),
  )

  // `scope` picks which limits apply: the whole strip is locked by missing colour support,
  // segments by missing segment support, and each scope has its own list of white emitters. The
  // emitters additionally need `isReady`, so they can be locked while the colour wheel still
  // works.
  return (
    <LightColorControlPanel
      borderless={borderless}
      scope={scope}
      selected={color}
      hsv={hsv}
      emitterControls={lightEmitterControls(isWhole ? can.whites.emitters : can.segmentWhites, whites)}
      rgbAvailable={can.rgb}
      colorMode={colorMode}
      cctAvailable={can.temperature !== null}
      cctKelvin={kelvin}
      cctMinimumKelvin={can.temperature?.minimumKelvin}
      cctMaximumKelvin={can.temperature?.maximumKelvin}
      cctDisabled={!light.canControl || !can.temperature}
      segmentAvailable={hasSegments && can.segmentBrightness}
      segmentCount={segmentCount}
      segmentColors={preview}
      segmentRelativeBrightness={relativeBrightness}
      segmentBrightness={brightness}
      segmentBrightnessAvailable={can.segmentBrightness}
      activeSegments={selected}
      syncState={syncState}
      disabled={isWhole ? !light.canControl || !can.color : areSegmentsLocked}
      segmentDisabled={areSegmentsLocked}
      whiteEmitterDisabled={!light.canControl || !light.isReady}
      onScope={control.chooseScope}
      onColorMode={control.chooseColorMode}
      onCctChange={control.moveTemperature}
      onCctComplete={control.releaseTemperature}
      onHsvChange={control.moveWheel}
      onHsvComplete={control.releaseWheel}
      onWheelGestureChange={control.hold}
      onPreset={control.pickColor}
      onApplyColor={control.pickColorNumbers}
      onEmitterChange={control.moveEmitter}
      onEmitterComplete={control.releaseEmitter}
      onSelectSegment={segments.selectSegment}
      onSegmentGestureChange={control.hold}
      onSegmentBrightness={segments.applySegmentBrightness}
      onPattern={segments.selectSegmentPattern}
    />
  )
}

/**
 * The filter is local and starts at "recommended" on each mount. On the home page the scenes are
 * mounted only under their tab, so leaving that tab resets it.
 */
export function LightScenes({ rudidev = false }: { rudidev?: boolean }) {
  const { applyScene } = useLightControl()
  const [filter, setFilter] = useState<LightSceneFilter>('recommended')
  // A light that is off has no scene marked, except while a choice is under way: then the tapped
  // scene is marked before the light is shown as on.
  const selected = useLight((state) => (isShownOn(state) || state.isSelecting ? shownScene(state) : null))
  const isPending = useLight((state) => state.isSelecting)
  const canControl = useLight(({ light }) => light.canControl)
  const isSceneAvailable = useLight(({ can }) => can.scene)

  return (
    <LightScenesPanel
      rudidev={rudidev}
      scenes={LIGHT_SCENE_CATALOG}
      filter={filter}
      selected={selected}
      isPending={isPending}
      disabled={!canControl}
      isSceneAvailable={isSceneAvailable}
      onFilter={setFilter}
      onApply={applyScene}
    />
  )
}

/**
 * Offers up to two ways to paint. A strip that is bound but not ready gets a button to the cloud
 * editor. The canvas is shown too when the strip was ready earlier in this mount, and alone when
 * the strip is ready or isn't bound.
 */
export function LightDoodle() {
  const t = useTx()
  const navigation = useAppNavigation()
  const { lightId, applyDoodle, hold } = useLightControl()
  const { canControl, isReady, isBound } = useLight((state) => state.light)
  const can = useLight((state) => state.can)
  // What was painted stays while the strip is out of reach: the next stroke sends all of it.
  const [paintedCount, setPaintedCount] = useState<number | null>(null)
  // Sets state during render, which React allows for a component's own state and answers with
  // another render at once. The comparison is what ends this: on the next pass both counts are
  // equal. An effect instead would first draw the canvas with the old count.
  if (isReady && paintedCount !== can.segmentCount) setPaintedCount(can.segmentCount)

  // If a strip with 15 segments drops its connection, `paintedCount` stays 15 and the canvas keeps
  // its 15 cells, even if `can.segmentCount` changes meanwhile. A strip that was never ready has
  // null here, so when bound it gets the button without a canvas.
  const isOnlyInCloud = !isReady && isBound
  return (
    <>
      {isOnlyInCloud && (
        <PrimaryButton
          label={t('stripCloud.openDoodle')}
          disabled={!canControl || !can.cloudDoodle}
          onPress={() => navigation.navigate('LightDiyEditor', { lightId, kind: 'doodle' })}
        />
      )}
      {(!isOnlyInCloud || paintedCount !== null) && (
        <LightDoodlePanel
          segmentCount={isReady ? can.segmentCount : (paintedCount ?? can.segmentCount)}
          disabled={!canControl || !can.doodle}
          onGestureActiveChange={hold}
          onApply={applyDoodle}
        />
      )}
    </>
  )
}

/**
 * Maps between the names the panel uses for sound sources and those in the music config. The phone
 * is offered when the capabilities say so, and also before a connection as long as no feature bits
 * are known: null capabilities on an unready strip give true, but false once it is ready.
 */
export function LightMusic() {
  const navigation = useAppNavigation()
  const { lightId, music } = useLightControl()
  const { canControl, isReady } = useLight((state) => state.light)
  const can = useLight((state) => state.can)
  // A strip that was never connected hasn't told what its firmware supports.
  const hearsPhone = useLight(
    ({ light, capabilities }) =>
      capabilities?.phoneMusicInput === true || (!light.isReady && !capabilities?.featureBits),
  )
  const { config, isActive, heardBy, phone, ending, underWay } = useMusic((state) => state)
  // Without a ready connection each input reads as the controller's microphone. A config of
  // `phone` is left as it is and shows again as the phone once the strip is ready.
  const sourceOf = (input: typeof heardBy) =>
    isReady && input === 'phone' ? 'phone-microphone' : 'controller-microphone'

  // Start and stop have their own locks, since music that is playing may have to be stopped where
  // it can't be started. On the way back, `onSource` stores `phone` for the phone's microphone and
  // `device` for the other source.
  return (
    <LightMusicPanel
      capabilities={{ phoneMusicInput: hearsPhone }}
      source={sourceOf(config.inputSource)}
      sensitivity={config.sensitivity}
      intensity={config.intensity}
      effect={config.effect}
      active={isActive}
      activeSource={sourceOf(heardBy)}
      snapshot={phone}
      ending={ending}
      underWay={underWay}
      disabled={!canControl || !can.music}
      startDisabled={!can.music}
      stopDisabled={!can.stopMusic}
      fixedTemplateOnly={!isReady}
      isEffectAvailable={can.musicEffect}
      onSource={(source) =>
        music.changeConfig({ inputSource: source === 'phone-microphone' ? 'phone' : 'device' })
      }
      onSensitivity={(sensitivity) => music.changeConfig({ sensitivity })}
      onIntensity={(intensity) => music.changeConfig({ intensity })}
      onEffect={(effect) => music.changeConfig({ effect })}
      onStart={music.startMusic}
      onStop={music.stopMusic}
      onOpenSettings={music.openSettings}
      onOpenAdvanced={() => navigation.navigate('LightMusicSettings', { lightId })}
    />
  )
}

/**
 * Editing passes the `effectId` to the same editor that the page opens without one to create an
 * effect.
 */
export function LightEffectLibrary() {
  const navigation = useAppNavigation()
  const { lightId } = useLightControl()
  return (
    <CloudStripLibrary
      lightId={lightId}
      onEdit={(effectId) => navigation.navigate('LightDiyEditor', { lightId, effectId })}
    />
  )
}
