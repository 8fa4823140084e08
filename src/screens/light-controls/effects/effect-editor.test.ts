/*
 * Runs the effect editor against a simulated garden and checks what is saved, what is played and
 * what the user hears. Each test opens an editor through openEditor, sets faults or changes the
 * backend's effects directly, and then compares the editor's state with the backend. Leaving and
 * coming back are played by ending one abort signal and making another. Much of it concerns saves
 * whose answer is missing, because the editor has to remember what it sent and repeat it before it
 * goes on.
 */
import { expect, test } from 'vitest'
import type { StripDoodleDesign, StripEffectDesign } from '../../../domain'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'
import { keptEffects } from '../../../state/kept-effects'
import {
  createEffectEditor,
  type EffectEditorHost,
  hasUnsavedWork,
  isPlayable,
  isRepeat,
} from './effect-editor'

/** An editor on the garden's real library. `enter` begins a new context, as coming back to the screen does. */
async function openEditor(effectId?: string, garden?: Awaited<ReturnType<typeof hubGarden>>) {
  // Passing the result of an earlier call puts a second editor on the same backend, so it finds
  // what the first one has saved.
  const place = garden ?? (await hubGarden())
  const { account, hub } = await place.openApp()
  // Everything the user would hear, in order, so a test can also prove silence. Each editor has
  // its own list, even in a shared garden.
  const told: string[] = []
  const played: StripEffectDesign[] = []
  let leaving = new AbortController()
  let answer: Promise<void> | undefined
  // A function rather than an object, so that each call gives the signal of the context that is
  // current then.
  const host = (): EffectEditorHost => ({
    account,
    cloud: { devices: hub, signal: leaving.signal, canEdit: true, queryCommand: async () => {} },
    application: {
      local: { ready: true, capabilities: null },
      requireSaved: true,
      // The target accepts every design, so whether an effect can be played depends on the
      // editor's own rules.
      canApply: () => true,
      apply: async (design) => {
        played.push(design)
        // Undefined unless a test has set a promise, so playing normally succeeds at once.
        await answer
      },
    },
    deviceTools: true,
    // Stands for a user who always keeps their own version. The titles are noted, so a test sees
    // which questions were asked.
    async askAboutBoth(matters) {
      told.push(...matters.map(({ title }) => title))
      return matters.map(() => 'mine')
    },
    onSaved: () => told.push('saved'),
    onApplied: () => told.push('applied'),
    onQueried: (status) => told.push(status),
    // The title wins over the error's message, which is why some tests expect a sentence and
    // others a code.
    onFailure: (error, options) =>
      told.push(options?.title ?? (error instanceof Error ? error.message : 'failure')),
  })
  const editor = createEffectEditor({
    effectId,
    name: 'My effect',
    createId: () => crypto.randomUUID(),
    host,
  })
  async function enter() {
    // The old context ends before the new one begins, as no two are open at the same time.
    leaving.abort()
    leaving = new AbortController()
    await finished(editor.open())
  }
  await enter()
  editor.begin('recipe', null)
  return {
    ...place,
    editor,
    told,
    played,
    host,
    enter,
    leave: () => leaving.abort(),
    answerWith: (next: Promise<void>) => {
      answer = next
    },
    get: editor.store.getState,
  }
}

const effects = 'light-effects-v1'

test('a save without an answer is repeated unchanged; what is edited meanwhile is saved after it', async () => {
  const { editor, get, told, played, backend, switches, enter, host } = await openEditor()
  switches.faults.set(effects, 'answer-lost')
  editor.rename('Pond')
  await finished(editor.save())
  const unanswered = { name: 'Pond' }
  // The name that was sent is remembered as unanswered, while the record stays null because
  // nothing has confirmed it.
  expect(get()).toMatchObject({ unanswered, record: null, running: null })
  expect([told.length, hasUnsavedWork(get())]).toEqual([1, true])
  await enter()
  // An unfinished save doesn't keep the effect from being played on a target that doesn't require
  // a saved one.
  expect([isRepeat(get()), isPlayable(get(), { ...host().application, requireSaved: false })]).toEqual([
    true,
    true,
  ])

  const recipe = get().content as Extract<StripEffectDesign, { kind: 'recipe' }>
  const edited = { ...recipe, recipe: { ...recipe.recipe, loopType: 'Once' } } as const
  editor.edit(edited)
  editor.rename('Pond at night')
  // With new edits the next save has more to do than to repeat the old one.
  expect(isRepeat(get())).toBe(false)
  // The fault is still on, so this fails as well. The unanswered save keeps its old name, and the
  // later edits wait in the content.
  await finished(editor.save())
  expect(get()).toMatchObject({ unanswered, content: edited })

  switches.faults.clear()
  await finished(editor.save())
  // One call does both steps: the repeat accounts for revision 1, and the edits are stored as
  // revision 2.
  expect(get()).toMatchObject({ unanswered: null, record: { revision: 2 } })
  expect(backend.world.effects).toMatchObject([{ name: 'Pond at night', revision: 2, content: edited }])
  // The first two messages are the failures. After them comes a single 'saved', although two saves
  // were needed, and saving has played nothing.
  expect([told.slice(2), played]).toEqual([['saved'], []])
  expect(hasUnsavedWork(get())).toBe(false)
})

