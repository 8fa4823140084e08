/*
 * Drives the editor's store without a screen, against a simulated cloud and a phone held in
 * memory. openGarden builds the stores around the editor, and openEditor starts one that records
 * its toasts, errors, dialogs and questions. Tests act through the store's methods, answer dialogs
 * by the index of a button, and then compare the strip's calendar, the controller and the phone.
 * Saving and reading are asynchronous, so a test waits with finished or untilIdle before it looks.
 * Failures come from replaced client methods or from the phone's isFull flag.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { createStore } from 'zustand'
import { seeded } from '../../../../dev/cloud/seed'
import { CorvaneError } from '../../../cloud'
import type { MultiChannelController } from '../../../cloud-control'
import { controllerView } from '../../../cloud-control/controller/controller.fixture'
import type { ScheduleDefinition, ScheduleTargetSeed } from '../../../domain'
import { tx } from '../../../i18n'
import type { Dialog } from '../../../platform/dialog'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'
import { createControllerSchedulesStore } from '../../../state/controller-schedules'
import { reportError } from '../../../state/error-feedback'
import { changeStoredSchedules, createEmptyYardWorkspace, type YardChannel } from '../../../state/garden'
import { createSchedulesStore } from '../../../state/schedules'
import { scheduleOf } from '../../../state/schedules/schedules.fixture'
import type { ScheduleChanges } from '../../../storage/local-schedule-repository'
import type { BothChanged } from '../../both-changed-sheet'
import type { Choice } from '../../merge-edits'
import { controllerScheduleSeed, lightDetailScheduleSeed, scheduleTargetKey } from '../model'
import type { EditorRequest } from './contract'
import { createScheduleEditor, readWorld } from './create-schedule-editor'
import { describeEditor } from './editor-view'
import { hasUnsavedWork } from './first-draft'
import { whyNotSave } from './why-not-save'

const { controllerId, yardId } = seeded
const [patioStrip] = seeded.stripIds
/**
 * The target an editor gets when none is requested. Some tests compare with this very object to
 * decide where to look, so it must not be rebuilt or copied for them.
 */
const patio: ScheduleTargetSeed = lightDetailScheduleSeed({
  id: patioStrip,
  displayName: 'Patio strip',
  model: 'M1',
})
/**
 * The fixture takes the seeded id because the backend files a controller's schedules under that
 * id, and inController reads them there.
 */
const box = { ...controllerView(), id: controllerId, name: 'Pool' } as MultiChannelController
/** Among the buttons of the question. */
const discard = 1
const at = (hour: number, minute = 0) => ({ kind: 'clock', hour, minute }) as const

/**
 * Each call builds its own backend, phone and stores, so what one test saves or breaks doesn't
 * reach another.
 */
async function openGarden(who: 'owner' | 'guest' = 'owner') {
  const { backend, client, openApp } = await hubGarden(who)
  const app = await openApp()
  // One object shared by the closures below: a test that sets isFull later changes how the next
  // write ends.
  const phone = { schedules: [] as ScheduleDefinition[], isFull: false }
  const yard = createEmptyYardWorkspace({ id: yardId, timezone: 'Europe/Madrid' })
  // Writes the phone's list and shows the same list in the garden, as a successful save would. It
  // may name garden before its declaration because it first runs when one of the methods below is
  // called.
  const keep = (changes: Partial<ScheduleChanges>) => {
    phone.schedules = changeStoredSchedules(phone.schedules, changes)
    garden.setState(({ activeYard }) => ({ activeYard: { ...activeYard, schedules: phone.schedules } }))
  }
  const garden = createStore(() => ({
    activeYard: yard,
    canControl: who !== 'guest',
    async saveSchedule(schedule: ScheduleDefinition) {
      // Thrown before keep runs, so a full phone still has its old list, and the garden does too.
      if (phone.isFull) throw new Error('schedule_local_save_failed')
      keep({ saved: [schedule] })
    },
    // Takes a function instead of finished changes and calls it at the moment of writing. A full
    // phone doesn't call it at all.
    async changeSchedules(changesOf: () => ScheduleChanges) {
      if (phone.isFull) throw new Error('disk_full')
      keep(changesOf())
    },
    async removeSchedule(scheduleId: string) {
      if (phone.isFull) throw new Error('disk_full')
      keep({ removedIds: [scheduleId] })
    },
  }))
  // The list of controllers is fixed, so refresh has nothing to do. Their schedules still come
  // from the client, through the store below.
  const controllers = createStore(() => ({ devices: [box], refresh: async () => {} }))
  const controllerSchedules = createControllerSchedulesStore({
    account: app.account as never,
    controllers,
    cloud: { client: () => client },
    phases: { current: () => 'active', subscribe: () => () => {} },
  })
  onTestFinished(controllerSchedules.start())
  // The controllers' schedules are read before any editor opens, so tests don't begin in the
  // middle of that reading.
  await finished(controllerSchedules.getState().refresh())
  // Gives the app's own functions the shape of a store, which is what the sources below expect.
  // The current state also serves as the initial one.
  const hub = { getState: app.get, subscribe: app.subscribe, getInitialState: app.get }
  const sources = { account: app.account, garden, hub, controllers, controllerSchedules }
  const schedules = createSchedulesStore(sources)

  // Can be called more than once in a garden. The editors then share the cloud, the phone and the
  // stores, like several people at the same schedule, but each records its own messages and
  // dialogs.
  function openEditor(request: EditorRequest = { target: patio }) {
    const seen = { toasts: [] as string[], errors: [] as string[], hasLeft: false }
    const dialogs: Dialog[] = []
    const questions: BothChanged[][] = []
    const answers: Choice[][] = []
    const store = createScheduleEditor({
      ...sources,
      schedules,
      request,
      notify: (text) => void seen.toasts.push(text),
      // Runs the real error feedback and catches its text, so tests compare the words that a user
      // would read.
      reportError: (error, options = {}) => reportError(error, options, (text) => seen.errors.push(text)),
      showDialog: (dialog) => void dialogs.push(dialog),
      async askAboutBoth(matters) {
        questions.push(matters)
        // Answers are put in the queue before the save that needs them and are used in order. An
        // empty queue gives null, as when the user closes the question without choosing.
        return answers.shift() ?? null
      },
      leave: () => {
        seen.hasLeft = true
      },
    })
    onTestFinished(store.start())
    return {
      seen,
      store,
      get: store.getState,
      // Computed anew at each call. A view kept in a variable doesn't follow later changes.
      view: () => describeEditor(store.getState(), readWorld(sources)),
      /** Until nothing is read or written any more. */
      untilIdle: () =>
        finished(
          new Promise<void>((resolve) => {
            const check = () => {
              const { isBusy, calendar } = store.getState()
              // A draft without a calendar has nothing to wait for. With one, a failed reading
              // ends the wait as well as a finished one, or a test about failure would hang here.
              const isRead = !calendar || calendar.hasFailed || calendar.capabilities
              if (!isBusy && isRead) resolve()
            }
            onTestFinished(store.subscribe(check))
            // An editor that is idle already may not change again, so waiting for the subscription
            // alone might not end. Later checks may call resolve again, which does nothing.
            check()
          }),
        ),
      // Presses a button of the latest dialog. Dialogs stay in the list after they are answered,
      // so this can reach an old one; without any dialog it does nothing.
      press: (index: number) => dialogs.at(-1)?.buttons[index]?.onPress?.(),
      dialogs,
      questions,
      answers,
      // Takes the user's way: open the time of a row, change the copy being edited, then commit
      // it. A time that the editor refuses leaves the sheet open and the draft as it was.
      setTime(index: number, hour: number, minute = 0) {
        store.getState().openTime(index)
        const action = store.getState().editing?.action
        if (action) store.getState().editAction({ ...action, time: at(hour, minute) })
        store.getState().commitAction()
      },
    }
  }
  return {
    phone,
    garden,
    client,
    controllers,
    controllerSchedules,
    openEditor,
    /** What the garden lists as stored. */
    store: (schedules: ScheduleDefinition[]) =>
      garden.setState(({ activeYard }) => ({ activeYard: { ...activeYard, schedules } })),
    enterYard: app.enterYard,
    /** Somebody else does. */
    removeDevice(deviceId: string) {
      // Unbinds the device in the backend itself and not through the client, so the app isn't told
      // and finds out with its next request.
      const removed = backend.world.devices.find(({ binding }) => binding?.deviceId === deviceId)
      if (removed) removed.binding = null
    },
    // Gives the backend's own array, not a copy. Some tests set its length to 0 to delete
    // everything behind the editor's back.
    inCalendar: () => backend.world.stripSchedules[patioStrip]?.schedules ?? [],
    inController: () => backend.world.controllers[controllerId]?.schedules ?? [],
  }
}

