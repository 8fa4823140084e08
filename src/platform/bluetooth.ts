import { BleManager, type Device, ScanMode } from 'react-native-ble-plx'
import { createBluetoothQuestion } from './permissions/bluetooth-question'

/**
 * The phone's Bluetooth, left alone until something is asked of it. Binary values are base64 texts. Failures are of the
 * kind `BluetoothFailure`. A transaction id names a running operation, so that `cancelTransaction` can end it.
 */
export type BluetoothManager = {
  /** Asks the user of an iPhone first, who may take their time. */
  state(): Promise<BluetoothState>
  /** Hears the present state first, then every change. */
  watchState(listener: (state: BluetoothState) => void): BluetoothSubscription
  /** Reports every device in range until `stopScan`. */
  startScan(options: BluetoothScanOptions, listener: BluetoothScanListener): Promise<void>
  stopScan(): Promise<void>
  isConnected(deviceId: string): Promise<boolean>
  /** Of a connected device, in dBm. */
  signalStrength(deviceId: string): Promise<number | null>
  /** Those of the devices that the phone knows. */
  devices(deviceIds: string[]): Promise<BluetoothDevice[]>
  connect(deviceId: string, options: { requestMtu?: number }): Promise<BluetoothDevice>
  /** Ends a link, or the attempt to open one. */
  disconnect(deviceId: string): Promise<void>
  /** The id must be written as the device itself gives it. */
  watchDisconnection(deviceId: string, listener: BluetoothDisconnectionListener): BluetoothSubscription
  discover(deviceId: string, transactionId: string): Promise<BluetoothDevice>
  /** The UUIDs of the services found by `discover`. */
  services(deviceId: string): Promise<string[]>
  /** The UUIDs of a service's characteristics. */
  characteristics(deviceId: string, serviceUuid: string): Promise<string[]>
  read(deviceId: string, characteristic: BleCharacteristicRef, transactionId: string): Promise<string | null>
  write(
    deviceId: string,
    characteristic: BleCharacteristicRef,
    value: string,
    options: { withResponse: boolean; transactionId: string },
  ): Promise<void>
  /** Reports the characteristic's notifications until the subscription is removed or has failed. */
  monitor(
    deviceId: string,
    characteristic: BleCharacteristicRef,
    listener: BluetoothValueListener,
    transactionId: string,
  ): BluetoothSubscription
  cancelTransaction(transactionId: string): Promise<void>
  destroy(): Promise<void>
}

export type BluetoothState =
  'Unknown' | 'Resetting' | 'Unsupported' | 'Unauthorized' | 'PoweredOff' | 'PoweredOn'

/** UUIDs with 4, 8 or 32 hexadecimal digits, in either letter case. */
export type BleCharacteristicRef = { serviceUuid: string; characteristicUuid: string }

export type BluetoothDevice = {
  id: string
  name: string | null
  localName: string | null
  rssi: number | null
  isConnectable: boolean | null
  mtu: number | null
  serviceUUIDs: readonly string[] | null
  manufacturerData: string | null
  serviceData: Readonly<Record<string, string>> | null
  rawScanRecord: string | null
}

export type BluetoothFailure = Error & {
  reason: string | null
  errorCode: number
  iosErrorCode: number | null
  attErrorCode: number | null
  androidErrorCode: number | null
}

export type BluetoothScanOptions = {
  allowDuplicates: boolean
  /** Android: a scan that spares the battery somewhat. */
  balanced: boolean
}

export type BluetoothScanListener = {
  onDevice(device: BluetoothDevice): void
  onError(error: BluetoothFailure): void
}

export type BluetoothValueListener = {
  onValue(value: string | null): void
  onError(error: BluetoothFailure): void
}

/** Phones leave the error out, also when the link was lost. */
export type BluetoothDisconnectionListener = (error: BluetoothFailure | null, deviceId: string | null) => void

export type BluetoothSubscription = { remove(): void }

