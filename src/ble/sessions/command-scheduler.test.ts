/*
 * Checks the order, replacement and cancelling of commands that are queued for one device.
 * Commands write a line to a shared log when they begin and end, and finish only when the test
 * releases them. The log thus shows what ran and in which order, while the results show how each
 * command turned out.
 */
import { expect, test } from 'vitest'
import { BleCommandScheduler } from './command-scheduler'

const policy = { risk: 'idempotent' } as const
const brightness = { ...policy, latestOnlyKey: 'brightness' } as const

/** Commands that end when they are told to. */
function device() {
  const scheduler = new BleCommandScheduler()
  const log: string[] = []
  const enqueue = (name: string, itsPolicy: typeof policy | typeof brightness = policy) => {
    // Replaced before enqueue is called, as a promise runs its executor at once. A command can
    // therefore be released before it has begun.
    let end = () => {}
    const running = new Promise<void>((resolve) => {
      end = resolve
    })
    const result = scheduler.enqueue({
      policy: itsPolicy,
      execute: async () => {
        log.push(`${name} begins`)
        await running
        log.push(`${name} ends`)
        return name
      },
    })
    return { result, end }
  }
  return { scheduler, log, enqueue }
}

test('commands run one after the other, also after a failed one', async () => {
  const { scheduler, log, enqueue } = device()
  const failure = new Error('ble_not_connected')
  const failed = scheduler.enqueue({ policy, execute: () => Promise.reject(failure) })
  const commands = ['power', 'colour'].map((name) => enqueue(name))
  // Released in reverse, so the log would show it if "colour" didn't wait for "power".
  for (const { end } of commands.toReversed()) end()
  await expect(failed).rejects.toMatchObject({ message: failure.message, cause: failure, ambiguous: false })
  expect(await Promise.all(commands.map(({ result }) => result))).toEqual(['power', 'colour'])
  expect(log).toEqual(['power begins', 'power ends', 'colour begins', 'colour ends'])
})

test('a newer value replaces only the one that waits', async () => {
  const { log, enqueue } = device()
  const commands = [enqueue('10 %', brightness), enqueue('20 %', brightness), enqueue('off')]
  // "10 %" is running and can't be replaced; "20 %" still waits under the same key and is
  // rejected. The new value doesn't take over its place but runs after "off".
  const newest = enqueue('30 %', brightness)
  for (const { end } of [...commands, newest]) end()
  const outcomes = await Promise.allSettled([...commands, newest].map(({ result }) => result))
  expect(
    outcomes.map((outcome) => (outcome.status === 'fulfilled' ? outcome.value : outcome.reason.message)),
  ).toEqual(['10 %', 'ble_command_superseded', 'off', '30 %'])
  expect(log.filter((line) => line.endsWith('begins'))).toEqual(['10 % begins', 'off begins', '30 % begins'])
})

test('after the write began, a failure leaves the outcome open; cancelling ends only what waits', async () => {
  const { scheduler, enqueue } = device()
  const running = scheduler.enqueue({
    policy,
    execute: async ({ markPhysicalWriteStarted }) => {
      // From here on the device may have received the command, so the error is marked ambiguous.
      // In the first test nothing was marked, and the failure is certain.
      markPhysicalWriteStarted()
      await Promise.resolve()
      throw new Error('ble_operation_timeout')
    },
  })
  const waiting = enqueue('off')
  // The running command keeps its own error. "off" hasn't begun, so it is rejected with the given
  // reason and without ambiguity.
  scheduler.cancelAll('logout')
  await expect(waiting.result).rejects.toMatchObject({ message: 'logout', ambiguous: false })
  await expect(running).rejects.toMatchObject({ message: 'ble_operation_timeout', ambiguous: true })
})