/** What is saved arrives, but the answer doesn't. Gives the function that ends it. */
function loseAnswers(api: { save: (request: never) => Promise<unknown> }) {
  const { save } = api
  api.save = async (request) => {
    // Awaited before the error is thrown, so the schedule is stored by the time the editor hears
    // of a failure. If the cloud refuses the request, that refusal is what comes through.
    await save(request)
    throw new CorvaneError('runtime_unavailable', 'lost')
  }
  return () => {
    // Puts back the function that was in place when loseAnswers was called, whatever has replaced
    // it since. Calling it twice does no harm.
    api.save = save
  }
}

/** Chooses another device, and times that suit any. */
function aimAt(editor: ReturnType<Awaited<ReturnType<typeof openGarden>>['openEditor']>, id: string) {
  // Options are found by key, and a device's key is its id after 'device:'.
  const option = editor.view().options.find(({ key }) => key === `device:${id}`)
  if (!option) throw new Error(`${id} is not offered`)
  editor.get().openTargets()
  editor.get().chooseTarget(option)
  // Agrees in case the choice raised a question, as it does when the actions can't be kept. If no
  // dialog has been shown yet, nothing happens.
  editor.press(1)
  // Set after the choice, because a target of another sort empties the times. Action 0 switches on
  // at 20:00 and action 1 off at 23:00.
  editor.setTime(0, 20)
  editor.setTime(1, 23)
  return editor.untilIdle()
}

/** A timer for the patio, ready to be saved. */
async function openReady(who?: 'owner' | 'guest') {
  const garden = await openGarden(who)
  const editor = garden.openEditor()
  // A new timer has two actions, on and off, and neither has a time yet. Saving needs both.
  editor.setTime(0, 20)
  editor.setTime(1, 23)
  // Waits for the strip's calendar to be read, so that the test's first save doesn't run into the
  // reading.
  await editor.untilIdle()
  return { ...garden, editor }
}

test('a timer of a strip goes to its calendar and into the phone', async () => {
  const { editor, inCalendar, phone } = await openReady()
  expect(editor.view()).toMatchObject({
    canSave: true,
    problems: [],
    isTargetLocked: false,
    isOnlyKept: false,
  })
  // finished is awaited and not just save, as in the other tests that look at the result right
  // after it.
  await finished(editor.get().save())
  expect(editor.seen).toEqual({
    toasts: ['Schedule submitted to the cloud device'],
    errors: [],
    hasLeft: true,
  })
  expect(inCalendar()).toMatchObject([
    {
      name: 'Patio strip schedule',
      repeat: { type: 'daily' },
      transitions: [
        { time: { hour: 20 }, state: { power: 'on', brightness: 70 } },
        { state: { power: 'off' } },
      ],
    },
  ])
  // The phone's copy is tied to the calendar's entry in two ways: its id is that entry's id after
  // 'cloud:', and its binding holds the revision that the cloud gave.
  expect(phone.schedules).toMatchObject([
    { id: `cloud:${inCalendar()[0]?.id}`, deliveryBinding: { revision: 1 } },
  ])
})

test('whoever leaves while a schedule is saved hears which one failed', async () => {
  const { editor, phone } = await openReady()
  phone.isFull = true
  const saved = editor.get().save()
  // The visit ends while the save is under way. The error that follows names the schedule, since
  // its form may no longer be in sight, and the editor doesn't navigate for a visit that is over.
  editor.store.beginVisit()
  await finished(saved)
  expect(editor.seen).toEqual({
    toasts: [],
    errors: [`Patio strip schedule: ${tx('schedule.localSaveFailed')}`],
    hasLeft: false,
  })
})

test('a phone that couldn’t keep its copy gets it with the next press, and the cloud no second schedule', async () => {
  const { editor, inCalendar, phone } = await openReady()
  phone.isFull = true
  await finished(editor.get().save())
  expect(editor.seen).toMatchObject({ errors: [tx('schedule.localSaveFailed')], hasLeft: false })
  // The cloud took the schedule and just the phone's write failed. The base is therefore set
  // already, and the next press changes this schedule instead of creating another.
  expect(editor.get()).toMatchObject({ isBusy: false, base: { deliveryBinding: { revision: 1 } } })

  // After a change the same schedule is edited.
  editor.get().rename('Late')
  await finished(editor.get().save())
  phone.isFull = false
  await finished(editor.get().save())
  expect(editor.seen.hasLeft).toBe(true)
  // Revision 1 is the first save, 2 the renamed one that the phone still couldn't keep, and 3 the
  // press after that. toMatchObject also compares the length of an array, so a second schedule
  // would fail here.
  expect(inCalendar()).toMatchObject([{ name: 'Late', revision: 3 }])
  expect(phone.schedules).toMatchObject([{ name: 'Late', deliveryBinding: { revision: 3 } }])
})

