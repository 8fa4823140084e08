// The app doesn't use this yet.

import { tx } from '../../i18n'
import {
  assertValidDiyProgram,
  cleanSelection,
  cloneProgram,
  type DiyLayer,
  type DiyLayerProgram,
  LIGHT_DIY_MAX_LAYERS,
  selectionFor,
} from '../../light-protocol'
import { trueNow } from '../../platform/clock'

/**
 * Counts undo steps. With the 41st edit the oldest state is dropped and can't be reached any more.
 */
export const LIGHT_DIY_HISTORY_LIMIT = 40

/**
 * The index belongs to the state, so that undo brings back the layer that was selected along with
 * the program.
 */
export type DiyEditorState = { program: DiyLayerProgram; selectedLayerIndex: number }

/**
 * One layer program while it is edited. Every edit is one undo step and leaves a valid program, or fails
 * and changes nothing. Nothing that goes in or out is shared with the editor's own state.
 */
export class LightDiyEditor {
  #current: DiyEditorState
  /**
   * The last entry is the next step. States move between the two stacks and #current without being
   * cloned, because nothing outside holds them.
   */
  #undoStack: DiyEditorState[] = []
  #redoStack: DiyEditorState[] = []
  readonly #copyName: (name: string) => string
  readonly #now: () => number

  constructor(
    program: DiyLayerProgram,
    selectedLayerIndex = 0,
    copyName = (name: string) => tx('common.copyName', { name }),
    now = trueNow,
  ) {
    // Validation comes first: it refuses a program without layers, so the clamp below has at least
    // one layer to point at.
    assertValidDiyProgram(program)
    this.#current = cloneState({ program, selectedLayerIndex: clampLayerIndex(selectedLayerIndex, program) })
    this.#copyName = copyName
    this.#now = now
  }

