/*
 * Builds a lighting source that has the full shape of a controller's but can do nothing. Its
 * capabilities are off, its lists are empty, questions about control are answered with false and
 * commands throw one common error. Screens can therefore render it without checking for a missing
 * controller, while a command that is sent all the same doesn't go unnoticed. Only `refreshDetail`
 * reaches beyond the object.
 */
import type { ControllersState } from '../../../state/controllers'
import type { MultiChannelLightRouteSource } from '../../../state/lamps'

/** In place of a controller that isn't known, or not yet. */
export function createUnavailableSource(
  controllerId: string,
  refreshDetail: ControllersState['refreshDetail'],
): MultiChannelLightRouteSource {
  const never = () => false
  // It throws at once instead of returning a rejected promise. The return type `never` lets it
  // stand for commands whatever they return.
  function fail(): never {
    throw new Error('控制器不可用，请重新读取设备')
  }
  return {
    mode: 'cloud',
    capabilities: {
      master: false,
      outputs: false,
      childPower: false,
      childAppearance: false,
      groupCreation: false,
      groups: false,
      schedules: false,
      settings: false,
      discoverAttached: false,
    },
    online: 'unknown',
    operations: [],
    timedOutOperationIds: new Set(),
    device: {
      id: '',
      name: '',
      model: '',
      area: '',
      homeVisible: false,
      masterPower: 'unknown',
      channels: [],
      attachedLamps: [],
      attachedGroups: [],
    },
    areGroupsKnown: false,
    // The id is bound here, so a screen can ask for the missing controller to be read although
    // `device` doesn't carry its id.
    refreshDetail: () => refreshDetail(controllerId),
    isSwitching: never,
    canControlChannel: never,
    canControlLamp: never,
    canSaveLampLighting: never,
    canSaveGroupLighting: never,
    canControlGroup: never,
    toggleDevicePower: fail,
    setChannelPower: fail,
    toggleChannelPower: fail,
    patchDeviceLamp: fail,
    patchDeviceGroup: fail,
    upsertDeviceGroup: fail,
    deleteDeviceGroup: fail,
    applyChannelAppearance: fail,
    patchLamp: fail,
    patchGroup: fail,
    upsertGroup: fail,
    deleteGroup: fail,
    addLampColor: fail,
    removeLampColor: fail,
    replaceLampColor: fail,
    setLampEffect: fail,
    upsertSchedule: fail,
    deleteSchedule: fail,
    previewScheduleAction: fail,
    patchDeviceMeta: fail,
  }
}
