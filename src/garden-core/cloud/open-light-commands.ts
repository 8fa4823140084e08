import { GardenError } from '../../domain'
import { DeviceWriteQueue, hasUnknownOutcome } from './device-write-queue'
import { type CommandJournal, type LightCommandReceipt, readLightReceipt } from './light-receipts'

/** Keeps a receipt of every command from before it is sent until its outcome is known. */
export class OpenLightCommands {
  /** Those of this process. */
  readonly receipts = new Map<string, LightCommandReceipt>()
  readonly writes = new DeviceWriteQueue()
  readonly #journal: CommandJournal | undefined

  constructor(journal?: CommandJournal) {
    this.#journal = journal
  }

  find(key: string): LightCommandReceipt | null {
    return this.receipts.get(key) ?? readLightReceipt(this.#journal, key)
  }

  /** `send` tells under which id the cloud follows the command. */
  run(
    key: string,
    requestId: string,
    signal: AbortSignal,
    send: (onAccepted: (commandExecutionId: string) => void) => Promise<void>,
  ): Promise<void> {
    return this.writes.run(key, async () => {
      if (this.find(key)) throw new GardenError('command_ambiguous')
      let receipt: LightCommandReceipt = { requestId, commandExecutionId: null, state: 'pending' }
      try {
        this.#journal?.setItem(key, JSON.stringify(receipt))
      } catch {
        throw new GardenError('command_journal_unavailable')
      }
      this.receipts.set(key, receipt)

      const leaveOpen = () => {
        this.#keep(key, { ...receipt, state: 'ambiguous' })
        return new GardenError('command_ambiguous')
      }
      const close = () => {
        try {
          this.#remove(key)
        } catch {
          throw leaveOpen()
        }
      }
      try {
        await send((commandExecutionId) => {
          receipt = { ...receipt, commandExecutionId }
          this.#keep(key, receipt)
        })
      } catch (error) {
        const isCutOff = signal.aborted && receipt.commandExecutionId !== null
        if (isCutOff || hasUnknownOutcome(error)) throw leaveOpen()
        close()
        throw error
      }
      close()
    })
  }

  /** The command's outcome is known, so the light takes the next one. */
  settle(key: string): void {
    try {
      this.#remove(key)
    } catch {
      throw new GardenError('command_journal_unavailable')
    }
    this.writes.resolveTerminal(key)
  }

  /** What the journal holds already blocks the light after a restart, too. */
  #keep(key: string, receipt: LightCommandReceipt) {
    this.receipts.set(key, receipt)
    try {
      this.#journal?.setItem(key, JSON.stringify(receipt))
    } catch {}
  }

  #remove(key: string) {
    this.#journal?.removeItem(key)
    this.receipts.delete(key)
  }
}
