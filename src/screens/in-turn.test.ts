/*
 * Checks that presses are carried out one at a time, that the last press of a light replaces one
 * still waiting, and that waiting presses are dropped when the screen closes or too much time
 * passes. The panel stands in for lights and clock: a command hangs until the test lets it obey,
 * so the state can be looked at midway.
 */
import { expect, test } from 'vitest'
import { createTurns } from './in-turn'

type Switch = { key: string; on: boolean }

/** Lights that obey when the test says so. */
function openPanel() {
  const lights: Record<string, boolean> = {}
  const sent: string[] = []
  const failures: unknown[] = []
  // Holds the resolve of the newest command only, which is enough as long as one runs at a time.
  const panel = { isOpen: true, now: 0, obey: () => {} }
  // The clock is the panel's own number, so a test can let an hour pass without waiting.
  const turns = createTurns<Switch>(
    () => () => panel.isOpen,
    (error) => void failures.push(error),
    () => panel.now,
  )
  const press = (key: string, on: boolean) =>
    turns.run({ key, on }, async () => {
      // Noted at the start, while the light changes only after obeying: a key that is sent but not
      // lit is still on its way.
      sent.push(key)
      await new Promise<void>((resolve) => {
        panel.obey = resolve
      })
      lights[key] = on
    })
  const shown = () =>
    Object.fromEntries([...turns.store.getState().pressed].map(([key, { on }]) => [key, on]))
  /** Until nothing more happens by itself. */
  const settle = () => new Promise((resolve) => setTimeout(resolve))
  async function obeyAll() {
    // Nine rounds are more than the presses of any test here. A round too many does no harm, since
    // resolving a promise again changes nothing.
    for (let count = 0; count < 9; count += 1) {
      await settle()
      panel.obey()
    }
    await settle()
  }
  return { ...{ lights, sent, failures, panel, turns }, press, shown, settle, obeyAll }
}

test('several lights pressed in a row obey one after the other, and show meanwhile what they will do', async () => {
  const { lights, sent, press, shown, settle, obeyAll } = openPanel()
  for (const key of ['porch', 'hedge', 'pool']) void press(key, true)
  await settle()
  expect([sent, shown()]).toEqual([['porch'], { porch: true, hedge: true, pool: true }])
  await obeyAll()
  expect([lights, shown()]).toEqual([{ porch: true, hedge: true, pool: true }, {}])
})

test('the last press of a light counts, behind everything that was pressed before it', async () => {
  const { lights, sent, press, shown, settle, obeyAll } = openPanel()
  void press('porch', true)
  await settle()
  void press('hedge', true)
  void press('pool', true)
  // Takes the place of the hedge's waiting press and goes behind the pool, so the hedge is sent
  // once. The porch's first press is already under way and can't be replaced, so the porch is sent
  // twice.
  void press('hedge', false)
  void press('porch', false)
  expect(shown()).toEqual({ porch: false, hedge: false, pool: true })
  await obeyAll()
  expect(sent).toEqual(['porch', 'pool', 'hedge', 'porch'])
  expect([lights, shown()]).toEqual([{ porch: false, hedge: false, pool: true }, {}])
})

test('what still waits is dropped with the screen, and tells so after a sleep of the phone', async () => {
  const { sent, failures, panel, press, shown, settle, obeyAll } = openPanel()
  void press('porch', true)
  await settle()
  void press('hedge', true)
  // The porch is on its way and still finishes; the hedge, which waited through this hour, is
  // dropped with an error.
  panel.now += 3_600_000
  await obeyAll()
  expect([sent, failures, shown()]).toEqual([['porch'], [new Error('press_outdated')], {}])

  void press('porch', false)
  await settle()
  void press('hedge', true)
  // Closing drops the waiting hedge silently: the one failure is still that from the sleep.
  panel.isOpen = false
  await obeyAll()
  expect([sent, failures.length, shown()]).toEqual([['porch', 'porch'], 1, {}])
})

test('one that fails keeps nobody from the next turn', async () => {
  const { lights, failures, turns, press, obeyAll } = openPanel()
  // Fails at once, without waiting for the panel, and the hedge must still get its turn.
  void turns.run({ key: 'porch', on: true }, async () => {
    throw new Error('runtime_unavailable')
  })
  void press('hedge', true)
  await obeyAll()
  expect([lights, failures]).toEqual([{ hedge: true }, [new Error('runtime_unavailable')]])
})
