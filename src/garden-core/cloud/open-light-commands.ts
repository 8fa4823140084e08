import { HoldTimes } from '../../cloud-control'
import { GardenError } from '../../domain'
import { DeviceWriteQueue, hasUnknownOutcome } from './device-write-queue'
import { type CommandJournal, type LightCommandReceipt, readLightReceipt } from './light-receipts'

/**
 * Keeps a receipt of every command from before it is sent until its outcome is known. One that stays open holds up its
 * light for some seconds. Then the next command takes its place: by now the user wants something else.
 */
export class OpenLightCommands {
  /** Those of this process. */
  readonly receipts = new Map<string, LightCommandReceipt>()
  readonly writes = new DeviceWriteQueue((key) => !this.#isHeldUp(key))
  readonly #journal: CommandJournal | undefined
  readonly #holdTimes: HoldTimes

  constructor(journal: CommandJournal | undefined, now: () => number) {
    this.#journal = journal
    this.#holdTimes = new HoldTimes(now)
  }

  find(key: string): LightCommandReceipt | null {
    return this.receipts.get(key) ?? readLightReceipt(this.#journal, key)
  }

  #isHeldUp(key: string): boolean {
    const receipt = this.find(key)
    if (!receipt) return false
    const { commandExecutionId, storedAt } = receipt
    return this.#holdTimes.leftMs(key, { isAccepted: commandExecutionId !== null, storedAt }) > 0
  }

  /** `send` tells under which id the cloud follows the command. */
  run(
    key: string,
    requestId: string,
    signal: AbortSignal,
    send: (onAccepted: (commandExecutionId: string) => void) => Promise<void>,
  ): Promise<void> {
    return this.writes.run(key, async () => {
      if (this.#isHeldUp(key)) throw new GardenError('command_ambiguous')
      let receipt: LightCommandReceipt = {
        requestId,
        commandExecutionId: null,
        state: 'pending',
        storedAt: this.#holdTimes.begin(key),
      }
      try {
        this.#journal?.setItem(key, JSON.stringify(receipt))
      } catch {
        this.#holdTimes.end(key)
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
          const isNew = receipt.commandExecutionId === null
          const storedAt = isNew ? this.#holdTimes.begin(key) : receipt.storedAt
          receipt = { ...receipt, commandExecutionId, storedAt }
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
    this.#holdTimes.end(key)
  }
}
