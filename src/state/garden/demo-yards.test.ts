/*
 * Checks which texts of a garden follow the language. A text that equals the app's own Chinese or
 * English copy is put into the current language; other texts stay. Each test sets the language
 * first, since `tx` and the demo gardens depend on it.
 */
import { expect, test } from 'vitest'
import { initI18nForTests } from '../../i18n'
import { createInitialYards, localizeMockArea, localizeMockUserName, relocalizeMockYard } from './demo-yards'
import { createEmptyYardWorkspace } from './yard-workspace'

test('the demo yards follow the language, but for what the user has changed', async () => {
  await initI18nForTests('en')
  const [home, parents] = createInitialYards()
  if (!home || !parents) throw new Error('no demo yards')
  expect(home).toMatchObject({ id: 'home', name: 'My garden', role: 'owner', selectedArea: '全部' })
  expect(home.areas).toEqual(['Backyard', 'Patio', 'Pool', 'Front yard', 'Garage'])
  // Mixes the app's texts with the user's. "Garden gate" and "Pool" were put in by hand here, yet
  // they equal the app's own words and so are translated all the same.
  const edited = {
    ...home,
    selectedArea: 'Patio',
    channels: home.channels.map((channel) =>
      channel.id === 1 ? { ...channel, name: 'Garden gate', area: 'Pool' } : channel,
    ),
    members: [
      ...home.members,
      {
        id: 'member-1',
        name: 'User 7',
        accountLabel: 'Email account',
        role: 'guest',
        roleLabel: 'Guest',
      } as const,
    ],
  }

  await initI18nForTests('zh')
  const relocalized = relocalizeMockYard(edited)
  expect(relocalized).toMatchObject({ name: '我的庭院', selectedArea: '露台' })
  expect(relocalized.areas).toEqual(createInitialYards()[0]?.areas)
  // "CH2" equals no known text of that channel and stays; "未分区" is the stored word for no area.
  expect(relocalized.channels.slice(0, 2)).toMatchObject([{ area: '泳池' }, { name: 'CH2', area: '未分区' }])
  expect(relocalized.channels[0]?.name).not.toBe('Garden gate')
  expect(relocalized.members.at(-1)).toMatchObject({ name: '用户 7', roleLabel: '访客' })
  // A yard's name is compared only with the text for its own id.
  expect(relocalizeMockYard({ ...parents, name: 'Casa' }).name).toBe('Casa')
})

// The id "cloud" has no demo template and no entry among the yard names, so even "My garden" and
// "Patio" aren't recognized.
test('a garden of the cloud keeps its own texts', async () => {
  await initI18nForTests('zh')
  const cloud = createEmptyYardWorkspace({
    id: 'cloud',
    name: 'My garden',
    areas: ['Patio'],
    selectedArea: 'Patio',
  })
  expect(relocalizeMockYard(cloud)).toMatchObject({
    name: 'My garden',
    areas: ['Patio'],
    selectedArea: 'Patio',
  })
})

test('stored words stay as they are in every language', async () => {
  await initI18nForTests('es')
  // The first two are stored markers, the third is the user's own, and only "泳池" is a preset.
  expect(['全部', '未分区', 'Herb bed', '泳池'].map(localizeMockArea)).toEqual([
    '全部',
    '未分区',
    'Herb bed',
    'Piscina',
  ])
  // One space and nothing but digits after it make a numbered name, so the last two don't count.
  expect(['User 7', '用户 12', 'User  7', 'User 7b'].map(localizeMockUserName)).toEqual([
    'Usuario 7',
    'Usuario 12',
    'User  7',
    'User 7b',
  ])
})
