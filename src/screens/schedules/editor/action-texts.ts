/*
 * Gives the short texts for an action in the editor: a message key for its kind and a line of
 * detail that depends on the target.
 */
import type { ScheduleAction } from '../../../domain'
import { type MessageKey, tx } from '../../../i18n'
import { zoneNames } from '../model'
import { lampEffectText, scheduledLightStateDetail } from '../schedule-card-copy'
import type { EditorView } from './editor-view'
import { isSingleLight } from './fit-actions'

export const actionKindKeys: Record<ScheduleAction['kind'], MessageKey> = {
  'power-on': 'schedule.powerOn',
  'power-off': 'schedule.powerOff',
  run: 'schedule.runFull',
  pulse: 'schedule.pulse',
  'execute-scene': 'schedule.executeScene',
}

/** Which zones are switched, how the light will look, or how long the water runs. */
export function actionDetail(
  action: ScheduleAction,
  { option, controller }: Pick<EditorView, 'option' | 'controller'>,
): string {
  // Without a target nobody can tell zones from lights, so the detail stays empty.
  if (!option) return ''
  if (controller) {
    return zoneNames(action.outputIds ?? controller.outputIds, controller.controller?.outputs)
  }

  const { kind, lightState, multiChannelLightState: lampState, durationSeconds } = action
  if (kind === 'run' && durationSeconds !== undefined) {
    // Rounded to whole minutes but at least one: 90 seconds become 2, and 20 seconds become 1
    // instead of 0.
    const minutes = Math.max(1, Math.round(durationSeconds / 60))
    return tx('schedule.runDurationOnly', { minutes, count: minutes })
  }
  if (kind !== 'power-on') return tx(actionKindKeys[kind])

  // Stands in where the action names no look: a single light is told that one is needed, other
  // targets that the last one comes back.
  const unsaid = tx(isSingleLight(option) ? 'schedule.explicitRequired' : 'schedule.restoreLast')
  if (lightState?.mode === 'explicit') return scheduledLightStateDetail(lightState) || unsaid
  if (!lampState || lampState.mode === 'restore') return unsaid
  return tx('schedule.explicitLightSummary', {
    brightness: lampState.brightness,
    effect: lampEffectText(lampState),
  })
}
