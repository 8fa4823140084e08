/*
 * Checks how a program gets from the phone to a simulated controller, and what the phone believes
 * afterwards. previewGarden builds a connected garden with one unsent draft, the sync port and a
 * preview screen on top. The tests then press sync while they set faults on the controller, swap
 * methods of the port, or edit the draft at a chosen moment. What counts is compared in three
 * places: the program on the controller, the row in the repository, and the error or notice that
 * the user gets. Some tests skip the screen and call the sync functions directly.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { DeviceRuntimeState } from '../../../device-hub'
import { createDefaultSettingsSnapshot, DEVICE_CAPABILITIES, TidroRepository } from '../../../irrigation'
import { wateringProgram } from '../../../irrigation/model/programs/program.fixture'
import { encodeProgram } from '../../../irrigation/protocol'
import { appState } from '../../../platform/app-state.node'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'
import { createProgramPreview } from './program-preview'
import { createProgramSyncPort, loadProgramSyncState, syncLatestProgram } from './program-sync'
import { learnRunningProgram } from './running-program'

/**
 * Ten minutes each for zones 1 and 2. The tests spread this object to make variants, so whatever
 * they don't name stays equal to the saved draft.
 */
const program = wateringProgram({ slot: 2, tag: 'B', siteDurationsSeconds: { 1: 600, 2: 600 } })

/** Program B waits on the phone; the controller is connected. */
async function previewGarden() {
  const { controller, database, openApp, radio } = await hubGarden()
  const repository = new TidroRepository(async () => database)
  const app = await openApp()
  const { id: deviceId } = await app.addController()
  await repository.ensureDevice(deviceId, 4)
  await repository.saveProgramDraft(deviceId, program)

  // Tests replace methods on this very object. That works because syncLatestProgram looks up
  // port.execute only when it is about to write.
  const port = createProgramSyncPort({
    hub: { getState: app.get, subscribe: app.subscribe },
    account: app.account,
    runtime: createStore<Pick<DeviceRuntimeState, 'sessions'>>()(() => ({ sessions: new Map() })),
    repository,
  })
  const notices: string[] = []
  // An object rather than a plain boolean, so that a test can change the answer after the screen
  // has been built.
  const place = { isLookedAt: true }
  const goBack = vi.fn()
  const screen = createProgramPreview({
    ...{ deviceId, slot: 2, port, goBack },
    // The session is looked up for each question. Once it is no longer ready, learnRunningProgram
    // falls back on what the repository holds.
    learnRunning: (how) =>
      learnRunningProgram(app.get().getTidroSession(deviceId), repository, deviceId, how),
    connect: () => app.get().connectDevice(deviceId),
    keepLink: () => app.get().needLink(deviceId, 'press'),
    notify: (text) => void notices.push(text),
    isLookedAt: () => place.isLookedAt,
    yardId: () => app.account.getState().activeYard?.id ?? null,
  })
  await finished(screen.getState().load())
  onTestFinished(app.stop)
  // Reads the list anew on each call, so it shows the state after the latest step. Index 1 is slot
  // 2 as long as the list comes in slot order.
  const stored = async () => (await repository.listPrograms(deviceId))[1]
  return {
    app,
    radio,
    controller,
    repository,
    deviceId,
    port,
    screen,
    get: screen.getState,
    notices,
    goBack,
    stored,
    place,
  }
}

test('a confirmed program is the one on the device, and the selected one', async () => {
  const { controller, repository, deviceId, get, notices, goBack, stored } = await previewGarden()
  expect(get().state).toMatchObject({ validation: null, ready: true, canEdit: true })
  await finished(get().sync())
  expect(controller.state.program).toMatchObject({ tag: 'B', siteDurationsSeconds: { 1: 600, 2: 600 } })
  // Both values come from saveProgramConfirmed, which syncLatestProgram reaches only after a
  // receipt that succeeded.
  expect(await stored()).toMatchObject({ hasPendingChanges: false, lastDownloadedAt: expect.any(Number) })
  expect(await repository.selectedProgramSlot(deviceId)).toBe(2)
  expect(notices).toEqual(['Program B confirmed by device'])
  expect(goBack).toHaveBeenCalledOnce()
})

test('a draft that changes while its program is written stays, and waits to be written', async () => {
  const { controller, repository, deviceId, port, get, stored } = await previewGarden()
  // The original can be called without its object, since the port's methods are closures that
  // don't use `this`.
  const { execute } = port
  port.execute = async (...command) => {
    // This edit falls after all checks and just before the write. The command already carries the
    // old program, so the controller gets the old start times, and confirming them must not clear
    // the pending mark of the newer draft.
    await repository.saveProgramDraft(deviceId, { ...program, startTimesSeconds: [60] })
    return execute(...command)
  }
  await finished(get().sync())
  expect(controller.state.program?.startTimesSeconds).toEqual(program.startTimesSeconds)
  expect(await stored()).toMatchObject({ startTimesSeconds: [60], hasPendingChanges: true })
})

