// Small parts about one device. The kit offers those that screens draw; the others are here.

export { DevicePowerButton } from '../device-power-button'
export { CapabilityTabs } from './capability-tabs'
export { ColorWheel } from './color-wheel'
export * from './connection-badge'
export { DeviceHero, DeviceStatusBanner, EmptyDeviceState } from './device-cards'
export { OperationProgress } from './operation-progress'
export { PermissionRecoveryCard } from './permission-recovery-card'
export { SegmentCanvas } from './segment-canvas'
export { SystemWheelPicker } from './system-wheel-picker'
