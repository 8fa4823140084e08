// What a device's screen hands to the schedule editor.

import type { LocalDevice, ScheduleTargetSeed } from '../../../domain'
import { tx } from '../../../i18n'
import { clampManualDuration } from '../../../irrigation'
import { withZoneNames } from './zone-names'

type NamedController = {
  id: string
  name: string
  outputs: readonly { id: string; name: string }[]
}

/** Without an output, the controller is switched as a whole. */
export function controllerScheduleSeed(
  { id, name, outputs }: NamedController,
  outputId?: string,
): ScheduleTargetSeed {
  // Stays undefined when no output is asked for, and also when the id isn't among the outputs.
  const output = outputs.find((candidate) => candidate.id === outputId)
  const allZones = outputs.map((zone) => withZoneNames(zone.name)).join(tx('schedule.listJoin'))
  // The reference follows the id that was passed, the words follow the output that was found. An
  // unknown id therefore still points at an endpoint, but is shown with the controller's name and
  // the list of all zones.
  return {
    ref:
      outputId === undefined
        ? { kind: 'device', id }
        : { kind: 'endpoint', id: outputId, parentDeviceId: id },
    name: output ? `${name} · ${withZoneNames(output.name)}` : name,
    detail: output ? tx('schedule.zonePowerTarget') : allZones,
    template: 'controller-power',
  }
}

/**
 * Makes the same reference as the zone options built from the irrigation controller, so a listed
 * zone isn't added a second time. The listed option then wins, with its own name and default
 * duration.
 */
export const irrigationSiteScheduleSeed = (
  device: Pick<LocalDevice, 'id' | 'displayName'>,
  site: { number: number; name: string; manualDurationSeconds: number },
): ScheduleTargetSeed => ({
  ref: { kind: 'endpoint', id: `zone:${site.number}`, parentDeviceId: device.id },
  name: site.name,
  detail: tx('schedule.zoneName', { name: device.displayName, zone: site.number }),
  template: 'timed-run',
  defaultDurationSeconds: clampManualDuration(site.manualDurationSeconds),
})

/** A zone of a multi-channel light controller. */
export const multiChannelScheduleSeed = (
  device: { id: string; name: string; model: string },
  channel: { id: number },
): ScheduleTargetSeed => ({
  ref: {
    kind: 'multi-channel-selection',
    parentDeviceId: device.id,
    channelId: channel.id,
    scope: 'channel',
  },
  name: tx('mcl.zoneName', { id: channel.id }),
  detail: tx('schedule.channelEndpoint', { name: device.name, id: channel.id, model: device.model }),
  template: 'light',
})

/** A light strip. */
export const lightDetailScheduleSeed = (
  device: Pick<LocalDevice, 'id' | 'displayName' | 'model'>,
): ScheduleTargetSeed => ({
  ref: { kind: 'device', id: device.id },
  name: device.displayName,
  detail: tx('schedule.localStrip', { model: device.model }),
  template: 'light',
})

/**
 * The count only feeds the detail text. A caller may pass its own where the number to show differs
 * from the length of the member list.
 */
export const lightGroupScheduleSeed = (
  group: { id: string; name: string; memberIds: readonly string[] },
  count: number = group.memberIds.length,
): ScheduleTargetSeed => ({
  ref: { kind: 'light-group', id: group.id },
  name: group.name,
  detail: tx('schedule.groupDetail', { count }),
  template: 'light',
})

/**
 * Only the number of actions is used. The yard's scenes carry a ready count instead of a list, so
 * yardOptions builds their seed itself.
 */
export const sceneScheduleSeed = (scene: {
  id: string
  name: string
  actions: readonly unknown[]
}): ScheduleTargetSeed => ({
  ref: { kind: 'scene', id: scene.id },
  name: scene.name,
  detail: tx('schedule.sceneDetail', { count: scene.actions.length }),
  template: 'scene',
})
