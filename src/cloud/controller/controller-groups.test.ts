/*
 * Checks the lamp group calls against a cloud fixture set to one fixed answer. It looks at what
 * goes out after the request is parsed, and at which requests and answers are refused.
 */
import { expect, test } from 'vitest'
import { cloudAnswering } from '../cloud-answering.fixture'

const id = (digit: number) => `00000000-0000-4000-8000-00000000000${digit}`
const controller = { yardId: id(1), controllerId: id(2) }
const request = { ...controller, requestId: id(3) }
const groups = { ...controller, revision: 0, groups: [] }

test('lamp groups are sent in order and come back whole', async () => {
  const { controllerGroups, requests } = await cloudAnswering(groups)
  const group = { id: id(5), name: ' Path ', kind: 'tw-light', memberIds: [id(8), id(7)] } as const
  const change = { ...request, expectedRevision: 0 }
  expect(await controllerGroups.save({ ...change, group: { ...group, memberIds: [id(8), id(7)] } })).toEqual(
    groups,
  )
  expect(requests[0]).toMatchObject({ path: '/functions/v1/controller-groups-v1' })
  // Parsing trims ' Path ' to 'Path' and puts the members in order, so [8, 7] goes out as [7, 8].
  expect(requests[0]?.body).toEqual({
    ...change,
    operation: 'save',
    group: { ...group, name: 'Path', memberIds: [id(7), id(8)] },
  })

  // The same group with one member instead of two is refused as a request.
  const lonely = controllerGroups.save({ ...change, group: { ...group, memberIds: [id(7)] } })
  await expect(lonely).rejects.toMatchObject({ code: 'bad_request', message: 'Invalid controller request' })
  // The fixture still answers for controller 2, so a question about controller 9 fails on the
  // answer.
  const other = controllerGroups.list({ ...request, controllerId: id(9) })
  await expect(other).rejects.toMatchObject({
    code: 'internal_error',
    message: 'Invalid controller group response',
  })
})
