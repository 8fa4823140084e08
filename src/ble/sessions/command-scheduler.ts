// One device's commands, one at a time and in order. Nothing is ever repeated here: whether a device may be told
// twice, only the caller knows.

export type BleCommandPolicy = {
  /** An "idempotent" command may reach the device twice. */
  risk: 'idempotent' | 'no-blind-retry'
  /** A new command makes a waiting one with the same key pointless. */
  latestOnlyKey?: 'brightness' | 'global-color' | 'scene-parameters'
}

type BleCommandContext = {
  /** To be called before the first byte leaves. From then on nobody knows what a failed command did. */
  markPhysicalWriteStarted(): void
}

export class BleCommandExecutionError extends Error {
  override readonly name = 'BleCommandExecutionError'
  /** The device may have carried the command out. */
  readonly ambiguous: boolean

  constructor(cause: unknown, { ambiguous }: { ambiguous: boolean }) {
    super(cause instanceof Error ? cause.message : String(cause), { cause })
    this.ambiguous = ambiguous
  }
}

type WaitingCommand = {
  latestOnlyKey: BleCommandPolicy['latestOnlyKey']
  run(): Promise<void>
  drop(reason: string): void
}

export class BleCommandScheduler {
  #waiting: WaitingCommand[] = []
  #isRunning = false

  /** Gives what `execute` gives. Every failure is a `BleCommandExecutionError`. */
  enqueue<Result>({
    policy: { latestOnlyKey },
    execute,
  }: {
    policy: BleCommandPolicy
    execute: (context: BleCommandContext) => Promise<Result>
  }): Promise<Result> {
    if (latestOnlyKey) {
      this.#dropWaiting('ble_command_superseded', (command) => command.latestOnlyKey === latestOnlyKey)
    }
    return new Promise((resolve, reject) => {
      this.#waiting.push({
        latestOnlyKey,
        run: () => runCommand(execute).then(resolve, reject),
        drop: (reason) => reject(new BleCommandExecutionError(new Error(reason), { ambiguous: false })),
      })
      if (!this.#isRunning) void this.#runWaiting()
    })
  }

  /** Ends the waiting commands. The running one goes on. */
  cancelAll(reason: string) {
    this.#dropWaiting(reason, () => true)
  }

  #dropWaiting(reason: string, concerns: (command: WaitingCommand) => boolean) {
    const waiting = this.#waiting
    this.#waiting = waiting.filter((command) => !concerns(command))
    for (const command of waiting.filter(concerns)) command.drop(reason)
  }

  async #runWaiting() {
    this.#isRunning = true
    for (let next = this.#waiting.shift(); next; next = this.#waiting.shift()) await next.run()
    this.#isRunning = false
  }
}

async function runCommand<Result>(execute: (context: BleCommandContext) => Promise<Result>): Promise<Result> {
  let ambiguous = false
  const markPhysicalWriteStarted = () => {
    ambiguous = true
  }
  try {
    return await execute({ markPhysicalWriteStarted })
  } catch (failure) {
    throw new BleCommandExecutionError(failure, { ambiguous })
  }
}
