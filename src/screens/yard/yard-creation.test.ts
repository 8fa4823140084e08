/*
 * Drives the creation of a garden through a signed-in app whose network faults can be switched on,
 * then looks at what the backend holds. It covers both outcomes of a missing answer, and a
 * refusal.
 */
import { expect, test } from 'vitest'
import { signIn, startPhone } from '../../state/account/phone.fixture'
import { createYardCreation } from './yard-creation'

const roof = { name: 'Roof', address: 'Main Street', timeZone: 'Europe/Madrid', initialAreas: ['North'] }
const terrace = { ...roof, name: 'Terrace', initialAreas: ['North', 'South'] }

test.each([
  { fault: 'answer-lost', what: 'was made without an answer' },
  { fault: 'dropped', what: 'was never made' },
] as const)('a garden that $what is there once, as the form says at last', async ({ fault }) => {
  const { backend, startApp, switches } = await startPhone()
  const app = startApp()
  await signIn(app)
  const { create } = createYardCreation(app.account.getState)
  // Without a network nobody can look whether the garden is there either.
  switches.faults.set('create_yard_v1', fault).set('*', 'dropped')
  await expect(create(roof)).rejects.toMatchObject({ code: 'runtime_unavailable' })
  switches.faults.clear()
  // The kept roof request goes out first under its old id, so the backend has one garden either
  // way. That garden is then renamed to Terrace, and only South is added, as North is there
  // already.
  await create(terrace)
  expect(backend.world.yards.map(({ name }) => name)).toEqual(['Garden by the pool', 'Terrace'])
  expect(app.account.getState()).toMatchObject({
    activeYard: { name: 'Terrace' },
    areas: [{ name: 'North' }, { name: 'South' }],
  })

  // The success above cleared the kept request, so the same roof now makes a third garden.
  await create(roof)
  expect(backend.world.yards).toHaveLength(3)
})

test('a garden that was refused is asked for anew', async () => {
  const { backend, startApp } = await startPhone()
  const app = startApp()
  await signIn(app)
  const { create } = createYardCreation(app.account.getState)
  // Were the refused input kept, the next attempt would send its bad time zone again.
  await expect(create({ ...roof, timeZone: 'Nowhere' })).rejects.toMatchObject({ code: 'bad_request' })
  await create(roof)
  expect(backend.world.yards.map(({ name }) => name)).toEqual(['Garden by the pool', 'Roof'])
})