test("what is edited after the press isn't written, however long the controller takes to answer", async () => {
  const { controller, repository, deviceId, get, stored } = await previewGarden()
  const edited = { ...program, siteDurationsSeconds: { 1: 7200 } }
  // With its reads unanswered, the controller holds up the press before anything is written. That
  // opens the gap in which the draft is edited.
  controller.faults.set('read program', 'ignore')
  const syncing = get().sync()
  // The press must already be under way and waiting here. An edit saved before it would not test
  // which version gets written.
  await vi.advanceTimersByTimeAsync(5_000)
  await repository.saveProgramDraft(deviceId, edited)
  controller.recover()
  await finished(syncing)
  expect(get().syncError).toBeNull()
  expect(controller.state.program).toMatchObject({ siteDurationsSeconds: program.siteDurationsSeconds })
  expect(await stored()).toMatchObject({ siteDurationsSeconds: { 1: 7200 }, hasPendingChanges: true })
})

test('a program that reads back differently counts as not written', async () => {
  const { controller, port, get, goBack, stored } = await previewGarden()
  const other = { ...program, startTimesSeconds: [60] }
  const { execute } = port
  port.execute = (...command) => {
    // Set only once the write begins, so that earlier reads are answered truthfully. The read-back
    // then tells a start at 60 seconds, 00:01, instead of the draft's own time.
    controller.faults.set('read program', { answer: () => encodeProgram(other, false) })
    return execute(...command)
  }
  await finished(get().sync())
  expect(get().syncError).toContain('Device result is unclear')
  expect(await stored()).toMatchObject({ ...program, hasPendingChanges: true, lastDownloadedAt: null })
  expect(goBack).not.toHaveBeenCalled()
})

test('without a confirmation nothing counts as written, and whoever has left hears of it', async () => {
  const { controller, port, get, notices, goBack, stored, place } = await previewGarden()
  // Two faults at once, but the first press already fails on the unanswered read, hence the advice
  // about power.
  controller.faults.set('write program', 'lose-answer').set('read program', 'ignore')
  await finished(get().sync())
  expect(get().syncError).toContain('Check its power')
  controller.faults.delete('read program')
  const { execute } = port
  // The second press gets past its first question, because the read fault was just deleted, and
  // loses the controller again when it writes. The wrapper stays in place, so each later write
  // sets the fault anew.
  port.execute = (...command) => {
    controller.faults.set('read program', 'ignore')
    return execute(...command)
  }
  await finished(get().sync())
  expect(get().syncError).toContain('Device result is unclear')
  expect(await stored()).toMatchObject({ hasPendingChanges: true, lastDownloadedAt: null })
  // Nobody is sent to read a program that the model never tells.
  port.getCapabilities = () => DEVICE_CAPABILITIES.RQ168TN
  controller.faults.delete('read program')
  await finished(get().sync())
  expect(get().syncError).toContain('Sync again to be sure')
  controller.recover()

  controller.faults.set('write program', { refuseWith: 2 })
  // With nobody looking at the screen, the failure has to arrive as a notice. The list holds just
  // this one, so the three earlier failures were not announced that way.
  place.isLookedAt = false
  await finished(get().sync())
  expect(notices).toEqual(['Device did not confirm the write (failed)'])
  expect(goBack).not.toHaveBeenCalled()
})

test('what forbids writing is asked anew at the press, in its order', async () => {
  const { app, repository, deviceId, port, stored } = await previewGarden()
  // Turns a block into its code. A sync that went through would give a receipt instead and fail
  // the comparison. No seen program is passed, so the stored draft is what gets checked.
  const sync = () => finished(syncLatestProgram(port, deviceId, 2).catch(({ code }) => code))
  // Each variant starts from the original program, so the changes of one step don't carry over to
  // the next.
  const draft = (changes: object) => repository.saveProgramDraft(deviceId, { ...program, ...changes })

  // Done while the controller is still connected: a missing connection is reported before a
  // missing right to edit.
  const asGuest = syncLatestProgram({ ...port, getCanEdit: () => false }, deviceId, 2)
  await expect(finished(asGuest)).rejects.toThrow('read_only')
  // The session stays disconnected from here on. Each later expectation therefore also proves that
  // its reason is named ahead of not_ready.
  await finished(app.runtime.tidroSessions.get(deviceId)?.disconnect() ?? Promise.resolve())
  expect(await sync()).toBe('not_ready')
  // Starts at 01:00 and 01:01, while zones of ten minutes each are still being watered from the
  // first start.
  await draft({ startTimesSeconds: [3600, 3660] })
  expect(await sync()).toBe('conflict')
  await draft({ parameters: { ...program.parameters, weekdays: '0000000' } })
  expect(await sync()).toBe('no_runs')
  // Without start times the program has no runs either, yet the incomplete program is named first.
  await draft({ startTimesSeconds: [] })
  expect(await sync()).toBe('validation')
  // No program has slot 9, so loading throws before any other reason is weighed.
  expect(await finished(syncLatestProgram(port, deviceId, 9).catch(({ code }) => code))).toBe(
    'program_missing',
  )
  expect(await stored()).toMatchObject({ lastDownloadedAt: null })
})

