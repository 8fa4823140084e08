/** What a device said about itself over Bluetooth. */
export type DeviceObservation = {
  deviceId: string
  source: 'ble'
  /** The peripheral id and the connection's generation, joined by a colon. */
  sessionId: string
  observedAt: number
  /** "reported" was read back from the device; "acknowledged" is a change that it accepted. */
  quality: 'reported' | 'acknowledged'
  /** Rises with every change of the device's state, where the device counts them. */
  deviceRevision?: number
  state: ObservedState
}

type ObservedState = ObservedLightStrip | ObservedIrrigationController

type ObservedLightStrip = {
  kind: 'light-strip'
  power: boolean
  /** Percent. */
  brightness: number
  /** Only while a stored scene plays. */
  sceneId?: number
  topologyRevision?: number
  /** The DIY program last uploaded or started. */
  diyProgramId?: string
  diyContentHash?: string
}

type ObservedIrrigationController = {
  kind: 'irrigation-controller'
  zones: { zone: number; open: boolean; remainingSeconds: number }[]
  batteryPercent?: number
  rainSensorActive?: boolean
}

/** The newest accepted observation of a device and the time it was taken in. */
export type DeviceStateSnapshot = {
  observation: DeviceObservation
  updatedAt: number
}
