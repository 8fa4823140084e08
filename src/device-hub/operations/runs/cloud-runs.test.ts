import { expect, onTestFinished, test, vi } from 'vitest'
import type { CloudRunItemStatus } from '../../../domain'
import type { HubContext, YardVisit } from '../../hub-context'
import type { Wish } from '../../wishes'
import { type Run, shareRun } from './cloud-runs'

const runThatIs = (status: CloudRunItemStatus): Run => ({
  items: [{ deviceId: 'strip', status, errorCode: null }],
})

function begin(readStatus: () => Promise<Run | null>) {
  // Faked before the hub below takes Date.now, so the run and the test read the same clock.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const hub = {
    now: Date.now,
    // Waiting moves the fake clock itself, so no test has to push the time along.
    wait: (ms: number) => vi.advanceTimersByTimeAsync(ms),
    cloud: { isConfigured: () => false },
    stripCommands: { areUnanswered: true },
  } as unknown as HubContext
  const visit = {
    after: <Result>(step: Promise<Result>) => step,
    confirm() {},
    isCurrent: () => true,
  } as YardVisit
  const wish = { holdsLineUntil() {} } as unknown as Wish
  const start = async () => runThatIs('pending')
  const run = shareRun<Run>(hub, visit, { start, readStatus }, () => true)
  return { hub, switching: run.switchStrip('strip', wish, () => {}), run }
}

test('a lost question doesn’t end a run', async () => {
  // The first question fails and every later one finds the run executed.
  const readStatus = vi.fn().mockRejectedValueOnce(new Error('lost')).mockResolvedValue(runThatIs('executed'))
  const { switching, hub } = begin(readStatus)
  expect(await switching).toMatchObject({ status: 'confirmed', route: 'cloud' })
  expect(hub.stripCommands.areUnanswered).toBe(false)
})

test('a run that is never over is given as it stands, at once where something newer was asked for', async () => {
  const { switching, run } = begin(async () => null)
  expect(await switching).toMatchObject({ status: 'accepted' })
  // Not wanting to wait must cost no fake time at all, while the patient call further down gives
  // up within ten seconds.
  const before = Date.now()
  expect(await run.untilOver(() => false)).toEqual(runThatIs('pending'))
  expect(Date.now()).toBe(before)
  expect(await run.untilOver(() => true)).toEqual(runThatIs('pending'))
  expect(Date.now() - before).toBeLessThan(10_000)
})
