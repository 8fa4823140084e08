import { beforeAll, expect, test } from 'vitest'
import { createRequestId } from '../../../cloud'
import { initI18nForTests } from '../../../i18n'
import { controllerId, lampGroup, openControllers } from '../../../state/controllers/controllers.fixture'
import { createGroupSave, whyRefused } from './group-save'

beforeAll(() => initI18nForTests('en'))

test('whoever chooses lamps of another group hears which one it is', async () => {
  const { get, store: controllers, start, switches } = await openControllers()
  await start()
  await get().saveGroup(controllerId, lampGroup, createRequestId())
  const group = { ...lampGroup, type: 'rgbtw' as const, id: createRequestId(), name: 'Second' }
  const groups = { controllers, controllerId }
  const save = createGroupSave({
    ...groups,
    group,
    send: (wanted) => get().saveGroup(controllerId, wanted, createRequestId()),
    choose: async () => null,
    adopt: () => {},
  })
  const refusal = async () => whyRefused(groups, group, await save(null, group).catch((failure) => failure))
  expect(await refusal()).toContain(`“${lampGroup.name}”`)

  switches.faults.set('controller-groups-v1', 'refused')
  expect(await refusal()).toBeUndefined()
})
