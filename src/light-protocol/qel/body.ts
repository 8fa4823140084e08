// The Qel body: an opcode, a message id (u32) and one TLV array of entries, each a path with a value or the
// status with which the light refuses it.
//
// This layout and the numbers of `Qel` are our own placeholder, with the numbers of the Matter clusters
// where there is one. When the maker's are known, this file and `color-show.ts` are all that has to change.

import { assertByte, assertUint32, readUint32LE, writeUint32LE } from '../bytes'
import { children, field, type QelValue, type TlvNode, tlv, uint } from './tlv'
import { decodeTlv, encodeTlv } from './tlv-bytes'

export const Qel = {
  readRequest: 0x02,
  reportData: 0x05,
  invokeRequest: 0x08,
  invokeResponse: 0x09,

  /** The clock. */
  rootEndpoint: 0,
  /** The light. */
  endpoint: 1,

  onOff: 0x0006,
  level: 0x0008,
  timeSynchronization: 0x0038,
  scenes: 0x0062,
  color: 0x0300,
  universalSchedule: 0xfc01,

  // Attributes of the colour cluster.
  featureMap: 0xfffc,
  activeSegments: 0x0100,
  maxSegments: 0x0101,
  active: 0x0102,
  loop: 0x0103,
  sequence: 0x0104,
  defaults: 0x0105,
  target: 0x0106,

  // Commands of the colour cluster.
  showStart: 0x0080,
  showStaticRanges: 0x0081,
  showStop: 0x0082,

  // Attributes of the schedule cluster.
  scheduleTable: 0x0000,
  lastRunStatus: 0x0001,
} as const

/** An attribute or a command of one cluster. */
export type QelPath = { endpoint: number; cluster: number; item: number }
export type QelEntry = { path: QelPath; value: QelValue | null }
export type QelBody = { opcode: number; messageId: number; entries: readonly QelEntry[] }

const headerLength = 5

export function encodeQelBody({ opcode, messageId, entries }: QelBody): Uint8Array {
  assertByte('opcode', opcode)
  assertUint32('messageId', messageId)
  const content = encodeTlv(tlv.array(entries.map(entryNode)))
  const bytes = new Uint8Array(headerLength + content.length)
  bytes[0] = opcode
  writeUint32LE(bytes, 1, messageId)
  bytes.set(content, headerLength)
  return bytes
}

export function decodeQelBody(bytes: Uint8Array): QelBody {
  const [opcode] = bytes
  if (opcode === undefined || bytes.length <= headerLength) throw new Error('qel_body_truncated')
  const entries = children(decodeTlv(bytes.subarray(headerLength)), 'array').map(entryFromNode)
  return { opcode, messageId: readUint32LE(bytes, 1), entries }
}

function entryNode({ path, value }: QelEntry): TlvNode {
  return tlv.struct([
    tlv.uint(path.endpoint, 0),
    tlv.uint(path.cluster, 1),
    tlv.uint(path.item, 2),
    ...(value ? [value.kind === 'status' ? tlv.uint(value.value, 4) : { ...value, tag: 3 }] : []),
  ])
}

function entryFromNode(node: TlvNode): QelEntry {
  const value = field(node, 3)
  const status = field(node, 4)
  return {
    path: { endpoint: uint(field(node, 0)), cluster: uint(field(node, 1)), item: uint(field(node, 2)) },
    value: status ? { kind: 'status', value: uint(status) } : value && { ...value, tag: null },
  }
}
