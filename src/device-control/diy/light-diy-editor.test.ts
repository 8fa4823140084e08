/*
 * Exercises the editor for layer programs together with the selection, remapping and folding
 * helpers of the light protocol. The editor tests go through its public methods and compare whole
 * programs by value, because each read of the program returns a new copy. A fixed clock makes the
 * time stamps predictable. The helper tests at the end need no editor and work as tables of input
 * and result.
 */
import { describe, expect, test } from 'vitest'
import { initI18nForTests } from '../../i18n'
import { remapDiyProgramTopology, selectionFor, snakeVisualIndexes } from '../../light-protocol'
import { layer, programOf } from '../../light-protocol/diy/diy-layer.fixture'
import { LightDiyEditor } from './light-diy-editor'

const threeLayers = programOf([layer('a'), layer('b'), layer('c')])

/**
 * Passing undefined for the name function makes the constructor use its default, which needs
 * translations only once a layer is duplicated. The clock stands at 5000.
 */
function edit(program = threeLayers, selectedLayerIndex = 0) {
  return new LightDiyEditor(program, selectedLayerIndex, undefined, () => 5000)
}

const layerIds = (editor: LightDiyEditor) => editor.program.layers.map(({ id }) => id)
const selection = (editor: LightDiyEditor) =>
  editor.program.layers[editor.selectedLayerIndex]?.selectedSegments

test('an edit cleans the selection and stamps the program', () => {
  const editor = edit()
  // The program has ten segments, so 12, -1 and 1.5 are dropped, the double 3 is kept once and the
  // rest is sorted, which leaves 3 and 7.
  editor.updateSelectedLayer((old) => ({ ...old, selectedSegments: [7, 3, 3, 12, -1, 1.5] }))
  expect(selection(editor)).toEqual([3, 7])
  expect(editor.program.updatedAt).toBe(5000)

  editor.setSegmentSelected(5, true)
  editor.setSegmentSelected(7, false)
  expect(selection(editor)).toEqual([3, 5])
  // Inverting works on the selection as the two calls before left it, 3 and 5, and so gives the
  // other eight of the ten segments.
  editor.applySelection('invert')
  expect(selection(editor)).toEqual([0, 1, 2, 4, 6, 7, 8, 9])
})

test('nothing outside shares the state', () => {
  const source = programOf([layer('a')])
  const editor = edit(source)
  let leaked = layer('unused')
  // The callback keeps the layer it was given and returns the same object, so both ways of sharing
  // are tried: through the argument and through the result.
  editor.updateSelectedLayer((old) => {
    leaked = old
    return old
  })
  // Three objects from outside are damaged in place: the program passed in, the layer seen by the
  // callback and a copy read from the editor. If one of them were shared, the comparison below
  // would see speed 1 or an empty palette.
  for (const { motion, palette, selectedSegments } of [
    source.layers[0] ?? leaked,
    leaked,
    editor.program.layers[0] ?? leaked,
  ]) {
    motion.speed = 1
    palette.length = 0
    selectedSegments.length = 0
  }
  expect(editor.program.layers).toEqual([layer('a')])
})

