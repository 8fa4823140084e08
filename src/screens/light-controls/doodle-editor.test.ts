import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BuiltInRecipe } from '../../light-protocol'
import { black, type DoodleCanvasCell } from './doodle-canvas'
import { createDoodleEditor, type DoodleHost, doodleSendDelayMs } from './doodle-editor'

const coral = { red: 223, green: 96, blue: 75 }
const blue = { red: 0, green: 0, blue: 255 }
const gold = { red: 229, green: 163, blue: 79 }

const painted = (color: typeof coral): DoodleCanvasCell => ({ color, brightness: 100, background: false })
const dark: DoodleCanvasCell = { color: black, brightness: 0, background: true }

// Must come before the editor sets its first timer, or that timer would run in real time.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * `wishes` replaces parts of the host, such as `onApply` or `draftOnly`; the rest stays as in an
 * ordinary panel that sends.
 */
function open(wishes: Partial<DoodleHost> = {}) {
  const sent: BuiltInRecipe[] = []
  const host: DoodleHost = {
    disabled: false,
    draftOnly: false,
    onApply: async (recipe) => sent.push(recipe),
    ...wishes,
  }
  const editor = createDoodleEditor(6, () => host)
  const syncState = () => editor.store.getState().syncState
  const cell = (index: number) => editor.store.getState().canvas[index]
  return { editor, sent, syncState, cell }
}

test('a stroke travels as one recipe, a moment after its last segment', async () => {
  const { editor, sent, syncState } = open()
  // Each pause is one millisecond shorter than the delay, so the next segment cancels the send
  // that was waiting.
  for (const index of [0, 1, 2, 3, 4]) {
    editor.paint(index)
    expect(syncState()).toBe('syncing')
    await vi.advanceTimersByTimeAsync(doodleSendDelayMs - 1)
  }
  expect(sent).toHaveLength(0)
  await vi.advanceTimersByTimeAsync(1)
  expect(sent).toHaveLength(1)
  // Five coral segments and one dark one: two ranges, so the whole stroke is in this recipe.
  expect(sent[0]?.ranges).toHaveLength(2)
  expect(syncState()).toBe('idle')
})

test('only the newest recipe tells how it went', async () => {
  // Holds the answers open, so that the test decides when each send fails.
  const answers: PromiseWithResolvers<void>[] = []
  const { editor, syncState } = open({
    onApply() {
      const answer = Promise.withResolvers<void>()
      answers.push(answer)
      return answer.promise
    },
  })
  editor.paint(0)
  await vi.advanceTimersByTimeAsync(doodleSendDelayMs)
  editor.paint(1)
  // The second paint has already raised the generation, so this failure belongs to an outdated
  // send and must not show.
  answers[0]?.reject(new Error('ble_operation_timeout'))
  await vi.advanceTimersByTimeAsync(doodleSendDelayMs)
  expect(syncState()).toBe('syncing')
  answers[1]?.reject(new Error('ble_operation_timeout'))
  // Lets the rejected promise be handled; no further time has to pass.
  await vi.advanceTimersByTimeAsync(0)
  expect(syncState()).toBe('error')
})

test('the eraser leaves the background, dark until there is one', () => {
  const { editor, cell } = open()
  editor.paint(0)
  expect(cell(0)).toEqual(painted(coral))
  editor.chooseTool('eraser')
  editor.paint(0)
  expect(cell(0)).toEqual(dark)

  // Dimming alone leaves the canvas as it is. The brightness of 40 reaches the cells when the
  // colour is chosen.
  editor.dimBackground(40)
  editor.chooseColor('background', gold)
  expect(cell(5)).toEqual({ color: gold, brightness: 40, background: true })
  editor.chooseTool('brush')
  editor.paint(0)
  editor.chooseTool('eraser')
  editor.paint(0)
  expect(cell(0)).toEqual(cell(5))

  editor.clear()
  expect(cell(5)).toEqual(dark)
})

test('a draft reports every change at once and sends nothing', async () => {
  const onDesignChange = vi.fn()
  const { editor, sent } = open({ draftOnly: true, onDesignChange })
  editor.chooseEffect('flash')
  editor.changeSpeed(30)
  expect(onDesignChange).toHaveBeenLastCalledWith(expect.objectContaining({ effect: 'flash', speed: 30 }))
  // Counted before any timer has run, which shows that a draft doesn't wait for the send delay.
  expect(onDesignChange).toHaveBeenCalledTimes(2)
  await vi.runAllTimersAsync()
  expect(sent).toHaveLength(0)
})

