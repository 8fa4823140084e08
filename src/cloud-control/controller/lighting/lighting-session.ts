// What the editor of one target's lighting knows: what was saved, what last played, and whether the draft on the
// screen differs from both.

import type { ControllerSavedLighting } from '../../../cloud'
import type {
  ControllerLightingTarget,
  ControllerOperation,
  ControllerPreviewSettings,
} from '../../../domain'
import { callListeners } from '../../../platform/listeners'
import { controllerTargetKey } from '../target-key'
import {
  type ControllerLightingMemory,
  copyPreviewSettings,
  restoreControllerLighting,
} from './lighting-memory'

export const createControllerLightingSession = (
  target: ControllerLightingTarget,
  defaults: ControllerPreviewSettings,
) => new ControllerLightingSession(target, defaults)

export class ControllerLightingSession {
  readonly #target: ControllerLightingTarget
  readonly #defaults: ControllerPreviewSettings
  readonly #listeners = new Set<() => void>()
  #changeCount = 0

  #memory: ControllerLightingMemory
  #history: ControllerOperation[] = []
  #loading: Promise<ControllerLightingMemory> | null = null
  #saved: ControllerSavedLighting | null = null
  /** Of reads and saves of the saved lighting only the newest counts. */
  #savedRequest = 0

  #editVersion = 0
  /** The edit that was last saved or played. */
  #confirmedVersion = 0
  /** Commands under way, with the edit that each was made from. */
  readonly #tracked = new Map<string, number>()

  constructor(target: ControllerLightingTarget, defaults: ControllerPreviewSettings) {
    this.#target = target
    this.#defaults = defaults
    this.#memory = restoreControllerLighting([], target, defaults)
  }

  get memory(): ControllerLightingMemory {
    return this.#memory
  }

  get saved(): ControllerSavedLighting | null {
    return this.#saved
  }

  get dirty(): boolean {
    return this.#editVersion !== this.#confirmedVersion
  }

  /** Gives the way to undo it. */
  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  /** Rises with every change that listeners are told of. */
  readonly version = (): number => this.#changeCount

  /** The number goes with the answer to `loadSaved` or `acceptSaved`. */
  beginSavedRequest(): number {
    this.#savedRequest += 1
    return this.#savedRequest
  }

  /** The saved settings replace the memory. */
  loadSaved(saved: ControllerSavedLighting, request = this.#savedRequest) {
    if (request !== this.#savedRequest) return
    if (!this.#isOurs(saved)) throw new Error('Lighting target mismatch')
    this.#saved = saved
    if (saved.settings) this.#memory = { settings: copyPreviewSettings(saved.settings), complete: true }
    this.#notify()
  }

  /**
   * The memory stays as it is. `submittedVersion` is the edit that was saved; −1 when the lighting was only read
   * and the draft is none the cleaner for it.
   */
  acceptSaved(saved: ControllerSavedLighting, submittedVersion: number, request = this.#savedRequest) {
    if (request !== this.#savedRequest || !this.#isOurs(saved)) return
    if (saved.revision < (this.#saved?.revision ?? 0)) return
    this.#saved = saved
    this.#confirm(submittedVersion)
    this.#notify()
  }

  edit() {
    this.#editVersion += 1
    this.#notify()
  }

  submitVersion(): number {
    return this.#editVersion
  }

  track(operation: ControllerOperation, submittedVersion: number) {
    if (this.#isOurs(operation)) this.#tracked.set(operation.operationId, submittedVersion)
  }

  /** Reads the target's past operations once; after a failure the next call tries again. */
  load(readOperations: () => Promise<readonly ControllerOperation[]>): Promise<ControllerLightingMemory> {
    this.#loading ??= this.#loadHistory(readOperations).catch((failure) => {
      this.#loading = null
      throw failure
    })
    return this.#loading
  }

  /** Whether a tracked command has changed the lighting. */
  observe(operations: readonly ControllerOperation[]): boolean {
    const played = operations.filter((operation) => this.#settle(operation))
    if (played.length > 0) this.#notify()
    return played.length > 0
  }

  async #loadHistory(readOperations: () => Promise<readonly ControllerOperation[]>) {
    const operations = await readOperations()
    // What ended while they were read may be missing among them, or still be under way there.
    this.#remember([...without(operations, this.#history), ...this.#history])
    return this.#memory
  }

  #settle(operation: ControllerOperation): boolean {
    const { operationId, terminal, executionStatus, action } = operation
    const submittedVersion = this.#tracked.get(operationId)
    if (submittedVersion === undefined || !terminal) return false
    this.#tracked.delete(operationId)
    if (executionStatus !== 'succeeded') return false

    this.#remember([...without(this.#history, [operation]), operation])
    if (action.kind !== 'stop-effect') this.#confirm(submittedVersion)
    return true
  }

  #remember(history: ControllerOperation[]) {
    this.#history = history
    this.#memory = restoreControllerLighting(history, this.#target, this.#defaults)
  }

  #confirm(submittedVersion: number) {
    if (submittedVersion === this.#editVersion) this.#confirmedVersion = submittedVersion
  }

  #isOurs({ target }: Pick<ControllerSavedLighting, 'target'> | ControllerOperation): boolean {
    return controllerTargetKey(target) === controllerTargetKey(this.#target)
  }

  #notify() {
    this.#changeCount += 1
    callListeners(this.#listeners)
  }
}

function without(
  operations: readonly ControllerOperation[],
  known: readonly ControllerOperation[],
): ControllerOperation[] {
  const knownIds = new Set(known.map(({ operationId }) => operationId))
  return operations.filter(({ operationId }) => !knownIds.has(operationId))
}
