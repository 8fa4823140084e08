import { expect, test } from 'vitest'
import { CorvaneError } from '../cloud'
import { createJointSave } from './joint-save'
import type { Choice } from './merge-edits'

type Form = { name: string; icon: string; lights: readonly string[] }
type Scene = Form & { revision: number }

const first: Scene = { revision: 1, name: 'Evening', icon: 'sun', lights: ['patio'] }
const formOf = ({ revision, ...form }: Scene): Form => form

/** One phone, and the cloud that others write to, too. */
function openEditor(base: Scene | null = first) {
  const cloud = { scene: base, losesAnswers: false, isConfused: false, isUnreadable: false }
  const phone = {
    scene: base,
    base,
    form: base ? formOf(base) : { name: 'New', icon: 'sun', lights: ['patio'] },
  }
  const seen = { questions: 0, choices: null as Choice[] | null }
  const saveJointly = createJointSave<Scene, Form>({
    formOf,
    keyOf: (light) => light,
    findStored: () => phone.scene,
    async readNewest() {
      if (cloud.isUnreadable) throw new CorvaneError('runtime_unavailable', 'unreadable')
      phone.scene = cloud.scene
    },
    async choose() {
      seen.questions += 1
      return seen.choices
    },
    adopt: (form, stored) => Object.assign(phone, { form, base: stored }),
    canSave: ({ lights }) => lights.length > 0,
  })

  async function send(form: Form, stored: Scene | null) {
    if (cloud.isConfused || cloud.scene?.revision !== stored?.revision) {
      throw new CorvaneError('conflict', 'outdated', { serverCode: 'revision_conflict' })
    }
    cloud.scene = { ...form, revision: (stored?.revision ?? 0) + 1 }
    if (cloud.losesAnswers) throw new CorvaneError('runtime_unavailable', 'lost')
    return cloud.scene
  }

  return {
    cloud,
    phone,
    seen,
    edit: (changes: Partial<Form>) => Object.assign(phone, { form: { ...phone.form, ...changes } }),
    save: () => saveJointly(phone.base, phone.form, send),
  }
}

test.each([
  { when: 'has heard of', isKnown: true },
  { when: 'doesn’t know yet', isKnown: false },
])('a light that somebody else has added stays, also where the phone $when it', async ({ isKnown }) => {
  const { cloud, edit, phone, save, seen } = openEditor()
  cloud.scene = { ...first, revision: 2, lights: ['patio', 'pond'] }
  if (isKnown) phone.scene = cloud.scene
  edit({ icon: 'moon' })
  await save()
  expect(cloud.scene).toEqual({ name: 'Evening', icon: 'moon', lights: ['patio', 'pond'], revision: 3 })
  expect(seen.questions).toBe(0)
})

test('where the other change can’t be read, the user hears of that, and the next save finds it', async () => {
  const { cloud, edit, save } = openEditor()
  cloud.scene = { ...first, revision: 2, name: 'Dusk' }
  cloud.isUnreadable = true
  edit({ icon: 'moon' })
  await expect(save()).rejects.toThrow('unreadable')
  cloud.isUnreadable = false
  await save()
  expect(cloud.scene).toMatchObject({ name: 'Dusk', icon: 'moon', revision: 3 })
})

test('nothing is saved until the user has said which name stays', async () => {
  const { cloud, edit, save, seen } = openEditor()
  cloud.scene = { ...first, revision: 2, name: 'Dusk', icon: 'star' }
  edit({ name: 'Night' })
  expect(await save()).toBeNull()
  expect(cloud.scene).toMatchObject({ name: 'Dusk', revision: 2 })
  seen.choices = ['mine']
  await save()
  expect(cloud.scene).toMatchObject({ name: 'Night', icon: 'star', revision: 3 })
  expect(seen.questions).toBe(2)
})

test.each([{ base: first }, { base: null }])(
  'after a lost answer nobody is asked about their own change',
  async ({ base }) => {
    const { cloud, edit, save, seen } = openEditor(base)
    edit({ name: 'Night' })
    cloud.losesAnswers = true
    await expect(save()).rejects.toThrow('lost')
    cloud.losesAnswers = false
    edit({ name: 'Late night' })
    await save()
    expect(cloud.scene).toMatchObject({ name: 'Late night' })
    expect(seen.questions).toBe(0)
  },
)

test('what can’t be saved any more is shown first', async () => {
  const { cloud, edit, phone, save } = openEditor({ ...first, lights: ['patio', 'pond'] })
  cloud.scene = { ...first, revision: 2, lights: ['pond'] }
  edit({ lights: ['patio'] })
  await expect(save()).rejects.toThrow('changed_meanwhile')
  expect(phone.form.lights).toEqual([])

  cloud.scene = null
  edit({ lights: ['patio'] })
  await expect(save()).rejects.toThrow('deleted_meanwhile')
  expect(phone.base).toBeNull()
  await save()
  expect(cloud.scene).toMatchObject({ lights: ['patio'], revision: 1 })
})

test('a conflict of which the cloud knows nothing new is a failure', async () => {
  const { cloud, save } = openEditor()
  cloud.isConfused = true
  await expect(save()).rejects.toThrow('outdated')
})
