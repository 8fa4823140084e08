import { useIsFocused } from '@react-navigation/native'
import { useEffect, useRef, useState } from 'react'
import { readRuntimePermissionStatuses } from '../../../ble'
import { getCorvaneClient } from '../../../cloud'
import { appState } from '../../../platform/app-state'
import { useCorvaneStore } from '../../../state/account'
import { useDevices, useDevicesStore } from '../../../state/devices'
import { useToastStore } from '../../../state/toast'
import { useErrorFeedback } from '../../../ui'
import { useAppNavigation } from '../../navigation'
import { useStillHere } from '../../still-here'
import { type AddDeviceFlow, createAddDeviceFlow } from './add-device-flow'

/** The screen's one way of adding a device. */
export function useAddDevice() {
  const navigation = useAppNavigation()
  const account = useCorvaneStore()
  const hub = useDevicesStore()
  const { notify, clearToast } = useToastStore().getState()
  const reportError = useErrorFeedback()
  const keepWatch = useStillHere()
  const [flow] = useState(() =>
    createAddDeviceFlow({
      hub: hub.getState,
      activeYard: () => account.getState().activeYard,
      cloud: getCorvaneClient,
      notify,
      clearToast,
      reportError,
      keepWatch,
      openIrrigationDevice: (deviceId) => navigation.replace('IrrigationDevice', { deviceId }),
      openLight: (lightId) => navigation.replace('LightDevice', { lightId }),
      areas: () => account.getState().areas,
    }),
  )
  return flow
}

/** Scans while the screen is open, and once more when the garden's devices have changed. */
export function useNearbyScan(flow: AddDeviceFlow) {
  const hub = useDevicesStore()
  // Covered, it leaves the radio to the screen that adds by code, and catches up when that is left.
  const isInFront = useIsFocused()
  const deviceIds = useDevices(({ devices }) => JSON.stringify(devices.map(({ id }) => id).sort()))
  const scannedFor = useRef(deviceIds)

  // What was taken out of the garden on another phone can be added again.
  const isScanning = useDevices(({ scanState }) => scanState === 'starting' || scanState === 'scanning')
  useEffect(() => {
    if (isScanning) void hub.getState().refreshHomeDeviceList()
  }, [hub, isScanning])

  useEffect(() => {
    // The hub keeps the failure for the screen.
    hub
      .getState()
      .startScan()
      .catch(() => {})
    return () => {
      hub
        .getState()
        .stopScan()
        .catch(() => {})
    }
  }, [hub])

  // Whoever comes back from the system's settings may have given there what the scan lacked. Bluetooth can be switched on
  // without leaving the app.
  useEffect(() => {
    if (!isInFront) return
    const scanAfterFailure = () => {
      if (hub.getState().scanError !== null) scanIfAllowed(hub).catch(() => {})
    }
    const unfollowApp = appState.subscribe((phase) => phase === 'active' && scanAfterFailure())
    const unfollowBluetooth = hub.subscribe(({ isBluetoothOff }, before) => {
      if (before.isBluetoothOff && !isBluetoothOff) scanAfterFailure()
    })
    return () => {
      unfollowApp()
      unfollowBluetooth()
    }
  }, [hub, isInFront])

  // A command that was still on its way to a strip ends the scan, perhaps before anything was heard.
  useEffect(() => {
    if (!isInFront) return
    let mayRepeat = true
    return hub.subscribe(({ scanState, discovered, startScan }, before) => {
      const isInVain = before.scanState !== 'stopped' && scanState === 'stopped' && discovered.length === 0
      if (!mayRepeat || !isInVain || flow.store.getState().isOpen) return
      mayRepeat = false
      startScan().catch(() => {})
    })
  }, [hub, flow, isInFront])

  useEffect(() => {
    if (!isInFront || scannedFor.current === deviceIds) return
    scannedFor.current = deviceIds
    const { scanState, startScan } = hub.getState()
    // A new scan empties the list, under the finger of whoever is about to choose. And a phone that scans connects badly.
    const isScanning = scanState === 'starting' || scanState === 'scanning'
    if (!isScanning && !flow.store.getState().isOpen) startScan().catch(() => {})
  }, [hub, flow, isInFront, deviceIds])
}

/** Never asks for a permission: the system's question covers the app, whose return would lead to the next one. */
async function scanIfAllowed(hub: ReturnType<typeof useDevicesStore>) {
  const permissions = Object.values(await readRuntimePermissionStatuses())
  if (permissions.every((status) => status === 'granted')) await hub.getState().startScan()
}
