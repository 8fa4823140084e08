/*
 * Plays the calibration against a mock strip, from the first reading to saving, expiry, failure
 * and a lost connection. Each test gets a fresh strip and a calibration that has been refreshed
 * once. changeReading and changeReceipt sit between the two and can falsify what the strip says,
 * while sent keeps the names of the commands. Tables for the length texts, the parser and the
 * error codes follow at the end.
 */
import { beforeAll, beforeEach, describe, expect, test } from 'vitest'
import type { CommandReceipt } from '../../../device-control'
import { initI18nForTests } from '../../../i18n'
import { createMockLightStripStore, type MockLightStripStore } from '../../../state/preview'
import { lengthCalibrationErrorBody } from './length-calibration-error'
import { type LengthConfiguration, LightLengthCalibration } from './light-length-calibration'
import { formatStripLength, parseStripCutUnits } from './strip-length'

beforeAll(() => initI18nForTests('en'))

/**
 * The one clock for strip and calibration. Time passes only where a test moves it.
 */
let nowMs: number
let strip: MockLightStripStore
let sent: string[]
/** Changes what the strip says, as a faulty one would. */
let changeReading: (reading: LengthConfiguration) => LengthConfiguration
/**
 * Like changeReading, it is looked up at the moment of the call, so a test can swap it between two
 * steps of the same calibration.
 */
let changeReceipt: (receipt: CommandReceipt) => CommandReceipt
let calibration: LightLengthCalibration

beforeEach(async () => {
  nowMs = 1_000_000
  strip = createMockLightStripStore(() => nowMs)
  sent = []
  changeReading = (reading) => reading
  changeReceipt = (receipt) => receipt
  // Comes after the resets above, because refresh() already reads through changeReading.
  calibration = connect()
  await calibration.refresh()
})

const connect = () =>
  new LightLengthCalibration(
    {
      read: async () => changeReading(strip.getState().readLengthConfiguration()),
      async execute(action, parameters) {
        // Noted before the strip executes, so a command counts as sent even if its receipt is then
        // changed or lost.
        sent.push(action.replace('light.topology.', ''))
        return changeReceipt(await strip.getState().execute(action, parameters))
      },
    },
    () => nowMs,
  )

/**
 * Works on a copy: the strip keeps its true topology, and only the answer differs.
 */
const withTopology =
  (change: Partial<LengthConfiguration['topology']>) => (reading: LengthConfiguration) => ({
    ...reading,
    topology: { ...reading.topology, ...change },
  })

/**
 * Asks the strip itself, past any falsified reading.
 */
const committed = () => strip.getState().runtime.segmentCount

async function preview(cutUnits: number) {
  calibration.setDraftCutUnits(cutUnits)
  await calibration.start()
}

test('a length is previewed, seen and saved', async () => {
  expect(calibration.state).toMatchObject({ draftCutUnits: 10, canAdjust: true, preview: false })
  await preview(12)
  expect(calibration.state).toMatchObject({ canSave: true, remainingSeconds: 120, canAdjust: false })
  expect([calibration.canAdjust, calibration.ownsPreview]).toEqual([false, true])
  // A preview alone leaves the saved length as it was.
  expect(committed()).toBe(10)
  // Two saves at once must lead to a single commit, as the list of sent commands shows.
  await Promise.all([calibration.save(), calibration.save()])
  expect(calibration.state).toMatchObject({
    outcome: 'saved',
    preview: false,
    draftCutUnits: 12,
    error: null,
  })
  expect(sent).toEqual(['preview', 'commit'])
  expect(committed()).toBe(12)
})

test('who goes on adjusting keeps the length, who cancels gets the saved one back', async () => {
  await preview(12)
  expect(await calibration.continueAdjusting()).toBe(true)
  expect(calibration.state).toMatchObject({ draftCutUnits: 12, outcome: 'idle', canAdjust: true })
  await preview(13)
  expect(await calibration.cancel()).toBe(true)
  expect(calibration.state).toMatchObject({ draftCutUnits: 10, outcome: 'cancelled' })
})

test('only a length that the strip can have is taken, and none during a preview', async () => {
  // These are ignored, not moved to the nearest length: the draft stays at 10, and 0 doesn't
  // become 1.
  for (const cutUnits of [0, 65, 2.5, Number.NaN]) calibration.setDraftCutUnits(cutUnits)
  expect(calibration.state.draftCutUnits).toBe(10)
  calibration.adjust(-1)
  expect(calibration.state.draftCutUnits).toBe(9)
  await preview(12)
  calibration.setDraftCutUnits(5)
  expect(calibration.state.draftCutUnits).toBe(12)
})