test('a design brings its colours along and is not sent again', async () => {
  const { editor, sent } = open()
  const canvas = [{ color: gold, brightness: 30, background: true }, painted(blue)]
  // Without restoring, the background colour stays unset, but the brush still takes the colour of
  // the first painted cell.
  editor.load({ canvas, effect: 'loop', speed: 5 }, false)
  expect(editor.store.getState()).toMatchObject({ brushColor: blue, backgroundColor: null, speed: 5 })
  editor.load({ canvas, effect: 'loop', speed: 5 }, true)
  expect(editor.store.getState()).toMatchObject({ backgroundColor: gold, backgroundBrightness: 30 })
  await vi.runAllTimersAsync()
  expect(sent).toHaveLength(0)
})

test('a background colour shines when it is chosen, also on a strip that was dark', () => {
  const { editor, cell } = open()
  const shining = { color: blue, brightness: 100, background: true }
  // The background cell has brightness 0, so it doesn't count as a chosen background although
  // restoring is asked for.
  editor.load({ canvas: [dark, painted(coral)], effect: 'loop', speed: 5 }, true)
  expect(editor.store.getState()).toMatchObject({ backgroundColor: null, lastBackgroundColor: coral })
  editor.chooseColor('background', blue)
  expect(cell(0)).toEqual(shining)

  // A brightness of 0 would hide the next colour too, so choosing one raises it to 100.
  editor.dimBackground(0)
  editor.fillBackground()
  editor.chooseColor('background', blue)
  expect(cell(0)).toEqual(shining)
})

test('the background is filled with the colour that the sheet shows, and the painting under it comes back', () => {
  const { editor, cell } = open()
  editor.chooseColor('brush', gold)
  editor.paint(2)
  // No background was chosen, so the fill falls back on `lastBackgroundColor`, which starts as
  // coral.
  editor.fillBackground()
  expect(cell(2)).toEqual({ color: coral, brightness: 100, background: true })
  editor.dimBackground(40)
  // The strip has no painted cells any more, so this second fill keeps the step back that leads to
  // the gold segment.
  editor.fillBackground()
  expect(cell(2)).toEqual({ color: coral, brightness: 40, background: true })

  editor.undo()
  expect([cell(2), cell(3)]).toEqual([painted(gold), dark])
  // The restored background is dark, so the chosen colour is dropped as well, and the single step
  // back is used up.
  expect(editor.store.getState()).toMatchObject({ backgroundColor: null, before: null })
  editor.clear()
  editor.undo()
  expect(cell(2)).toEqual(painted(gold))

  editor.clear()
  // Painting after clearing replaces the stored step: undoing now leads to the cleared strip, not
  // to the painting before it.
  editor.paint(0)
  editor.undo()
  expect([cell(0), cell(2)]).toEqual([dark, dark])
})

test('a stroke that shouldn’t have been is undone as a whole, a tap by itself', () => {
  const { editor, cell } = open()
  editor.load({ canvas: [painted(gold), painted(blue), dark], effect: 'loop', speed: 5 }, true)
  editor.chooseColor('brush', coral)
  // Remembers the canvas at this moment, and each paint until the finger lifts stores that same
  // canvas as the step back.
  editor.touch(true)
  for (const index of [0, 1, 2]) editor.paint(index)
  editor.touch(false)
  editor.undo()
  expect([cell(0), cell(1), cell(2)]).toEqual([painted(gold), painted(blue), dark])

  // A tap is told after the finger is up.
  for (const index of [2, 0]) {
    editor.touch(true)
    editor.touch(false)
    editor.paint(index)
  }
  // With the finger already up, each tap stores the canvas just before it. Undoing therefore takes
  // back the tap on 0 and leaves the one on 2.
  editor.undo()
  expect([cell(0), cell(2)]).toEqual([painted(gold), painted(coral)])
})

test('a tap that changes nothing doesn’t use up the step back', () => {
  const { editor, cell } = open()
  editor.paint(0)
  editor.chooseColor('brush', blue)
  // The first blue tap stores the coral canvas. The second finds the segment blue already and
  // leaves that step alone.
  editor.paint(0)
  editor.paint(0)
  editor.undo()
  expect(cell(0)).toEqual(painted(coral))
})

test('whoever chooses a colour after erasing paints with it', () => {
  const { editor, cell } = open()
  editor.chooseTool('eraser')
  editor.chooseColor('background', gold)
  // A background colour doesn't change the tool; a brush colour switches from the eraser to the
  // brush.
  expect(editor.store.getState().tool).toBe('eraser')
  editor.chooseColor('brush', blue)
  editor.paint(2)
  expect(cell(2)).toEqual(painted(blue))
})

test('nothing leaves a closed panel', async () => {
  const { editor, sent } = open()
  editor.paint(0)
  // Comes within the delay, so the waiting send is cancelled before `onApply` is called.
  editor.close()
  await vi.runAllTimersAsync()
  expect(sent).toHaveLength(0)
})