/** iOS keeps links alive while the app isn't running and hands them back under this identifier. */
export type BluetoothRestoration = {
  identifier: string
  /** Null when there was nothing to restore. */
  onRestored(devices: BluetoothDevice[] | null): void
}

export type CreateBluetoothManager = (restoration?: BluetoothRestoration) => BluetoothManager

export const createBluetoothManager: CreateBluetoothManager = (restoration) => {
  let client: BleManager | null = null
  const manager = () => {
    client ??= new BleManager(
      restoration && {
        restoreStateIdentifier: restoration.identifier,
        restoreStateFunction: (state) => restoration.onRestored(state?.connectedPeripherals ?? null),
      },
    )
    return client
  }
  const watchState: BluetoothManager['watchState'] = (listener) => manager().onStateChange(listener, true)

  // Only iPhones restore links, and only they ask.
  const question = restoration && createBluetoothQuestion(watchState)
  // The links come back to a client, so there is one from the start where it asks nothing.
  question?.wasAnswered.then((isAnswered) => isAnswered && manager())

  return {
    async state() {
      await question?.answer()
      return manager().state()
    },
    watchState,
    startScan: ({ allowDuplicates, balanced }, listener) =>
      manager().startDeviceScan(
        null,
        { allowDuplicates, ...(balanced && { scanMode: ScanMode.Balanced }) },
        (error, device) => {
          if (device) listener.onDevice(device)
          if (!error) return
          // The library would go on listening for this scan beside the next one.
          manager()
            .stopDeviceScan()
            .catch(() => {})
          listener.onError(error)
        },
      ),
    stopScan: () => manager().stopDeviceScan(),
    isConnected: (deviceId) => manager().isDeviceConnected(deviceId),
    signalStrength: async (deviceId) => (await manager().readRSSIForDevice(deviceId)).rssi,
    devices: (deviceIds) => manager().devices(deviceIds),
    connect: (deviceId, { requestMtu }) =>
      manager().connectToDevice(deviceId, {
        autoConnect: false,
        ...(requestMtu !== undefined && { requestMTU: requestMtu }),
      }),
    disconnect: async (deviceId) => void (await manager().cancelDeviceConnection(deviceId)),
    watchDisconnection: (deviceId, listener) =>
      manager().onDeviceDisconnected(deviceId, (error, device: Device | null) =>
        listener(error, device?.id ?? null),
      ),
    discover: (deviceId, transactionId) =>
      manager().discoverAllServicesAndCharacteristicsForDevice(deviceId, transactionId),
    services: async (deviceId) => uuidsOf(await manager().servicesForDevice(deviceId)),
    characteristics: async (deviceId, serviceUuid) =>
      uuidsOf(await manager().characteristicsForDevice(deviceId, serviceUuid)),
    async read(deviceId, { serviceUuid, characteristicUuid }, transactionId) {
      const characteristic = await manager().readCharacteristicForDevice(
        deviceId,
        serviceUuid,
        characteristicUuid,
        transactionId,
      )
      return characteristic.value
    },
    async write(deviceId, { serviceUuid, characteristicUuid }, value, { withResponse, transactionId }) {
      const args = [deviceId, serviceUuid, characteristicUuid, value, transactionId] as const
      if (withResponse) await manager().writeCharacteristicWithResponseForDevice(...args)
      else await manager().writeCharacteristicWithoutResponseForDevice(...args)
    },
    monitor: (deviceId, { serviceUuid, characteristicUuid }, listener, transactionId) =>
      manager().monitorCharacteristicForDevice(
        deviceId,
        serviceUuid,
        characteristicUuid,
        (error, characteristic) => {
          if (error) listener.onError(error)
          else listener.onValue(characteristic?.value ?? null)
        },
        transactionId,
      ),
    cancelTransaction: (transactionId) => manager().cancelTransaction(transactionId),
    destroy: () => manager().destroy(),
  }
}

const uuidsOf = (attributes: readonly { uuid: string }[]) => attributes.map(({ uuid }) => uuid)