test('somebody else’s new length is not overwritten', async () => {
  calibration.setDraftCutUnits(12)
  // Goes straight to the strip and past the port, so the other person's commands don't appear in
  // sent.
  const { execute } = strip.getState()
  const length = { totalSegments: 20, expectedRevision: 0 }
  const { transactionId = '' } = await execute('light.topology.preview', length)
  await execute('light.topology.commit', { transactionId, expectedRevision: 0 })
  await calibration.start()
  expect(calibration.state).toMatchObject({
    ...{ error: 'length_revision_changed', draftCutUnits: 20, canAdjust: true },
  })
  // start() noticed the new revision before sending its own preview, and the draft moved to the 20
  // units now saved.
  expect(sent).toEqual([])
})

describe('what the strip answers is not enough', () => {
  // Each row spoils one thing in a good receipt: no transaction, no time left, 11 units instead of
  // 12, a status that is only 'accepted', or an ambiguous one. The strip does show the preview
  // each time, but the calibration must not treat it as its own.
  test.each<[string, Partial<CommandReceipt>]>([
    ['length_preview_unconfirmed', { transactionId: undefined }],
    ['length_preview_unconfirmed', { result: { previewRemainingSeconds: 0, effectiveCutUnits: 12 } }],
    ['length_preview_unconfirmed', { result: { previewRemainingSeconds: 60, effectiveCutUnits: 11 } }],
    ['length_result_uncertain', { status: 'accepted' }],
    ['ble_command_ambiguous', { status: 'ambiguous', errorCode: 'ble_command_ambiguous' }],
  ])('%s for a preview with %o', async (error, receipt) => {
    changeReceipt = (whole) => ({ ...whole, ...receipt })
    await preview(12)
    expect(calibration.state).toMatchObject({ error, preview: true, ownsPreview: false, canSave: false })
    // Cancelling needs ownership, so it gives false, and its error replaces the earlier one.
    expect(await calibration.cancel()).toBe(false)
    expect(calibration.state.error).toBe('length_preview_unowned')
  })

  test('a preview that the strip doesn’t show can’t be saved', async () => {
    // The receipt is good, but the reading after it denies the preview. The reading wins.
    changeReading = withTopology({ flags: 0, effectiveCutUnits: 10 })
    await preview(12)
    expect(calibration.state).toMatchObject({
      ...{ error: 'length_preview_not_active', outcome: 'expired', canSave: false },
    })
    await calibration.save()
    expect(sent).toEqual(['preview'])
  })

  test.each([{ topologyRevision: 1 }, { topologyRevision: 3 }, { committedCutUnits: 11 }])(
    'a save after which the strip has %o is in doubt, and not sent again',
    async (topology) => {
      await preview(12)
      // The commit itself goes through, and only the reading after it is off: a revision that
      // isn't the next one, or 11 saved units instead of 12.
      changeReading = withTopology(topology)
      await calibration.save()
      expect(calibration.state).toMatchObject({ error: 'length_save_unconfirmed', canSave: false })
      expect(calibration.state.outcome).not.toBe('saved')
      // The first commit may have taken effect, so a second try must not send another.
      await calibration.save()
      expect(sent).toEqual(['preview', 'commit'])
    },
  )
})

test('the revision after 65,535 is 0', async () => {
  // The revision has 16 bits: 0xffff + 1 is 0x10000, whose lower 16 bits are 0. A save must accept
  // that 0 as the next revision.
  changeReading = withTopology({ topologyRevision: 0xffff })
  await calibration.refresh()
  await preview(12)
  changeReading = withTopology({ topologyRevision: 0 })
  await calibration.save()
  expect(calibration.state).toMatchObject({ outcome: 'saved', error: null })
})

