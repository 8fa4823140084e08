/*
 * Sums up a controller's stored schedules for display and decides whether an output can take
 * another. Both the usage counts and the capacity check rest on one test of whether a schedule
 * switches an output, so they can't disagree. The limit holds for each output, not for the
 * controller.
 */
import {
  CONTROLLER_SCHEDULE_LIMIT,
  type ControllerScheduleSnapshot,
  type ControllerScheduleSyncStatus,
  controllerOutputIds,
  isOneOf,
  type StoredControllerSchedule,
} from '../../../domain'

const syncLabels: Record<ControllerScheduleSyncStatus, string> = {
  unknown: '尚未同步',
  pending: '等待同步',
  in_sync: '已同步',
  failed: '同步失败',
  superseded: '已由后续设置替代',
  retired: '绑定已失效',
}

export type ControllerScheduleListing = ReturnType<typeof presentControllerSchedules>

/** `canCreate` tells whether a new schedule may switch all of the given outputs. */
export function presentControllerSchedules(
  snapshot: ControllerScheduleSnapshot,
  outputIds: readonly string[] = controllerOutputIds,
) {
  const { schedules, sync } = snapshot
  const usageOf = (outputId: string) => schedules.filter((schedule) => switches(schedule, outputId)).length
  return {
    schedules,
    /** How many schedules switch each output. */
    usage: { '1': usageOf('1'), '2': usageOf('2'), '3': usageOf('3') },
    canCreate: controllerScheduleHasCapacity(snapshot, null, outputIds),
    limit: CONTROLLER_SCHEDULE_LIMIT,
    status: sync.status,
    label: syncLabels[sync.status],
  }
}

/** Whether the schedule, null for a new one, may switch all of these outputs. */
export function controllerScheduleHasCapacity(
  { schedules }: ControllerScheduleSnapshot,
  scheduleId: string | null,
  outputIds: readonly string[],
): boolean {
  // A schedule being edited doesn't take up room against itself: on an output with 20 schedules,
  // editing one of them leaves 19 others, so it still fits.
  const others = schedules.filter(({ id }) => id !== scheduleId)
  const hasRoom = (outputId: string) =>
    isOneOf(outputId, controllerOutputIds) &&
    others.filter((schedule) => switches(schedule, outputId)).length < CONTROLLER_SCHEDULE_LIMIT
  // The length check is needed because every is true for an empty list.
  return outputIds.length > 0 && outputIds.every(hasRoom)
}

/**
 * True at the first match, so a schedule that switches an output both on and off counts once.
 */
const switches = ({ transitions }: StoredControllerSchedule, outputId: string) =>
  transitions.some(({ outputIds }) => isOneOf(outputId, outputIds))
