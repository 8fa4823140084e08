// What travels between the server and the services of the backend.

import type { IncomingMessage, ServerResponse } from 'node:http'
import { isPlainRecord, type PlainRecord } from '../../src/domain'
import { Refusal } from './refusal'
import type { Switches } from './switches'
import type { World } from './world'

export type Request = {
  method: string
  /** Behind the service's own part. */
  path: string
  query: URLSearchParams
  headers: IncomingMessage['headers']
  body: PlainRecord
}

/** Without `json` the answer has no body. */
export type Answer = { status: number; json?: unknown }

export type Backend = { world: World; switches: Switches; now: number; log: (line: string) => void }

export type Service = {
  /** May throw a `Refusal`, which `refuse` then puts into the service's words. */
  answer(request: Request, backend: Backend): Answer
  refuse(refusal: Refusal, request: Request): Answer
}

const allowedHeaders =
  'authorization, apikey, content-type, prefer, accept-profile, content-profile, x-client-info, x-supabase-api-version, cache-control'

/** The app's pages come from another port. */
const sharingHeaders = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': allowedHeaders,
  'Access-Control-Allow-Methods': 'GET, POST, PUT, PATCH',
  'Access-Control-Max-Age': '600',
}

export async function readBody(incoming: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = []
  for await (const chunk of incoming) chunks.push(chunk)
  return Buffer.concat(chunks).toString()
}

export function parseBody(text: string): PlainRecord {
  if (text === '') return {}
  try {
    const body: unknown = JSON.parse(text)
    if (isPlainRecord(body)) return body
  } catch {}
  throw new Refusal(400, 'bad_json', 'The body is no JSON object')
}

export function send(outgoing: ServerResponse, { status, json }: Answer) {
  const headers = { ...sharingHeaders, 'Content-Type': 'application/json', Date: new Date().toUTCString() }
  outgoing.writeHead(status, headers)
  outgoing.end(json === undefined ? undefined : JSON.stringify(json))
}