test('after a lost answer there is one schedule, whatever the user changes before the next press', async () => {
  const { client, editor, inCalendar } = await openReady()
  const { calendarSchedules } = client.light
  const { list } = calendarSchedules
  const recover = loseAnswers(calendarSchedules)
  await finished(editor.get().save())
  // Now the cloud is out of reach altogether.
  calendarSchedules.list = async () => {
    // Without the list the editor can't find out whether its first request arrived.
    throw new CorvaneError('runtime_unavailable', 'offline')
  }
  await finished(editor.get().save())
  // One error for the lost answer and one for the press that couldn't reach the list. The second
  // press must also release the editor, or no third could follow.
  expect(editor.seen.errors).toHaveLength(2)
  expect(editor.get().isBusy).toBe(false)

  calendarSchedules.list = list
  recover()
  editor.get().rename('Second thought')
  await finished(editor.get().save())
  expect(editor.seen.hasLeft).toBe(true)
  // Revision 2 shows that the entry of the first press was found and changed. Creating blindly
  // would have left two entries.
  expect(inCalendar()).toMatchObject([{ name: 'Second thought', revision: 2 }])
})

test('a schedule whose answer got lost is on its card as it’s stored', async () => {
  const { client, editor, inCalendar, openEditor, phone } = await openReady()
  const recover = loseAnswers(client.light.calendarSchedules)
  await finished(editor.get().save())
  expect(inCalendar()).toHaveLength(1)
  // The save has already ended in an error when the phone gets its copy, so there is no promise to
  // await and the list is polled.
  await vi.waitFor(() => expect(phone.schedules).toHaveLength(1))

  const again = openEditor({ scheduleId: phone.schedules[0]?.id })
  again.get().rename('Late')
  await again.untilIdle()
  // Answers are still being lost here, as recover is called at the very end. The new name has to
  // reach the phone's copy even so.
  await finished(again.get().save())
  await vi.waitFor(() => expect(phone.schedules).toMatchObject([{ name: 'Late' }]))
  recover()
})

const red = { red: 255, green: 0, blue: 0, white: 0, coolWhite: 0, warmWhite: 0, yellow: 0 }

test.each(['lost its answer', 'somebody else has chosen, too'])(
  'nobody is asked about a look that %s',
  async (what) => {
    const { client, editor, inCalendar, openEditor, phone } = await openReady()
    await finished(editor.get().save())
    const scheduleId = phone.schedules[0]?.id
    const mine = openEditor({ scheduleId })
    const theirs = openEditor({ scheduleId })
    // Both editors start from the same revision and choose the same look, so whoever saves second
    // meets a change that equals its own.
    for (const one of [mine, theirs]) {
      await one.untilIdle()
      one.get().openTime(0)
      const action = one.get().editing?.action
      const effect = { kind: 'static-color', colorChannelMask: 7, color: red } as const
      const lightState = { mode: 'explicit', brightness: 40, effect } as const
      if (action) one.get().editAction({ ...action, lightState })
      one.get().commitAction()
    }
    // In the first case mine saves twice and loses the first answer. In the second theirs saves
    // first and gets its answer, which is why recover is called ahead of that save.
    const first = what === 'lost its answer' ? mine : theirs
    const recover = loseAnswers(client.light.calendarSchedules)
    if (first === theirs) recover()
    await finished(first.get().save())
    recover()
    mine.get().rename('Red')
    await finished(mine.get().save())
    // Both sides changed the look, but to the same value, so there is nothing to choose between.
    // The name was changed by one side only.
    expect(mine.questions).toEqual([])
    expect(mine.seen).toMatchObject({ hasLeft: true })
    expect(inCalendar()).toMatchObject([{ name: 'Red' }])
  },
)

test('a schedule whose first two saves got lost is there once after the third', async () => {
  const { client, editor, inCalendar } = await openReady()
  const recover = loseAnswers(client.light.calendarSchedules)
  await finished(editor.get().save())
  editor.get().rename('Second thought')
  // The first one is answered now, the change of it isn't.
  const { save } = client.light.calendarSchedules
  // save, taken just above, is the version that loses answers. After this call the client has the
  // real one again, which the next line keeps as answer.
  recover()
  const answer = client.light.calendarSchedules.save
  // A request without an id creates a schedule, and one with an id changes it. The repeated
  // creation is thus answered, while the change that follows it arrives but looks failed.
  client.light.calendarSchedules.save = (request) =>
    request.schedule.id === null ? answer(request) : save(request)
  await finished(editor.get().save())
  expect(editor.seen.hasLeft).toBe(false)
  recover()
  editor.get().rename('Third thought')
  await finished(editor.get().save())
  expect(editor.seen.hasLeft).toBe(true)
  // Three presses and two lost answers, yet one entry: each press went on with the schedule that
  // the earlier ones had stored.
  expect(inCalendar()).toMatchObject([{ name: 'Third thought' }])
})

test.each([
  { place: 'strip', target: patio },
  { place: 'controller', target: controllerScheduleSeed(box, '2') },
])('a change that never reached the $place is sent with the next press', async ({ target }) => {
  const { client, controllerSchedules, inCalendar, inController, openEditor, phone, store } =
    await openGarden()
  const creator = openEditor({ target })
  creator.setTime(0, 20)
  creator.setTime(1, 23)
  await creator.untilIdle()
  await finished(creator.get().save())
  // The garden lists what the phone holds, so the next editor can find the schedule by its id.
  store(phone.schedules)
  // A strip's schedule has a copy in the phone. A controller's has none there, so its id comes
  // from the controllers' store, where the newest is last.
  const scheduleId = phone.schedules[0]?.id ?? controllerSchedules.getState().schedules.at(-1)?.id
  const editor = openEditor({ scheduleId })
  await editor.untilIdle()
  editor.get().rename('Late')
  const lost = new CorvaneError('runtime_unavailable', 'lost')
  const api = target === patio ? client.light.calendarSchedules : client.controllerSchedules
  // Unlike loseAnswers this rejects without calling the real method, so nothing arrives. It holds
  // for one call; after that the spy passes requests on.
  vi.spyOn(api, 'save').mockRejectedValueOnce(lost)
  await finished(editor.get().save())
  expect(editor.seen.hasLeft).toBe(false)

  // Meanwhile the app has read the schedules by itself.
  await finished(controllerSchedules.getState().refresh())
  // The refresh brought back the old name, since the change never arrived. The editor must not
  // take that as a reason to drop or merge away the user's 'Late'.
  await finished(editor.get().save())
  expect(editor.seen.hasLeft).toBe(true)
  expect((target === patio ? inCalendar() : inController()).at(-1)).toMatchObject({ name: 'Late' })
})

