/*
 * Runs validateScheduleState over a table that pairs each state with the problem code it must
 * give, or null, and checks when scheduleNeedsScene asks for a scene. The samples below are valid
 * as they stand, so a row that spreads one and changes a part shows which check catches that part.
 * Rows with two faults pin down which check comes first.
 */
import { expect, test } from 'vitest'
import { lightStripPresetCatalogRevision, lightStripReferenceRevision } from '../light/revisions'
import { scheduleNeedsScene, validateScheduleState } from './schedule-state'

/**
 * Defaults to the revision with which 'sunrise' may be scheduled; one row passes the other
 * revision to see the same key refused.
 */
const preset = (key: string, catalogRevision = lightStripReferenceRevision) => ({
  kind: 'app-preset',
  selection: { key, catalogRevision, parameters: {} },
})
/**
 * The capital A passes because ids match in either letter case, whereas a scene's hash in capitals
 * is refused.
 */
const saved = { kind: 'library-effect', id: '0A1b2c3d-4e5f-6071-8293-a4b5c6d7e8f9', revision: 1 }
const scene = { kind: 'device-scene', source: { commandExecutionId: 'run:1', hash: 'a'.repeat(64) } }
/**
 * 360 and 0 are the ends of their ranges and still count; 360.5 does not.
 */
const color = { kind: 'static-color', hueDegrees: 360, saturationPercent: 0 }
const on = (effect: unknown) => ({ power: 'on', effect })

test.each([
  [{ power: 'off' }, null],
  [{ power: 'on' }, null],
  [{ power: 'on', brightness: 50.5 }, null],
  [on(preset('sunrise')), null],
  [on(saved), null],
  [on(scene), null],
  [on(color), null],
  [['on'], 'schedule_state_invalid'],
  [{ power: true, brightness: 0 }, 'schedule_power_invalid'],
  [{ power: 'off', effect: color }, 'schedule_state_invalid'],
  [{ power: 'on', fade: 1 }, 'schedule_state_invalid'],
  [{ power: 'on', brightness: 0.5 }, 'schedule_brightness_invalid'],
  [{ power: 'on', brightness: null, effect: null }, 'schedule_brightness_invalid'],
  [on(null), 'schedule_effect_invalid'],
  [on({ ...preset('fire'), id: 1 }), 'schedule_preset_invalid'],
  [
    on({ kind: 'app-preset', selection: { ...preset('fire').selection, parameters: [] } }),
    'schedule_preset_invalid',
  ],
  [on(preset('sunrise', lightStripPresetCatalogRevision)), 'schedule_effect_unsupported'],
  [on(preset('music_rhythm')), 'schedule_effect_unsupported'],
  [on({ ...saved, revision: 0 }), 'schedule_source_invalid'],
  [on({ ...saved, id: saved.id.slice(1) }), 'schedule_source_invalid'],
  [on({ ...scene, source: { ...scene.source, hash: 'A'.repeat(64) } }), 'schedule_source_invalid'],
  [on({ ...scene, source: null }), 'schedule_source_invalid'],
  [on({ ...color, hueDegrees: 360.5 }), 'schedule_color_invalid'],
  [on({ ...color, kind: 'constructor' }), 'schedule_color_invalid'],
])('%j has the problem %s', (state, problem) => {
  expect(validateScheduleState(state)).toBe(problem)
})

test('plain switching needs no scene', () => {
  expect(scheduleNeedsScene({ power: 'off' })).toBe(false)
  expect(scheduleNeedsScene({ power: 'on' })).toBe(false)
  expect(scheduleNeedsScene({ power: 'on', brightness: 40 })).toBe(true)
})
