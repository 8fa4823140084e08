/*
 * Runs the shared central on a simulated radio, under a clock that moves only when told to, and
 * checks which links are left. Each test takes a radio, five echo devices and a central from
 * garden(), states needs and connects with use(), and moves time on with later(). The seconds are
 * chosen around the keeper's limits: 5 of rest for an unneeded link and 15 for a line that stands
 * still.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { appState } from '../../platform/app-state.node'
import { EchoDevice, echoDriver } from '../../simulator/radio/echo-device'
import { SimulatedRadio } from '../../simulator/radio/radio'
import { type LinkImportance, SharedBleCentral } from '../index'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Lets promises go on between timers, so later(0) finishes work that needs no time.
 */
const later = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1_000)

function garden({ isAndroid = false } = {}) {
  const radio = new SimulatedRadio({ linksInTurn: isAndroid })
  for (const id of ['a1', 'a2', 'a3', 'a4', 'a5']) radio.add(new EchoDevice(id))
  const central = new SharedBleCentral({
    manager: radio,
    platform: isAndroid ? 'android' : 'ios',
    diagnostics: { record() {} },
  })
  central.registerDriver(echoDriver())
  onTestFinished(central.endUnneededLinks())
  const connect = (peripheralId: string) => central.connect({ peripheralId, driverId: 'echo' })
  /** As a page, a command or a valve does it. Gives what ends it. */
  async function use(id: string, importance: LinkImportance) {
    // The need comes before the link, so that the attempt has its importance while it waits in
    // line.
    const end = central.needLink(id, importance)
    await connect(id)
    return end
  }
  return { radio, central, connect, use }
}

test('a link ends soon after its last need, whatever goes on with others', async () => {
  const { radio, central, use } = garden()
  const leave = await use('a1', 'page')
  await use('a2', 'press')
  await later(600)
  // Overlaps with the page's need, so the link isn't without one until touch() ends this.
  const touch = central.needLink('a1', 'press')
  leave()
  await later(60)
  touch()
  // The taps take 4 seconds, less than the 5 of rest, so a1 is still there. With 2 more it is
  // gone, while a2 keeps the need from its own use().
  for (let tap = 0; tap < 4; tap++) {
    central.needLink('a2', 'press')()
    await later(1)
  }
  expect(radio.connectedIds).toEqual(['a1', 'a2'])
  await later(2)
  expect(radio.connectedIds).toEqual(['a2'])
})

test('out of sight only what was pressed keeps its link', async () => {
  // The app's state outlives a test, so it is put back for the next one.
  onTestFinished(() => appState.change('active'))
  const { radio, use } = garden()
  await use('a1', 'itself')
  await use('a2', 'page')
  const finish = await use('a3', 'press')
  appState.change('background')
  await later(0)
  expect(radio.connectedIds).toEqual(['a3'])
  finish()
  await later(0)
  expect(radio.connectedIds).toEqual([])
})

test('out of sight a page no longer waits for a device that somebody else holds', async () => {
  onTestFinished(() => appState.change('active'))
  const { radio, use } = garden()
  // New devices under the ids that are taken away below, to be added once the page has given up.
  const devices = ['a1', 'a2'].map((id) => new EchoDevice(id))
  for (const { id } of devices) radio.remove(id)
  const given = expect(use('a1', 'page')).rejects.toThrow('ble_stale_session')
  const pressed = use('a2', 'press')
  await later(1)
  appState.change('background')
  await given
  for (const device of devices) radio.add(device)
  await later(1)
  await pressed
  expect(radio.connectedIds).toEqual(['a2'])
})

// Only a link of less importance than the asker's gives way: the least important first, then the
// one used longest ago. In the first row a2 and a3 are equal, and a2 was opened earlier.
test.each<{ held: LinkImportance[]; asks: LinkImportance; gives: string | null }>([
  { held: ['page', 'itself', 'itself'], asks: 'page', gives: 'a2' },
  { held: ['press', 'page', 'itself'], asks: 'press', gives: 'a3' },
  { held: ['press', 'page', 'press'], asks: 'press', gives: 'a2' },
  { held: ['page', 'page', 'page'], asks: 'page', gives: null },
  { held: ['press', 'press', 'press'], asks: 'press', gives: null },
])('of links for $held, $gives makes room for a $asks', async ({ held, asks, gives }) => {
  const { radio, use } = garden()
  for (const [n, importance] of held.entries()) await use(`a${n + 1}`, importance)
  const outcome = use('a4', asks).then(
    () => 'connected',
    ({ code }) => code,
  )
  // One second more than the line may stand still, so an asker in vain has its error by now.
  await later(16)
  expect(await outcome).toBe(gives ? 'connected' : 'ble_connection_pool_full')
  const left = ['a1', 'a2', 'a3'].filter((id) => id !== gives)
  expect(radio.connectedIds).toEqual(gives ? [...left, 'a4'] : left)
})

test('whoever finds no place gets the next one, and what was pressed comes first', async () => {
  const { radio, central, use } = garden()
  const [finish] = [await use('a1', 'press'), await use('a2', 'press'), await use('a3', 'press')]
  const page = use('a4', 'page')
  const pressed = use('a5', 'press')
  // The two waits of 10 seconds exceed 15 together, but the line moves in between and its limit
  // starts again.
  await later(10)
  finish()
  const end = await pressed
  expect(radio.connectedIds).toEqual(['a2', 'a3', 'a5'])
  await later(10)
  end()
  await page
  expect(central.getSessionSnapshot('a4')?.state).toBe('ready')
})

test('an attempt ends with its last need: on Android others wait for it, and one that waits itself is told', async () => {
  const { radio, central, connect, use } = garden({ isAndroid: true })
  // The attempt for a1 can't succeed now and holds the radio's turn, which a2 needs.
  radio.remove('a1')
  const leave = central.needLink('a1', 'page')
  const left = expect(connect('a1')).rejects.toThrow('ble_stale_session')
  await later(1)
  const next = use('a2', 'press')
  leave()
  await left
  await next
  // With a2 these fill the three places with pressed links, so a page's a5 has to wait in line.
  for (const id of ['a3', 'a4']) await use(id, 'press')
  const leaveLine = central.needLink('a5', 'page')
  const waiting = expect(connect('a5')).rejects.toThrow('ble_stale_session')
  await later(1)
  leaveLine()
  await waiting
})
