/*
 * Draws music mode as one card that keeps no state of its own: the choices come in as props, and
 * each change goes back out through a callback. From `source`, `active` and `activeSource` it
 * first works out which microphone the light follows. That decides whether the emblem runs,
 * whether it shows the phone's level, and which buttons stand at the bottom. A command under way
 * takes the place of the start button and hides the stop button, so a second command can't be
 * given from here meanwhile.
 */
import { GearSixIcon } from 'phosphor-react-native/src/icons/GearSix'
import { SlidersHorizontalIcon } from 'phosphor-react-native/src/icons/SlidersHorizontal'
import { StopIcon } from 'phosphor-react-native/src/icons/Stop'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import {
  darkColors,
  GlassCard,
  Pressable,
  PrimaryButton,
  Row,
  radii,
  Segments,
  settingsAction,
  Text,
} from '../../ui'
import { InlineNotice } from './inline-notice'
import { MusicEmblem } from './music-emblem'
import { PercentSlider } from './percent-slider'

export type LightMusicSource = 'controller-microphone' | 'phone-microphone'
export type LightMusicEffect = 'rhythm' | 'energetic' | 'spectrum' | 'rolling'

export type LightMusicPanelProps = {
  /**
   * Without `phoneMusicInput` the phone's microphone can't be picked, and a notice above the
   * sliders says so.
   */
  capabilities: { phoneMusicInput: boolean }
  /**
   * The choice shown in the segments. While music runs it may differ from `activeSource`, and the
   * main button then offers to switch.
   */
  source: LightMusicSource
  sensitivity: number
  intensity: number
  /** Music mode runs on the light. */
  active: boolean
  /** What it follows then. Left out, the chosen source. */
  activeSource?: LightMusicSource
  /** Why music from the phone has ended without its user. */
  ending?: 'hidden' | 'interrupted' | null
  /** The light is being told to start or to stop. */
  underWay?: 'start' | 'stop' | null
  /** What the phone hears. */
  snapshot?: {
    /**
     * Only 'streaming' matters here: any other value means that the phone isn't delivering sound
     * to follow.
     */
    state: string
    /**
     * Reaches the emblem only while the phone is the source followed. The emblem clamps the volume
     * to 0 to 1.
     */
    latestAnalysis?: { volume: number } | null
    /**
     * Brings up the button to the settings, but only while the phone's microphone is the chosen
     * source.
     */
    permanentlyDenied: boolean
  } | null
  /**
   * Locks the choices, the sliders, the row and both commands. The button to the settings stays
   * usable, since a missing permission is put right there.
   */
  disabled: boolean
  /**
   * Blocks switching the source as well, because that goes through the same button as starting.
   */
  startDisabled?: boolean
  stopDisabled?: boolean
  /** Only the four fixed presets can be chosen, as through the cloud. */
  fixedTemplateOnly?: boolean
  /**
   * Left out, the segments show 'rhythm'. That is display only: `onEffect` isn't called for it.
   */
  effect?: LightMusicEffect
  /**
   * Asked for each effect when the fixed presets are shown. Left out, all four count as available.
   */
  isEffectAvailable?: (effect: LightMusicEffect) => boolean
  onSource: (source: LightMusicSource) => void
  onSensitivity: (percent: number) => void
  onIntensity: (percent: number) => void
  onEffect?: (effect: LightMusicEffect) => void
  /**
   * Called for a first start and also to switch the source while music runs, so the handler must
   * cope with `active` being true already.
   */
  onStart: () => void
  onStop: () => void
  onOpenSettings: () => void
  onOpenAdvanced: () => void
}

/**
 * The order here is the order on screen. `as const` keeps the literal types, which the
 * `light.music.` message keys and `onEffect` rely on.
 */
const effects = ['rhythm', 'energetic', 'spectrum', 'rolling'] as const