test('what somebody has deleted before a lost save was repeated is there again', async () => {
  const { editor, get, backend, switches } = await openEditor()
  switches.faults.set(effects, 'answer-lost')
  editor.rename('Pond')
  await finished(editor.save())
  switches.faults.clear()
  // Empties the library between the lost answer and the repeat, which then has to create the
  // effect again and not fail over its absence.
  backend.world.effects = []
  await finished(editor.save())
  expect(backend.world.effects).toMatchObject([{ name: 'Pond' }])
  expect(get().record?.id).toBe(backend.world.effects[0]?.id)
})

test('a save that somebody else’s change has overtaken is joined with it', async () => {
  const first = await openEditor()
  await finished(first.editor.save('Pond'))
  const [effect] = first.backend.world.effects
  const { editor, get, told, backend, switches } = await openEditor(effect?.id, first)
  editor.rename('Pond at night')
  switches.faults.set(effects, 'dropped')
  await finished(editor.save())
  switches.faults.clear()
  const recipe = get().content as Extract<StripEffectDesign, { kind: 'recipe' }>
  const content = { ...recipe, recipe: { ...recipe.recipe, loopType: 'Once' } } as const
  // Somebody else changes the content and moves the revision ahead, while this editor has changed
  // the name only. The two don't touch, so the result is revision 6 with both.
  backend.world.effects = backend.world.effects.map((other) => ({ ...other, content, revision: 5 }))
  await finished(editor.save())
  expect(backend.world.effects).toMatchObject([{ name: 'Pond at night', revision: 6, content }])
  // After the first failure there is just 'saved', so no question was asked.
  expect(told.slice(1)).toEqual(['saved'])
})

test('somebody else’s change of an effect stays, unless both changed the same', async () => {
  const first = await openEditor()
  await finished(first.editor.save('Pond'))
  const [effect] = first.backend.world.effects
  const { editor, get, told, backend } = await openEditor(effect?.id, first)
  const changeElsewhere = (name: string, revision: number) => {
    backend.world.effects = backend.world.effects.map((other) => ({ ...other, name, revision }))
  }
  changeElsewhere('Lake', 5)
  // The editor has changed nothing itself, so it takes over the new name and asks nothing.
  await finished(editor.save())
  expect(backend.world.effects).toMatchObject([{ name: 'Lake', revision: 6 }])
  expect(get()).toMatchObject({ name: 'Lake', unanswered: null, running: null })

  changeElsewhere('Sea', 7)
  // Now both sides have changed the name since revision 6. The user is asked about it, and the
  // answer 'mine' puts 'Pond again' over 'Sea'.
  await finished(editor.save('Pond again'))
  expect(backend.world.effects).toMatchObject([{ name: 'Pond again', revision: 8 }])
  expect(told).toEqual(['saved', 'Effect name', 'saved'])
})

test('whoever renames an effect goes on from what somebody else has drawn meanwhile', async () => {
  const first = await openEditor()
  first.editor.changeKind('doodle', 12)
  const begun = first.get().content as StripDoodleDesign
  // The cells are filled because a doodle with nothing in it would be refused on saving.
  first.editor.edit({ ...begun, canvas: begun.canvas.map((cell) => ({ ...cell, role: 'fill' })) })
  await finished(first.editor.save('Pond'))
  const [effect] = first.backend.world.effects
  const { editor, get, backend } = await openEditor(effect?.id, first)
  expect(get().takeovers).toBe(0)
  await finished(editor.save('Lake'))
  // Saving one's own change isn't a takeover; the count rises only below, where content from
  // elsewhere replaces the editor's.
  expect(get().takeovers).toBe(0)

  const drawn = { ...effect?.content, speed: 7 } as StripEffectDesign
  backend.world.effects = backend.world.effects.map((other) => ({ ...other, content: drawn, revision: 5 }))
  await finished(editor.save('Sea'))
  expect(get()).toMatchObject({ content: drawn, takeovers: 1 })
  expect(backend.world.effects).toMatchObject([{ name: 'Sea', content: drawn }])
})

test('only what would be lost counts as unsaved', async () => {
  const { editor, get } = await openEditor()
  const recipe = get().content as Extract<StripEffectDesign, { kind: 'recipe' }>
  expect(hasUnsavedWork(get())).toBe(false)
  // Choosing another kind gives an empty design, and nothing would be lost with it.
  editor.changeKind('segment', 12)
  expect(hasUnsavedWork(get())).toBe(false)
  editor.edit({ ...recipe, recipe: { ...recipe.recipe, loopType: 'Once' } })
  expect(hasUnsavedWork(get())).toBe(true)
  await finished(editor.save('Pond'))
  expect(hasUnsavedWork(get())).toBe(false)
  editor.rename('Lake')
  expect(hasUnsavedWork(get())).toBe(true)
})

