/*
 * Checks what the dispatcher sends, and when its pushes end, against fake send steps. One fake
 * records each value and stays pending until the test ends that sending, so values can be pushed
 * while another is still under way. The last test throws synchronously instead of returning a
 * promise.
 */
import { expect, test } from 'vitest'
import { LatestValueDispatcher } from './latest-value-dispatcher'

/** A radio that keeps every value until it is told how the sending ends. */
function slowRadio() {
  const sent: string[] = []
  const ends: { resolve: () => void; reject: (failure: Error) => void }[] = []
  const dispatcher = new LatestValueDispatcher<string>((value) => {
    sent.push(value)
    return new Promise((resolve, reject) => ends.push({ resolve, reject }))
  })
  return {
    dispatcher,
    sent,
    async endSending(failure?: Error) {
      const end = ends.shift()
      if (failure) end?.reject(failure)
      else end?.resolve()
      // Lets the pending promise callbacks run first, so the next value has gone out before the
      // caller checks.
      await new Promise(setImmediate)
    },
  }
}

test.each([
  { outcome: 'sent', failure: undefined },
  { outcome: 'lost', failure: new Error('ble_not_connected') },
])(
  'while a value is $outcome, only the newest one waits, and all pushes end with it',
  async ({ failure }) => {
    const { dispatcher, sent, endSending } = slowRadio()
    const done: string[] = []
    for (const value of ['first', 'second', 'third']) {
      void dispatcher.push(value).then(() => done.push(value))
      // Holds in each round: 'first' leaves within its own push, while 'second' and then 'third'
      // only wait.
      expect(sent).toEqual(['first'])
    }
    await endSending(failure)
    expect(sent).toEqual(['first', 'third'])
    // Even 'first' isn't done, as the three pushes share one promise that lasts until 'third' has
    // ended.
    expect(done).toEqual([])
    await endSending(failure)
    expect(done).toEqual(['first', 'second', 'third'])

    // After the queue has run dry, a push starts sending at once again.
    void dispatcher.push('fourth')
    expect(sent).toEqual(['first', 'third', 'fourth'])
  },
)

test('once stopped, nothing more is sent and nobody waits', async () => {
  const { dispatcher, sent, endSending } = slowRadio()
  const pushes = [dispatcher.push('first'), dispatcher.push('second')]
  dispatcher.stop()
  await dispatcher.push('third')
  await endSending()
  await Promise.all(pushes)
  expect(sent).toEqual(['first'])
})

test('a send step that throws at once does not block the next value', async () => {
  const sent: string[] = []
  const dispatcher = new LatestValueDispatcher<string>((value) => {
    sent.push(value)
    throw new Error('light_music_frame_invalid')
  })
  await dispatcher.push('first')
  await dispatcher.push('second')
  expect(sent).toEqual(['first', 'second'])
})
