/*
 * Checks the rules behind the group editor without drawing it: which lights are offered and may be
 * joined, how a draft is sent and sent again, and how controllers are read. The selection tests
 * share four made-up lights, one of them disabled. The saving tests run a real saver against a
 * scripted backend that records each request, so ids and request ids can be followed across
 * failures. The last test counts overlapping reads with small stores in place of the real ones.
 */
import { expect, test } from 'vitest'
import { createStore } from 'zustand'
import { CorvaneError } from '../../cloud'
import type { GroupDeviceOption } from '../../state/unified-groups'
import { readGroupInventory } from './group-inventory'
import { createGroupSaver, type GroupDraft, groupSaveMessageKey } from './group-save'
import { canToggle, groupSelection, type SelectionInput } from './group-selection'
import { whiteIntent } from './strip-group-lighting'

/**
 * Key, name and the id of the strip or endpoint are the same word, so expectations can be read by
 * name. The extra fields are spread last and can add to or replace what stands before them.
 */
const option = (key: string, type: GroupDeviceOption['type'], fields: object = {}) =>
  ({
    key,
    type,
    name: key,
    subtitle: `by the ${type}`,
    ...(type === 'light-strip'
      ? { strip: { id: key } }
      : { controller: { id: 'box' }, endpoint: { id: key } }),
    ...fields,
  }) as GroupDeviceOption

const fence = option('Fence', 'light-strip')
const reeds = option('Reeds', 'tw')
const jetty = option('Jetty', 'tw')
const shed = option('Shed', 'tw', { disabledReason: 'child_binding_missing' })
const options = [fence, reeds, jetty, shed]

// Once a light is chosen, its type narrows the list and the type filter no longer counts: Jetty
// with the filter on strips still shows the three tw lights. The search " JETTY by " ignores case
// and outer spaces and runs across name and subtitle, "Jetty" and "by the tw". Shed narrows the
// list too but is disabled, so the choice is invalid; "sold" belongs to no option and is reported
// missing.
test.each<{ input: Partial<SelectionInput>; visible: string[]; isValid: boolean; isMissing?: boolean }>([
  { input: {}, visible: ['Fence', 'Reeds', 'Jetty', 'Shed'], isValid: false },
  { input: { typeFilter: 'light-strip' }, visible: ['Fence'], isValid: false },
  { input: { search: ' JETTY by ' }, visible: ['Jetty'], isValid: false },
  {
    input: { selectedKeys: ['Jetty'], typeFilter: 'light-strip' },
    visible: ['Reeds', 'Jetty', 'Shed'],
    isValid: true,
  },
  { input: { selectedKeys: ['Shed'] }, visible: ['Reeds', 'Jetty', 'Shed'], isValid: false },
  {
    input: { selectedKeys: ['Jetty', 'sold'] },
    visible: ['Reeds', 'Jetty', 'Shed'],
    isValid: false,
    isMissing: true,
  },
])('with $input the editor offers $visible', ({ input, visible, isValid, isMissing = false }) => {
  // The defaults come first, so each case names only what differs. The filters are the same in all
  // cases, as they follow from the options and not from what is chosen or searched.
  const selection = groupSelection({ options, selectedKeys: [], typeFilter: 'all', search: '', ...input })
  expect(selection.visibleOptions.map(({ name }) => name)).toEqual(visible)
  expect(selection).toMatchObject({ isValid, isMissing, filters: ['all', 'light-strip', 'tw'] })
})

// With no type fixed yet, both a strip and a lamp may start a group. Shed is refused either way
// because of its disabled reason.
test('a group takes lights of one type, and none that waits for its binding', () => {
  expect([fence, reeds, shed].map((one) => canToggle(one, 'tw'))).toEqual([false, true, false])
  expect([fence, reeds, shed].map((one) => canToggle(one, null))).toEqual([true, true, false])
})

/**
 * The spaces around the name are deliberate: the requests below are expected to carry "Fence".
 */
const draft: GroupDraft = {
  name: ' Fence ',
  isFavorite: true,
  members: [fence],
  lampLighting: null,
  stripLighting: [whiteIntent(3000, 50)],
  savedEffect: null,
}

/** Answers every save with the next of these. */
function openSaver(answers: (Error | 'saved')[], groupId?: string) {
  const sent: { id?: string; requestId?: string; name: string }[] = []
  let ids = 0
  // A request is recorded before its answer is looked up, so failed ones are counted in `sent`
  // too. When the answers have run out, shift gives undefined and the request succeeds.
  const answer = async <Input extends { id?: string; name: string }>(input: Input) => {
    sent.push(input)
    const next = answers.shift()
    if (next instanceof Error) throw next
    return input.id ?? 'made'
  }
  const save = createGroupSaver({
    groupId,
    saveLightGroup: answer,
    saveAppGroup: async (input) => ({ id: await answer(input) }),
    // Counting ids show which one was made when: for a new group id-1 becomes the group and id-2
    // the first request.
    createId: () => `id-${++ids}`,
  })
  return { save, sent }
}