test.each([
  { way: 'from a strip to a controller', from: patioStrip, to: controllerId },
  { way: 'from a controller to a strip', from: controllerId, to: patioStrip },
])('after a lost answer a schedule can still move $way', async ({ from, to }) => {
  const { client, inCalendar, inController, openEditor } = await openGarden()
  // Numbers for both places in one object, compared with those from before, because the seeded
  // controller may have schedules of its own.
  const count = () => ({ [patioStrip]: inCalendar().length, [controllerId]: inController().length })
  const before = count()
  const editor = openEditor()
  await aimAt(editor, from)
  const recover = loseAnswers(
    from === patioStrip ? client.light.calendarSchedules : client.controllerSchedules,
  )
  await finished(editor.get().save())
  // The editor saw an error, but the schedule is there: one more at the first place.
  expect(count()).toEqual({ ...before, [from]: (before[from] ?? 0) + 1 })

  recover()
  await aimAt(editor, to)
  await finished(editor.get().save())
  expect(editor.seen.hasLeft).toBe(true)
  // The first place is back at its old number and the second has one more. What was stored without
  // an answer has been taken back and isn't left to run beside the moved one.
  expect(count()).toEqual({ ...before, [to]: (before[to] ?? 0) + 1 })
})

test.each([
  { what: 'a new time', goes: false },
  { what: 'another device', goes: true },
])('after a lost answer $what leaves somebody else’s schedule of the same name alone', async ({ goes }) => {
  const { client, inCalendar, inController, openEditor } = await openGarden()
  const editor = openEditor()
  await aimAt(editor, controllerId)
  const { controllerSchedules } = client
  const { save } = controllerSchedules
  // Stores a schedule like the user's under another request id and at half past, then fails. The
  // controller now holds 20:30 and 23:30 where the draft says 20:00 and 23:00: the same name, but
  // not what this editor sent.
  controllerSchedules.save = async (request) => {
    const { schedule } = request
    const transitions = schedule.transitions.map((step) => ({ ...step, time: { ...step.time, minute: 30 } }))
    await save({ ...request, requestId: crypto.randomUUID(), schedule: { ...schedule, transitions } })
    throw new CorvaneError('runtime_unavailable', 'lost')
  }
  await finished(editor.get().save())
  controllerSchedules.save = save
  const theirs = inController().at(-1)

  // Both ways make the editor settle what became of its first request. Matching by name alone
  // would change or remove the other person's schedule.
  if (goes) await aimAt(editor, patioStrip)
  else editor.setTime(1, 22)
  await finished(editor.get().save())
  expect(editor.seen.hasLeft).toBe(true)
  expect(inController()).toContainEqual(theirs)
  // After a move only theirs is left under that name. With a new time, theirs and the user's own
  // stand side by side, which makes two.
  expect(inController().filter(({ name }) => name === theirs?.name)).toHaveLength(goes ? 1 : 2)
  expect(inCalendar()).toHaveLength(goes ? 1 : 0)
})

test('a schedule that couldn’t be taken back from a strip is taken back with the next press', async () => {
  const { client, inCalendar, inController, openEditor } = await openGarden()
  const before = inController().length
  const editor = openEditor()
  await aimAt(editor, patioStrip)
  const { calendarSchedules } = client.light
  const recover = loseAnswers(calendarSchedules)
  await finished(editor.get().save())
  recover()
  await aimAt(editor, controllerId)
  // Taking the schedule back from the strip fails once, before the cloud hears of it.
  vi.spyOn(calendarSchedules, 'remove').mockRejectedValueOnce(new CorvaneError('runtime_unavailable', 'lost'))
  await finished(editor.get().save())
  // The strip still has its entry and the controller has nothing new: the old place has to be
  // cleared before the new one is written, or the schedule would run in both.
  expect([inCalendar().length, inController().length]).toEqual([1, before])

  await finished(editor.get().save())
  expect(editor.seen.hasLeft).toBe(true)
  expect([inCalendar().length, inController().length]).toEqual([0, before + 1])
})

test('what a controller turned down after all can go to a strip', async () => {
  const { client, inCalendar, openEditor } = await openGarden()
  const editor = openEditor()
  await aimAt(editor, controllerId)
  // Replaces save for the rest of the test, so nothing gets through to the controller and each
  // call chooses the failure it ends with.
  const failWith = (failure: CorvaneError) => {
    client.controllerSchedules.save = () => Promise.reject(failure)
    return finished(editor.get().save())
  }
  await failWith(new CorvaneError('runtime_unavailable', 'lost'))
  // After a lost answer nobody knows whether the controller has the schedule, and the view says so
  // until another request settles it.
  expect(editor.view().controller?.isUncertain).toBe(true)
  await aimAt(editor, patioStrip)
  // The controller now gives a definite refusal. That proves that nothing is stored there, so the
  // schedule may go to the strip in the same press.
  await failWith(new CorvaneError('conflict', 'full', { status: 409 }))
  // The single error is from the lost answer. The refusal serves as the missing answer and isn't
  // reported as a failure of its own.
  expect(editor.seen).toMatchObject({ errors: [expect.anything()], hasLeft: true })
  expect(inCalendar()).toHaveLength(1)
})

test('who has left the screen hears of failures only, and who has left the garden of nothing', async () => {
  const { client, editor, enterYard, phone } = await openReady()
  const saving = editor.get().save()
  // Ends the visit while the request is on its way.
  editor.store.beginVisit()
  await finished(saving)
  expect(editor.seen).toEqual({ toasts: [], errors: [], hasLeft: false })
  // The result is taken in although nobody watches: the base is set, so the rename further down
  // changes this schedule and doesn't create a second.
  expect(editor.get()).toMatchObject({ isBusy: false, base: { deliveryBinding: { revision: 1 } } })
  expect(phone.schedules).toHaveLength(1)

  client.light.calendarSchedules.save = async () => {
    throw new CorvaneError('runtime_unavailable', 'offline')
  }
  editor.get().rename('Other')
  const failing = editor.get().save()
  editor.store.beginVisit()
  await finished(failing)
  expect(editor.seen.errors).toHaveLength(1)

  editor.get().rename('Another')
  const leaving = editor.get().save()
  enterYard({ id: 'elsewhere' })
  await finished(leaving)
  // Still one error, the one from before. A failure that belongs to a garden the user has left is
  // not shown in the next one, but the editor is released all the same.
  expect(editor.seen.errors).toHaveLength(1)
  expect(editor.get().isBusy).toBe(false)
})

test('only what differs from the stored schedule is unsaved work', async () => {
  const { editor: first, openEditor, phone, store } = await openReady()
  await finished(first.get().save())
  expect(hasUnsavedWork(first.get())).toBe(false)
  store(phone.schedules)
  const editor = openEditor({ scheduleId: phone.schedules[0]?.id })
  const isUnsaved = () => hasUnsavedWork(editor.get())
  editor.get().openTime(0)
  // Opening a time and committing it unchanged must not count as work.
  editor.get().commitAction()
  expect(isUnsaved()).toBe(false)
  editor.setTime(0, 21)
  expect(isUnsaved()).toBe(true)
  editor.setTime(0, 20)
  // At 21:00 the draft differed from the stored one, and at 20:00 it is equal again. What counts
  // is the content, not whether something was ever edited.
  expect(isUnsaved()).toBe(false)
})

