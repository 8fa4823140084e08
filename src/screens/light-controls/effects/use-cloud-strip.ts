/*
 * Gathers what an effect screen needs to know of one light strip: its cloud state, the local
 * device, the account and yard, and whether the user may control it. A cloud strip made once per
 * mount holds the cloud part in a store, which is opened again when the light, its binding or the
 * visit's signal changes. Reloading therefore means renewing the visit: the new signal sets off
 * the opening.
 */
import { useLayoutEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useCorvane } from '../../../state/account'
import { useDevices, useDevicesStore } from '../../../state/devices'
import { useMayControl } from '../../../state/garden'
import { useVisit } from '../../visit'
import { createCloudStrip, isCommandSettled } from './cloud-strip'
import type { StripEffectContext } from './contract'

/** The context of one light strip, told by its local device id. */
export function useCloudStrip(lightId: string): StripEffectContext {
  const hub = useDevicesStore()
  const device = useLightStrip(lightId)
  const stripCloud = useDevices((devices) => devices.stripCloud)
  const accountId = useCorvane((account) => account.accountId)
  const activeYard = useCorvane((account) => account.activeYard)
  const canEdit = useMayControl()
  const { signal, renew } = useVisit(accountId, activeYard?.id, lightId)
  const [strip] = useState(() => createCloudStrip(hub.getState))
  const known = useStore(strip.store)
  // Reduced to yes or no, so that only gaining or losing the cloud id opens the strip again.
  const isBound = Boolean(device?.cloudDeviceId)

  useLayoutEffect(() => strip.open(lightId, isBound, signal), [strip, lightId, isBound, signal])

  return {
    ...known,
    devices: { stripCloud },
    workspace: { accountId, activeYard },
    device,
    signal,
    canEdit,
    commandBlocked: !isCommandSettled(known.commandStatus),
    queryCommand: () => strip.queryCommand(lightId, signal),
    reload: renew,
  }
}

export const useLightStrip = (lightId: string) =>
  useDevices(({ devices }) => devices.find(({ id, kind }) => id === lightId && kind === 'light-strip'))