// The first try goes out as group id-1 with request id-2 and fails without a clear answer. A
// changed draft is then refused before anything is sent, while the unchanged one repeats id-2, so
// both tries carry the same request. Once that has succeeded, the changed draft goes out as id-3,
// still for group id-1.
test('a strip group whose answer got lost is saved once more as it was, and only so', async () => {
  const { save, sent } = openSaver([new Error('network'), 'saved', 'saved'])
  await expect(save(draft)).rejects.toThrow('network')
  const changed = { ...draft, name: 'Hedge' }
  const refusal = await save(changed).catch((failure) => failure)
  expect(groupSaveMessageKey(refusal)).toBe('unifiedGroup.saveUnconfirmed')

  expect(await save(draft)).toEqual({ kind: 'strip-group', id: 'id-1' })
  expect(sent).toMatchObject([
    { id: 'id-1', requestId: 'id-2', name: 'Fence', memberIds: ['Fence'], areaId: null, homeVisible: true },
    { id: 'id-1', requestId: 'id-2' },
  ])
  await save(changed)
  expect(sent[2]).toMatchObject({ id: 'id-1', requestId: 'id-3', name: 'Hedge' })
})

// Both failures are clear refusals, one by its error class and code and one by its message.
// Nothing is left open, so a changed draft may follow at once with a fresh request id.
test('after a refusal the request is a new one, the group still the same', async () => {
  const refusals = [new CorvaneError('conflict', 'changed'), new Error('group_lighting_settings_unavailable')]
  const { save, sent } = openSaver([...refusals, 'saved'])
  await expect(save(draft)).rejects.toThrow('changed')
  const failure = await save({ ...draft, name: 'Hedge' }).catch((reason) => reason)
  expect(groupSaveMessageKey(failure)).toBe('unifiedGroup.settingsUnavailable')
  await save(draft)
  expect(sent.map(({ id, requestId }) => [id, requestId])).toEqual([
    ['id-1', 'id-2'],
    ['id-1', 'id-3'],
    ['id-1', 'id-4'],
  ])
})

test('a saved effect can not be kept with a group, and nobody is asked', async () => {
  const { save, sent } = openSaver([])
  const failure = await save({ ...draft, savedEffect: {} as never }).catch((reason) => reason)
  expect(groupSaveMessageKey(failure)).toBe('unifiedGroup.settingsUnavailable')
  expect(sent).toEqual([])
})

// With an existing group no id is made. The first call lacks a lighting and ends in null without a
// request, which is why one entry is expected after two calls.
test('lamps of several controllers are saved with their look', async () => {
  const lighting = { mode: 'cct', kelvin: 3000, brightness: 50, speed: 60 } as const
  const lamps = { ...draft, members: [reeds, jetty], lampLighting: lighting, stripLighting: null }
  const { save, sent } = openSaver(['saved', 'saved'], 'pond')
  expect(await save({ ...lamps, lampLighting: null })).toBeNull()
  expect(await save(lamps)).toEqual({ kind: 'app-group', id: 'pond' })
  expect(sent).toEqual([
    {
      id: 'pond',
      name: 'Fence',
      type: 'tw',
      homeVisible: true,
      members: [
        { controllerId: 'box', childDeviceId: 'Reeds' },
        { controllerId: 'box', childDeviceId: 'Jetty' },
      ],
      lighting,
    },
  ])
})

// The ids are listed from e to a but expected from a to e, so the reading order is sorted. The
// failing b neither rejects the whole nor stops c, d and e. Ten reads after two rounds stay ten
// after the third, which nobody wants.
test('two controllers are read at a time, all of them, and none once nobody waits', async () => {
  const asked: string[] = []
  let running = 0
  let most = 0
  let isWanted = true
  const inventory = (failing: string | null = null) => ({
    hub: createStore(() => ({ error: null, refreshDevices: async () => {} })),
    unifiedGroups: createStore(() => ({ refresh: async () => {} })),
    controllers: createStore(() => ({
      devices: ['e', 'd', 'c', 'b', 'a'].map((id) => ({ id })) as never,
      async refreshDetail(id: string) {
        asked.push(id)
        // The count goes up before the await and down after it, so reads that overlap are seen
        // together. It goes down before the failure is thrown, or b would be counted as running
        // for good.
        most = Math.max(most, ++running)
        await Promise.resolve()
        running--
        if (id === failing) throw new Error('unreachable')
      },
    })),
  })
  await readGroupInventory(inventory(), () => isWanted)
  await readGroupInventory(inventory('b'), () => isWanted)
  expect(asked).toEqual([...'abcde', ...'abcde'])
  expect(most).toBe(2)
  isWanted = false
  await readGroupInventory(inventory(), () => isWanted)
  expect(asked).toHaveLength(10)
})