test('what a controller has stored after all is no longer what the draft began with', async () => {
  const { client, controllerSchedules, openEditor } = await openGarden()
  const create = openEditor({ target: controllerScheduleSeed(box, '2') })
  create.setTime(0, 20)
  create.setTime(1, 23)
  await finished(create.get().save())
  const stored = controllerSchedules.getState().schedules.at(-1)
  const editor = openEditor({ scheduleId: stored?.id })
  editor.get().rename('Night')
  // 'Night' reaches the controller, but the editor doesn't hear of it and keeps the old schedule
  // as its base.
  const recover = loseAnswers(client.controllerSchedules)
  await finished(editor.get().save())
  recover()

  editor.get().rename(stored?.name ?? '')
  // The draft has the old name again and equals that old base, so at this point nothing seems
  // unsaved.
  expect(hasUnsavedWork(editor.get())).toBe(false)
  await finished(editor.get().retryController())
  // The retry learns that 'Night' was stored and makes it the base. The draft hasn't moved, yet it
  // now differs from what is stored.
  expect(editor.get().base?.name).toBe('Night')
  expect(hasUnsavedWork(editor.get())).toBe(true)
})

test('a stored schedule takes the place of an untouched draft, never of one that the user began', async () => {
  const { editor, openEditor, phone, store } = await openReady()
  await finished(editor.get().save())
  const [stored] = phone.schedules
  if (!stored) throw new Error('nothing stored')
  // Empties the garden's list, so both editors look for an id that isn't there yet and begin with
  // a new draft for the target.
  store([])
  const request = { scheduleId: stored.id, target: patio }
  const [waiting, begun] = [openEditor(request), openEditor(request)]
  begun.get().rename('Mine')
  store([stored])
  // The untouched editor takes over the stored schedule when it arrives, and with it the rule that
  // a stored schedule's target is locked.
  expect(waiting.get()).toMatchObject({ base: stored, draft: { name: 'Patio strip schedule' } })
  expect(waiting.view().isTargetLocked).toBe(true)
  // The renamed draft stays, without a base. Replacing it would have thrown away what the user had
  // typed.
  expect(begun.get()).toMatchObject({ base: null, draft: { name: 'Mine' } })
})

test.each([
  { place: 'strip', target: patio },
  { place: 'controller', target: controllerScheduleSeed(box, '2') },
])('what two people change of a schedule of a $place comes together', async ({ target }) => {
  const { controllerSchedules, inCalendar, inController, openEditor, phone, store } = await openGarden()
  const creator = openEditor({ target })
  creator.setTime(0, 20)
  creator.setTime(1, 23)
  await creator.untilIdle()
  await finished(creator.get().save())
  store(phone.schedules)
  const scheduleId = phone.schedules[0]?.id ?? controllerSchedules.getState().schedules.at(-1)?.id
  const inCloud = () => (target === patio ? inCalendar() : inController()).at(-1)

  const [other, mine, late] = [1, 2, 3].map(() => openEditor({ scheduleId }))
  if (!other || !mine || !late) throw new Error('no editors')
  // All three are read before anyone saves, so they start from the same version and the later two
  // really meet a change.
  for (const editor of [other, mine, late]) await editor.untilIdle()
  mine.setTime(1, 22)
  late.get().rename('Late')
  late.setTime(0, 19)
  other.get().rename('First')
  await finished(other.get().save())

  await finished(mine.get().save())
  expect(mine.seen).toMatchObject({ errors: [], hasLeft: true })
  expect(mine.questions).toEqual([])
  // The changes don't touch each other: the name comes from the first editor and 22:00 from this
  // one, so they are joined without a question.
  expect(inCloud()).toMatchObject({ name: 'First', transitions: [{}, { time: { hour: 22 } }] })

  // The first time the user closes the question.
  await finished(late.get().save())
  // Just the name was changed on both sides. The new 19:00 isn't asked about, because nobody else
  // moved that action.
  expect(late.questions).toEqual([[{ title: 'Name', mine: 'Late', theirs: 'First' }]])
  expect(late.seen).toMatchObject({ errors: [], hasLeft: false })
  // A closed question sends nothing, not even the parts that weren't in dispute.
  expect(inCloud()).toMatchObject({ name: 'First' })
  // One choice for each matter in the question, in the same order. Here there is just the name.
  late.answers.push(['mine'])
  await finished(late.get().save())
  expect(late.seen).toMatchObject({ errors: [], hasLeft: true })
  // All three editors' work meets here: the name and 19:00 from this one, and 22:00 from the save
  // before it.
  expect(inCloud()).toMatchObject({
    name: 'Late',
    transitions: [{ time: { hour: 19 } }, { time: { hour: 22 } }],
  })
})

test('a schedule that somebody else has deleted is there again with the next press', async () => {
  const { editor: first, inCalendar, openEditor, phone, store } = await openReady()
  await finished(first.get().save())
  store(phone.schedules)
  const editor = openEditor({ scheduleId: phone.schedules[0]?.id })
  await editor.untilIdle()
  editor.get().rename('Mine')
  // Deletes in the backend while the phone still has its copy and the editor its draft.
  inCalendar().length = 0
  await finished(editor.get().save())
  expect(editor.seen).toMatchObject({ errors: [tx('feedback.deletedMeanwhile')], hasLeft: false })
  // The first press tells the user and clears the phone's copy, but creates nothing. The draft
  // stays, so a second press can store it as a new schedule.
  expect(phone.schedules).toEqual([])
  await finished(editor.get().save())
  expect(inCalendar()).toMatchObject([{ name: 'Mine' }])
})

test('deleting empties the calendar and the phone, also in two attempts', async () => {
  const { editor: first, inCalendar, openEditor, phone, store } = await openReady()
  await finished(first.get().save())
  store(phone.schedules)
  const editor = openEditor({ scheduleId: phone.schedules[0]?.id })
  phone.isFull = true
  editor.get().askToRemove()
  editor.press(1)
  await editor.untilIdle()
  // The calendar is emptied first and the phone's write then fails, so its copy remains. The
  // editor must be free again for the second attempt.
  expect([inCalendar().length, phone.schedules.length, editor.get().isBusy]).toEqual([0, 1, false])
  phone.isFull = false
  editor.get().askToRemove()
  // The second attempt opens a dialog of its own, and press goes to that latest one. The calendar
  // has nothing left to remove by now, which must not stop the phone's part.
  editor.press(1)
  await editor.untilIdle()
  expect(phone.schedules).toEqual([])
  expect(editor.seen.toasts.at(-1)).toBe('Schedule deleted')
})

test('what another member has deleted can be deleted here too', async () => {
  const { editor: first, inCalendar, openEditor, phone, store } = await openReady()
  await finished(first.get().save())
  store(phone.schedules)
  const editor = openEditor({ scheduleId: phone.schedules[0]?.id })
  // Gone from the cloud before the user asks. The wish is fulfilled already, so it is told as a
  // deletion and not as an error.
  inCalendar().length = 0
  editor.get().askToRemove()
  editor.press(1)
  await editor.untilIdle()
  expect(editor.seen).toMatchObject({ errors: [], toasts: ['Schedule deleted'], hasLeft: true })
  expect(phone.schedules).toEqual([])
})

