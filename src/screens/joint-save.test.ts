/*
 * Plays through saves that meet somebody else's changes, with a small model of one phone and the
 * cloud. `openEditor` keeps both as plain objects and wires them to `createJointSave`; a test
 * changes the cloud behind the phone's back, edits the form, saves, and looks at what the cloud
 * holds then. Switches on the cloud object make it lose answers, refuse saves or become
 * unreadable. One `saveJointly` serves an editor for its whole life, so what it remembers of
 * earlier saves counts too.
 */
import { expect, test } from 'vitest'
import { CorvaneError } from '../cloud'
import { createJointSave } from './joint-save'
import type { Choice } from './merge-edits'

type Form = { name: string; icon: string; lights: readonly string[] }
type Scene = Form & { revision: number }

const first: Scene = { revision: 1, name: 'Evening', icon: 'sun', lights: ['patio'] }
/**
 * Leaves out the revision, which the user doesn't edit and which would make every newer state look
 * like a changed form.
 */
const formOf = ({ revision, ...form }: Scene): Form => form

/** One phone, and the cloud that others write to, too. */
function openEditor(base: Scene | null = first, { hasRevisions = true } = {}) {
  // `losesAnswers` stores and then fails, `isConfused` refuses each save whatever its revision,
  // and `isUnreadable` makes only reading fail.
  const cloud = { scene: base, losesAnswers: false, isConfused: false, isUnreadable: false }
  const phone = {
    scene: base,
    base,
    form: base ? formOf(base) : { name: 'New', icon: 'sun', lights: ['patio'] },
  }
  // Null choices stand for a user who closes the question without an answer.
  const seen = { questions: 0, choices: null as Choice[] | null }
  const saveJointly = createJointSave<Scene, Form>({
    formOf,
    keyOf: (light) => light,
    findStored: () => phone.scene,
    // The only way for the phone to hear of the cloud's state, apart from the answer to its own
    // save; until then `findStored` gives the older one.
    async readNewest() {
      if (cloud.isUnreadable) throw new CorvaneError('runtime_unavailable', 'unreadable')
      phone.scene = cloud.scene
    },
    async choose() {
      seen.questions += 1
      return seen.choices
    },
    // Replaces form and base together, so that later edits are compared with the state that the
    // form was made from.
    adopt: (form, stored) => Object.assign(phone, { form, base: stored }),
    canSave: ({ lights }) => lights.length > 0,
    takesAnything: !hasRevisions,
  })

  async function send(form: Form, stored: Scene | null) {
    // Two missing scenes match, as undefined equals undefined, so a new scene can be created. A
    // scene missing on one side only is outdated: one deleted in the cloud, or one that the phone
    // doesn't know was created.
    const isOutdated = hasRevisions && cloud.scene?.revision !== stored?.revision
    if (cloud.isConfused || isOutdated) {
      throw new CorvaneError('conflict', 'outdated', { serverCode: 'revision_conflict' })
    }
    // A new scene starts at 0 + 1 = 1, and one at revision 2 goes to 3. Without revisions the
    // number stays 1 and tells nothing about changes.
    cloud.scene = { ...form, revision: hasRevisions ? (stored?.revision ?? 0) + 1 : 1 }
    // Thrown after the scene was stored: the cloud has the change, while the phone only sees a
    // failure.
    if (cloud.losesAnswers) throw new CorvaneError('runtime_unavailable', 'lost')
    return cloud.scene
  }

  return {
    cloud,
    phone,
    seen,
    edit: (changes: Partial<Form>) => Object.assign(phone, { form: { ...phone.form, ...changes } }),
    /** The editor stays open, and goes on from what was saved. */
    async save() {
      // When this gives null or fails, the phone keeps its form and base, except for what `adopt`
      // has put there.
      const saved = await saveJointly(phone.base, phone.form, send)
      if (saved) Object.assign(phone, { scene: saved, base: saved, form: formOf(saved) })
      return saved
    },
    /** Somebody else changes it. */
    changeElsewhere(changes: Partial<Form>) {
      if (!cloud.scene) throw new Error('nothing to change')
      // Without revisions the number stays, so that nothing but the content shows the change.
      const revision = cloud.scene.revision + (hasRevisions ? 1 : 0)
      cloud.scene = { ...cloud.scene, ...changes, revision }
    },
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
  // The icon comes from the form and the pond from the cloud. Revision 3 shows that the save was
  // built on the other's 2.
  expect(cloud.scene).toEqual({ name: 'Evening', icon: 'moon', lights: ['patio', 'pond'], revision: 3 })
  expect(seen.questions).toBe(0)
})

test('where the other change can’t be read, the user hears of that, and the next save finds it', async () => {
  const { cloud, edit, save } = openEditor()
  cloud.scene = { ...first, revision: 2, name: 'Dusk' }
  cloud.isUnreadable = true
  edit({ icon: 'moon' })
  // The error is that of the reading, not the conflict that led to it.
  await expect(save()).rejects.toThrow('unreadable')
  cloud.isUnreadable = false
  await save()
  expect(cloud.scene).toMatchObject({ name: 'Dusk', icon: 'moon', revision: 3 })
})

