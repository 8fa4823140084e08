/*
 * Runs the lighting memory against a small cloud kept in an object, with a fake clock so that the
 * polling can be stepped through. openCloud builds both sides. A test plays another phone by
 * replacing cloud.saved, then lets the memory load, save, refresh or watch, and reads the outcome
 * from its state. The cloud refuses a save whose expected revision isn't the current one, and that
 * refusal is what sets off the merging of two people's changes.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type ControllerSavedLighting, CorvaneError } from '../../../cloud'
import type { ControllerEndpoint } from '../../../cloud-control'
import type { ControllerOperation, ControllerPreviewSettings } from '../../../domain'
import { initI18nForTests } from '../../../i18n'
import { lampColorFromRgb } from '../../../state/lamps'
import { LIGHT_COLOR_PRESETS } from '../../light-controls/colors'
import { controllerPreviewForPatch, presentControllerChildLamp } from '../source/lamp-lighting'
import { asControlled } from './lighting-form'
import { controllerLightingDefaults, createLightingMemory } from './lighting-memory'

// The questions about disputed changes carry translated titles, and one test expects the English
// word.
beforeAll(() => initI18nForTests('en'))
// The clock must be faked before a memory starts to poll, or the steps of 5 and 60 seconds would
// take real time.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const target = { kind: 'child', childDeviceId: 'lamp' } as const
const white = (brightness: number, kelvin = 3000): ControllerPreviewSettings => ({
  mode: 'cct',
  brightness,
  speed: 60,
  kelvin,
})

/** The cloud's side: what it has saved for the lamp, and how it answers. */
function openCloud(
  saved: Partial<ControllerSavedLighting> = {},
  asControlled?: Parameters<typeof createLightingMemory>[0]['asControlled'],
) {
  // Tests replace fields of this object at any time. The calls below read them when they are made,
  // so a change counts from the next request on.
  const cloud = {
    saved: {
      yardId: 'yard',
      controllerId: 'box',
      target,
      revision: 0,
      syncStatus: 'empty',
      settings: null,
      ...saved,
    } as ControllerSavedLighting,
    history: [] as ControllerOperation[],
    isDown: false,
    reads: 0,
    expectedRevisions: [] as number[],
    questions: [] as string[],
  }
  // isDown is looked at when the request is made, not when its answer is awaited.
  const answer = async () => {
    if (cloud.isDown) throw new Error('network_error')
    return cloud.saved
  }
  const memory = createLightingMemory({
    controllerId: 'box',
    target,
    defaults: controllerLightingDefaults({ type: 'tw' }),
    asControlled,
    // A function, because the memory fetches the calls anew for each action.
    calls: () => ({
      readSavedLighting: () => {
        cloud.reads++
        return answer()
      },
      readLastLighting: async () => ({ yardId: 'yard', controllerId: 'box', target, records: cloud.history }),
      previewLighting: async () => ({ accepted: true, requestId: 'one', commandExecutionId: 'two' }),
      // Takes the lighting only at the current revision, as two phones that both know revision 1
      // must not overwrite each other unnoticed.
      async saveLighting(_, __, settings, expectedRevision) {
        cloud.expectedRevisions.push(expectedRevision)
        if (expectedRevision !== cloud.saved.revision) {
          throw new CorvaneError('conflict', 'outdated', { serverCode: 'revision_conflict' })
        }
        // Stored before the answer is given: with isDown set, the save has happened although the
        // caller gets an error.
        cloud.saved = {
          ...cloud.saved,
          settings,
          revision: expectedRevision + 1,
          syncStatus: 'pending',
        }
        return answer()
      },
    }),
    // Notes what was asked and lets this phone's change win each time.
    async askAboutBoth(matters) {
      cloud.questions.push(...matters.map(({ title, mine, theirs }) => `${title} ${mine} ${theirs}`))
      return matters.map(() => 'mine')
    },
  })
  return { cloud, memory, get: memory.getState }
}

/**
 * A preview that has already run to its end. Tests that need one still under way set terminal to
 * false.
 */
const played = (operationId: string, brightness: number) =>
  ({
    operationId,
    target,
    action: { kind: 'preview', settings: white(brightness) },
    executionStatus: 'succeeded',
    terminal: true,
    createdAt: '2026-05-01T20:00:00Z',
  }) as ControllerOperation

