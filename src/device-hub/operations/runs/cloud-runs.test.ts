import { expect, onTestFinished, test, vi } from 'vitest'
import type { CloudRunItemStatus } from '../../../domain'
import type { HubContext, YardVisit } from '../../hub-context'
import { followRun } from './cloud-runs'

const runThatIs = (status: CloudRunItemStatus) => ({ items: [{ status }] })

function openHub() {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const hub = { wait: (ms: number) => vi.advanceTimersByTimeAsync(ms) } as unknown as HubContext
  const visit = {
    after: <Result>(step: Promise<Result>) => step,
    confirm() {},
    isCurrent: () => true,
  } as YardVisit
  return { hub, visit, passTime: hub.wait }
}

test('a lost question doesn’t end a run, and a dead network keeps nobody waiting', async () => {
  const { hub, visit, passTime } = openHub()
  const started = Promise.resolve(runThatIs('pending'))
  const readStatus = vi.fn().mockRejectedValueOnce(new Error('lost')).mockResolvedValue(runThatIs('executed'))
  expect(await followRun(hub, visit, started, readStatus)).toEqual(runThatIs('executed'))

  const begunAt = Date.now()
  const askNobody = async () => {
    await passTime(10_000)
    throw new Error('lost')
  }
  expect(await followRun(hub, visit, started, askNobody)).toEqual(runThatIs('pending'))
  expect(Date.now() - begunAt).toBeLessThan(25_000)
})
