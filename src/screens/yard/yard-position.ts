// Where a new garden lies: at the phone's place. Its sunrise and sunset follow from it.

import { createStore, type StoreApi } from 'zustand'
import { validYardCoordinates } from '../../domain'
import { type AppStateSource, appState } from '../../platform/app-state'
import { type PhonePosition, type Position, phonePosition } from '../../platform/position'

export type YardPositionState = {
  accountId: string | null
  point: Position | null
  /** A missing permission, the phone's location services, or anything else. */
  error: 'permission' | 'services' | 'unavailable' | null
  loading: boolean
}

export type YardPositionStore = StoreApi<YardPositionState> & {
  /** Reads the position unless it is known for this account. Gives the function that ends the reading. */
  follow(accountId: string | null): () => void
  /** Does nothing once there is a position. */
  retry(): void
}

type Surroundings = { phone?: PhonePosition; app?: AppStateSource }

export function createYardPositionStore(surroundings: Surroundings = {}): YardPositionStore {
  const store = createStore<YardPositionState>()(() => reading(null))
  let restart: (() => void) | null = null

  function read(accountId: string | null): () => void {
    const held = store.getState()
    if (held.accountId === accountId && held.point) return () => {}

    const controller = new AbortController()
    const end = (outcome: Partial<YardPositionState>) => {
      if (!controller.signal.aborted) store.setState({ ...reading(accountId), loading: false, ...outcome })
    }
    store.setState(reading(accountId))
    getCurrentYardCoordinates(controller.signal, surroundings).then(
      (point) => end({ point }),
      (error) => end({ error: errorStates[error.message] ?? 'unavailable' }),
    )
    return () => controller.abort()
  }

  function follow(accountId: string | null) {
    let stop = read(accountId)
    restart = () => {
      stop()
      stop = read(accountId)
    }
    return () => {
      restart = null
      stop()
    }
  }

  return Object.assign(store, { follow, retry: () => restart?.() })
}

export const reading = (accountId: string | null): YardPositionState => ({
  accountId,
  point: null,
  error: null,
  loading: true,
})

const errorStates: Partial<Record<string, YardPositionState['error']>> = {
  yard_location_permission_denied: 'permission',
  yard_location_services_disabled: 'services',
}

export class YardLocationError extends Error {
  readonly code: string

  constructor(code: string) {
    super(code)
    this.code = code
  }
}

/** Fails with a code that begins with "yard_location_". */
export async function getCurrentYardCoordinates(
  signal: AbortSignal,
  { phone = phonePosition, app = appState }: Surroundings = {},
): Promise<Position> {
  const demandWanted = () => {
    if (signal.aborted) throw new YardLocationError('yard_location_cancelled')
  }
  demandWanted()
  const isPermitted = await phone.requestPermission()
  demandWanted()
  if (!isPermitted) throw new YardLocationError('yard_location_permission_denied')

  // Leaving the app ends the reading, but not the question before it: Android's own dialog covers the app, too.
  const reading = new AbortController()
  const cancel = () => reading.abort()
  signal.addEventListener('abort', cancel)
  const unsubscribe = app.subscribe((phase) => phase === 'background' && cancel())
  try {
    const { longitude, latitude } = await phone.read(reading.signal)
    demandWanted()
    if (validYardCoordinates({ longitude, latitude })) return { longitude, latitude }
    throw new YardLocationError('yard_location_unavailable')
  } finally {
    signal.removeEventListener('abort', cancel)
    unsubscribe()
  }
}