test.each([
  { place: 'strip', target: patio },
  { place: 'controller', target: controllerScheduleSeed(box, '2') },
])('what somebody else has changed on a $place is deleted after another question', async ({ target }) => {
  const { controllerSchedules, inCalendar, inController, openEditor, phone, store } = await openGarden()
  // Names from both places, so the same checks serve a strip and a controller.
  const names = () => [...inCalendar(), ...inController()].map(({ name }) => name)
  const before = names()
  const creator = openEditor({ target })
  creator.setTime(0, 20)
  creator.setTime(1, 23)
  await creator.untilIdle()
  await finished(creator.get().save())
  store(phone.schedules)
  const scheduleId = phone.schedules[0]?.id ?? controllerSchedules.getState().schedules.at(-1)?.id
  const [other, mine] = [openEditor({ scheduleId }), openEditor({ scheduleId })]
  for (const editor of [other, mine]) await editor.untilIdle()
  // Whoever works on the draft keeps what it was made from.
  mine.get().rename('Mine')
  other.get().rename('Theirs')
  await finished(other.get().save())

  mine.get().askToRemove()
  mine.press(1)
  await mine.untilIdle()
  expect(mine.seen).toMatchObject({ errors: [], hasLeft: false })
  // The first question is the usual one. The second comes because the cloud's version is no longer
  // the one this draft was made from, and it names what would be lost.
  expect(mine.dialogs).toHaveLength(2)
  expect(mine.dialogs[1]?.message).toContain('“Theirs”')
  // Until the second question is answered, nothing is deleted.
  expect(names()).toContain('Theirs')
  mine.press(1)
  await mine.untilIdle()
  expect(mine.seen).toMatchObject({ errors: [], hasLeft: true })
  expect(names()).toEqual(before)
})

test('who has left before that question is asked all the same', async () => {
  const { editor: first, inCalendar, openEditor, phone, store } = await openReady()
  await finished(first.get().save())
  store(phone.schedules)
  const scheduleId = phone.schedules[0]?.id
  const [other, mine] = [openEditor({ scheduleId }), openEditor({ scheduleId })]
  for (const editor of [other, mine]) await editor.untilIdle()
  mine.get().rename('Mine')
  other.get().rename('Theirs')
  await finished(other.get().save())

  mine.get().askToRemove()
  mine.press(1)
  // The visit ends after the first question was answered and before the cloud's newer version is
  // noticed. The second question must still come, or the user would believe the schedule gone.
  mine.store.beginVisit()
  await mine.untilIdle()
  expect(inCalendar()).toMatchObject([{ name: 'Theirs' }])
  expect(mine.dialogs[1]?.message).toContain('“Theirs”')
})

test('a deletion whose answer was lost is told as what it is', async () => {
  const { client, editor: first, inCalendar, openEditor, phone, store } = await openReady()
  await finished(first.get().save())
  store(phone.schedules)
  const editor = openEditor({ scheduleId: phone.schedules[0]?.id })
  const { calendarSchedules } = client.light
  const { remove } = calendarSchedules
  // The removal is carried out and then looks failed, like the saves under loseAnswers.
  calendarSchedules.remove = async (request) => {
    await remove(request)
    throw new CorvaneError('runtime_unavailable', 'lost')
  }
  editor.get().askToRemove()
  editor.press(1)
  await editor.untilIdle()
  // No error is shown: the schedule turns out to be gone, and that is what the user is told.
  expect(editor.seen).toMatchObject({ errors: [], toasts: ['Schedule deleted'] })
  expect([inCalendar(), phone.schedules]).toEqual([[], []])
})

test('what is missing is told, one thing after the other', async () => {
  const { openEditor } = await openGarden()
  // A request without a target gives an empty editor, and the target is the first thing to be
  // asked for.
  expect(whyNotSave(openEditor({}).view())).toBe('Start by choosing a target')

  const editor = openEditor()
  await editor.untilIdle()
  editor.get().rename(' ')
  // A name made of a space counts as missing. It is mentioned before the times, which are missing
  // here as well.
  expect(whyNotSave(editor.view())).toBe('Still missing: Name')
  editor.get().rename('Evening')
  editor.setTime(0, 20)
  // The first action has its 20:00 now, so this is about the second one.
  expect(whyNotSave(editor.view())).toBe("Set the action's time")
  editor.setTime(1, 23)
  expect(whyNotSave(editor.view())).toBeNull()
})

test('a controller whose schedules couldn’t be read isn’t said to be loading them', async () => {
  const { openEditor } = await openGarden()
  const editor = openEditor({ target: controllerScheduleSeed(box, '2') })
  editor.setTime(0, 20)
  editor.setTime(1, 23)
  // The controller is taken out of a complete view, so the copies below differ from it in nothing
  // but the state of the reading.
  const { controller, ...view } = editor.view()
  // Without a snapshot the error decides: null means that the reading is still under way, and a
  // text means that it failed.
  const reasonAfter = (error: string | null) =>
    whyNotSave({
      ...view,
      canSave: false,
      controller: controller && { ...controller, snapshot: null, error },
    })
  expect(reasonAfter(null)).toBe(tx('mcl.scheduleLoading'))
  expect(reasonAfter('timeout')).toBe(tx('mcl.scheduleReadFailed'))
})

test('whoever saves for a strip that somebody else has removed hears that it’s gone', async () => {
  const { editor, removeDevice } = await openReady()
  // The editor has been opened and its calendar read, so it is the save that meets the missing
  // binding.
  removeDevice(patioStrip)
  await finished(editor.get().save())
  expect(editor.seen).toMatchObject({ errors: ['“Patio strip” is no longer in this garden'], hasLeft: false })
})

test('a strip that the cloud doesn’t know can’t have schedules', async () => {
  const { openEditor } = await openGarden()
  const editor = openEditor({
    target: lightDetailScheduleSeed({ id: 'unbound', displayName: 'Shed', model: 'M' }),
  })
  editor.setTime(0, 20)
  editor.setTime(1, 23)
  await editor.untilIdle()
  // The draft itself has no problem. Saving is barred by the calendar, whose reading failed, and
  // untilIdle counts that as an end.
  expect(editor.view()).toMatchObject({ calendarObstacle: 'failed', canSave: false, problems: [] })
})

test('a guest looks and saves nothing', async () => {
  const { editor } = await openReady('guest')
  expect(editor.view()).toMatchObject({ canSave: false, mayControl: false })
  // The reason given is the account, not something that the guest could fill in.
  expect(whyNotSave(editor.view())).toBe('This account can view schedules only')
})

