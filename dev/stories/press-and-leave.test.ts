// Whoever presses "Save" or "Delete" and leaves at once takes it for done: it is, or they are told.

import { expect, test } from 'vitest'
import { createOneAction, createTurns, type Work } from '../../src/screens/create-one-action'
import { isSame } from '../../src/screens/merge-edits'
import { seeded } from '../cloud/seed'
import type { World } from '../cloud/world'
import { type Fields, subjects } from './editors'
import { type Garden, inGarden, type Name } from './garden'
import type { App } from './phone'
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
  // A text field becomes "anna's" or "bert's", and a field with choices takes the first for Anna
  // and the second for Bert. When both edit the same field, what is stored then tells whose edit
  // won.
  const [[field, choices] = ['', 'text']] = Object.entries(subjects[name].values)
  return [field, choices === 'text' ? `${who}'s` : choices[who === 'anna' ? 0 : 1]]
}

/**
 * Only Anna's phone prepares the subject. Each phone then looks away and back, so that Bert's has
 * read it too before `changeElsewhere` opens it there.
 */
async function prepare(name: SubjectName, { phones }: Garden) {
  const { app, code } = phones.anna
  await phones.anna.use(async () => code.editors.subjects[name].prepare?.(app))
  for (const phone of Object.values(phones)) await phone.visit()
}

/**
 * Bert's edit has to be stored, which is why its save is expected to give true: otherwise Anna
 * would meet no conflict, and the case would prove nothing.
 */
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
    // The action gets a function it can ask again and again; its answer turns to false as soon as
    // `hasLeft` is set below.
    keepWatch: () => () => !hasLeft,
    reportError: (error) => told.push(String(error)),
  })
  const run: Run = (work) => action.run(true, work, { isMissedElsewhere: true })
  // Three of the answers are brought about here. For "changed meanwhile" the caller has already
  // changed the backend before the press.
  if (answer === 'late') anna.setNetwork('slow')
  if (answer === 'lost') cloud.switches.faults.set('*', 'answer-lost')
  if (answer === 'refused') cloud.switches.faults.set('*', 'refused')
  // `begin` swallows a rejection, so a failure counts as told only if it comes through
  // `reportError` or the press pushes it into `told` itself. The press has to be under way before
  // `hasLeft` is set, hence the `settle` in between.
  anna.begin(() => press({ run, told }))
  await time.settle()
  hasLeft = true
  anna.live(leave)
  await time.pass(120_000)
  return told
}

const { yardId, member } = seeded
const memberOf = ({ yards: [yard] }: World) =>
  yard?.members.find(({ accountId }) => accountId === member.id) ?? null
const removeMember = ({ yards: [yard] }: World) => {
  if (yard) yard.members = yard.members.filter(({ accountId }) => accountId !== member.id)
}
const [, strip] = seeded.stripIds
const [, pool] = seeded.areaIds
const bindingOf = ({ devices }: World) =>
  devices.find(({ binding }) => binding?.deviceId === strip)?.binding ?? null
/**
 * The device stays in the world without its binding, and `bindingOf` then finds null, just what a
 * removal is judged by.
 */
const removeStrip = ({ devices }: World) => {
  for (const device of devices) if (device.binding?.deviceId === strip) device.binding = null
}
const newName = 'Rose bed'

/** What pages do with one press, without a form that others can change. */
const singlePresses: Record<
  string,
  {
    press: (app: App) => Promise<unknown>
    /**
     * Looks at the backend's world, not at the phone, whose stores could show a change that never
     * arrived.
     */
    isDone: (world: World) => boolean
    /**
     * Where it's missing, "changed meanwhile" is a press with nothing in its way. Where it removes
     * the same thing as the press, `isDone` holds from the start. A new role or area has nothing
     * left to go to, so there the user has to be told.
     */
    changeElsewhere?: (world: World) => void
  }
