/*
 * Turns a schedule into the texts on its card: when it repeats, what it switches, where it runs
 * and one line for each action. buildScheduleCardCopy makes the basic lines, and actionLines adds
 * zone names for a controller's cloud schedules. Texts are looked up when a function runs, so they
 * have to be built again after a change of language. The filter at the end picks the schedules
 * that belong to one target.
 */
import type { MultiChannelController } from '../../cloud-control'
import type {
  ExplicitLightState,
  MultiChannelScheduledLightState,
  ScheduleAction,
  ScheduleDefinition,
  ScheduledLightEffect,
  ScheduleTargetRef,
} from '../../domain'
import { tx } from '../../i18n'
import { controllerScheduleMatchesTarget, isControllerCloudSchedule } from '../../state/controller-schedules'
import { lightSceneNameKey } from '../light-controls/light-scenes'
import { formatRepeatRule, formatScheduleAction, scheduleTargetKey, withZoneNames, zoneNames } from './model'

export type ScheduleCardCopy = {
  repeat: string
  target: string
  /** Where it runs; null for one that is only stored on this phone. */
  source: string | null
  actionLines: string[]
}

export function buildScheduleCardCopy(schedule: ScheduleDefinition): ScheduleCardCopy {
  // Only these schedules add the look of the light to a line. For others lookText isn't asked.
  const isSimulated = schedule.target.kind === 'multi-channel-selection'
  return {
    repeat: formatRepeatRule(schedule.repeatRule),
    target: withZoneNames(schedule.targetName),
    source: sourceText(schedule),
    actionLines: schedule.actions.map((action) =>
      [formatScheduleAction(action), isSimulated ? lookText(action) : ''].filter(Boolean).join(' · '),
    ),
  }
}

/** What a card says of each action. Those of a controller name their zones, unless the card tells the only one anyway. */
export function actionLines(
  schedule: ScheduleDefinition,
  controllers: readonly Pick<MultiChannelController, 'id' | 'outputs'>[],
  /** What the card is known to be about. */
  subject: ScheduleTargetRef = schedule.target,
): string[] {
  const { actionLines: lines } = buildScheduleCardCopy(schedule)
  // Both have to be a single endpoint. On the card of a whole controller the subject is of another
  // kind, so the zone is named even if the schedule has just one.
  const isZoneKnown = schedule.target.kind === 'endpoint' && subject.kind === 'endpoint'
  if (!isControllerCloudSchedule(schedule) || isZoneKnown) return lines
  // If the controller isn't in the list, zoneNames has no outputs to search and gives an empty
  // text, so the line stays without a zone.
  const controller = controllers.find(({ id }) => id === schedule.deliveryBinding?.controllerId)
  // Lines and actions are matched by place. This holds because buildScheduleCardCopy makes exactly
  // one line per action, even an empty one.
  return lines.map((line, place) =>
    [line, zoneNames(schedule.actions[place]?.outputIds ?? [], controller?.outputs)]
      .filter(Boolean)
      .join(' · '),
  )
}

/**
 * The order decides: a simulation is named as such whatever its bindings. After the cloud route,
 * any other delivery binding or a device binding counts as Bluetooth.
 */
function sourceText(schedule: ScheduleDefinition): string | null {
  const { target, deliveryBinding, deviceScheduleBinding } = schedule
  if (target.kind === 'multi-channel-selection') return tx('schedule.sourceSimulation')
  if (deliveryBinding?.route === 'cloud') return `${tx('schedule.sourceCloud')} · ${syncText(schedule)}`
  return deliveryBinding || deviceScheduleBinding ? tx('schedule.sourceBle') : null
}

/** How far its device has taken it over. */
export const syncText = ({ deliveryBinding }: ScheduleDefinition) =>
  tx(syncKeys[deliveryBinding?.syncStatus ?? 'pending'])

/**
 * A schedule without a sync status is shown as pending.
 */
const syncKeys = {
  pending: 'schedule.syncPending',
  in_sync: 'schedule.syncInSync',
  blocked: 'schedule.syncBlocked',
} as const

/**
 * Only switching on has a look. An explicit state with nothing to tell reads as restoring the last
 * light, as do the other modes; with no state at all the text stays empty.
 */
function lookText({ kind, lightState, multiChannelLightState: lampState }: ScheduleAction): string {
  if (kind !== 'power-on') return ''
  if (lightState?.mode === 'explicit')
    return scheduledLightStateDetail(lightState) || tx('schedule.restoreLast')
  if (lampState && lampState.mode !== 'restore') {
    return tx('schedule.timerEffectSummary', {
      brightness: lampState.brightness,
      effect: lampEffectText(lampState),
    })
  }
  return lightState || lampState ? tx('schedule.restoreLast') : ''
}

export const lampEffectText = (state: Exclude<MultiChannelScheduledLightState, { mode: 'restore' }>) =>
  state.mode === 'rgbtw-rgb' ? tx(`mcl.rgbEffects.${state.effect}`) : `${state.temperature}K`

/** "70% · Aurora"; empty when there is nothing to tell. */
export function scheduledLightStateDetail(state: ExplicitLightState): string {
  if (state.mode !== 'explicit') return ''
  const { brightness, effect } = state
  // Compares with undefined so that a brightness of 0 still shows as "0%". 69.6 becomes "70%", and
  // a missing part leaves no stray dot.
  return [brightness === undefined ? '' : `${Math.round(brightness)}%`, effect ? effectText(effect) : '']
    .filter(Boolean)
    .join(' · ')
}

function effectText(effect: ScheduledLightEffect): string {
  switch (effect.kind) {
    case 'library-effect':
      return tx('schedule.libraryEffect')
    case 'device-scene':
      return tx('schedule.cloudDeviceScene')
    case 'static-color':
      return tx('schedule.staticColor')
    case 'default-recipe':
      return tx('schedule.defaultRecipe')
    case 'saved-device-scene':
      return tx('schedule.savedDeviceScene', { id: effect.sceneId })
    case 'preset-scene':
      return tx(lightSceneNameKey(effect.sceneId))
  }
}

/** A controller's schedules belong to each output that they switch. */
export function filterSchedulesForTarget(
  schedules: readonly ScheduleDefinition[],
  target?: ScheduleTargetRef | null,
): ScheduleDefinition[] {
  // Without a target everything is returned, as a new array that the caller may sort without
  // touching the original.
  if (!target) return [...schedules]
  // An equal key finds schedules made for this very target. The controller match is needed
  // besides, since a schedule that switches several outputs has a key of its own.
  const key = scheduleTargetKey(target)
  return schedules.filter(
    (schedule) =>
      controllerScheduleMatchesTarget(schedule, target) || scheduleTargetKey(schedule.target) === key,
  )
}
