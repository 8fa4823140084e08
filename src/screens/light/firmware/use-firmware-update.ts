/*
 * Connects a strip's page with the app's single update service. The hook follows the service's
 * state, works out whether it concerns this strip, and blocks leaving while this strip is being
 * updated. Its two actions go through attempt, which turns a failure into a message; start first
 * asks for confirmation, then hands the service the hub's functions for the strip.
 */
import { usePreventRemove } from '@react-navigation/native'
import { useEffect, useSyncExternalStore } from 'react'
import type { LocalDevice } from '../../../domain'
import { useTx } from '../../../i18n'
import { useDevices, useDevicesStore } from '../../../state/devices'
import { useMayControl } from '../../../state/garden'
import { showDialog, useErrorFeedback } from '../../../ui'
import { useStillHere } from '../../still-here'
import { firmwareErrorText } from './firmware-progress'
import {
  failureCode,
  getLightOtaService,
  isLightOtaNavigationLocked,
  isLightOtaRunning,
} from './light-ota-service'

/** What the update does, and how this strip's page takes part in it. */
export function useFirmwareUpdate({ id: lightId }: Pick<LocalDevice, 'id'>) {
  const t = useTx()
  const service = getLightOtaService()
  const state = useSyncExternalStore(service.subscribe, () => service.state)
  const canUpdate = useMayControl()
  const recoveryPeripheralId = useDevices((hub) => hub.bleBindings[lightId]?.peripheralLocator)
  const hub = useDevicesStore()
  const reportError = useErrorFeedback()
  const keepWatch = useStillHere()

  const { phase, deviceId } = state
  // biome-ignore lint/correctness/useExhaustiveDependencies: an update may end while this page is open
  useEffect(() => service.prepareForDevice(lightId), [service, lightId, phase, deviceId])

  // A null deviceId means that no strip has been updated since the state was last reset, so any
  // page may use it.
  const isOfThisLight = deviceId === null || deviceId === lightId
  const isRunning = isLightOtaRunning(phase)
  const isLeavingLocked = isOfThisLight && isLightOtaNavigationLocked(phase)
  usePreventRemove(isLeavingLocked, () =>
    reportError(undefined, {
      title: t('light.ota.leaveBlockedTitle'),
      message: t('light.ota.leaveBlockedBody'),
    }),
  )

  async function attempt(title: string, work: () => Promise<unknown>) {
    // Taken before the work begins: an error that arrives after the user has left the page is not
    // shown.
    const isStillHere = keepWatch()
    try {
      await work()
    } catch (error) {
      if (isStillHere()) reportError(error, { title, message: t(firmwareErrorText(failureCode(error))) })
    }
  }

  const update = (peripheralId: string) => {
    const { prepareLightOta, disconnectDevice, reconnectLightAfterOta, needLink } = hub.getState()
    // The link is asked for before the start and given back whether that succeeds or fails. As
    // start completes once the transfer has begun, this happens before the update ends.
    const giveLinkBack = needLink(lightId, 'press')
    const updated = service.start({
      deviceId: lightId,
      recoveryPeripheralId: peripheralId,
      coordination: {
        // The service calls these in turn: enterOta unless it remembers a target, disconnect
        // before the transfer, reconnect after it. The last may run when the page is long closed,
        // so they use the hub's functions and no component state.
        enterOta: () => prepareLightOta(lightId),
        disconnect: () => disconnectDevice(lightId),
        reconnect: () => reconnectLightAfterOta(lightId),
      },
    })
    return updated.finally(giveLinkBack)
  }

  return {
    state,
    canUpdate,
    isOfThisLight,
    isRunning,
    isLeavingLocked,
    pickFirmware: () => attempt(t('light.ota.selectFailed'), () => service.pickFirmware()),
    /** Asks first. */
    start() {
      // Without a stored locator there would be no fallback for a strip still waiting in its
      // update mode, so the update isn't offered.
      if (!recoveryPeripheralId) {
        reportError(undefined, { title: t('light.ota.cannotStart'), message: t('light.ota.missingBinding') })
        return
      }
      showDialog({
        title: t('light.ota.confirmTitle'),
        message: t('light.ota.confirmBody'),
        buttons: [
          { text: t('common.cancel'), style: 'cancel' },
          {
            text: t('light.ota.confirmAction'),
            style: 'destructive',
            onPress: () => attempt(t('light.ota.startFailed'), () => update(recoveryPeripheralId)),
          },
        ],
      })
    },
  }
}
