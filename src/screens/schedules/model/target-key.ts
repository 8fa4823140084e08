import type { ScheduleTargetRef } from '../../../domain'

/** Equal for references to the same thing, in whichever order a selection names its lamps. */
export function scheduleTargetKey(ref: ScheduleTargetRef): string {
  if (ref.kind === 'endpoint') return `endpoint:${ref.parentDeviceId}:${ref.id}`
  if (ref.kind !== 'multi-channel-selection') return `${ref.kind}:${ref.id}`

  const { kind, parentDeviceId, channelId = 'global', scope } = ref
  const [type, items] =
    ref.scope === 'channel'
      ? ['all', 'channel']
      : [
          ref.endpointType,
          ref.targets
            .map((item) => `${item.kind}:${item.id}`)
            .sort()
            .join(),
        ]
  return [kind, parentDeviceId, channelId, scope, type, items].join(':')
}

/** Of an irrigation controller, which waters by its own programs. */
export const isIrrigationZone = (target: ScheduleTargetRef) =>
  target.kind === 'endpoint' && target.id.startsWith('zone:')
