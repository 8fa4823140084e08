import { expect, test, vi } from 'vitest'
import type { CloudRunItemStatus } from '../../../domain'
import type { HubContext, YardVisit } from '../../hub-context'
import { followRun } from './cloud-runs'

const runThatIs = (status: CloudRunItemStatus) => ({ items: [{ status }] })

function openHub() {
  let time = 0
  const hub = {
    now: () => time,
    async wait(ms: number) {
      time += ms
    },
  } as unknown as HubContext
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

  const askNobody = vi.fn(async () => {
    await passTime(60_000)
    throw new Error('lost')
  })
  expect(await followRun(hub, visit, started, askNobody)).toEqual(runThatIs('pending'))
  expect(askNobody).toHaveBeenCalledOnce()
})