test('a controller’s output is switched by the clock, and a lost answer makes no second schedule', async () => {
  const { client, inController, openEditor } = await openGarden()
  const before = inController().length
  const editor = openEditor({ target: controllerScheduleSeed(box, '2') })
  editor.setTime(0, 20)
  // The same time is fine here: the outputs may differ.
  editor.setTime(1, 20)
  // Both actions are for output 2 at 20:00, one on and one off, and the result would be left to
  // chance.
  expect(editor.view()).toMatchObject({ canSave: false, zoneClash: { outputId: '2', time: '20:00' } })
  expect(whyNotSave(editor.view())).toContain('would turn on and off at 20:00')
  editor.get().openAction(1)
  // The second action begins with ['2']. Adding 3 and dropping 2 leaves ['3'], and the last call
  // would leave no output at all, so it changes nothing.
  editor.get().toggleOutput('3')
  editor.get().toggleOutput('2')
  editor.get().toggleOutput('3')
  expect(editor.get().editing?.action.outputIds).toEqual(['3'])
  editor.get().commitAction()
  expect(editor.view()).toMatchObject({
    ...{ canSave: true, isOnlyKept: false },
    controller: { outputIds: ['2'], hasRoom: true },
  })

  const recover = loseAnswers(client.controllerSchedules)
  await finished(editor.get().save())
  recover()
  expect(editor.view().controller?.isUncertain).toBe(true)

  // What was sent is found again, and the newer draft is saved into it.
  editor.get().rename('Second thought')
  await finished(editor.get().save())
  expect(editor.seen).toMatchObject({ toasts: ['Schedule submitted to the cloud device'], hasLeft: true })
  // slice(before) skips the seeded schedules. One entry remains, with the second name: the lost
  // request was found and changed, not repeated.
  expect(inController().slice(before)).toMatchObject([
    { name: 'Second thought', transitions: [{ outputIds: ['2'] }, { outputIds: ['3'] }] },
  ])
})

test('a controller that owes an answer for a switch takes a changed schedule all the same', async () => {
  const { client, controllerSchedules, inController, openEditor } = await openGarden()
  const create = openEditor({ target: controllerScheduleSeed(box, '2') })
  create.setTime(0, 20)
  create.setTime(1, 23)
  await finished(create.get().save())
  const stored = controllerSchedules.getState().schedules.at(-1)
  if (!stored) throw new Error('nothing stored')

  const lost = new CorvaneError('runtime_unavailable', 'lost')
  // The switch is rejected without reaching the cloud, so the store is left with a request whose
  // outcome it doesn't know.
  vi.spyOn(client.controllerSchedules, 'setEnabled').mockRejectedValueOnce(lost)
  await expect(finished(controllerSchedules.getState().setEnabled(stored, false))).rejects.toThrow('lost')

  const editor = openEditor({ scheduleId: stored.id })
  editor.get().rename('Late')
  await finished(editor.get().save())
  expect(editor.seen.hasLeft).toBe(true)
  // Still enabled, because the switch never arrived and saving a new name doesn't bring it along.
  expect(inController().at(-1)).toMatchObject({ name: 'Late', enabled: true })
})

test('another action is for the zones of the others', async () => {
  const { openEditor } = await openGarden()
  const editor = openEditor({ target: controllerScheduleSeed(box) })
  // A seed without an output stands for all of them, so toggling 2 takes it away and leaves 1 and
  // 3.
  for (const index of [0, 1]) {
    editor.get().openAction(index)
    editor.get().toggleOutput('2')
    editor.get().commitAction()
  }
  editor.get().addAction()
  // newAction joins the outputs that the other actions name, here ['1', '3'] twice, into one
  // sorted list without repeats.
  expect(editor.get().draft?.actions.map(({ outputIds }) => outputIds)).toEqual([
    ['1', '3'],
    ['1', '3'],
    ['1', '3'],
  ])
})

test('what not even the phone could keep is unsaved work', async () => {
  const { garden, openEditor, phone } = await openGarden()
  const [contact] = garden.getState().activeYard.channels
  // The fields that make the picker offer this channel with the 'timed-run' template, which is
  // looked for below.
  const fountain = { ...contact, configured: true, type: '喷泉', automationAllowed: true } as YardChannel
  garden.setState(({ activeYard }) => ({ activeYard: { ...activeYard, channels: [fountain] } }))
  const editor = openEditor()
  const option = editor.view().options.find(({ seed }) => seed.template === 'timed-run')
  if (!option) throw new Error('no fountain')
  editor.get().chooseTarget(option)
  editor.press(1)
  editor.setTime(0, 6)
  phone.isFull = true
  await finished(editor.get().save())
  expect(editor.seen).toMatchObject({ errors: [tx('schedule.localSaveFailed')], hasLeft: false })
  // No cloud holds this schedule, so with the phone's write failed it is stored nowhere. The base
  // stays null, unlike for a strip, and leaving would lose the work.
  expect([editor.get().base, hasUnsavedWork(editor.get())]).toEqual([null, true])
  phone.isFull = false
  await finished(editor.get().save())
  expect(editor.seen.hasLeft).toBe(true)
  expect(phone.schedules).toHaveLength(1)
})

describe('a schedule that only the phone kept leaves it', () => {
  async function openKept() {
    const garden = await openGarden()
    // Without a delivery binding the schedule has no counterpart in the cloud.
    const here = scheduleOf('gone', 'Evening', { deliveryBinding: undefined })
    garden.phone.schedules = [here]
    garden.store([here])
    return { ...garden, editor: garden.openEditor({ scheduleId: here.id }) }
  }

  test('for a strip', async () => {
    const { editor, phone } = await openKept()
    await aimAt(editor, patioStrip)
    await finished(editor.get().save())
    expect(editor.seen.hasLeft).toBe(true)
    // One entry: the copy of the strip's schedule has taken the place of the kept one and doesn't
    // stand beside it.
    expect(phone.schedules).toMatchObject([{ target: { id: patioStrip } }])
  })

  test('for a controller whose answer was lost', async () => {
    const { client, editor, phone } = await openKept()
    await aimAt(editor, controllerId)
    const recover = loseAnswers(client.controllerSchedules)
    await finished(editor.get().save())
    recover()
    await finished(editor.get().save())
    expect(editor.seen.hasLeft).toBe(true)
    // A controller's schedule leaves no copy in the phone. The kept one has to go once the second
    // press has settled that the controller has its own.
    expect(phone.schedules).toEqual([])
  })

  test('once the phone can write again', async () => {
    const { editor, inCalendar, phone } = await openKept()
    await aimAt(editor, patioStrip)
    phone.isFull = true
    await finished(editor.get().save())
    expect(editor.seen.hasLeft).toBe(false)
    phone.isFull = false
    await finished(editor.get().save())
    expect(editor.seen.hasLeft).toBe(true)
    // One in each place. The second press neither adds another to the calendar nor leaves the kept
    // schedule next to the new copy.
    expect([inCalendar().length, phone.schedules.length]).toEqual([1, 1])
  })
})

