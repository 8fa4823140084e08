// What the app writes to a controller shows in what is watered, long after the phone has gone.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TidroModel } from '../../irrigation/model/controller-model'
import type { TidroProgram } from '../../irrigation/model/programs/program'
import { wateringProgram } from '../../irrigation/model/programs/program.fixture'
import type { TidroSettingsChanges } from '../../irrigation/model/settings'
import { findController, finished, irrigatedGarden } from './irrigation-controller.fixture'
import type { ControllerState } from './irrigation-controller-works'

// Noon on 1 June puts the first start, at 06:00, on the next day, 18 hours ahead. UTC keeps the
// expected times the same on every machine.
beforeEach(() => {
  vi.useFakeTimers()
  vi.stubEnv('TZ', 'UTC')
  vi.setSystemTime('2027-06-01T12:00Z')
})
// Fake time and the stubbed time zone would otherwise reach into later tests.
afterEach(() => void vi.useRealTimers().unstubAllEnvs())

type Case = {
  case: string
  model?: TidroModel
  settings?: TidroSettingsChanges
  state?: Partial<ControllerState>
  parameters?: Partial<TidroProgram['parameters']>
  /** Zone, start, seconds and what became of it. */
  watered: string[]
}

// Every case runs the same program, 600 s for zone 1 and 60 s for zone 2. In rotation zone 2 waits
// for zone 1, so it starts at 06:10; a season of -50 halves both to 300 s and 30 s.
test.each<Case>([
  { case: 'a program', watered: ['1 06:00 600 s', '2 06:00 60 s'] },
  { case: 'in rotation', model: 'RQ168TN', watered: ['1 06:00 600 s', '2 06:10 60 s'] },
  {
    case: 'with a master valve',
    settings: { site1Mode: 2 },
    watered: ['2 06:00 60 s'],
  },
  {
    case: 'while irrigation is paused',
    settings: { standby: true },
    watered: ['1 06:00 0 s, result 3', '2 06:00 0 s, result 3'],
  },
  {
    case: 'with a zone switched off',
    settings: { disabledSiteMask: 0b0001 },
    watered: ['1 06:00 0 s, result 4', '2 06:00 60 s'],
  },
  {
    case: 'in the rain',
    settings: { wiredRainSensorEnabled: true },
    state: { isRainSensorWet: true },
    watered: ['1 06:00 0 s, result 5', '2 06:00 0 s, result 5'],
  },
  {
    case: 'in the rain, with no sensor to tell',
    state: { isRainSensorWet: true },
    watered: ['1 06:00 600 s', '2 06:00 60 s'],
  },
  {
    case: 'adjusted to the season',
    settings: { seasonAdjustmentAll: -50 },
    parameters: { seasonalAdjustmentEnabled: true },
    watered: ['1 06:00 300 s', '2 06:00 30 s'],
  },
  {
    case: 'that follows no season',
    settings: { seasonAdjustmentAll: -50 },
    watered: ['1 06:00 600 s', '2 06:00 60 s'],
  },
  { case: 'on the wrong day', parameters: { repeatMode: 3, evenOdd: 2 }, watered: [] },
])('$case', async ({ model = 'RQ164TN', settings, state, parameters, watered }) => {
  const { controller, central, openSession } = irrigatedGarden({ model, state })
  const { session } = openSession()
  await finished(session.connect(await finished(findController(central))))
  const program = wateringProgram({ siteDurationsSeconds: { 1: 600, 2: 60 }, parameters })
  if (settings) await finished(session.writeSettings(settings))
  await finished(session.writeProgram(program, settings?.site1Mode === 2))
  // From here on no phone is connected, so whatever waters does so by the controller's own clock.
  await finished(session.disconnect())

  // Stops at about 06:00:30, while the first runs are still under way.
  await vi.advanceTimersByTimeAsync(18 * 3_600_000 + 30_000)
  // The space in front matters: "60 s" contains "0 s" too, but only a run that was held back
  // contains " 0 s".
  expect(controller.openSiteMask > 0).toBe(watered.some((run) => !run.includes(' 0 s')))
  // The master valve opens with the others.
  if (settings?.site1Mode === 2) expect(controller.openSiteMask).toBe(0b0011)
  // Enough for the last run, which ends at 06:11 in rotation, and too short to reach the next
  // day's start.
  await vi.advanceTimersByTimeAsync(3_600_000)
  const records = controller.state.records.map((run) => {
    const start = new Date(run.startedAtSeconds * 1000).toISOString().slice(11, 16)
    const result = run.resultCode ? `, result ${run.resultCode}` : ''
    return `${run.siteNumber} ${start} ${run.durationSeconds} s${result}`
  })
  // Records stand in the order in which runs ended, so zone 2 at 06:01 comes before zone 1 at
  // 06:10. Sorting puts them by zone.
  expect(records.sort()).toEqual(watered)
})
