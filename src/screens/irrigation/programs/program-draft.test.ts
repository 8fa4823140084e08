/*
 * Runs the draft store against an in-memory phone whose storage can be made to fail, and checks
 * what gets stored, kept and told. Each test opens its own editor, which has loaded once by then,
 * and changes the program through the store. Edits don't wait for their storing, so a test lets
 * pending work finish before it looks at the phone or at the saving flag.
 */
import { expect, test } from 'vitest'
import { initI18nForTests } from '../../../i18n'
import { createDefaultSettingsSnapshot, type TidroProgram } from '../../../irrigation'
import { wateringProgram } from '../../../irrigation/model/programs/program.fixture'
import { createProgramDraft } from './program-draft'

// The last failure test compares a notice with its English text, so the texts must be there before
// any test runs.
await initI18nForTests('en')

async function openEditor({ canEdit = true } = {}) {
  const phone = { program: wateringProgram(), writes: 0, isFull: false }
  const notices: string[] = []
  const editor = createProgramDraft({
    deviceId: 'valves',
    slot: 1,
    repository: {
      // Read at each call, so a program put on the phone later is what the next load finds.
      listPrograms: async () => [phone.program],
      listSites: async () => [],
      getSettings: async () => createDefaultSettingsSnapshot(4),
      async saveProgramDraft(_, program) {
        // Thrown before anything is assigned: a refused save leaves both the program and the count
        // of writes as they were.
        if (phone.isFull) throw new Error('disk_full')
        phone.program = program
        phone.writes += 1
      },
    },
    canEdit: () => canEdit,
    reportError: (_, options) => void notices.push(options?.message ?? ''),
  })
  await editor.getState().load()
  // Starts from the draft as it is now, so a second change keeps the fields of the first.
  const change = (changes: Partial<TidroProgram>) =>
    editor.getState().edit({ ...(editor.getState().program ?? phone.program), ...changes })
  return { get: editor.getState, phone, notices, change }
}

/**
 * A timer fires after the promise callbacks that are already queued, which gives an in-memory save
 * time to finish.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

test('every change is stored at once, also of a half-filled program', async () => {
  const { get, phone, change } = await openEditor()
  change({ startTimesSeconds: [60] })
  expect(get().saving).toBe(true)
  await settled()
  expect(get().saving).toBe(false)
  expect(phone.program.startTimesSeconds).toEqual([60])

  change({ startTimesSeconds: [], siteDurationsSeconds: {} })
  await settled()
  expect(phone.program).toMatchObject({ startTimesSeconds: [], siteDurationsSeconds: {} })
})

test('reading again takes no change away', async () => {
  const { get, change } = await openEditor()
  change({ startTimesSeconds: [] })
  await get().load()
  expect(get().program?.startTimesSeconds).toEqual([])
})

test('whoever changed nothing leaves alone what was read from the controller meanwhile', async () => {
  const { get, phone } = await openEditor()
  phone.program = wateringProgram({ startTimesSeconds: [120] })
  await get().leave()
  expect(phone.program.startTimesSeconds).toEqual([120])
})

test('a draft that can’t be stored is tried again, and told of on leaving', async () => {
  const { get, phone, change, notices } = await openEditor()
  phone.isFull = true
  change({ startTimesSeconds: [60] })
  await settled()
  expect(get()).toMatchObject({ saving: true, saveError: null })
  await get().leave()
  expect(get().saveError).not.toBeNull()
  expect(notices).toEqual([expect.stringContaining("Couldn't save draft")])

  phone.isFull = false
  change({ startTimesSeconds: [90] })
  await settled()
  expect(get()).toMatchObject({ saving: false, saveError: null })
  expect(phone.program.startTimesSeconds).toEqual([90])
})

test('a guest changes nothing', async () => {
  const { get, phone, change } = await openEditor({ canEdit: false })
  change({ startTimesSeconds: [60] })
  await get().leave()
  expect(phone.writes).toBe(0)
  expect(get().program).toEqual(phone.program)
})
