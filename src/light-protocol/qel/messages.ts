// Reading attributes of a light and invoking its commands.

import { encodeQelBody, Qel, type QelBody, type QelPath } from './body'
import { children, QelStatusError, type QelValue, type TlvNode } from './tlv'

export type QelRequest = {
  /** The light, unless named. */
  endpoint?: number
  cluster: number
  command: number
  /** The item of the answer, where it isn't the command. */
  responseCommand?: number
  /** A struct. */
  fields?: TlvNode
}

export type QelReportEntry = { path: QelPath; value: QelValue }

export type QelInvokeResponse = {
  /** The item is the response command. */
  path: QelPath
  /** A struct. */
  fields: TlvNode | null
}

export function qelReadRequest(messageId: number, paths: readonly QelPath[]): Uint8Array {
  const entries = paths.map((path) => ({ path, value: null }))
  return encodeQelBody({ opcode: Qel.readRequest, messageId, entries })
}

export function qelInvokeRequest(messageId: number, requests: readonly QelRequest[]): Uint8Array {
  const entries = requests.map(({ endpoint = Qel.endpoint, cluster, command, fields = null }) => ({
    path: { endpoint, cluster, item: command },
    value: fields,
  }))
  return encodeQelBody({ opcode: Qel.invokeRequest, messageId, entries })
}

/** A refused attribute has its status as value, and whoever reads that value gets a `QelStatusError`. */
export function decodeQelReport(body: QelBody): QelReportEntry[] {
  assertOpcode(body, Qel.reportData)
  return body.entries.map(({ path, value }) => {
    if (!value) throw new Error('qel_report_value_missing')
    return { path, value }
  })
}

/** One answer for each request, in order. The first refusal fails them all. */
export function decodeQelInvokeResponses(body: QelBody): QelInvokeResponse[] {
  assertOpcode(body, Qel.invokeResponse)
  return body.entries.map(({ path, value }) => {
    if (value?.kind !== 'status') {
      if (value) children(value, 'struct')
      return { path, fields: value }
    }
    if (value.value !== 0) throw new QelStatusError(value.value)
    return { path, fields: null }
  })
}

function assertOpcode(body: QelBody, opcode: number): void {
  if (body.opcode !== opcode) throw new Error('qel_body_opcode_unexpected')
}