test('what was saved counts before what last played, and the defaults come last', async () => {
  const { cloud, memory, get } = openCloud()
  await memory.load()
  // Nothing saved and nothing played leaves the defaults. A tw lamp without a temperature range
  // gets 2700 kelvin and brightness 50.
  expect(get()).toMatchObject({ status: 'ready', memory: { settings: { kelvin: 2700, brightness: 50 } } })

  const known = openCloud()
  known.cloud.history = [played('one', 70)]
  await known.memory.load()
  expect(known.get().memory.settings.brightness).toBe(70)

  // With settings saved, the load doesn't read the last played lighting at all, so 30 wins over
  // 70.
  cloud.saved = { ...cloud.saved, settings: white(30), revision: 4, syncStatus: 'in_sync' }
  cloud.history = [played('one', 70)]
  await memory.load()
  expect(get().memory.settings.brightness).toBe(30)
})

test('a failed load can be tried again', async () => {
  const { cloud, memory, get } = openCloud()
  cloud.isDown = true
  // A failing load resolves all the same and reports through the status, so there is no rejection
  // to expect.
  await memory.load()
  expect(get().status).toBe('error')
  cloud.isDown = false
  await memory.load()
  expect(get().status).toBe('ready')
})

test('a save makes the draft clean unless somebody went on editing', async () => {
  const { cloud, memory, get } = openCloud()
  await memory.load()
  memory.edit()
  await memory.save(white(10))
  expect(get()).toMatchObject({ dirty: false, saved: { revision: 1 } })

  memory.edit()
  // The save takes the draft's version before it waits for anything. The edit on the next line
  // makes a newer version, which the answer must not mark as clean.
  const saving = memory.save(white(20))
  memory.edit()
  await saving
  expect(get()).toMatchObject({ dirty: true, saved: { revision: 2 } })
  // The second save starts from revision 1, which the first one returned.
  expect(cloud.expectedRevisions).toEqual([0, 1])
})

test('after a save without an answer the next one goes on from what the cloud has', async () => {
  const { cloud, memory, get } = openCloud()
  await memory.load()
  memory.edit()
  cloud.isDown = true
  const saving = memory.save(white(10))
  // The request has already failed by now. Only the refresh that follows a failed save finds the
  // cloud up again.
  cloud.isDown = false
  await expect(saving).rejects.toThrow('network_error')
  // That refresh isn't awaited by the save, hence the waiting here. It brings in revision 1 but
  // leaves the draft dirty, since it can't tell whether the draft was what got saved.
  await vi.waitFor(() => expect(get()).toMatchObject({ dirty: true, saved: { revision: 1 } }))

  await memory.save(white(20))
  expect(get()).toMatchObject({ dirty: false, saved: { revision: 2 } })
  // The 1 shows that the second attempt went on from the refreshed record. Sending 0 again would
  // have been refused.
  expect(cloud.expectedRevisions).toEqual([0, 1])
})

test('what two people change of a lighting comes together, and what both changed is asked about', async () => {
  const { cloud, memory, get } = openCloud({ settings: white(10), revision: 1, syncStatus: 'in_sync' })
  const changeElsewhere = (changes: { kelvin: number; brightness?: number }) => {
    const settings = { ...cloud.saved.settings, ...changes } as ControllerPreviewSettings
    cloud.saved = { ...cloud.saved, settings, revision: cloud.saved.revision + 1 }
  }
  await memory.load()
  changeElsewhere({ kelvin: 5000 })
  memory.edit()
  // Sent with revision 1 while the cloud is at 2, so it is refused, the newest is read and both
  // are merged: brightness 20 from here, 5000 kelvin from there.
  await memory.save(white(20))
  expect(cloud.saved.settings).toEqual(white(20, 5000))
  // The merge changed what the controls show, so it counts as a takeover.
  expect(get()).toMatchObject({ dirty: false, takeovers: 1, memory: { settings: { kelvin: 5000 } } })

  // This phone hears of the change before the user saves.
  memory.edit()
  changeElsewhere({ kelvin: 4000, brightness: 90 })
  // With a draft open, the refresh updates the saved record but not the base of the comparison,
  // which stays at brightness 20 and 5000 kelvin.
  await memory.refreshSaved()
  // Against that base, brightness went to 30 here and to 90 there, which needs a question. Kelvin
  // changed only there, so 4000 is taken without one.
  await memory.save(white(30, 5000))
  expect(cloud.saved.settings).toEqual(white(30, 4000))
  expect(cloud.questions).toEqual(['Brightness 30% 90%'])
})