  /**
   * Returns a new copy on each read. Changing it does nothing to the editor, and two reads are
   * equal but not identical.
   */
  get program(): DiyLayerProgram {
    return cloneProgram(this.#current.program)
  }

  get selectedLayerIndex(): number {
    return this.#current.selectedLayerIndex
  }

  get canUndo(): boolean {
    return this.#undoStack.length > 0
  }

  get canRedo(): boolean {
    return this.#redoStack.length > 0
  }

  /**
   * Changes the current state in place, so it is no undo step and leaves redo possible. The next
   * edit stores the index chosen here with the old state.
   */
  selectLayer(index: number): void {
    this.#current.selectedLayerIndex = clampLayerIndex(index, this.#current.program)
  }

  /**
   * The callback works on a clone, so it may even change the layer it gets. If it throws, the
   * commit ends before the state or the history is touched.
   */
  updateSelectedLayer(update: (layer: DiyLayer) => DiyLayer): void {
    this.commit(({ program, selectedLayerIndex }) => {
      const layer = program.layers[selectedLayerIndex]
      if (!layer) throw new Error('diy_layer_not_found')
      const updated = withCleanSelection(update(layer), program)
      const layers = program.layers.map((other, index) => (index === selectedLayerIndex ? updated : other))
      return { program: { ...program, layers, updatedAt: this.#now() }, selectedLayerIndex }
    })
  }

  /** Puts the layer on top and selects it. */
  addLayer(layer: DiyLayer): void {
    if (this.#current.program.layers.length >= LIGHT_DIY_MAX_LAYERS) {
      throw new Error('diy_layer_limit_reached')
    }
    // The top is the end of the list, so the old number of layers is the index of the new one.
    this.commit(({ program }) => ({
      program: {
        ...program,
        layers: [...program.layers, withCleanSelection(layer, program)],
        updatedAt: this.#now(),
      },
      selectedLayerIndex: program.layers.length,
    }))
  }

  duplicateSelectedLayer(id: string): void {
    const layer = this.#current.program.layers[this.selectedLayerIndex]
    if (!layer) throw new Error('diy_layer_not_found')
    // The shallow copy still shares palette and motion with its source until commit clones the
    // result. An id that is already taken is refused by the validation there.
    this.addLayer({ ...layer, id, name: this.#copyName(layer.name) })
  }

  deleteSelectedLayer(): void {
    if (this.#current.program.layers.length <= 1) throw new Error('diy_last_layer_cannot_be_deleted')
    this.commit(({ program, selectedLayerIndex }) => {
      const layers = program.layers.filter((_, index) => index !== selectedLayerIndex)
      // The index stays and then points at the layer that moved down into the gap. Only for the
      // top layer it has to shrink: index 2 of three becomes 1 of two.
      return {
        program: { ...program, layers, updatedAt: this.#now() },
        selectedLayerIndex: Math.min(selectedLayerIndex, layers.length - 1),
      }
    })
  }

  /** Takes the presets of `selectionFor`. */
  applySelection(preset: string): void {
    const { segmentCount } = this.#current.program
    this.updateSelectedLayer((layer) => {
      const selectedSegments = selectionFor(preset, layer.selectedSegments, segmentCount)
      // Only an unknown preset fails here. The empty list of "clear" is truthy and passes.
      if (!selectedSegments) throw new Error('diy_selection_preset_unknown')
      return { ...layer, selectedSegments }
    })
  }

  setSegmentSelected(segment: number, selected: boolean): void {
    // Checked here because cleaning the selection would drop such a segment silently instead of
    // failing.
    if (!Number.isInteger(segment) || segment < 0 || segment >= this.#current.program.segmentCount) {
      throw new Error('diy_segment_out_of_range')
    }
    this.updateSelectedLayer((layer) => {
      // Taking the segment out first keeps it from being listed twice. The order doesn't matter,
      // since updateSelectedLayer sorts the selection. Setting a segment to what it already is
      // still makes an undo step.
      const others = layer.selectedSegments.filter((other) => other !== segment)
      return { ...layer, selectedSegments: selected ? [...others, segment] : others }
    })
  }

  undo(): boolean {
    return this.#step(this.#undoStack, this.#redoStack)
  }

  redo(): boolean {
    return this.#step(this.#redoStack, this.#undoStack)
  }

  /**
   * Takes the program as it is, including its time stamp, and keeps the selected index as far as
   * the new layers allow. Undo leads back to the old segment count.
   */
  replaceAfterTopologyConfirmation(program: DiyLayerProgram): void {
    this.commit(({ selectedLayerIndex }) => ({
      program,
      selectedLayerIndex: clampLayerIndex(selectedLayerIndex, program),
    }))
  }

  /** The one way an edit changes the state. */
  commit(transform: (state: DiyEditorState) => DiyEditorState): void {
    // Both the transform and the validation may throw, so they run before any field is written.
    // That is what leaves state and history untouched after a refused edit.
    const next = transform(cloneState(this.#current))
    assertValidDiyProgram(next.program)
    this.#undoStack = [...this.#undoStack, this.#current].slice(-LIGHT_DIY_HISTORY_LIMIT)
    this.#redoStack = []
    // The result may hold objects of the caller, such as a layer passed to addLayer, and is cloned
    // to cut that link.
    this.#current = cloneState(next)
  }

  /**
   * Undo and redo are the same move with the stacks swapped. The states were valid when they were
   * stored, so they are neither validated nor stamped again. Returns false when there is no step
   * left.
   */
  #step(from: DiyEditorState[], to: DiyEditorState[]): boolean {
    const state = from.pop()
    if (!state) return false
    to.push(this.#current)
    this.#current = state
    return true
  }
}

function cloneState({ program, selectedLayerIndex }: DiyEditorState): DiyEditorState {
  return { program: cloneProgram(program), selectedLayerIndex }
}

/**
 * The lower limit is applied last, so even an empty program gives 0 and not -1. Commit can then
 * refuse that program with its proper error.
 */
function clampLayerIndex(index: number, program: DiyLayerProgram): number {
  return Math.max(0, Math.min(Math.trunc(index), program.layers.length - 1))
}

function withCleanSelection(layer: DiyLayer, { segmentCount }: DiyLayerProgram): DiyLayer {
  return { ...layer, selectedSegments: cleanSelection(layer.selectedSegments, segmentCount) }
}
