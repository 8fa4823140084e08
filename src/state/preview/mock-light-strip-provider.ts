// The app doesn't use this yet.

// Keeps the simulated light strip for as long as the app runs, whoever is signed in and whichever garden is open.

import { type ReactNode, useState } from 'react'
import { createStore, type StoreApi } from 'zustand'
import type { Command, CommandAction, CommandParameters, CommandReceipt } from '../../device-control'
import type { LightTopology, StripProfile } from '../../light-protocol'
import { LocalScheduleRepository } from '../../storage/local-schedule-repository'
import { useCorvaneStore } from '../account'
import { useDevicesStore } from '../devices'
import type { LampPatch } from '../lamps'
import { createStoreContext } from '../store-context'
import {
  createMockLightStripMetadata,
  createMockLightStripRuntime,
  MOCK_LIGHT_STRIP_MAX_SEGMENTS,
  type MockLightStripMetadata,
  type MockLightStripRuntime,
  mockStripProfile,
  mockTopology,
  mockTopologyFlags,
  patchMockLightStrip,
} from './mock-light-strip'
import { executeMockLightStripCommand, mockPreviewSeconds } from './mock-light-strip-commands'
import { addSimulatedStrip } from './simulated-strip-hub'

/**
 * What components can read and call. Runtime and metadata are replaced and not changed in place,
 * so subscribers can compare references.
 */
type MockLightStripState = {
  runtime: MockLightStripRuntime
  metadata: MockLightStripMetadata
  patch(patch: LampPatch): void
  updateMetadata(patch: Partial<MockLightStripMetadata>): void
  execute<Action extends CommandAction>(
    action: Action,
    parameters: CommandParameters[Action],
  ): Promise<CommandReceipt>
  /** As it came out of the box. */
  reset(): void
  /** What a strip says of its length. */
  readLengthConfiguration(): { topology: LightTopology; profile: StripProfile; maxCutUnits: number }
}

export type MockLightStripStore = StoreApi<MockLightStripState>

/** A length on trial, until it's committed, cancelled or forgotten. */
type Preview = { token: string; segments: number; expiresAt: number }

/**
 * The clock can be passed in, so that tests can let a preview expire without waiting.
 */
export const createMockLightStripStore = (now = Date.now): MockLightStripStore =>
  createStore<MockLightStripState>()((set, get) => {
    // Kept outside the state and left alone by reset, so an operation id isn't used twice in the
    // life of a store.
    let commandCount = 0
    // Also outside the state: a preview that starts or expires doesn't by itself notify
    // subscribers, who have to ask readLengthConfiguration.
    let preview: Preview | null = null

    // There is no timer. Expiry is noticed when somebody asks, so read the preview through this
    // and not directly. At exactly expiresAt it's already over.
    const livePreview = () => {
      if (preview && now() >= preview.expiresAt) preview = null
      return preview
    }

    return {
      runtime: createMockLightStripRuntime(),
      metadata: createMockLightStripMetadata(),
      patch(patch) {
        const { runtime } = get()
        set({ runtime: { ...runtime, lamp: patchMockLightStrip(runtime.lamp, patch) } })
      },
      updateMetadata: (patch) => set({ metadata: { ...get().metadata, ...patch } }),

      async execute(action, parameters) {
        const live = livePreview()
        // Counted before the token is checked, so a refused command uses up a number too.
        commandCount += 1
        const operationId = `mock-light-strip-${commandCount}`
        const command = { action, parameters } as Command
        const endsPreview =
          command.action === 'light.topology.commit' || command.action === 'light.topology.cancel'
        // Refuses a commit or cancel with no live preview or with another preview's token.
        // Returning here leaves the runtime and a newer preview untouched.
        if (endsPreview && (!live || command.parameters.transactionId !== live.token)) {
          return { operationId, route: 'ble', status: 'failed', errorCode: 'preview_expired' }
        }
        const { runtime, previewSegments, receipt } = executeMockLightStripCommand({
          ...command,
          runtime: get().runtime,
          operationId,
          pendingPreviewSegments: live?.segments,
        })
        if (endsPreview) preview = null
        // Ordinary commands also hand back the pending length, but their receipts have no
        // transactionId. So they neither replace the token nor extend the time; only a new preview
        // does.
        if (receipt.transactionId && previewSegments !== undefined) {
          const expiresAt = now() + mockPreviewSeconds * 1000
          preview = { token: receipt.transactionId, segments: previewSegments, expiresAt }
        }
        // Nothing is awaited before this, so the state has already changed when execute returns
        // its promise, and commands can't overlap.
        set({ runtime })
        return receipt
      },

      // Drops the preview as well, so a token from before the reset can't be committed afterwards.
      reset() {
        preview = null
        set({ runtime: createMockLightStripRuntime(), metadata: createMockLightStripMetadata() })
      },

      readLengthConfiguration() {
        const live = livePreview()
        const topology = mockTopology(get().runtime)
        // Laid over the topology below. Without a live preview this is null, and spreading null
        // adds nothing, so the committed values show.
        const previewed = live && {
          effectiveCutUnits: live.segments,
          flags: topology.flags | mockTopologyFlags.previewActive,
          previewRemainingSeconds: Math.ceil((live.expiresAt - now()) / 1000),
        }
        return {
          topology: { ...topology, ...previewed },
          profile: mockStripProfile,
          maxCutUnits: MOCK_LIGHT_STRIP_MAX_SEGMENTS,
        }
      },
    }
  })

const strip = createStoreContext<MockLightStripState, MockLightStripStore>(
  'useMockLightStrip',
  'MockLightStripProvider',
)

export function MockLightStripProvider({ children }: { children?: ReactNode }) {
  const hub = useDevicesStore()
  const account = useCorvaneStore()
  // The initializer keeps one store across renders, and the strip is added to the hub there rather
  // than on each render.
  const [store] = useState(() => {
    // This strip is the new store and hides the outer one, the context, which provides it below.
    const strip = createMockLightStripStore()
    addSimulatedStrip(hub, { strip, account, schedules: new LocalScheduleRepository() })
    return strip
  })
  return strip.provide(store, children)
}

export const useMockLightStripStore = strip.useStore

export const useMockLightStrip = strip.useValues
