// A backend on a free port whose answers the test chooses, so that the real library talks over a real connection.

import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { onTestFinished } from 'vitest'
import { createSecureStorage } from '../platform/secure-storage.node'
import { createSupabaseClient } from './requests/supabase'
import { createSupabaseTransport } from './transport'

export type BackendRequest = {
  method: string
  path: string
  query: URLSearchParams
  headers: IncomingMessage['headers']
  body: unknown
}

/** "dropped" closes the connection without an answer, "silent" keeps it open. */
export type BackendAnswer =
  { status?: number; json?: unknown; text?: string; location?: string } | 'dropped' | 'silent'

export type Backend = Awaited<ReturnType<typeof startBackend>>

export async function startBackend(answer: (request: BackendRequest) => BackendAnswer) {
  const requests: BackendRequest[] = []
  const server = createServer(async (incoming, outgoing) => {
    const { pathname, searchParams } = new URL(incoming.url ?? '/', 'http://backend')
    const { method = 'GET', headers } = incoming
    const request = { method, path: pathname, query: searchParams, headers, body: await readJson(incoming) }
    requests.push(request)

    const given = answer(request)
    if (given === 'silent') return
    if (given === 'dropped') {
      incoming.socket.destroy()
      return
    }
    const { status = 200, json = null, text, location } = given
    const type = text === undefined ? 'application/json' : 'text/plain'
    outgoing
      .writeHead(status, { 'Content-Type': type, ...(location && { Location: location }) })
      .end(text ?? (status === 204 ? undefined : JSON.stringify(json)))
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))

  const stop = async () => {
    server.closeAllConnections()
    await new Promise((resolve) => server.close(resolve))
  }
  onTestFinished(stop)
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, requests, stop }
}

/** The app's client as it starts on a phone with these secrets. */
export function connect(
  { url, publishableKey = 'sb_publishable_test' }: { url: string; publishableKey?: string },
  secrets = createSecureStorage(),
) {
  const client = createSupabaseClient({ url, publishableKey, secrets })
  // A session that waits for its network would go on trying.
  onTestFinished(() => secrets.removeItem('garden.session'))
  return { client, secrets, ...createSupabaseTransport(client) }
}

async function readJson(incoming: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = []
  for await (const chunk of incoming) chunks.push(chunk)
  return chunks.length ? JSON.parse(Buffer.concat(chunks).toString()) : null
}

const user = {
  id: 'user-1',
  email: 'ana@example.com',
  phone: '',
  app_metadata: {},
  user_metadata: {},
  aud: '',
}

/** What the authentication service answers a sign-in with. */
export function sessionAnswer({ token = 'first', lifetimeSeconds = 3_600, name = '' } = {}) {
  return {
    access_token: `header.${token}.signature`,
    refresh_token: `${token}-refresh`,
    token_type: 'bearer',
    expires_in: lifetimeSeconds,
    expires_at: Math.floor(Date.now() / 1_000) + lifetimeSeconds,
    user: { ...user, user_metadata: { display_name: name } },
  }
}
