/*
 * Shows the page on which the look of a light is set for one action. The light state being edited
 * lives in the editor, not here: changes go to `editLight` and the button at the bottom calls
 * `commitLight`, while going back calls `closePage`. Which controls appear depends on the mode of
 * that state and on what the target can do. The page itself keeps one flag, for gestures in
 * progress.
 */
import { useState } from 'react'
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { Footer, PrimaryButton, Screen, ScreenHeader, Text } from '../../../ui'
import { CloudStripSources } from '../../light-controls'
import { MultiChannelScheduledStateEditor } from '../form/multi-channel-scheduled-state-editor'
import { ScheduledLightStateEditor } from '../form/scheduled-light-state-editor'
import { formatScheduleTime, type ScheduleTargetOption, withZoneNames } from '../model'
import type { EditedLightState, ScheduleEditorState } from './contract'
import type { EditorView } from './editor-view'
import { lampTypeOf } from './fit-actions'

/** How the light looks once the action has switched it on. */
export function EffectPage({ editor, view }: { editor: ScheduleEditorState; view: EditorView }) {
  const t = useTx()
  // Scrolling is off while a control is being dragged, so that the page doesn't move along with
  // the finger.
  const [isMoving, setIsMoving] = useState(false)
  const { draft, editing, lightState } = editor
  const time = editing?.action.time
  // An action without a time is described as switching on. A missing draft leaves a gap that is
  // filtered out before joining.
  const context = [
    draft && withZoneNames(draft.targetName),
    time ? formatScheduleTime(time) : t('schedule.powerOn'),
  ]

  return (
    <>
      <ScreenHeader align="leading" title={t('schedule.effectSettings')} onBack={editor.closePage} />
      <Screen scrollEnabled={!isMoving} contentStyle={styles.content}>
        <Text>{context.filter(Boolean).join(' · ')}</Text>
        {view.option && lightState && (
          <LightStateEditor
            option={view.option}
            state={lightState}
            onChange={editor.editLight}
            onGestureChange={setIsMoving}
          />
        )}
      </Screen>
      <Footer>
        <PrimaryButton label={t('common.done')} onPress={editor.commitLight} style={styles.done} />
      </Footer>
    </>
  )
}

type LightStateEditorProps = {
  option: ScheduleTargetOption
  state: EditedLightState
  onChange: (state: EditedLightState) => void
  onGestureChange: (isActive: boolean) => void
}

function LightStateEditor({ option, state, onChange, onGestureChange }: LightStateEditorProps) {
  const { ref } = option.seed
  const lampType = lampTypeOf(option)
  // This test also narrows the type: below it the state is explicit and has an effect. Other modes
  // need a lamp type, and without one nothing is drawn.
  if (state.mode !== 'explicit') {
    if (!lampType) return null
    return (
      <MultiChannelScheduledStateEditor
        type={lampType}
        value={state}
        onChange={onChange}
        onControlGestureChange={onGestureChange}
      />
    )
  }

  // Needs cloud sources and a device reference, whose id the list is loaded for. Choosing an
  // effect replaces just that field and keeps the rest of the state.
  const sources = option.lightCapabilities?.cloudSources && ref.kind === 'device' && (
    <CloudStripSources
      inline
      lightId={ref.id}
      selectedEffect={state.effect}
      onSelect={(effect) => onChange({ ...state, effect })}
    />
  )
  // The condition above can yield false, which `|| undefined` turns into an absent prop.
  return (
    <ScheduledLightStateEditor
      target={option}
      value={state}
      onChange={onChange}
      cloudSources={sources || undefined}
      onControlGestureChange={onGestureChange}
    />
  )
}

const styles = StyleSheet.create({
  content: { gap: 12, paddingTop: 8 },
  done: { flex: 1 },
})
