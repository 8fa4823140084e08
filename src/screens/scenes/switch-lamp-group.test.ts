/*
 * Checks what the user is told after switching a lamp group. The first test uses a hand-made
 * teller and a variable for the open garden; the second runs real presses against a lamp group
 * fixture and also looks at the issues left in the store.
 */
import { beforeAll, expect, test } from 'vitest'
import { createRequestId } from '../../cloud'
import { initI18nForTests } from '../../i18n'
import { controllerId, lampGroup, yardId } from '../../state/controllers/controllers.fixture'
import type { GroupRunResult } from '../../state/executions'
import { openLampGroup } from '../../state/executions/lamp-group.fixture'
import { switchLampGroup, tellOfRun } from './switch-lamp-group'

beforeAll(() => initI18nForTests('en'))

const switched: GroupRunResult = {
  items: [{ id: 'group', name: 'Fence', kind: 'group', status: 'executed' }],
}

test.each([
  ['success', () => Promise.resolve(switched)],
  ['failure', () => Promise.reject(new Error('forbidden'))],
])('a %s is told only in the garden of the lamps', async (_, end) => {
  let garden = 'home'
  const told: string[] = []
  // Serves as both notify and reportError, so success and failure leave the same trace: the garden
  // that was open when something was said.
  const tell = () => void told.push(garden)
  // Remembers the garden at the start; the function it returns compares that with the garden open
  // when it is called.
  const keepWatch = () => {
    const begunIn = garden
    return () => garden === begunIn
  }
  const teller = { notify: tell, reportError: tell, keepWatch }
  await tellOfRun(teller, end())
  // Not awaited yet. tellOfRun takes its watch before its first await, so 'home' is noted before
  // the next line changes the garden, and this run then stays silent.
  const late = tellOfRun(teller, end())
  garden = 'cabin'
  await late
  expect(told).toEqual(['home'])
})

test('a group that somebody has dissolved is gone by its own name, with what it missed before', async () => {
  const { cloud, get, groups, store, switches } = await openLampGroup()
  const told: unknown[] = []
  // Looks the controller up for each press, as a screen would, and throws if the group is no
  // longer listed, so a press can't pass by doing nothing.
  const press = () => {
    const controller = get().find(controllerId)
    const [group] = controller?.groups ?? []
    if (!controller || !group) throw new Error('The garden has no lamp group')
    const teller = {
      notify: (text: string) => void told.push(text),
      reportError: (_: unknown, options?: { about?: string }) => void told.push(options?.about),
      keepWatch: () => () => true,
    }
    return switchLampGroup({ groups, controllers: store, ...teller }, controller, group, true)
  }

  switches.outcome = 'failed'
  await press()
  expect(groups.getState().issues).toMatchObject([{ kind: 'group', status: 'failed' }])
  const identity = { yardId, controllerId, requestId: createRequestId() }
  // Removed in the cloud directly. The second press still has to find the group in the store, or
  // it would throw before it reached the cloud.
  await cloud.controllerGroups.remove({ ...identity, groupId: lampGroup.id, expectedRevision: 1 })
  await press()
  // The first entry is a text that contains the group's name, the second the bare name given as
  // what the error is about.
  expect(told).toEqual([expect.stringContaining('Both'), 'Both'])
  expect(groups.getState().issues).toEqual([])
})