test('a fountain’s run and a long name are brought within their limits', async () => {
  const { garden, openEditor } = await openGarden()
  const [contact] = garden.getState().activeYard.channels
  const fountain = { ...contact, name: 'F'.repeat(30), configured: true, type: '喷泉', timeoutMinutes: 60 }
  garden.setState(({ activeYard }) => ({
    activeYard: { ...activeYard, channels: [{ ...fountain, automationAllowed: true } as YardChannel] },
  }))
  const editor = openEditor({ kind: 'fixed-time' })
  const option = editor.view().options.find(({ seed }) => seed.template === 'timed-run')
  if (!option) throw new Error('no fountain')
  editor.get().openTargets()
  editor.get().chooseTarget(option)
  editor.setTime(0, 6)
  // The timeout is 60 minutes, but the run starts with 600 seconds, which is ten. The name was
  // given before the target was chosen and stays.
  expect(editor.get().draft).toMatchObject({ name: 'New schedule', actions: [{ durationSeconds: 600 }] })
  expect(editor.view()).toMatchObject({ canSave: true, problems: [], isOnlyKept: true })
  editor.get().rename(`🌷${'x'.repeat(40)}`)
  // Counted by code points: the tulip and 40 letters are 41, cut to 32. The length of the string
  // would count the tulip as two and could hide a cut through its middle.
  expect(Array.from(editor.get().draft?.name ?? '')).toHaveLength(32)

  const opened = openEditor({ target: option.seed })
  // With ' schedule' behind it, as for the patio strip, the name would have 39 characters and
  // break the limit of 32, so the channel's name stands alone.
  expect(opened.get().draft).toMatchObject({ name: 'F'.repeat(30), actions: [{ durationSeconds: 600 }] })
})

test('a new target asks before the repeat rule or the actions go', async () => {
  const { openEditor } = await openGarden()
  const editor = openEditor()
  const choose = (key: string) => {
    const option = editor.view().options.find((candidate) => candidate.key === key)
    if (!option) throw new Error(`${key} is not offered`)
    editor.get().openTargets()
    editor.get().chooseTarget(option)
  }
  editor.get().setRepeat({ kind: 'date-range', startDate: '2030-01-01', endDate: '2030-01-02' })
  editor.setTime(0, 20)
  const fence = `device:${seeded.stripIds[1]}`
  choose(fence)
  // The second strip can do the same as the first. The date range and the 20:00 carry over,
  // nothing is lost, and so nothing is asked.
  expect(editor.dialogs).toEqual([])
  expect(editor.get()).toMatchObject({ pages: [], draft: { actions: [{ time: at(20) }, { time: null }] } })

  choose(`device:${controllerId}`)
  // A controller takes neither the date range nor the strip's actions. Both losses are told in one
  // question, on separate lines.
  expect(editor.dialogs).toMatchObject([
    { title: 'Change repeat rule', message: expect.stringContaining('\n') },
  ])
  // Until the answer the picker stays open and the draft is still the one for the fence strip.
  expect(editor.get()).toMatchObject({ pages: ['target'], draft: { targetName: 'Fence strip' } })
  editor.press(1)
  // After the yes the rule falls back to daily, and the actions are new ones without times.
  expect(editor.get()).toMatchObject({
    pages: [],
    draft: {
      target: { id: controllerId },
      repeatRule: { kind: 'daily' },
      actions: [{ time: null }, { time: null }],
    },
  })
  // The fallback is there for the type alone: without a draft the key would be the patio's, and
  // the comparison would fail.
  expect(scheduleTargetKey(editor.get().draft?.target ?? patio.ref)).toBe(`device:${controllerId}`)
})

test('all actions of a solar schedule share its trigger', async () => {
  const { editor: _, openEditor } = await openReady()
  const editor = openEditor({ kind: 'solar', target: patio })
  editor.get().setSolarTime({ kind: 'solar', event: 'sunrise', offsetMinutes: -15 })
  // A solar schedule starts with a single action, which switches on. The trigger is written into
  // the actions themselves, here 15 minutes before sunrise.
  expect(editor.get().draft?.actions).toMatchObject([{ kind: 'power-on', time: { offsetMinutes: -15 } }])
  editor.get().setRepeat({ kind: 'date-range', startDate: '2030-01-01', endDate: '2030-01-02' })
  await editor.untilIdle()
  // Each of the two is allowed by itself, but a strip's calendar doesn't take a solar time
  // together with a date range.
  expect(editor.view()).toMatchObject({ calendarObstacle: 'solar-date-range', canSave: false })
  expect(editor.view().options.some(({ seed }) => seed.template === 'controller-power')).toBe(false)
})

test('a look is edited on a copy, over the action’s page or straight from its row', async () => {
  const { openEditor } = await openGarden()
  const editor = openEditor()
  editor.get().openLight(0)
  const state = editor.get().lightState
  expect(state).toMatchObject({ mode: 'explicit', brightness: 70 })
  if (state?.mode !== 'explicit') throw new Error('no look')
  editor.get().editLight({ ...state, brightness: 20 })
  editor.get().closePage()
  // Closing with a changed look asks first. The page and the look of 20 stay until the answer.
  expect(editor.get()).toMatchObject({ pages: ['effect'], lightState: { brightness: 20 } })
  editor.press(discard)
  expect(editor.get().pages).toEqual([])
  expect(editor.get().draft?.actions[0]?.lightState).toMatchObject({ brightness: 70 })
  editor.get().openLight(0)
  editor.get().closePage()
  expect([editor.get().pages, hasUnsavedWork(editor.get())]).toEqual([[], false])
  // Still the one dialog from before: a look that wasn't changed closes without a question.
  expect(editor.dialogs).toHaveLength(1)

  editor.get().openAction(0)
  const { action } = editor.get().editing ?? {}
  if (!action) throw new Error('no action')
  // The action is handed over along with the look, so that changes made on the action's page
  // aren't lost on the way to the light page.
  editor.get().openLightOfAction(action, { ...state, brightness: 30 })
  editor.get().commitLight()
  expect(editor.get()).toMatchObject({
    pages: ['action'],
    editing: { action: { lightState: { brightness: 30 } } },
  })
  // Committing the look goes one step back, into the action being edited. The draft keeps its 70
  // until that action is committed too.
  expect(editor.get().draft?.actions[0]?.lightState).toMatchObject({ brightness: 70 })
  editor.get().commitAction()
  expect(editor.get()).toMatchObject({ pages: [], editing: null })
  expect(hasUnsavedWork(editor.get())).toBe(true)
  expect(editor.get().draft?.actions[0]?.lightState).toMatchObject({ brightness: 30 })

  // Two actions at once would leave the strip to chance.
  editor.setTime(1, 7)
  editor.setTime(0, 7)
  // Action 1 is at 7:00 already, so action 0 is refused the same time. The sheet stays open for
  // another choice.
  expect(editor.seen.toasts).toEqual([tx('schedule.duplicateActionTime')])
  expect(editor.get().isTimeOpen).toBe(true)
})
