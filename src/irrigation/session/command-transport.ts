import type { BleSessionTransport } from '../../ble'
import { TIDRO_CHARACTERISTICS } from './gatt-profile'

/** The queue's way to the controller. */
export type TidroCommandTransport = {
  /** False once the link has ended or was opened anew. */
  isCurrent(): boolean
  writeChunk(bytes: Uint8Array): Promise<void>
}

export const tidroCommandTransport = (
  link: Pick<BleSessionTransport, 'isCurrent' | 'write'>,
): TidroCommandTransport => ({
  isCurrent: () => link.isCurrent(),
  writeChunk: (bytes) =>
    link.write(TIDRO_CHARACTERISTICS.write, bytes, {
      withResponse: true,
      transactionLabel: 'tidro-command-chunk',
    }),
})
