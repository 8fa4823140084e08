export type FirmwareFile = { uri: string; name: string; sizeBytes: number }

/** Writes a firmware file to a strip that has restarted into its update mode. */
export type LightOta = {
  /** null when the user leaves without a file. */
  pickFirmware(): Promise<FirmwareFile | null>
  /** Completes when the transfer has begun. Failures carry an "ota_" code. */
  start(peripheralId: string, fileUri: string): Promise<{ taskId: string }>
  /** What a running transfer reports, unchecked. Each one ends with the phase "completed" or "failed". */
  subscribe(listener: (event: unknown) => void): () => void
}

/** null on phones, because only the strips' maker knows how a transfer goes. */
export const lightOta: LightOta | null = null
