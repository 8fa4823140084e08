// The backend's HTTP address: finds the service that a request is for, and lets faults happen on the way.

import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { authService } from './auth'
import { carryOutDueCommands } from './devices/deliveries'
import { functionsService } from './functions'
import { seedGardenInUse } from './garden-in-use'
import { type Answer, type Backend, parseBody, readBody, type Service, send } from './http'
import { Refusal } from './refusal'
import { restService } from './rest'
import { type Fault, type Switches, usualSwitches } from './switches'
import type { World } from './world'
import { createWorldWriter, openWorld } from './world-file'

type LocalBackendOptions = {
  /** 0 takes a free one. */
  port?: number
  /** Where the world outlives a restart; without it, every backend starts with a new one. */
  file?: string | null
  /** Makes the world that a new backend starts with. */
  seed?: (now: number) => World
  log?: (line: string) => void
}

/** What an app must send with every request, signed in or not. */
export const publishableKey = 'sb_publishable_local'

const services: Record<string, Service> = {
  '/auth/v1/': authService,
  '/rest/v1/': restService,
  '/functions/v1/': functionsService,
}

export async function startLocalBackend({ port = 0, ...options }: LocalBackendOptions = {}) {
  const { log = () => {} } = options
  const cloud = openCloud(options)

  async function serve(incoming: IncomingMessage, outgoing: ServerResponse) {
    if (incoming.method === 'OPTIONS') return send(outgoing, { status: 204 })
    const answer = cloud.receive(incoming, await readBody(incoming))
    if (answer === 'closed') incoming.socket.destroy()
    else if (answer !== 'silent') send(outgoing, answer)
  }

  const server = createServer((incoming, outgoing) => {
    serve(incoming, outgoing).catch((error) => {
      // Also a page that was closed in the middle of its request ends here.
      log(String(error))
      incoming.socket.destroy()
    })
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    publishableKey,
    world: cloud.world,
    switches: cloud.switches,
    async stop() {
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}

/** The backend without its HTTP server. */
export function openCloud({
  file = null,
  seed = seedGardenInUse,
  log = () => {},
}: Omit<LocalBackendOptions, 'port'> = {}) {
  const world = openWorld(file, seed(Date.now()))
  const save = file === null ? () => {} : createWorldWriter(file, world)
  const switches = usualSwitches()

  return {
    world,
    switches,
    /** "closed" ends the connection without an answer, "silent" leaves it open. */
    receive(request: RequestHead, text: string): Answer | 'closed' | 'silent' {
      const fault = faultOf(request, switches)
      if (fault === 'dropped') return 'closed'
      if (fault === 'swallowed') return 'silent'
      const answer = answerRequest(request, text, fault, { world, switches, now: Date.now(), log })
      save()
      return fault === 'answer-lost' ? 'closed' : answer
    },
  }
}

type RequestHead = Pick<IncomingMessage, 'method' | 'url' | 'headers'>

function answerRequest(incoming: RequestHead, text: string, fault: Fault | null, backend: Backend): Answer {
  const { pathname, searchParams } = new URL(incoming.url ?? '/', 'http://backend')
  if (pathname === '/mails') return { status: 200, json: backend.world.mails }

  const found = Object.entries(services).find(([prefix]) => pathname.startsWith(prefix))
  if (!found) return { status: 404 }
  const [prefix, service] = found
  const { method = 'GET', headers } = incoming
  const request = { method, path: pathname.slice(prefix.length), query: searchParams, headers, body: {} }
  try {
    if (headers.apikey !== publishableKey) throw new Refusal(401, 'invalid_api_key', 'Invalid API key')
    if (fault === 'broken') throw new Refusal(500, 'internal_error', 'The service has failed')
    if (fault === 'unavailable') throw new Refusal(503, 'unavailable', 'The service is down')
    if (fault === 'refused') throw new Refusal(403, 'forbidden', 'Not for this account')
    if (fault === 'token-expired') throw new Refusal(401, 'bad_jwt', 'JWT expired')
    request.body = parseBody(text)
    carryOutDueCommands(backend.world, backend.now)
    const answer = service.answer(request, backend)
    // What takes a device no time is done when the answer leaves.
    carryOutDueCommands(backend.world, backend.now)
    return fault === 'not-ok' ? { status: 200, json: { ok: false } } : answer
  } catch (error) {
    return service.refuse(error instanceof Refusal ? error : unexpected(error, backend), request)
  }
}

function faultOf({ url = '/' }: RequestHead, { faults }: Switches): Fault | null {
  const [, name = ''] = /([^/?]*)(\?|$)/.exec(url) ?? []
  return faults.get(name) ?? faults.get('*') ?? null
}

function unexpected(error: unknown, { log }: Backend): Refusal {
  log(error instanceof Error ? String(error.stack) : String(error))
  return new Refusal(500, 'internal_error', 'The backend itself has failed')
}
