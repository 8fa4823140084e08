/*
 * Translates a controller as the cloud describes it into the device that the screens draw, without
 * fetching or storing anything. Outputs become channels, and endpoints become attached lamps whose
 * look is worked out from the controller's operations.
 */
import { defaultControllerModel, type MultiChannelController } from '../../../cloud-control'
import type { CloudArea } from '../../../domain'
import type { tx } from '../../../i18n'
import type { DevicePower, MultiChannelPreviewDevice } from '../../../state/lamps'
import { withZoneNames } from '../../schedules/model/zone-names'
import { presentControllerChildLamp } from './lamp-lighting'

/** A real controller as its screens show it. Its lamps and groups belong to no single output. */
export function controllerView(
  controller: MultiChannelController,
  areas: readonly CloudArea[],
  power: DevicePower,
  t: typeof tx,
): MultiChannelPreviewDevice {
  // An output's power can be unknown (null). `on` then reads false, and only `reportedPower` still
  // tells unknown from off.
  const { id, name, model, homeVisible, areaId, outputs, endpoints, groups, operations } = controller
  return {
    id,
    name,
    model: model === defaultControllerModel ? t('mcl.title') : model,
    homeVisible,
    area: areaName(areaId, areas, t),
    masterPower: power,
    channels: outputs.map((output) => ({
      id: Number(output.id),
      displayNumber: output.displayNumber,
      name: withZoneNames(output.name),
      on: output.on === true,
      reportedPower: output.on === null ? 'unknown' : output.on ? 'on' : 'off',
      lamps: [],
      groups: [],
      schedules: [],
    })),
    attachedLamps: endpoints.map((endpoint) => presentControllerChildLamp(endpoint, operations)),
    attachedGroups: groups.map(({ id, name, type, memberIds }) => ({ id, name, type, memberIds })),
  }
}

/**
 * Gives the same label for no area and for an id that is not in the list, so the label alone
 * doesn't prove that the controller is unassigned.
 */
export const areaName = (areaId: string | null, areas: readonly CloudArea[], t: typeof tx): string =>
  areas.find(({ id }) => id === areaId)?.name ?? t('areas.unassigned')
