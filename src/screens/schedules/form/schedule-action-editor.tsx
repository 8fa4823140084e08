/*
 * Draws the form for a single action and keeps no state of its own: edits leave through `onChange`
 * as a complete action, and the owner passes the result back in. The action's kind, together with
 * the entry for that kind in `target.actions`, decides which parts appear. A start time goes
 * through `startingAt`, so that a run's end stays of the same kind as its start. The light's look
 * is not edited here but handed to `onOpenAdvancedLight`.
 */
import { SlidersHorizontalIcon } from 'phosphor-react-native/src/icons/SlidersHorizontal'
import { StyleSheet, View } from 'react-native'
import type { ScheduleAction, ScheduleKind } from '../../../domain'
import { useTx } from '../../../i18n'
import { ChoiceRow, Row, Text } from '../../../ui'
import type { EditedLightState } from '../editor/contract'
import { isSingleLight, lampTypeOf, lightStateToEdit, withPower } from '../editor/fit-actions'
import type { ScheduleTargetOption } from '../model'
import { scheduledLightStateDetail } from '../schedule-card-copy'
import { Label } from './labels'
import { clockTimeOr, startingAt, usualClockTime } from './run-end'
import { ClockTimeEditor } from './time-editors'
import { ValveStopEditor } from './valve-stop-editor'

export type ScheduleActionEditorProps = {
  target: ScheduleTargetOption
  /**
   * Left out, it counts as 'fixed-time'. With 'solar' a note takes the place of the clock wheels,
   * and the stop editor is told to offer durations only.
   */
  automationKind?: ScheduleKind
  action: ScheduleAction
  onChange: (action: ScheduleAction) => void
  /** With the action as it is to be from now on, and the look to edit. */
  onOpenAdvancedLight: (action: ScheduleAction, state: EditedLightState) => void
  onGestureChange?: (isMoving: boolean) => void
}

/** What one action does, how the light looks then, when it happens, and how a run ends. */
export function ScheduleActionEditor(props: ScheduleActionEditorProps) {
  const { target, automationKind = 'fixed-time', action, onChange, onGestureChange } = props
  const t = useTx()
  const { kind } = action
  // Undefined when the target has no action of this kind. The light and the stop editor then stay
  // away, since both depend on what this entry carries.
  const offered = target.actions.find((candidate) => candidate.kind === kind)
  const isSwitch = kind === 'power-on' || kind === 'power-off'
  const isSolar = automationKind === 'solar'

  return (
    <View style={styles.editor}>
      {kind === 'execute-scene' && (
        <Note title={t('schedule.sceneDefined')} body={t('schedule.sceneDefinedHint')} />
      )}
      {kind === 'pulse' && <Note title={t('schedule.pulseOnce')} body={t('schedule.pulseHint')} />}
      {isSwitch && (
        <View role="radiogroup" aria-label={t('schedule.deviceAction')} style={styles.choices}>
          <Label>{t('schedule.deviceAction')}</Label>
          {target.actions.map((choice) => (
            <ChoiceRow
              key={choice.kind}
              title={choice.label}
              isChosen={choice.kind === kind}
              onPress={() => onChange(withPower(action, choice.kind, target))}
            />
          ))}
        </View>
      )}
      {kind === 'power-on' && offered?.advancedLight && <LightAfterOn {...props} />}
      {isSolar ? (
        <Note title={t('schedule.usesSolarTrigger')} body={t('schedule.usesSolarTriggerHint')} />
      ) : (
        <ClockTimeEditor
          title={t(kind === 'run' ? 'schedule.startTime' : 'schedule.execTime')}
          labelPrefix={t(kind === 'run' ? 'schedule.startTimePrefix' : 'schedule.execTimePrefix')}
          value={clockTimeOr(action.time, usualClockTime)}
          onChange={(time) => onChange(startingAt(action, time))}
        />
      )}
      {kind === 'run' && offered?.duration && (
        <ValveStopEditor
          {...offered.duration}
          action={action}
          durationOnly={isSolar}
          onChange={onChange}
          onGestureChange={onGestureChange}
        />
      )}
    </View>
  )
}

const Note = ({ title, body }: { title: string; body: string }) => (
  <View>
    <Label>{title}</Label>
    <Text>{body}</Text>
  </View>
)

/**
 * Lets the light come back as it was or take a look of its own. A lamp's choice to restore is kept
 * in `multiChannelLightState`, that of other lights in `lightState`, so reading and writing must
 * pick the same field.
 */
function LightAfterOn({ target, action, onChange, onOpenAdvancedLight }: ScheduleActionEditorProps) {
  const t = useTx()
  const { lightState, lightStateDraft, multiChannelLightState } = action
  const isLamp = lampTypeOf(target) !== null
  const isStrip = isSingleLight(target)
  // A single light is never offered this. For other lights that are no lamps only an explicit
  // `false` rules it out; unknown capabilities count as able to restore.
  const canRestore = !isStrip && (isLamp || target.lightCapabilities?.restoreState !== false)
  // An action without a state yet counts as restoring, so an untouched action already shows this
  // row as chosen.
  const isRestored = ((isLamp ? multiChannelLightState : lightState)?.mode ?? 'restore') === 'restore'
  const summary = lightState ? scheduledLightStateDetail(lightState) : ''

  function restore() {
    if (isLamp) return onChange({ ...action, multiChannelLightState: { mode: 'restore' } })
    // Keeps the explicit look as a draft, which would otherwise be lost when `lightState` is
    // overwritten. On a second press `lightState` is already in restore mode, and the earlier
    // draft is carried on.
    const held = lightState?.mode === 'explicit' ? lightState : lightStateDraft
    onChange({ ...action, lightState: { mode: 'restore' }, ...(held && { lightStateDraft: held }) })
  }

  function openLight() {
    const state = lightStateToEdit(action, target)
    // The mode tells which of the two fields the state belongs in; the other one stays as it is.
    // `onChange` is not called, so the owner has to take the new action from
    // `onOpenAdvancedLight`.
    const edited =
      state.mode === 'explicit'
        ? { ...action, lightState: state }
        : { ...action, multiChannelLightState: state }
    onOpenAdvancedLight(edited, state)
  }

  return (
    <View style={styles.choices}>
      {!isStrip && <Label>{t('schedule.lightAfterOn')}</Label>}
      {canRestore && (
        <ChoiceRow
          title={t('schedule.restoreLast')}
          subtitle={t('schedule.restoreLastHint')}
          isChosen={isRestored}
          onPress={restore}
        />
      )}
      <View style={styles.row}>
        <Row
          icon={SlidersHorizontalIcon}
          title={t('schedule.effectSettings')}
          subtitle={summary || t('schedule.useExplicitHint')}
          aria-label={t('schedule.useExplicit')}
          onPress={openLight}
        />
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  editor: { gap: 14 },
  choices: { gap: 8 },
  row: { marginHorizontal: -14 },
})