test('whoever leaves loses only what was neither saved nor played', async () => {
  const { memory } = openCloud({ settings: white(10), revision: 1, syncStatus: 'in_sync' })
  await memory.load()
  // Without an edit nothing counts as unsaved, whatever the settings.
  expect(memory.isUnsaved(white(10))).toBe(false)
  memory.edit()
  // Once edited, the settings themselves decide: 10 is what was saved, 20 is known nowhere.
  expect([10, 20].map((brightness) => memory.isUnsaved(white(brightness)))).toEqual([false, true])
  await memory.preview(white(20))
  // Playing 20 makes it safe to leave as well, next to the saved 10. Only 30 would be lost.
  expect([10, 20, 30].map((brightness) => memory.isUnsaved(white(brightness)))).toEqual([false, false, true])
})

test('a colour chosen from the presets is no change any more once it is saved', async () => {
  const endpoint = { id: 'lamp', name: 'Lamp', type: 'rgbtw', on: true } as ControllerEndpoint
  const lamp = presentControllerChildLamp(endpoint, [])
  // The controls have fewer colour steps than a preset, so both sides of each comparison have to
  // go through them. Otherwise an untouched preset would look like a change.
  const { cloud, memory } = openCloud({}, (settings) => asControlled(lamp, settings))
  await memory.load()
  // One memory serves all presets, so each round starts from what the round before has saved.
  for (const { color } of LIGHT_COLOR_PRESETS) {
    const chosen = controllerPreviewForPatch(lamp, { colors: [lampColorFromRgb(color)] })
    memory.edit()
    await memory.save(chosen)
    // Somebody touches the controls and leaves them as they were.
    memory.edit()
    expect(memory.isUnsaved(chosen)).toBe(false)

    // The other phone changes only the colours, this one only the brightness. The two must merge
    // without a question.
    const theirs = { ...cloud.saved.settings, colors: [{ hue: 90, saturation: 50 }] }
    cloud.saved = {
      ...cloud.saved,
      settings: theirs as ControllerPreviewSettings,
      revision: cloud.saved.revision + 1,
    }
    await memory.save({ ...chosen, brightness: 20 })
    // The merged hue has been through the steps of the controls, so it may be off by less than
    // half a degree.
    expect(cloud.saved.settings).toMatchObject({ brightness: 20, colors: [{ hue: expect.closeTo(90, 0) }] })
  }
  expect(cloud.questions).toEqual([])
})

test('another phone’s lighting takes over only where no draft would be lost', async () => {
  const { cloud, memory, get } = openCloud({ settings: white(10), revision: 1, syncStatus: 'in_sync' })
  await memory.load()
  cloud.saved = { ...cloud.saved, settings: white(90), revision: 2 }
  await memory.refreshSaved()
  expect(get()).toMatchObject({ takeovers: 1, memory: { settings: { brightness: 90 } } })

  memory.edit()
  cloud.saved = { ...cloud.saved, settings: white(50), revision: 3 }
  await memory.refreshSaved()
  // The saved record moves on to revision 3 while the controls keep 90, and takeovers stays at 1.
  expect(get()).toMatchObject({ takeovers: 1, dirty: true, saved: { revision: 3 } })
  expect(get().memory.settings.brightness).toBe(90)
})

test('whoever comes back sees what another phone has saved meanwhile, and keeps a draft', async () => {
  const { cloud, memory, get } = openCloud({ settings: white(30), revision: 1, syncStatus: 'in_sync' })
  memory.watch(true)
  await memory.load()
  async function saveElsewhereWhileAway(brightness: number) {
    memory.watch(false)
    cloud.saved = { ...cloud.saved, settings: white(brightness), revision: cloud.saved.revision + 1 }
    memory.watch(true)
    // Coming back starts a refresh that nobody awaits. Advancing by 0 lets its promises settle.
    await vi.advanceTimersByTimeAsync(0)
  }
  await saveElsewhereWhileAway(80)
  expect(get()).toMatchObject({ takeovers: 1, memory: { settings: { brightness: 80 } } })

  memory.edit()
  await saveElsewhereWhileAway(10)
  expect(get()).toMatchObject({ takeovers: 1, dirty: true, memory: { settings: { brightness: 80 } } })
})

