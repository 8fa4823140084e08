import type { ReactNode } from 'react'
import { useTidroDevice } from './device-context'
import { TidroDeviceProvider } from './device-provider'
import { MissingDevice } from './missing-device'
import { PinSheet } from './pin-sheet'

/** Around every screen that needs the controller itself: connects to it, and asks for its PIN. */
export const DeviceRoute = ({ deviceId, children }: { deviceId: string; children: ReactNode }) => (
  <TidroDeviceProvider deviceId={deviceId}>
    <FoundDevice>{children}</FoundDevice>
    <PinSheet />
  </TidroDeviceProvider>
)

function FoundDevice({ children }: { children: ReactNode }) {
  const isFound = useTidroDevice(({ device }) => device !== null)
  return isFound ? children : <MissingDevice />
}
