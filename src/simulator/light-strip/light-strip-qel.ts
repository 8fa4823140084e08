/*
 * Answers the Qel bodies that read attributes or invoke commands, keeping the request's message
 * id. A body is decoded first, then its entries go to the attribute table or, in order, to the
 * commands, and the results are encoded as the matching response. A refusal from the caller skips
 * both and gives each entry that status under its own path. Bodies that can't be decoded or have
 * another opcode get null.
 */
import { decodeQelBody, Qel, type QelBody, type QelPath } from '../../light-protocol'
import { encodeQelBody, type QelEntry } from '../../light-protocol/qel/body'
import { reportAttributes } from './light-strip-attributes'
import { invokeCommand } from './light-strip-commands'
import type { StripDevice } from './light-strip-state'

/** Null for a body that the strip can't read. */
export function answerQelBody(
  device: StripDevice,
  payload: Uint8Array,
  refusal: number | null,
): Uint8Array | null {
  const request = readBody(payload)
  if (!request) return null
  const { messageId, entries } = request
  // Null means no refusal, so the ?? below falls through to the real work. With a refusal no
  // command runs.
  const refused = refusal === null ? null : entries.map(({ path }) => refusedEntry(path, refusal))

  if (request.opcode === Qel.readRequest) {
    const paths = entries.map(({ path }) => path)
    const report = refused ?? reportAttributes(device, paths)
    return encodeQelBody({ opcode: Qel.reportData, messageId, entries: report })
  }
  if (request.opcode === Qel.invokeRequest) {
    const answers = refused ?? entries.map((entry) => invokeCommand(device, entry))
    return encodeQelBody({ opcode: Qel.invokeResponse, messageId, entries: answers })
  }
  return null
}

const refusedEntry = (path: QelPath, status: number): QelEntry => ({
  path,
  value: { kind: 'status', value: status },
})

function readBody(payload: Uint8Array): QelBody | null {
  try {
    return decodeQelBody(payload)
  } catch {
    return null
  }
}