/** The light follows what it or the phone hears. */
export function LightMusicPanel(props: LightMusicPanelProps) {
  // `activeSource`, `ending` and the callbacks are read from `props` where they are used.
  const { capabilities, source, active, snapshot, underWay, disabled, fixedTemplateOnly = false } = props
  const { isEffectAvailable = () => true } = props
  const t = useTx()
  // While music is active the light may still follow another source than the chosen one. With
  // `activeSource` 'phone-microphone' and `source` 'controller-microphone', `followed` is the
  // phone: the emblem keeps showing its level, and the main button offers the switch instead of
  // "running".
  const followed = active ? (props.activeSource ?? source) : source
  const followsPhone = followed === 'phone-microphone'
  // The light's own microphone needs nothing but `active`. The phone must also be streaming; with
  // no snapshot, or in another state, the emblem rests and the start button comes back beside the
  // stop button.
  const isRunning = active && (!followsPhone || snapshot?.state === 'streaming')
  // Fixed presets lock the sliders, the advanced row and the phone's microphone. The controller's
  // microphone and the presets themselves depend on `disabled` instead.
  const areSettingsLocked = disabled || fixedTemplateOnly

  return (
    <GlassCard flat>
      <View style={styles.top}>
        <Segments
          inset
          options={[
            { value: 'controller-microphone', label: t('light.controllerMic'), disabled },
            {
              value: 'phone-microphone',
              label: t('light.phoneMic'),
              disabled: areSettingsLocked || !capabilities.phoneMusicInput,
            },
          ]}
          value={source}
          onChange={props.onSource}
        />
        {fixedTemplateOnly && (
          <>
            <Segments
              inset
              isFitted
              options={effects.map((value) => ({
                value,
                label: t(`light.music.${value}`),
                disabled: disabled || !isEffectAvailable(value),
              }))}
              value={props.effect ?? 'rhythm'}
              onChange={(effect) => props.onEffect?.(effect)}
            />
            <InlineNotice title={t('light.cloudMusicFixedTitle')} body={t('light.cloudMusicFixedBody')} />
          </>
        )}
      </View>
      <MusicEmblem
        isRunning={isRunning}
        analysis={followsPhone ? snapshot?.latestAnalysis : null}
        showsLevel={followsPhone}
      />
      <View style={styles.settings}>
        {!capabilities.phoneMusicInput && (
          <View style={styles.notice}>
            <InlineNotice title={t('light.phoneMicUnsupported')} body={t('light.phoneMicFallback')} />
          </View>
        )}
        <PercentSlider
          label={t('light.sensitivity')}
          value={props.sensitivity}
          disabled={areSettingsLocked}
          onChange={props.onSensitivity}
        />
        <PercentSlider
          label={t('light.effectIntensity')}
          value={props.intensity}
          disabled={areSettingsLocked}
          onChange={props.onIntensity}
        />
      </View>
      <Row
        icon={SlidersHorizontalIcon}
        title={t('light.musicSettings')}
        subtitle={t('light.musicSettingsMeta')}
        aria-label={t('light.musicSettingsA11y')}
        disabled={areSettingsLocked}
        onPress={props.onOpenAdvanced}
      />
      {props.ending && !active && !underWay && (
        <View style={styles.ending}>
          <InlineNotice title={t('light.musicEnding.title')} body={t(`light.musicEnding.${props.ending}`)} />
        </View>
      )}
      <View style={styles.buttons}>
        {snapshot?.permanentlyDenied && source === 'phone-microphone' && (
          <PrimaryButton
            kind="secondary"
            icon={GearSixIcon}
            label={t(settingsAction)}
            onPress={props.onOpenSettings}
            style={styles.wide}
          />
        )}
        {underWay ? (
          <PrimaryButton
            isRunning
            label={t(underWay === 'start' ? 'light.startingMusic' : 'light.stoppingMusic')}
            style={styles.start}
          />
        ) : isRunning && followed === source ? (
          <Pressable role="button" disabled style={styles.running}>
            <Beat />
            <Text kind="name" color="amberBright" style={styles.shrinking}>
              {t('light.musicRunning')}
            </Text>
          </Pressable>
        ) : (
          <PrimaryButton
            label={t(isRunning ? 'light.musicSwitchSource' : 'light.musicStart')}
            disabled={disabled || props.startDisabled}
            onPress={props.onStart}
            style={styles.start}
          />
        )}
        {active && !underWay && (
          <PrimaryButton
            kind="secondary"
            icon={StopIcon}
            label={t('light.stop')}
            disabled={disabled || props.stopDisabled}
            onPress={props.onStop}
            style={styles.stop}
          />
        )}
      </View>
    </GlassCard>
  )
}

/**
 * Three still bars beside the "running" text. The heights double as React keys, so they have to
 * differ from each other.
 */
const Beat = () => (
  <View style={styles.beat}>
    {[8, 15, 11].map((height) => (
      <View key={height} style={[styles.beatBar, { height }]} />
    ))}
  </View>
)

/**
 * `wide` takes a full line of the wrapping `buttons` row, which pushes the settings button above
 * the others. `start` and `stop` share the next line, and either one fills it when alone.
 */
const styles = StyleSheet.create({
  top: { gap: 12, padding: 14 },
  settings: { padding: 14, paddingBottom: 0 },
  notice: { marginBottom: 12 },
  ending: { padding: 14, paddingBottom: 0 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, padding: 14 },
  wide: { flexBasis: '100%' },
  start: { flexGrow: 1, flexShrink: 1 },
  stop: { flexGrow: 1, flexShrink: 1 },
  running: {
    flexGrow: 1,
    flexShrink: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 9,
    minHeight: 49,
    paddingVertical: 8,
    paddingHorizontal: 16,
    borderRadius: radii.md,
    backgroundColor: darkColors.amberSoft,
  },
  shrinking: { flexShrink: 1 },
  beat: { flexDirection: 'row', alignItems: 'center', gap: 3 },
  beatBar: { width: 3, borderRadius: 2, backgroundColor: darkColors.amberBright },
})