test('an interval is counted from today, whenever the program was written before', async () => {
  const { repository, deviceId, port } = await previewGarden()
  // Starts at 23:59, so that today's run still lies ahead at nearly any hour the test is run. Two
  // days between runs means every third day.
  const everyThirdDay = wateringProgram({
    startTimesSeconds: [86_340],
    parameters: { repeatMode: 2, intervalDays: 2 },
  })
  // Confirmed one day ago. Counted from then, the next run would be two days away; the preview has
  // to start today all the same.
  await repository.saveProgramConfirmed(deviceId, everyThirdDay, Date.now() - 86_400_000)
  await repository.saveSettings(deviceId, createDefaultSettingsSnapshot(4))
  const { preview } = await loadProgramSyncState(port, deviceId, 1)
  const today = new Date().getDate()
  expect(Number(preview.sections[0]?.dateKey.slice(-2))).toBe(today)
})

test('a program that another phone has written meanwhile is shown before it is replaced', async () => {
  const { controller, get, goBack } = await previewGarden()
  const byAnotherPhone = wateringProgram({ startTimesSeconds: [18_000] })
  // Put straight into the controller after the screen has loaded, so the phone can't know of it
  // yet.
  controller.state.program = byAnotherPhone
  await finished(get().sync())
  expect(get()).toMatchObject({
    syncError: expect.stringContaining('has changed meanwhile'),
    state: { running: { tag: 'A', startTimesSeconds: [18_000] } },
  })
  expect(controller.state.program).toEqual(byAnotherPhone)
  // The first press only showed the other program. The second one replaces it, since the user has
  // now seen what will be lost.
  await finished(get().sync())
  expect(controller.state.program).toMatchObject({ tag: 'B' })
  expect(goBack).toHaveBeenCalledOnce()
})

test('whoever syncs before the controller has told its program is taken at their word', async () => {
  const { controller, repository, deviceId, get } = await previewGarden()
  const running = wateringProgram({ startTimesSeconds: [18_000] })
  controller.state.program = running
  await repository.saveRunningProgram(deviceId, running)
  const { state: before } = get()
  const loading = get().load()
  // The press has to come after the load has put its first new state and before the load is
  // awaited. The state is compared by identity, so any new object ends the wait.
  await vi.waitUntil(() => get().state !== before)
  await finished(get().sync())
  await finished(loading)
  expect(get().syncError).toBeNull()
  expect(controller.state.program).toMatchObject({ tag: 'B' })
})

test('a phone that is locked right after the press still writes the program', async () => {
  // The app state is shared by the whole module. Registered first, this brings it back to active
  // even if the test fails halfway.
  onTestFinished(() => appState.change('active'))
  const { app, controller, deviceId, get, radio } = await previewGarden()
  app.get().needLink(deviceId)
  const syncing = get().sync()
  // Comes before the sync is awaited, so the app goes to the background while the write is still
  // outstanding.
  appState.change('background')
  await finished(syncing)
  expect(get().syncError).toBeNull()
  expect(controller.state.program).toMatchObject({ tag: 'B' })
  // Once the program is written, the link must not be held any longer in the background.
  await finished(vi.waitUntil(() => radio.connectedIds.length === 0))
})

test('whoever lacks the PIN is led to the page that asks for it', async () => {
  const { app, controller, deviceId, get, notices, goBack } = await previewGarden()
  await finished(app.runtime.tidroSessions.get(deviceId)?.disconnect() ?? Promise.resolve())
  // The controller now asks for a PIN that the phone was never given, so connecting can't finish
  // on this screen.
  controller.state.pin = '2468'
  await finished(get().connect())
  expect(goBack).toHaveBeenCalledOnce()
  expect(notices).toEqual([])
})

test('a controller that is back is no longer called unconnected', async () => {
  const { app, deviceId, get } = await previewGarden()
  await finished(app.runtime.tidroSessions.get(deviceId)?.disconnect() ?? Promise.resolve())
  await finished(get().sync())
  expect(get().syncError).toBe('Device is not connected and synced.')
  await finished(get().connect())
  // Loading again after the connection is what shows the controller as ready and leaves no old
  // error standing.
  await finished(get().load())
  expect(get()).toMatchObject({ state: { ready: true }, syncError: null })
})
