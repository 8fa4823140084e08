// The app doesn't use this yet.

// Keeps the controller that can be tried without hardware. Nothing of it is stored or sent.

import type { ReactNode } from 'react'
import { createStore, type StoreApi } from 'zustand'
import { i18n } from '../../i18n'
import type { MultiChannelLightRouteSource, MultiChannelPreviewDevice } from '../lamps'
import { createStoreContext, useStarted } from '../store-context'
import * as changes from './device-changes'
import { createControllerStripPreviewDevice, relocalizePreviewDevice } from './preview-device'
import { applyMultiChannelScheduleAction } from './schedule-actions'

type MultiChannelLightStore = StoreApi<MultiChannelLightRouteSource> & {
  /** Follows the app's language. Gives the function that ends it. */
  start(): () => void
}

/**
 * Each call makes a store with a controller of its own. The names in it are in the language of
 * that moment; they follow later changes once `start` has run.
 */
export function createMultiChannelLightStore(): MultiChannelLightStore {
  type Change<Values extends unknown[]> = (
    device: MultiChannelPreviewDevice,
    ...values: Values
  ) => MultiChannelPreviewDevice

  // Turns a function that takes a device and gives a new one into an action of the store:
  // `applyMultiChannelScheduleAction(device, target, action)` becomes
  // `previewScheduleAction(target, action)`. The changes themselves need to know nothing of the
  // store.
  const command =
    <Values extends unknown[]>(change: Change<Values>) =>
    (...values: Values): undefined => {
      // Works on the newest device, so commands given in quick succession build on each other. If
      // `change` throws, the state hasn't been replaced yet and the old device stays. `store` is
      // declared further down, which works because this line runs when a command is called, not
      // when it is made.
      store.setState(({ device }) => ({ device: change(device, ...values) }))
    }
  const always = () => true

  // Commands take effect at once in memory, so no operation is ever waiting or timed out and the
  // permission checks all answer yes.
  const store = createStore<MultiChannelLightRouteSource>()(() => ({
    mode: 'mock',
    capabilities: {
      master: true,
      outputs: true,
      childPower: true,
      childAppearance: true,
      groupCreation: true,
      groups: true,
      schedules: true,
      settings: true,
      discoverAttached: false,
    },
    online: 'online',
    operations: [],
    timedOutOperationIds: new Set(),
    device: createControllerStripPreviewDevice(),
    areGroupsKnown: true,
    // There is nothing to fetch; callers that wait for it go on with the same device.
    refreshDetail: async () => {},

    isSwitching: () => false,
    canControlChannel: always,
    canControlLamp: always,
    canSaveLampLighting: always,
    canSaveGroupLighting: always,
    canControlGroup: always,

    toggleDevicePower: command(changes.toggleDevicePower),
    setChannelPower: command(changes.setChannelPower),
    toggleChannelPower: command(changes.toggleChannelPower),
    patchDeviceLamp: command(changes.patchDeviceLamp),
    patchDeviceGroup: command(changes.patchDeviceGroup),
    upsertDeviceGroup: command(changes.upsertDeviceGroup),
    deleteDeviceGroup: command(changes.deleteDeviceGroup),
    applyChannelAppearance: command(changes.applyChannelAppearance),
    patchLamp: command(changes.patchLamp),
    patchGroup: command(changes.patchGroup),
    upsertGroup: command(changes.upsertGroup),
    deleteGroup: command(changes.deleteGroup),
    addLampColor: command(changes.addLampColor),
    removeLampColor: command(changes.removeLampColor),
    replaceLampColor: command(changes.replaceLampColor),
    setLampEffect: command(changes.setLampEffect),
    upsertSchedule: command(changes.upsertSchedule),
    deleteSchedule: command(changes.deleteSchedule),
    previewScheduleAction: command(applyMultiChannelScheduleAction),
    patchDeviceMeta: command(changes.patchDeviceMeta),
  }))

  return Object.assign(store, {
    start() {
      // Kept in a constant because `off` removes a listener by identity: it must be given the very
      // function that `on` received.
      const relocalize = () => store.setState(({ device }) => ({ device: relocalizePreviewDevice(device) }))
      i18n.on('languageChanged', relocalize)
      return () => i18n.off('languageChanged', relocalize)
    },
  })
}

const light = createStoreContext<MultiChannelLightRouteSource, MultiChannelLightStore>(
  'useMultiChannelLight',
  'MultiChannelLightProvider',
)

export const MultiChannelLightProvider = ({ children }: { children?: ReactNode }) =>
  light.provide(useStarted(createMultiChannelLightStore), children)

export const useMultiChannelLight = light.useValues