describe('layers', () => {
  test('a copy goes on top under the name of a copy', async () => {
    // The default name of a copy comes from the translations, so the language has to be loaded
    // before duplicating.
    await initI18nForTests('en')
    const editor = edit(programOf([layer('a', { name: 'Sky' }), layer('b')]))
    editor.duplicateSelectedLayer('copy')
    expect(editor.program.layers[2]).toEqual(layer('copy', { name: 'Sky copy' }))
    expect(editor.selectedLayerIndex).toBe(2)

    // A name function of one's own replaces the translated name. The copy of the first of three
    // layers lands at index 3, on top and not next to its source.
    const numbering = new LightDiyEditor(threeLayers, 0, (name) => `${name} 2`)
    numbering.duplicateSelectedLayer('copy')
    expect(numbering.program.layers[3]?.name).toBe(`${layer('a').name} 2`)
  })

  test('deleting the top layer selects the next one below', () => {
    const editor = edit(threeLayers, 2)
    editor.deleteSelectedLayer()
    expect(layerIds(editor)).toEqual(['a', 'b'])
    expect(editor.selectedLayerIndex).toBe(1)
  })

  // Fractions are cut off before the limits apply: 7.9 becomes 7 and then 2, the last of three
  // layers, while 1.9 becomes 1. The constructor and selectLayer must agree, and selecting is not
  // an undo step.
  test.each([
    { index: 7.9, selected: 2 },
    { index: 1.9, selected: 1 },
    { index: -1, selected: 0 },
  ])('layer $index is layer $selected', ({ index, selected }) => {
    expect(edit(threeLayers, index).selectedLayerIndex).toBe(selected)
    const editor = edit()
    editor.selectLayer(index)
    expect(editor.selectedLayerIndex).toBe(selected)
    expect(editor.canUndo).toBe(false)
  })
})

describe('history', () => {
  test('forty steps lead back, and forward again', () => {
    const editor = edit()
    const setSpeed = (speed: number) =>
      editor.updateSelectedLayer((old) => ({ ...old, motion: { ...old.motion, speed } }))
    const speed = () => editor.program.layers[0]?.motion.speed
    // One edit more than the history holds. The state before the first edit falls out, so forty
    // undos end at speed 1 and not at the speed of the fixture.
    for (let step = 1; step <= 41; step += 1) setSpeed(step)

    let undone = 0
    while (editor.undo()) undone += 1
    expect([undone, speed(), editor.canUndo]).toEqual([40, 1, false])

    // Counting down from 40 to 0 shows that redo has as many steps as undo had.
    while (editor.redo()) undone -= 1
    expect([undone, speed(), editor.canRedo]).toEqual([0, 41, false])

    editor.undo()
    // A new edit after an undo drops the steps that could have been redone, so speed 41 can't come
    // back.
    setSpeed(99)
    expect(editor.redo()).toBe(false)
  })

  test('undo brings back the selected layer and the old segments', () => {
    const editor = edit(threeLayers, 2)
    // The new program has one layer, so the selected index 2 is clamped to 0.
    editor.replaceAfterTopologyConfirmation(
      programOf([layer('new', { selectedSegments: [0] })], { segmentCount: 5 }),
    )
    expect([editor.selectedLayerIndex, editor.program.segmentCount]).toEqual([0, 5])
    // Selecting in the new state must not touch the state kept for undo, which still has index 2.
    editor.selectLayer(0)
    editor.undo()
    expect([editor.selectedLayerIndex, editor.program]).toEqual([2, threeLayers])
  })
})

describe('a refused edit changes nothing', () => {
  const eightLayers = programOf([...'abcdefgh'].map((id) => layer(id)))
  const tooFast = layer('a', { motion: { ...layer('a').motion, speed: 120 } })

  // Each row has an editor of its own, so the steps of one refused edit can't affect the next. The
  // errors come from different places: some from checks in the editor's methods, others from the
  // validation of the finished program.
  test.each<[string, LightDiyEditor, (editor: LightDiyEditor) => void]>([
    ['diy_percent_invalid:a:motionSpeed', edit(), (editor) => editor.updateSelectedLayer(() => tooFast)],
    ['diy_layer_limit_reached', edit(eightLayers), (editor) => editor.addLayer(layer('i'))],
    ['diy_layer_id_invalid', edit(), (editor) => editor.duplicateSelectedLayer('b')],
    [
      'diy_last_layer_cannot_be_deleted',
      edit(programOf([layer('a')])),
      (editor) => editor.deleteSelectedLayer(),
    ],
    ['diy_segment_out_of_range', edit(), (editor) => editor.setSegmentSelected(10, true)],
    ['diy_selection_preset_unknown', edit(), (editor) => editor.applySelection('thirds')],
    ['diy_layer_count_invalid', edit(), (editor) => editor.replaceAfterTopologyConfirmation(programOf([]))],
  ])('%s', (code, editor, change) => {
    // Two edits and one undo leave one step on each side. A refused edit that cleared the redo
    // steps or added an undo step too early would show up below.
    editor.applySelection('odd')
    editor.applySelection('all')
    editor.undo()
    const before = editor.program
    expect(() => change(editor)).toThrow(new Error(code))
    expect([editor.program, editor.selectedLayerIndex]).toEqual([before, 0])
    expect([editor.canUndo, editor.canRedo]).toEqual([true, true])
  })

  test('an invalid program can not be opened', () => {
    // Validation collects the problems and joins them with a comma, so the missing id and the
    // speed of 120 are reported together.
    expect(() => edit(programOf([tooFast], { id: '' }))).toThrow(
      new Error('diy_program_id_required,diy_percent_invalid:a:motionSpeed'),
    )
  })
})