test('what was saved is there without a network, even if the app ends at once', async () => {
  const { accountId, editor, yard } = await openEditor()
  const kept = () => keptEffects.read({ accountId, yardId: yard.id })
  // Clears what is kept on the device first, so whatever is read afterwards must come from the
  // saves below.
  await keptEffects.forgetAccount(accountId)
  await finished(editor.save('Pond'))
  // Read directly after the save has finished, with no pause in between: the copy has to be
  // written by then.
  expect(await kept()).toMatchObject([{ name: 'Pond', revision: 1 }])
  await finished(editor.save('Lake'))
  expect(await kept()).toMatchObject([{ name: 'Lake', revision: 2 }])
})

test('a save goes on without whoever leaves during it, and they come back to what was saved', async () => {
  const { editor, get, told, backend, enter, leave } = await openEditor()
  // Not awaited, so the context ends while the save is still on its way.
  const saving = editor.save('Pond')
  leave()
  await enter()
  // The running save belongs to the editor and not to the context, so it is still shown after
  // coming back.
  expect(get().running).toBe('save')
  await finished(saving)
  // Not even 'saved' is told, because the context that started the save has ended.
  expect(told).toEqual([])
  expect(get()).toMatchObject({ unanswered: null, running: null, record: { name: 'Pond' } })
  // Saving again must update the known record; a lost one would leave two effects in the library.
  await finished(editor.save())
  expect(backend.world.effects).toHaveLength(1)
})

test('also what was edited after a failed save is stored for whoever leaves at once', async () => {
  const { editor, told, backend, switches, leave } = await openEditor()
  switches.faults.set(effects, 'answer-lost')
  editor.rename('Pond')
  await finished(editor.save())
  switches.faults.clear()
  editor.rename('Pond at night')
  // This save has two steps, the repeat of 'Pond' and then the new name. Leaving during the first
  // must not drop the second.
  const saving = editor.save()
  leave()
  await finished(saving)
  expect(backend.world.effects).toMatchObject([{ name: 'Pond at night' }])
  // The one message is the failure from before; the success after leaving stays silent.
  expect(told).toHaveLength(1)
})

test('whoever leaves during a save hears that it has failed', async () => {
  const { editor, told, switches, leave } = await openEditor()
  switches.faults.set(effects, 'unavailable')
  const saving = editor.save('Pond')
  leave()
  await finished(saving)
  // Success is kept quiet after leaving, but a failure is told, since the work would otherwise be
  // lost unnoticed.
  expect(told).toEqual(["Couldn't save the effect"])
})

test('whoever leaves while an effect is applied hears only that the strip didn’t take it', async () => {
  const { editor, told, enter, leave, host, answerWith } = await openEditor()
  await finished(editor.save('Pond'))
  // Two ways for playing to end after leaving. The first throws because the signal has fired,
  // which stays silent, and the second is a real error from the strip, which is told.
  for (const end of [() => host().cloud.signal.throwIfAborted(), () => Promise.reject(new Error('boom'))]) {
    // The answer is held back until the context has ended, so that each round really leaves in the
    // middle of applying.
    const taken = Promise.withResolvers<void>()
    answerWith(taken.promise.then(end))
    const applying = editor.apply()
    leave()
    taken.resolve()
    await finished(applying)
    await enter()
  }
  expect(told).toEqual(['saved', "Couldn't apply the effect"])
})

// The refusal comes before sending, so nothing is left unanswered that a later save would repeat.
test.each(['segment', 'doodle'] as const)('an empty %s is refused before anything is sent', async (kind) => {
  const { editor, get, told, backend } = await openEditor()
  editor.changeKind(kind, 12)
  await finished(editor.save('Empty'))
  expect(told).toEqual(['effect_segment_shape'])
  expect(get().unanswered).toBeNull()
  expect(backend.world.effects).toEqual([])
})

test('a group plays an effect only as it is saved', async () => {
  const { editor, get, host, told, played } = await openEditor()
  const { application } = host()
  expect(isPlayable(get(), application)).toBe(false)
  await finished(editor.save('Pond'))
  expect(isPlayable(get(), application)).toBe(true)
  // The new name alone makes the effect differ from its record, so applying it plays nothing and
  // tells nothing.
  editor.rename('Lake')
  await finished(editor.apply())
  expect(played).toHaveLength(0)
  // Going back to the saved name makes both equal again, and the effect can be played without
  // another save.
  editor.rename('Pond')
  await finished(editor.apply())
  expect(played).toHaveLength(1)
  expect(told).toEqual(['saved', 'applied'])
})
