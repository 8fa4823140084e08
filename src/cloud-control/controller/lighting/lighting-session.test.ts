/*
 * Drives a session for one lamp by hand: the tests make edits, hand in saved lighting and
 * commands, then read `dirty`, `saved` and `memory`. Two counters decide what an answer may do:
 * the request number says whether it is still wanted, the edit number whether it cleans the draft.
 * A command has to be tracked before `observe` takes notice of it, and once it has succeeded it
 * feeds the memory.
 */
import { expect, test, vi } from 'vitest'
import type { ControllerSavedLighting } from '../../../cloud'
import type { ControllerOperation, ControllerPreviewSettings } from '../../../domain'
import { controllerId, id, lamp, lampIds, operation, unfinished, yardId } from '../controller.fixture'
import { createControllerLightingSession } from './lighting-session'

const white = (brightness: number): ControllerPreviewSettings => ({
  mode: 'cct',
  brightness,
  speed: 60,
  kelvin: 2700,
})
const defaults = white(50)
const startSession = () => createControllerLightingSession(lamp, defaults)

const saved = (revision: number, brightness = 20): ControllerSavedLighting => ({
  yardId,
  controllerId,
  target: lamp,
  revision,
  syncStatus: 'in_sync',
  settings: white(brightness),
})

const playing = (brightness: number, changes: Partial<ControllerOperation> = {}) =>
  operation({ target: lamp, action: { kind: 'preview', settings: white(brightness) }, ...changes })

test('saved lighting becomes the memory, unless a newer request has begun', () => {
  const session = startSession()
  const first = session.beginSavedRequest()
  const second = session.beginSavedRequest()
  session.loadSaved(saved(1), first)
  expect([session.saved, session.memory.complete]).toEqual([null, false])
  session.loadSaved(saved(1), second)
  expect(session.memory).toEqual({ settings: white(20), complete: true })

  const elsewhere = { ...saved(2), target: { kind: 'child', childDeviceId: lampIds[1] } as const }
  // Without a request number the newest is assumed, so this answer gets as far as the target
  // check. `acceptSaved` would ignore it instead of throwing.
  expect(() => session.loadSaved(elsewhere)).toThrow('Lighting target mismatch')
  // `loadSaved` doesn't compare revisions, so 0 replaces 1. Null settings leave the memory alone,
  // which keeps brightness 20.
  session.loadSaved({ ...saved(0), settings: null, syncStatus: 'empty' })
  expect([session.saved?.revision, session.memory.settings]).toEqual([0, white(20)])
})

test('a save confirms only the edit that it was made from', () => {
  const session = startSession()
  session.edit()
  const submitted = session.submitVersion()
  session.edit()
  // The save was made from edit 1 and the draft is at edit 2: revision 5 is taken, but the draft
  // stays dirty.
  session.acceptSaved(saved(5), submitted)
  expect([session.dirty, session.saved?.revision]).toEqual([true, 5])
  // Revision 3 is older than 5, so it is dropped before the confirmation, although the edit number
  // would match.
  session.acceptSaved(saved(3), session.submitVersion())
  expect([session.dirty, session.saved?.revision]).toEqual([true, 5])
  // An equal revision is taken. Edit numbers start at 0 and rise, so −1 matches none.
  session.acceptSaved(saved(5, 21), -1)
  expect([session.dirty, session.saved?.settings]).toEqual([true, white(21)])
  session.acceptSaved(saved(6), session.submitVersion())
  expect([session.dirty, session.memory.settings]).toEqual([false, defaults])
})

test('a tracked command that succeeds is remembered and confirms its edit', () => {
  const session = startSession()
  session.edit()
  session.track(playing(70), session.submitVersion())
  expect(session.observe([unfinished({ target: lamp })])).toBe(false)
  expect(session.observe([playing(70)])).toBe(true)
  expect([session.dirty, session.memory.settings]).toEqual([false, white(70)])
  // The success above ended the tracking of this id, so a second report can't bring 80 into the
  // memory.
  expect(session.observe([playing(80)])).toBe(false)

  session.edit()
  const later = { operationId: id(201), createdAt: '2026-05-01T11:00:00Z' }
  session.track(playing(90, later), session.submitVersion())
  session.edit()
  session.observe([playing(90, later)])
  expect([session.dirty, session.memory.settings]).toEqual([true, white(90)])

  const failed = playing(10, { operationId: id(202), executionStatus: 'failed' })
  session.track(failed, session.submitVersion())
  expect(session.observe([failed])).toBe(false)
  // A stop shows up in the memory as `stopped` but confirms nothing: the draft stays dirty even
  // though no edit came after the submission.
  const stop = operation({ ...later, operationId: id(203), target: lamp, action: { kind: 'stop-effect' } })
  session.track(stop, session.submitVersion())
  expect([session.observe([stop]), session.dirty]).toEqual([true, true])
  expect(session.memory.stopped?.operationId).toBe(id(203))
})

test('the past is read once, and again only after a failure', async () => {
  const session = startSession()
  const read = vi.fn<() => Promise<ControllerOperation[]>>().mockRejectedValueOnce(new Error('offline'))
  read.mockResolvedValue([playing(70)])
  await expect(session.load(read)).rejects.toThrow('offline')
  // The failure cleared the stored promise, so these two calls start one new read and share it.
  const [memory, same] = await Promise.all([session.load(read), session.load(read)])
  expect(memory).toBe(same)
  expect([await session.load(read), session.memory]).toEqual([memory, memory])
  expect([memory.settings, read.mock.calls.length]).toEqual([white(70), 2])
})

test.each([
  { name: 'is missing there', told: [] },
  { name: 'was still under way there', told: [unfinished({ target: lamp, operationId: id(201) })] },
])('what ended while the past was being read is not forgotten when it $name', async ({ told }) => {
  const session = startSession()
  const latest = playing(90, { operationId: id(201), createdAt: '2026-05-01T11:00:00Z' })
  const loading = session.load(async () => [playing(70), ...told])
  // Nothing is awaited after `load` is called, so the command settles before the read's answer is
  // merged. The merge drops any read copy of id 201 and appends the settled one.
  session.track(latest, 0)
  session.observe([latest])
  expect((await loading).settings).toEqual(white(90))
})

test('listeners hear of every change until they leave', () => {
  const session = startSession()
  const listener = vi.fn()
  const leave = session.subscribe(listener)
  session.edit()
  session.loadSaved(saved(1))
  expect([listener.mock.calls.length, session.version()]).toEqual([2, 2])
  leave()
  session.edit()
  expect([listener.mock.calls.length, session.version()]).toEqual([2, 3])
})