test('nothing is saved until the user has said which name stays', async () => {
  const { cloud, edit, save, seen } = openEditor()
  cloud.scene = { ...first, revision: 2, name: 'Dusk', icon: 'star' }
  edit({ name: 'Night' })
  // Both sides have changed the name 'Evening', to 'Night' here and to 'Dusk' there, so the user
  // is asked. Without an answer nothing is sent, and the cloud stays at revision 2.
  expect(await save()).toBeNull()
  expect(cloud.scene).toMatchObject({ name: 'Dusk', revision: 2 })
  seen.choices = ['mine']
  await save()
  // The star is there although the answer was 'mine': the icon was changed on one side only and
  // was never in question.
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
    // The cloud now has 'Night' while the phone's base is still the old one. Compared with that
    // base alone, 'Night' would look like somebody else's change and clash with 'Late night'.
    edit({ name: 'Late night' })
    await save()
    expect(cloud.scene).toMatchObject({ name: 'Late night' })
    expect(seen.questions).toBe(0)
  },
)

test.each([{ base: first }, { base: null }])(
  'nor when somebody else has changed something else on top of it',
  async ({ base }) => {
    const { changeElsewhere, cloud, edit, save, seen } = openEditor(base)
    edit({ name: 'Night' })
    cloud.losesAnswers = true
    await expect(save()).rejects.toThrow('lost')
    cloud.losesAnswers = false
    // The cloud's scene is now a mixture: the name from the lost save and the icon from somebody
    // else. The first may be overwritten unasked, the second has to stay.
    changeElsewhere({ icon: 'moon' })
    edit({ name: 'Late night' })
    await save()
    expect(cloud.scene).toMatchObject({ name: 'Late night', icon: 'moon' })
    expect(seen.questions).toBe(0)
  },
)

test('a name that somebody has changed back stays', async () => {
  const { changeElsewhere, cloud, edit, save } = openEditor()
  for (const name of ['Lake', 'Sea']) {
    edit({ name })
    await save()
  }
  // This phone has sent 'Lake' before, but its last save was 'Sea'. Here 'Lake' is somebody else's
  // change and must not be taken for an old save of its own.
  changeElsewhere({ name: 'Lake' })
  edit({ icon: 'moon' })
  await save()
  expect(cloud.scene).toMatchObject({ name: 'Lake', icon: 'moon' })
})

test('what the cloud would overwrite unasked is read before each save', async () => {
  // `send` never reports a conflict here, so the other's change can only be found by reading
  // before writing.
  const { changeElsewhere, cloud, edit, save, seen } = openEditor(first, { hasRevisions: false })
  changeElsewhere({ name: 'Dusk' })
  edit({ icon: 'moon' })
  await save()
  expect(cloud.scene).toMatchObject({ name: 'Dusk', icon: 'moon' })

  changeElsewhere({ name: 'Dawn' })
  edit({ name: 'Night' })
  expect(await save()).toBeNull()
  expect(cloud.scene).toMatchObject({ name: 'Dawn' })
  expect(seen.questions).toBe(1)
  cloud.isUnreadable = true
  // If that reading fails, the save fails too and doesn't write blindly.
  await expect(save()).rejects.toThrow('unreadable')
})

test('what can’t be saved any more is shown first', async () => {
  const { cloud, edit, phone, save } = openEditor({ ...first, lights: ['patio', 'pond'] })
  cloud.scene = { ...first, revision: 2, lights: ['pond'] }
  // The phone takes out the pond and somebody else the patio. Together that leaves no light, which
  // `canSave` refuses.
  edit({ lights: ['patio'] })
  await expect(save()).rejects.toThrow('changed_meanwhile')
  // The user sees the empty list that was in the way, not the one they had chosen.
  expect(phone.form.lights).toEqual([])
})

test.each([
  { when: 'has heard of it', isKnown: true },
  { when: 'doesn’t know yet', isKnown: false },
])(
  'what somebody has deleted comes back only after a second press, also where the phone $when',
  async ({ isKnown }) => {
    const { cloud, edit, phone, save } = openEditor()
    cloud.scene = null
    if (isKnown) phone.scene = null
    edit({ icon: 'moon' })
    await expect(save()).rejects.toThrow('deleted_meanwhile')
    // The first press writes nothing but sets the base to null, so the second one creates the
    // scene anew, at revision 1.
    expect([phone.base, cloud.scene]).toEqual([null, null])
    await save()
    expect(cloud.scene).toMatchObject({ icon: 'moon', revision: 1 })
  },
)

test('a conflict of which the cloud knows nothing new is a failure', async () => {
  const { cloud, save } = openEditor()
  // The revisions match and reading brings nothing new, so trying again couldn't help. The
  // conflict itself has to come out, or the save would go round forever.
  cloud.isConfused = true
  await expect(save()).rejects.toThrow('outdated')
})
