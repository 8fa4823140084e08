// Edge functions answer in one envelope. An API family sees only the data in it.

import type { SupabaseClient } from '@supabase/supabase-js'
import { isPlainRecord, type PlainRecord } from '../../domain'
import {
  CorvaneError,
  type EdgeResponseEnvelope,
  mapError,
  structuredEdgeError,
  trimmed,
} from '../errors/errors'
import { asRecord } from './answer'

/** One edge function, ready to be called: takes the request body, gives the envelope's data unchecked. */
export type EdgeInvoker = (body: PlainRecord) => Promise<unknown>

export type DeviceApiTrafficEvent = {
  /** The edge function's name. */
  endpoint: string
  direction: 'request' | 'response' | 'error'
  requestId: string | null
  rawData: unknown
}

export type DeviceTrafficLogger = (event: DeviceApiTrafficEvent) => void

export async function invokeEdge(
  client: Pick<SupabaseClient, 'functions'>,
  endpoint: string,
  body: PlainRecord,
  deviceTrafficLogger?: DeviceTrafficLogger,
): Promise<unknown> {
  const sentId = requestIdFromBody(body)
  const report = (
    direction: DeviceApiTrafficEvent['direction'],
    requestId: string | null,
    rawData: unknown,
  ) => emitDeviceApiTraffic(deviceTrafficLogger, { endpoint, direction, requestId, rawData })

  report('request', sentId, body)
  const { data, error: failure } = await client.functions.invoke<unknown>(endpoint, { body })
  if (failure) {
    const error = await mapEdgeInvocationError(failure)
    report('error', error.requestId ?? sentId, await rawEdgeInvocationFailure(failure, data))
    throw error
  }
  report('response', requestIdFromResponse(data) ?? sentId, data)

  const envelope: EdgeResponseEnvelope = asRecord(data)
  if (envelope.ok === true) return envelope.data
  throw structuredEdgeError(envelope) ?? new CorvaneError('internal_error', '请求失败')
}

export function requestIdFromBody(body: PlainRecord): string | null {
  return requestIdFromResponse(body) ?? requestIdFromResponse(body.input)
}

export function requestIdFromResponse(answer: unknown): string | null {
  return (isPlainRecord(answer) && trimmed(answer.requestId)) || null
}

/** Logging must never change how a call ends. */
export function emitDeviceApiTraffic(logger: DeviceTrafficLogger | undefined, event: DeviceApiTrafficEvent) {
  try {
    logger?.(event)
  } catch {}
}

type FailedResponse = {
  status: number
  json(): Promise<unknown>
  text?(): Promise<string>
  clone?(): FailedResponse
}

/** The HTTP answer of a failed call; null when none came. */
export function responseContext(failure: unknown): FailedResponse | null {
  const context = isPlainRecord(failure) ? failure.context : null
  return isPlainRecord(context) && typeof context.status === 'number' && typeof context.json === 'function'
    ? (context as FailedResponse)
    : null
}

export async function mapEdgeInvocationError(failure: unknown): Promise<CorvaneError> {
  const response = responseContext(failure)
  if (!response) return mapError(failure)
  try {
    const envelope = asRecord(await (response.clone?.() ?? response).json())
    const error = structuredEdgeError(envelope, response.status, failure)
    if (error) return error
  } catch {
    // A gateway answers in words of its own: the status has to do.
  }
  return mapError(failure, response.status)
}

/** What the traffic log keeps of a failed call. */
export async function rawEdgeInvocationFailure(failure: unknown, data: unknown) {
  const { name, message } = isPlainRecord(failure) ? failure : {}
  const response = responseContext(failure)
  if (!response) return { data, error: { name, message } }

  const { status, clone } = response
  const body = clone ? { body: await readBody(() => clone.call(response)) } : {}
  return { data, error: { name, message }, response: { status, ...body } }
}

async function readBody(copyResponse: () => FailedResponse): Promise<unknown> {
  try {
    return await copyResponse().json()
  } catch {
    return readText(copyResponse).catch(() => '[unreadable response]')
  }
}

async function readText(copyResponse: () => FailedResponse): Promise<string> {
  const copy = copyResponse()
  return copy.text ? copy.text() : '[non-json response]'
}
