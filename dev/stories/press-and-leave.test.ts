// Whoever presses "Save" or "Delete" and leaves at once takes it for done: it is, or they are told.

import { expect, test } from 'vitest'
import { createOneAction, createTurns, type Work } from '../../src/screens/create-one-action'
import { isSame } from '../../src/screens/merge-edits'
import { type Fields, subjects } from './editors'
import { type Garden, inGarden, type Name } from './garden'
import { time } from './simulated-time'
import { Random } from './story'

const answers = ['late', 'lost', 'refused', 'changed meanwhile'] as const
type Answer = (typeof answers)[number]
type Run = (work: Work) => unknown
type SubjectName = keyof typeof subjects

const names = Object.keys(subjects) as SubjectName[]
const deletable = names.filter((name) => subjects[name].prepareDeletion)

/** The first field, as neither of them had it before. */
function newValue(name: SubjectName, who: Name): [field: string, value: unknown] {
  const [[field, choices] = ['', 'text']] = Object.entries(subjects[name].values)
  return [field, choices === 'text' ? `${who}'s` : choices[who === 'anna' ? 0 : 1]]
}

async function prepare(name: SubjectName, { phones }: Garden) {
  const { app, code } = phones.anna
  await phones.anna.use(async () => code.editors.subjects[name].prepare?.(app))
  for (const phone of Object.values(phones)) await phone.visit()
}

async function changeElsewhere(name: SubjectName, { phones: { bert } }: Garden) {
  const editor = await bert.use(() => bert.code.editors.subjects[name].open(bert.app, async () => null))
  if (!editor) throw new Error('nothing to change')
  bert.live(() => editor.change(...newValue(name, 'bert')))
  await time.settle()
  expect(await bert.use(() => editor.save())).toBe(true)
}

/** As a page does it that is left directly after the press. Gives what its user then hears. */
async function pressAndLeave(
  answer: Answer,
  { cloud, phones: { anna } }: Garden,
  press: (page: { run: Run; told: string[] }) => void,
  leave = () => {},
) {
  const told: string[] = []
  let hasLeft = false
  const action = createOneAction({
    store: createTurns<true>(),
    account: anna.app.account,
    keepWatch: () => () => !hasLeft,
    reportError: (error) => told.push(String(error)),
  })
  const run: Run = (work) => action.run(true, work, { isMissedElsewhere: true })
  if (answer === 'late') anna.setNetwork('slow')
  if (answer === 'lost') cloud.switches.faults.set('*', 'answer-lost')
  if (answer === 'refused') cloud.switches.faults.set('*', 'refused')
  anna.begin(() => press({ run, told }))
  await time.settle()
  hasLeft = true
  anna.live(leave)
  await time.pass(120_000)
  return told
}

function judge(answer: Answer, isDone: boolean, told: string[]) {
  if (answer === 'late') expect({ isDone, told }).toEqual({ isDone: true, told: [] })
  else if (!isDone) expect(told).not.toEqual([])
}

for (const answer of answers) {
  test.each(names)(`%s, saved and left: ${answer}`, async (name) => {
    await inGarden(
      new Random(1),
      async (garden) => {
        const { anna } = garden.phones
        await prepare(name, garden)
        let hasLeft = false
        // Nobody is there to choose.
        const ask = async () => {
          if (hasLeft) throw new Error('changed_meanwhile')
          return null
        }
        const editor = await anna.use(() => anna.code.editors.subjects[name].open(anna.app, ask))
        if (!editor) throw new Error('nothing to edit')
        const [field, value] = newValue(name, 'anna')
        anna.live(() => editor.change(field, value))
        await time.settle()
        if (answer === 'changed meanwhile') await changeElsewhere(name, garden)

        const told = await pressAndLeave(
          answer,
          garden,
          ({ run }) => run(() => editor.save()),
          () => {
            hasLeft = true
            editor.leave?.()
          },
        )
        const stored: Fields = subjects[name].read(garden.cloud.world) ?? {}
        judge(answer, isSame(stored[field], value), told)
      },
      subjects[name],
    )
  })

  test.each(deletable)(`%s, deleted and left: ${answer}`, async (name) => {
    await inGarden(
      new Random(1),
      async (garden) => {
        const { anna } = garden.phones
        await prepare(name, garden)
        const remove = await anna.use(async () =>
          anna.code.editors.subjects[name].prepareDeletion?.(anna.app),
        )
        if (!remove) throw new Error('nothing to delete')
        if (answer === 'changed meanwhile') await changeElsewhere(name, garden)

        const told = await pressAndLeave(answer, garden, ({ run, told }) =>
          anna.code.askToDelete({ name }, '', {
            ...{ title: '', run, remove, factsOf: () => [], onDeleted() {} },
            showDialog({ message = '', buttons }) {
              if (message === '') buttons.at(-1)?.onPress?.()
              else told.push(message)
            },
          }),
        )
        judge(answer, subjects[name].read(garden.cloud.world) === null, told)
      },
      subjects[name],
    )
  })
}
