/*
 * Checks the rules for commands from both sides: the first table holds commands that must give no
 * problem, the second those that must give exactly the listed ones. Many rows sit right on a limit
 * or one step beyond it, so a limit that moves shows up in one table or the other.
 */
import { expect, test } from 'vitest'
import { validateCommandSafety } from './command-safety'

/**
 * A complete effect, used both as preview settings and as a recipe.
 */
const cycle = { mode: 'cycle', speed: 50, brightness: 80, colors: [color(0), color(120)] }
const child = 'child:lamp'
const group = 'group:porch'

/**
 * Has to be a function declaration: `cycle` above calls it while the module loads, when a const
 * down here would not be set yet.
 */
function color(hue: number) {
  return { hue, saturation: 100 }
}

// The accepted ends of the ranges are here, such as 5 and 35,999 seconds, 1000 kelvin, brightness
// 0 and revision 1. The last row is an action without rules whose name every plain object
// inherits, so a lookup in a bare object would find something that isn't a list of rules.
test.each<[action: string, endpointId: string | undefined, parameters: Record<string, unknown>]>([
  ['controller.power.set', undefined, { on: false }],
  ['controller.output.power.set', 'output:3', { on: true }],
  ['controller.child.power.set', 'child:x', { on: true }],
  [
    'controller.child.preview.set',
    child,
    { settings: { mode: 'cct', brightness: 1, speed: 0, kelvin: 3000 } },
  ],
  ['controller.group.power.set', group, { expectedRevision: 1, on: true }],
  ['controller.group.brightness.set', group, { expectedRevision: 1, percent: 100 }],
  ['controller.group.preview.set', group, { expectedRevision: 1, settings: cycle }],
  ['controller.group.effect.set', group, { expectedRevision: 1, recipe: cycle }],
  ['irrigation.zone.open', 'zone:2', { zone: 2, durationSeconds: 5 }],
  ['irrigation.zone.open', 'zone:2', { zone: 2, durationSeconds: 35_999 }],
  ['irrigation.zone.close', 'zone:12', { zone: 12 }],
  ['light.brightness.set', undefined, { brightness: 0 }],
  ['light.color.setTemperature', undefined, { kelvin: 1000, brightnessPercent: 100 }],
  ['light.effect.stop', undefined, {}],
  ['constructor', undefined, {}],
])('%s to %s with %o is safe', (action, endpointId, parameters) => {
  expect(validateCommandSafety({ action, target: { deviceId: 'device', endpointId }, parameters })).toEqual(
    [],
  )
})

/**
 * These texts are compared word for word, so a change of wording in the rules has to be made here
 * too.
 */
const rootOnly = 'Controller master power must target the controller root.'
const outputs = 'Controller output power requires output:1, output:2 or output:3.'
const groupTarget = 'Controller group command requires a non-empty group target.'
const groupRevision = 'Controller group command requires a positive revision.'
const valveZone = 'Valve start requires a positive integer zone.'
const valveEndpoint = 'Valve start endpoint must match its explicit zone.'
const valveDuration = 'Valve start duration must be an integer from 5 to 35999 seconds.'
const kelvin = 'Color temperature must be between 1000K and 10000K.'

// Rows with several problems list them in the order of the rules. Opening a valve with no
// parameters and no endpoint breaks all three: there is no zone, a missing endpoint doesn't match,
// and there is no duration. The endpoint "zone:02" breaks only one, because zone 2 is valid but
// its endpoint must read "zone:2".
test.each<
  [action: string, endpointId: string | undefined, parameters: Record<string, unknown>, problems: string[]]
>([
  ['controller.power.set', 'output:1', { on: true }, [rootOnly]],
  [
    'controller.power.set',
    undefined,
    { on: 1 },
    ['Controller master power requires an explicit boolean state.'],
  ],
  ['controller.output.power.set', 'output:4', { on: true }, [outputs]],
  ['controller.output.power.set', 'output:10', { on: true }, [outputs]],
  [
    'controller.child.power.set',
    'child:',
    {},
    [
      'Controller child power requires a non-empty child device target.',
      'Controller child power requires an explicit boolean state.',
    ],
  ],
  [
    'controller.child.preview.set',
    child,
    { settings: { mode: 'cct' } },
    ['Controller child preview requires complete valid settings.'],
  ],
  [
    'controller.group.brightness.set',
    child,
    { expectedRevision: 0, percent: 0 },
    [groupTarget, groupRevision, 'Controller group brightness must be from 1 to 100.'],
  ],
  ['controller.group.power.set', group, { expectedRevision: 1.5, on: true }, [groupRevision]],
  [
    'controller.group.effect.set',
    group,
    { expectedRevision: 1 },
    ['Controller group effect requires a complete valid recipe.'],
  ],
  ['irrigation.zone.open', 'zone:02', { zone: 2, durationSeconds: 60 }, [valveEndpoint]],
  ['irrigation.zone.open', 'zone:0', { zone: 0, durationSeconds: 60 }, [valveZone]],
  ['irrigation.zone.open', undefined, {}, [valveZone, valveEndpoint, valveDuration]],
  ['irrigation.zone.open', 'zone:2', { zone: 2, durationSeconds: 4 }, [valveDuration]],
  ['irrigation.zone.open', 'zone:2', { zone: 2, durationSeconds: 36_000 }, [valveDuration]],
  ['irrigation.zone.close', 'zone:1', { zone: 2 }, ['Valve close endpoint must match its explicit zone.']],
  ['light.brightness.set', undefined, {}, ['Brightness must be an absolute non-negative value.']],
  [
    'light.brightness.set',
    undefined,
    { brightness: -1 },
    ['Brightness must be an absolute non-negative value.'],
  ],
  ['light.color.setTemperature', undefined, { kelvin: 999, brightnessPercent: 100 }, [kelvin]],
  [
    'light.color.setTemperature',
    undefined,
    { kelvin: Number.NaN, brightnessPercent: 101 },
    [kelvin, 'Color temperature brightness must be from 0 to 100.'],
  ],
])('%s to %s with %o is refused', (action, endpointId, parameters, problems) => {
  // Compares the whole list, so a further problem or another order fails as well.
  expect(validateCommandSafety({ action, target: { deviceId: 'device', endpointId }, parameters })).toEqual(
    problems,
  )
})