> = {
  'a member gets another role': {
    press: ({ account }) => account.getState().updateMemberRole(yardId, member.id, 'guest'),
    isDone: (world) => memberOf(world)?.role === 'guest',
    changeElsewhere: removeMember,
  },
  'a member is removed': {
    press: ({ account }) => account.getState().removeMember(yardId, member.id),
    isDone: (world) => memberOf(world) === null,
    changeElsewhere: removeMember,
  },
  'a device gets another area': {
    press: ({ hub }) => {
      const device = hub.getState().devices.find(({ cloudDeviceId }) => cloudDeviceId === strip)
      return hub.getState().updateDevice(device?.id ?? '', { areaId: pool })
    },
    isDone: (world) => bindingOf(world)?.areaId === pool,
    changeElsewhere: removeStrip,
  },
  'a device is removed': {
    press: ({ hub }) =>
      hub.getState().removeCloudDevice({
        ...{ yardId, deviceId: strip, confirmation: 'Fence strip' },
        ...{ physicalRemovalConfirmed: true, requestId: crypto.randomUUID() },
      }),
    isDone: (world) => bindingOf(world) === null,
    changeElsewhere: removeStrip,
  },
  'an area is made': {
    press: ({ account }) => account.getState().createArea(yardId, newName),
    isDone: ({ areas }) => areas.some(({ name }) => name === newName),
  },
  'a garden is made': {
    press: ({ account }) =>
      account.getState().createYard({
        ...{ name: newName, address: '', timeZone: 'Europe/Madrid', initialAreas: [] },
        ...{ latitude: 40, longitude: -3, requestId: crypto.randomUUID() },
      }),
    isDone: ({ yards }) => yards.some(({ name }) => name === newName),
  },
  'a garden is deleted': {
    press: ({ account }) => account.getState().removeYard(yardId),
    isDone: ({ yards }) => yards.every(({ id }) => id !== yardId),
  },
}

function judge(answer: Answer, isDone: boolean, told: string[]) {
  // A late answer has to end well and in silence. After the others a stored change may come with
  // or without a message: `isDone` true with one message passes, `isDone` false with nothing told
  // fails.
  if (answer === 'late') expect({ isDone, told }).toEqual({ isDone: true, told: [] })
  else if (!isDone) expect(told).not.toEqual([])
}

for (const answer of answers) {
  test.each(Object.entries(singlePresses))(`%s, and its page left: ${answer}`, async (_, single) => {
    await inGarden(new Random(1), async (garden) => {
      const { cloud, phones } = garden
      if (answer === 'changed meanwhile') single.changeElsewhere?.(cloud.world)
      const told = await pressAndLeave(answer, garden, ({ run }) => run(() => single.press(phones.anna.app)))
      judge(answer, single.isDone(cloud.world), told)
    })
  })

  test.each(names)(`%s, saved and left: ${answer}`, async (name) => {
    await inGarden(
      new Random(1),
      async (garden) => {
        const { anna } = garden.phones
        await prepare(name, garden)
        let hasLeft = false
        // Nobody is there to choose.
        const ask = async () => {
          // Null would mean that the user decides later, which nobody does once the page is left.
          // Throwing gives the save a failure instead.
          if (hasLeft) throw new Error('changed_meanwhile')
          return null
        }
        const editor = await anna.use(() => anna.code.editors.subjects[name].open(anna.app, ask))
        if (!editor) throw new Error('nothing to edit')
        const [field, value] = newValue(name, 'anna')
        anna.live(() => editor.change(field, value))
        await time.settle()
        // Bert's save falls between Anna's edit and her press, so the backend no longer holds what
        // she began with.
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
        // If the subject is gone, the field reads as undefined and differs from the value, so Anna
        // has to be told.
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
        // The deletion is prepared before Bert's change and pressed after it, as on a page that
        // was open all the while.
        const remove = await anna.use(async () =>
          anna.code.editors.subjects[name].prepareDeletion?.(anna.app),
        )
        if (!remove) throw new Error('nothing to delete')
        if (answer === 'changed meanwhile') await changeElsewhere(name, garden)

        const told = await pressAndLeave(answer, garden, ({ run, told }) =>
          anna.code.askToDelete({ name }, '', {
            ...{ title: '', run, remove, factsOf: () => [], onDeleted() {} },
            // The dialog either has its last button pressed or its message recorded, so a failure
            // shown in a dialog counts like one given to `reportError`.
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