// With an odd count the first half gets the middle segment. Odd and even count from one, so odd
// means the indexes 0, 2 and 4. The name toString exists on every plain object and must still be
// an unknown preset.
test.each([
  { preset: 'all', segments: [0, 1, 2, 3, 4] },
  { preset: 'clear', segments: [] },
  { preset: 'first-half', segments: [0, 1, 2] },
  { preset: 'second-half', segments: [3, 4] },
  { preset: 'odd', segments: [0, 2, 4] },
  { preset: 'even', segments: [1, 3] },
  { preset: 'invert', segments: [2, 3, 4] },
  { preset: 'toString', segments: null },
])('preset $preset of five segments is $segments', ({ preset, segments }) => {
  expect(selectionFor(preset, [0, 1], 5)).toEqual(segments)
})

// Indexes scale with the count: from ten to five, 0 and 1 both land on 0 and are kept once, and 9
// becomes 4. From five to ten each index doubles, so the gaps between them stay unselected.
test.each([
  { from: 10, to: 5, selected: [0, 1, 9], moved: [0, 4] },
  { from: 5, to: 10, selected: [0, 1, 2, 3, 4], moved: [0, 2, 4, 6, 8] },
  { from: 10, to: 10, selected: [3], moved: [3] },
])('segments $selected of $from become $moved of $to', ({ from, to, selected, moved }) => {
  const program = programOf([layer('a', { selectedSegments: selected })], { segmentCount: from })
  const remapped = remapDiyProgramTopology(program, to, 2, 5000)
  // The last row keeps ten segments, yet the new revision 2 alone is enough to ask for
  // confirmation.
  expect(remapped).toEqual({
    program: programOf([layer('a', { selectedSegments: moved })], {
      segmentCount: to,
      topologyRevision: 2,
      updatedAt: 5000,
    }),
    requiresConfirmation: true,
    previousSegmentCount: from,
    nextSegmentCount: to,
  })
  // With the same count and revision 1 nothing has changed, so the program comes back as it was
  // and needs no confirmation.
  expect(remapDiyProgramTopology(program, from, 1)).toMatchObject({ program, requiresConfirmation: false })
  expect(() => remapDiyProgramTopology(program, 0, 2)).toThrow('diy_segment_count_invalid')
})

test('a folded strip runs back in every second row', () => {
  // Seven segments in rows of three: 0 to 2 run forward, 5 to 3 run back, and the short last row
  // with only 6 runs forward again.
  expect(snakeVisualIndexes(7, 3)).toEqual([0, 1, 2, 5, 4, 3, 6])
  expect(snakeVisualIndexes(12, 5)).toEqual([0, 1, 2, 3, 4, 9, 8, 7, 6, 5, 10, 11])
  // Counts and row lengths that make no sense give an empty list and no error.
  for (const [count, perRow] of [[0], [2.5], [5, 0], [-1]] as const) {
    expect(snakeVisualIndexes(count, perRow)).toEqual([])
  }
})
