/*
 * Checks, on one small yard, what that yard offers to linkages and how drafts and linkages turn
 * into each other and into text. The device options are built once, after the translations are
 * ready, and shared by the tests, which only read them.
 */
import { beforeAll, expect, test } from 'vitest'
import { initI18nForTests } from '../../../i18n'
import { createEmptyYardWorkspace, type Linkage, type YardChannel } from '../../../state/garden'
import { linkageFromDraft, openLinkage } from './linkage-draft'
import { type LinkageDeviceOption, linkageDeviceOptions } from './linkage-options'
import { actionText, triggerText } from './linkage-texts'

/**
 * A channel of the empty yard serves as the template, so the tests name only the fields they care
 * about.
 */
const [contact] = createEmptyYardWorkspace().channels
const channel = (id: number, name: string, change: Partial<YardChannel>): YardChannel => {
  if (!contact) throw new Error('an empty yard has channels')
  return { ...contact, id, name, configured: true, ...change }
}
/**
 * Porch and Gate are to be offered; the other two each fail one condition of the channel filter.
 */
const yard = createEmptyYardWorkspace({
  channels: [
    channel(1, 'Porch', {}),
    channel(2, 'Gate', { type: '庭院门', mode: '点动/脉冲' }),
    channel(3, 'Unused', { configured: false }),
    channel(4, 'By hand', { automationAllowed: false }),
  ],
  scenes: [{ id: 's', name: 'Welcome', actionCount: 2 }],
})
let options: LinkageDeviceOption[]

beforeAll(async () => {
  await initI18nForTests('en')
  options = linkageDeviceOptions(yard)
})

test('what a garden offers', () => {
  expect(
    options.map(({ name, triggerFunctions, actionFunctions }) => [name, triggerFunctions, actionFunctions]),
  ).toEqual([
    ['Porch', ['开启', '关闭'], ['开启', '关闭']],
    ['Gate', ['打开', '关闭'], ['执行一次']],
    ['Welcome', [], ['执行场景']],
  ])
  // The second option is the gate: its area, type and mode, joined in that order.
  expect(options[1]?.detail).toBe('Unassigned · Garden gate · Pulse')
})

test('a new linkage is stored with Chinese functions and read in one’s own language', () => {
  // With nothing stored, the trigger falls to the first option, Porch, with its first function
  // "开启".
  const draft = openLinkage(undefined, options)
  const action = { deviceId: 'scene-s', function: '执行场景' }
  // The 7 takes the place of the current time, which makes the id predictable: "linkage-7".
  const linkage = linkageFromDraft({ ...draft, name: ' Arrival ', action }, options, undefined, 7)
  expect(linkage).toMatchObject({
    id: 'linkage-7',
    name: ' Arrival ',
    enabled: true,
    trigger: 'Porch开启',
    action: 'Welcome执行场景',
    activeTimeRange: { start: { hour: 0, minute: 0 }, end: { hour: 23, minute: 59 } },
  })
  if (!linkage) return
  expect([triggerText(linkage), actionText(linkage)]).toEqual(['Porch On', 'Welcome Run scene'])
  // Opening and saving again must change nothing. The false flag shows that enabled comes from the
  // existing linkage and not from the default of true.
  expect(linkageFromDraft(openLinkage(linkage, options), options, { ...linkage, enabled: false })).toEqual({
    ...linkage,
    enabled: false,
  })
})

test('older linkages are understood by their texts', () => {
  const old: Linkage = {
    id: 'l',
    name: 'Old',
    enabled: true,
    trigger: 'Gate打开',
    action: 'Gone开启',
    meta: '',
  }
  const draft = openLinkage(old, options)
  // The text starts with "Gate", and what follows the name is the function.
  expect(draft.trigger).toEqual({ deviceId: 'channel-2', function: '打开' })
  // No option is called "Gone", so both the device and the function come from the first option
  // instead.
  expect(draft.action).toEqual({ deviceId: 'channel-1', function: '开启' })
  expect(triggerText(old)).toBe('Gate打开')
})

// The table is built while the tests are collected, before beforeAll has filled the options. Its
// rows therefore hold only the change, and the draft is opened inside the test.
test.each([
  { what: 'a blank name', change: { name: '  ' } },
  { what: 'a device that is gone', change: { trigger: { deviceId: 'gone', function: '开启' } } },
  {
    what: 'a week without a day',
    change: { repeatRule: { kind: 'weekly' as const, weekdays: [], excludedDates: [] } },
  },
  { what: 'a scene as the trigger', change: { trigger: { deviceId: 'scene-s', function: '' } } },
])('$what can’t be saved', ({ change }) => {
  expect(linkageFromDraft({ ...openLinkage(undefined, options), ...change }, options, undefined)).toBeNull()
})
