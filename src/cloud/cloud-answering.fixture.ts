import { connect, startBackend } from './backend.fixture'

/** The app's client over a backend whose edge functions all answer with this data. */
export async function cloudAnswering(data: unknown) {
  const backend = await startBackend(() => ({ json: { ok: true, data } }))
  return { ...connect(backend), requests: backend.requests }
}
