/*
 * Checks the output schedule calls against a cloud fixture with one fixed answer: what is sent,
 * what comes back, and how a bad request differs from an answer about another yard.
 */
import { expect, test } from 'vitest'
import { cloudAnswering } from '../cloud-answering.fixture'

const id = (digit: number) => `00000000-0000-4000-8000-00000000000${digit}`
const controller = { yardId: id(1), controllerId: id(2) }
const request = { ...controller, requestId: id(3) }

test('output schedules come back whole after every change', async () => {
  const sync = { status: 'pending', configurationVersion: null, fields: {}, errorCode: null }
  const snapshot = { ...controller, schedules: [], sync }
  const { controllerSchedules, requests } = await cloudAnswering(snapshot)
  const change = { ...request, scheduleId: id(5), revision: 1 }
  expect(await controllerSchedules.setEnabled({ ...change, enabled: false })).toEqual(snapshot)
  expect(requests[0]).toMatchObject({ path: '/functions/v1/controller-schedule-v1' })
  expect(requests[0]?.body).toEqual({ ...change, operation: 'setEnabled', enabled: false })

  // A schedule to be removed needs a revision above the 0 used here. The error is the request
  // parser's own, not the one for invalid answers.
  const unsaved = controllerSchedules.remove({ ...change, revision: 0 })
  await expect(unsaved).rejects.toThrow('controller_schedule.invalid_request')
  // The answer still names yard 1, so the identity check refuses it for yard 9.
  const other = controllerSchedules.sync({ ...request, yardId: id(9) })
  await expect(other).rejects.toMatchObject({
    code: 'internal_error',
    message: 'Invalid controller schedule response',
  })
})
