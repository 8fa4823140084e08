/*
 * Checks what the cloud tracers write once they are switched on, and that refusals and failures
 * reach the log without the free text of an error. The logger handed to them gathers its texts in
 * one list, from which the tests read either the raw text or the JSON under its label.
 */
import { expect, test } from 'vitest'
import { CorvaneError } from '../../cloud'
import { createLightCloudCommandTracer, createLightCloudStateTracer } from './tracers'

function collect() {
  const texts: string[] = []
  const write = (text: string) => texts.push(text)
  // The label fills the first line; the JSON is cut from the first line break on, which
  // `JSON.parse` skips as white space.
  const records = () => texts.map((text) => JSON.parse(text.slice(text.indexOf('\n'))))
  return { options: { enabled: true, logger: { info: write, warn: write } }, texts, records }
}

test('only refusals and failures are written, and no message but a code', () => {
  const { options, texts, records } = collect()
  const tracer = createLightCloudCommandTracer(options)
  tracer.info('probe_result', { available: true, readiness: 'ready' })
  tracer.info('probe_result', { available: false, reason: 'cloud_unconfigured' })
  tracer.failure('execute_failure', { action: 'light.power.set' }, new Error('Olivia is not at home'))
  tracer.failure('status_failure', { phase: 'lost' }, new Error('cloud_offline'))
  tracer.failure('status_failure', {}, new CorvaneError('forbidden', 'No, Olivia', { status: 403 }))

  expect(texts[0]).toMatch(/^\[LIGHT CLOUD COMMAND\]\n{\n {2}"event": "light_cloud_command"/)
  // Five calls leave four records, as the ready probe writes none. A message with spaces fails the
  // pattern for codes and becomes `unexpected_error`, while `cloud_offline` passes as it is.
  expect(records()).toMatchObject([
    { phase: 'probe_result', reason: 'cloud_unconfigured' },
    { phase: 'execute_failure', errorCode: 'unexpected_error', retryable: false },
    { phase: 'status_failure', errorCode: 'cloud_offline' },
    { errorCode: 'forbidden', httpStatus: 403 },
  ])
  expect(texts.join()).not.toContain('Olivia')
})

test('a strip that is not asked says why', () => {
  const { options, texts, records } = collect()
  createLightCloudStateTracer(options).skip('strip', 'workspace_mismatch')
  expect(texts[0]).toMatch(/^\[LIGHT CLOUD STATE\]\n{\n {2}"event": "light_cloud_state_poll"/)
  expect(records()).toMatchObject([
    { phase: 'skipped', localDeviceId: 'strip', reason: 'workspace_mismatch' },
  ])
})