test('the time is counted down, and at its end the strip is asked', async () => {
  await preview(12)
  // Of the 120 seconds 0.2 are left, and they show as 1: the figure is rounded up, so 0 appears
  // only when the time is really over.
  nowMs += 119_800
  calibration.tick()
  expect(calibration.state).toMatchObject({ remainingSeconds: 1, canSave: true })
  nowMs += 200
  // At exactly 120 seconds saving is closed at once, and the state stays uncertain until the strip
  // has been read.
  calibration.tick()
  expect(calibration.state).toMatchObject({
    remainingSeconds: 0,
    canSave: false,
    uncertain: true,
    busy: true,
  })
  // One more tick during that reading must not change how it ends.
  calibration.tick()
  // The test has no promise to await for the reading that tick() started, so it polls until busy
  // is false.
  await expect.poll(() => calibration.state.busy).toBe(false)
  expect(calibration.state).toMatchObject({ outcome: 'expired', draftCutUnits: 10, uncertain: false })
})

test('a preview whose time is over is not sent to be saved', async () => {
  await preview(12)
  // No tick follows here, so save() has to look at the clock by itself.
  nowMs += 120_000
  await calibration.save()
  expect(calibration.state.error).toBe('length_preview_expired')
  expect(sent).toEqual(['preview'])
})

test('over a new connection a running preview is a stranger’s', async () => {
  await preview(12)
  calibration.dispose()
  // The strip is the same and still shows the preview, but only the disposed calibration started
  // it.
  calibration = connect()
  await calibration.refresh()
  expect(calibration.state).toMatchObject({ preview: true, ownsPreview: false, canSave: false })
  expect(await calibration.cancel()).toBe(false)
  nowMs += 120_000
  calibration.tick()
  await expect.poll(() => calibration.state).toMatchObject({ preview: false, canAdjust: true })
})

test('a strip that can’t be read may be left, unless it may show a preview', async () => {
  const unreadable = () => {
    throw new Error('length_profile_unavailable')
  }
  changeReading = unreadable
  await calibration.refresh()
  // No preview was ever sent, so there is none that leaving could abandon.
  expect(calibration.state).toMatchObject({ uncertain: true, mayPreview: false, canAdjust: false })

  changeReading = (reading) => reading
  await calibration.refresh()
  // The receipt is lost, and from then on the strip can't be read either. Nobody knows whether it
  // shows the preview, so mayPreview stays true although preview is false.
  changeReceipt = () => {
    changeReading = unreadable
    throw new Error('orvoble_response_timeout:7')
  }
  await preview(12)
  expect(calibration.state).toMatchObject({ uncertain: true, preview: false, mayPreview: true })
})

test('after its end nothing is heard of it', async () => {
  const heard: unknown[] = []
  calibration.subscribe((state) => heard.push(state))
  const previewed = preview(12)
  // start() is under way but has sent nothing yet; ending the calibration must stop it there.
  calibration.dispose()
  // States heard up to this point don't matter, only those that would come after the end.
  const before = heard.length
  await previewed
  expect(heard).toHaveLength(before)
  expect(sent).toEqual([])
})

// 3 units of 1667 tenths are 5001, which is 50.01 cm, and 10 units of 1000 make a full metre. 0
// stands for an unknown unit length and gives null, on which lengthText falls back to the count.
test.each([
  [1000, 10, '1 m'],
  [1000, 5, '50 cm'],
  [1667, 3, '50.01 cm'],
  [1000, 64, '6.4 m'],
  [0, 10, null],
])(
  'with %i tenths of a millimetre to a unit, %i units are %s',
  (cutUnitLengthTenthMillimeter, count, text) => {
    expect(formatStripLength({ cutUnitLengthTenthMillimeter }, count)).toBe(text)
  },
)

// Blanks at the ends and leading zeros are accepted. "1e1" is refused, although Number() would
// read it as 10.
test.each([
  [' 12 ', 12],
  ['012', 12],
  ['64', 64],
  ['65', null],
  ['0', null],
  ['1e1', null],
  ['-3', null],
  ['', null],
])('"%s" means %s cut units', (text, count) => {
  expect(parseStripCutUnits(text, { maxCutUnits: 64 })).toBe(count)
})

// The first three are found by a part of the code, 'ble_binding_missing' by the table.
// 'preview_expired' matches neither and gets the general text.
test.each([
  ['light_topology_session_changed', 'connectionChanged'],
  ['ble_stale_session', 'connectionChanged'],
  ['orvoble_response_timeout:17', 'noAcknowledgement'],
  ['ble_binding_missing', 'notSent'],
  ['preview_expired', 'errorBody'],
])('%s is explained by %s', (code, text) => {
  expect(lengthCalibrationErrorBody(code)).toBe(text)
})
