/*
 * Lets the user change how a lamp looks without sending each step. The changes are kept as a
 * draft, which is laid over `source` at each render, and the type of the source decides which
 * controls appear. Every change passes through `edit`, which tells the parent first. The draft
 * leaves through the handle, when the parent asks for the patch or has it applied; only the
 * brightness can also go out by itself.
 */
import { type Ref, useImperativeHandle, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import type { LampPatch, MultiChannelLamp } from '../../../state/lamps'
import { GlassCard, Notice, Text } from '../../../ui'
import { SliderCard, TemperatureCard } from '../../light-controls'
import { ColorLampControls } from './color-lamp-controls'
import { appearanceOf, createLampDraft, draftedLamp, type LampDraft } from './lamp-draft'

export type EndpointControlPanelHandle = {
  /** The whole drafted look; null where there is none to set. */
  appearancePatch(): LampPatch | null
  /**
   * Hands the drafted look to `onPatch`, and does nothing where there is none.
   */
  applyAppearance(): void
}

type EndpointControlPanelProps = {
  ref?: Ref<EndpointControlPanelHandle>
  source: MultiChannelLamp
  disabled: boolean
  /** The members of a group differ. */
  mixed: boolean
  /** White can be set only where the lamp told which whites it has. */
  requiresVerifiedTemperatureRange?: boolean
  /** The brightness stays a draft too, in place of being sent when the finger lifts. */
  deferBrightnessCommit?: boolean
  /** Before each change of the draft. */
  onDraftChange?: () => void
  /**
   * Gets the brightness alone when the slider is let go, or the whole look from `applyAppearance`.
   */
  onPatch: (patch: LampPatch) => void
  onWheelGestureChange: (isActive: boolean) => void
}

/** Drafts how a lamp or a group of lamps looks. Another lamp or group gets a panel of its own. */
export function EndpointControlPanel(props: EndpointControlPanelProps) {
  const { ref, source, disabled, deferBrightnessCommit = false, onPatch } = props
  const t = useTx()
  // Read from the source only at mounting. Untouched values still follow a later source, but mode,
  // effect and palette stay as they were then, so the parent has to change the key to start over.
  const [draft, setDraft] = useState(() => createLampDraft(source))

  // Where no verified range is asked for, white counts as settable even if the range is undefined.
  const hasWhite = !props.requiresVerifiedTemperatureRange || source.temperatureRange !== undefined
  const lamp = draftedLamp(source, draft, hasWhite)
  const appearancePatch = () => appearanceOf(lamp, hasWhite)
  // Without a list of dependencies the handle is renewed at each render, so it returns the latest
  // draft and not the one from mounting.
  useImperativeHandle(ref, () => ({
    appearancePatch,
    applyAppearance() {
      const patch = appearancePatch()
      if (patch) onPatch(patch)
    },
  }))

  function edit(change: (draft: LampDraft) => LampDraft) {
    props.onDraftChange?.()
    // Passed on as a function, so that two changes in one event build on each other.
    setDraft(change)
  }
  // Adds to the values touched so far: a speed of 5 and then a brightness of 70 leaves both in the
  // draft.
  const setValue = (value: LampDraft['values']) =>
    edit((before) => ({ ...before, values: { ...before.values, ...value } }))

  // Must stay below the hooks, which have to run in the same order at each render. The handle
  // exists here too, and its patch is null.
  if (source.type === 'other') {
    return <PanelCard title={t('mcl.otherDevice')} text={t('mcl.otherDeviceHint')} />
  }
  // One element for two places: directly below the brightness for `tw`, or inside the colour
  // controls for `rgbtw`.
  const temperature = (
    <TemperatureCard
      value={lamp.temperature}
      minimum={source.temperatureRange?.minimum}
      maximum={source.temperatureRange?.maximum}
      disabled={disabled}
      onChange={(kelvin) => setValue({ temperature: kelvin })}
    />
  )
  return (
    <View style={[styles.panel, disabled && styles.locked]}>
      <SliderCard
        label={t('schedule.brightness')}
        value={lamp.brightness}
        minimum={1}
        disabled={disabled}
        onChange={(brightness) => setValue({ brightness })}
        onComplete={(brightness) => {
          if (!deferBrightnessCommit) onPatch({ brightness })
        }}
      />
      {props.mixed && <Notice tone="info" title={t('mcl.groupMixedWarn')} />}
      {source.type === 'tw' &&
        (hasWhite ? (
          temperature
        ) : (
          <PanelCard title={t('mcl.colorTemperature')} text={t('mcl.temperatureRangeUnavailable')} />
        ))}
      {source.type === 'rgbtw' && (
        <ColorLampControls
          lamp={lamp}
          hasWhite={hasWhite}
          disabled={disabled}
          temperature={temperature}
          onSpeed={(speed) => setValue({ speed })}
          onBrightness={(brightness) => setValue({ brightness })}
          onLook={(look) => edit((before) => ({ ...before, look: { ...before.look, ...look } }))}
          onWheelGestureChange={props.onWheelGestureChange}
        />
      )}
      {(source.type === 'rgbtw' || hasWhite) && (
        <Text kind="detail">
          {t(deferBrightnessCommit ? 'controllerCloud.lightingDraftHint' : 'mcl.effectDraftHint')}
        </Text>
      )}
    </View>
  )
}

const PanelCard = ({ title, text }: { title: string; text: string }) => (
  <GlassCard flat style={styles.card}>
    <Text kind="name">{title}</Text>
    <Text>{text}</Text>
  </GlassCard>
)

const styles = StyleSheet.create({
  panel: { gap: 12 },
  // What is in it dims itself.
  locked: { pointerEvents: 'none' },
  card: { gap: 6, padding: 14 },
})
