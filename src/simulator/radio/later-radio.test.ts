/*
 * Checks that calls made before the radio has loaded are carried out once it has, and that
 * removing a subscription reaches the loaded radio too.
 */
import { expect, test, vi } from 'vitest'
import { laterRadio } from './later-radio'
import { SimulatedRadio } from './radio'

test('what is asked of a radio before it is there is done when it comes', async () => {
  const { promise, resolve } = Promise.withResolvers<SimulatedRadio>()
  const radio = laterRadio(() => promise)
  const states = { kept: vi.fn(), removed: vi.fn() }
  radio.watchState(states.kept)
  const removed = radio.watchState(states.removed)
  const state = radio.state()

  const simulated = new SimulatedRadio()
  resolve(simulated)
  expect(await state).toBe('PoweredOn')
  await vi.waitFor(() => expect(states.kept).toHaveBeenCalledWith('PoweredOn'))

  removed.remove()
  await radio.state()
  // The answered call above gave the removal time to arrive. Reports from before it are forgotten
  // here, so that only the next change counts.
  states.removed.mockClear()
  simulated.setState('PoweredOff')
  await vi.waitFor(() => expect(states.kept).toHaveBeenCalledWith('PoweredOff'))
  expect(states.removed).not.toHaveBeenCalled()
})