test('another phone’s lighting takes over also while one’s own is waited for', async () => {
  const { cloud, memory, get } = openCloud()
  await memory.load()
  memory.watch(true)
  await memory.save(white(20))
  await vi.advanceTimersByTimeAsync(5_000)
  // The first poll finds the phone's own revision 1, which replaces nothing.
  expect(get().takeovers).toBe(0)

  // The next poll meets a revision it doesn't know and follows it, as there is no draft to lose.
  cloud.saved = { ...cloud.saved, settings: white(90), revision: 2 }
  await vi.advanceTimersByTimeAsync(5_000)
  expect(get()).toMatchObject({ takeovers: 1, memory: { settings: { brightness: 90 } } })
  memory.watch(false)
})

test('another phone’s lighting takes over also where it undoes one’s own save', async () => {
  const { cloud, memory, get } = openCloud({ settings: white(10), revision: 1, syncStatus: 'in_sync' })
  await memory.load()
  memory.edit()
  await memory.save(white(20))
  await memory.refreshSaved()
  expect(get().takeovers).toBe(0)

  // Back to the 10 from before the save. The comparison has to be with the saved 20: against the
  // older 10 it would look as if nothing had changed.
  cloud.saved = { ...cloud.saved, settings: white(10), revision: 3 }
  await memory.refreshSaved()
  expect(get()).toMatchObject({ takeovers: 1, memory: { settings: { brightness: 10 } } })
})

test('lamps that have not confirmed are asked about for a minute, as long as somebody looks', async () => {
  const pending = { settings: white(10), revision: 1, syncStatus: 'pending' } as const
  const { cloud, memory, get } = openCloud(pending)
  await memory.load()
  await vi.advanceTimersByTimeAsync(20_000)
  // The one read is the load's. Nobody is watching, so a pending save isn't polled.
  expect(cloud.reads).toBe(1)

  memory.watch(true)
  cloud.isDown = true
  // The first poll comes after 5 seconds and fails, but the polling goes on.
  await vi.advanceTimersByTimeAsync(5_000)
  expect(get().syncReadFailed).toBe(true)
  cloud.isDown = false
  // Together with the first 5 seconds this fills the 60 second window: a good read clears the
  // failure, then the time runs out.
  await vi.advanceTimersByTimeAsync(55_000)
  expect(get()).toMatchObject({ syncReadFailed: false, syncTimedOut: true })
  const reads = cloud.reads
  await vi.advanceTimersByTimeAsync(60_000)
  expect(cloud.reads).toBe(reads)

  // Looking away and back opens a new window and clears the timeout.
  memory.watch(false)
  memory.watch(true)
  expect(get().syncTimedOut).toBe(false)
  cloud.saved = { ...cloud.saved, syncStatus: 'in_sync' }
  await vi.advanceTimersByTimeAsync(60_000)
  // The first poll finds the lamps in sync and ends the polling, so the rest of the minute adds no
  // read.
  expect(cloud.reads).toBe(reads + 1)
  expect(get()).toMatchObject({ syncTimedOut: false, saved: { syncStatus: 'in_sync' } })
})

test('a command that was carried out changes the memory, and the draft only if it is the one that was sent', async () => {
  const { memory, get } = openCloud()
  await memory.load()
  memory.edit()
  // Taken before the second edit, so the command belongs to a draft that is outdated when it
  // finishes.
  const version = memory.submitVersion()
  memory.track({ ...played('one', 80), terminal: false }, version)
  memory.edit()
  memory.observe([played('one', 80)])
  expect(get()).toMatchObject({ dirty: true, memory: { settings: { brightness: 80 } } })

  // Sent from the current draft and already finished. Tracking also observes the operation, so the
  // draft is clean at once.
  memory.track(played('two', 40), memory.submitVersion())
  expect(get()).toMatchObject({ dirty: false, memory: { settings: { brightness: 40 } } })
})
