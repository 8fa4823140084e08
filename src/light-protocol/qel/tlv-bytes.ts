// The bytes of a TLV value: a control byte of tag form and type, the tag, then the value, little-endian.

import { type TlvNode, tlv } from './tlv'

const CONTEXT_TAG = 0x20
const TYPE_MASK = 0x1f
const INT = 0x00
const UINT = 0x04
const FALSE = 0x08
const TRUE = 0x09
const UTF8 = 0x0c
const BYTES = 0x10
const NULL = 0x14
const STRUCT = 0x15
const ARRAY = 0x16
const END_OF_CONTAINER = 0x18

/** The two lowest bits of a number's or text's type choose its width, or that of its length. */
const WIDTHS = [1, 2, 4, 8] as const

/** Deeper than any value of the light; keeps hostile input from exhausting the stack. */
const MAX_DEPTH = 16

export function encodeTlv(node: TlvNode): Uint8Array {
  return Uint8Array.from(nodeBytes(node))
}

function nodeBytes(node: TlvNode): number[] {
  switch (node.kind) {
    case 'struct':
    case 'array': {
      const type = node.kind === 'struct' ? STRUCT : ARRAY
      return [...head(node, type), ...node.children.flatMap(nodeBytes), END_OF_CONTAINER]
    }
    case 'uint':
    case 'int': {
      const width = WIDTHS.find((count) => fits(node.value, count, node.kind)) ?? 8
      const type = (node.kind === 'uint' ? UINT : INT) + WIDTHS.indexOf(width)
      return [...head(node, type), ...littleEndian(node.value, width)]
    }
    case 'bool':
      return head(node, node.value ? TRUE : FALSE)
    case 'utf8':
      // Unlike `encodeUtf8` this replaces half a character, which nobody could read back.
      return textBytes(node, UTF8, new TextEncoder().encode(node.value))
    case 'bytes':
      return textBytes(node, BYTES, node.value)
    case 'null':
      return head(node, NULL)
  }
}

const head = ({ tag }: TlvNode, type: number) => (tag === null ? [type] : [CONTEXT_TAG | type, tag])

/** With a length of 16 bits where one byte is too short. */
function textBytes(node: TlvNode, type: number, text: Uint8Array): number[] {
  const isShort = text.length < 0x100
  return [...head(node, isShort ? type : type + 1), ...littleEndian(text.length, isShort ? 1 : 2), ...text]
}

function fits(value: number, width: number, kind: 'uint' | 'int'): boolean {
  const span = 2 ** (width * 8)
  return kind === 'uint' ? value < span : value >= -span / 2 && value < span / 2
}

/** Rounding down keeps a negative number's bytes in two's complement. */
function littleEndian(value: number, width: number): number[] {
  return Array.from({ length: width }, (_, index) => {
    const rest = Math.floor(value / 256 ** index)
    return ((rest % 256) + 256) % 256
  })
}

/** The bytes must hold one value and nothing after it. */
export function decodeTlv(bytes: Uint8Array): TlvNode {
  const reader = new TlvReader(bytes)
  const node = reader.node(0)
  if (!node || !reader.isAtEnd) throw invalid('trailing bytes')
  return node
}

class TlvReader {
  readonly #bytes: Uint8Array
  #offset = 0

  constructor(bytes: Uint8Array) {
    this.#bytes = bytes
  }

  get isAtEnd(): boolean {
    return this.#offset === this.#bytes.length
  }

  /** Null at the end of a container. */
  node(depth: number): TlvNode | null {
    const control = this.#integer(1, false)
    if (control === END_OF_CONTAINER) return null
    const tagForm = control & ~TYPE_MASK
    if (tagForm !== 0 && tagForm !== CONTEXT_TAG) throw invalid('tag form')
    const tag = tagForm === 0 ? null : this.#integer(1, false)

    const type = control & TYPE_MASK
    const width = WIDTHS[type & 3] ?? 1
    if (type < UINT) return tlv.int(this.#integer(width, true), tag)
    if (type < FALSE) return tlv.uint(this.#integer(width, false), tag)
    if (type === FALSE || type === TRUE) return tlv.bool(type === TRUE, tag)
    if (type >= UTF8 && type < BYTES) {
      return tlv.utf8(new TextDecoder().decode(this.#take(this.#integer(width, false))), tag)
    }
    if (type >= BYTES && type < NULL) return tlv.bytes(this.#take(this.#integer(width, false)).slice(), tag)
    if (type === NULL) return tlv.null(tag)
    if (type === STRUCT) return tlv.struct(this.#children(depth), tag)
    if (type === ARRAY) return tlv.array(this.#children(depth), tag)
    throw invalid('type')
  }

  #children(depth: number): TlvNode[] {
    if (depth === MAX_DEPTH) throw invalid('depth')
    const children: TlvNode[] = []
    for (let child = this.node(depth + 1); child; child = this.node(depth + 1)) children.push(child)
    return children
  }

  #integer(width: number, isSigned: boolean): number {
    const bytes = this.#take(width)
    const isNegative = isSigned && (bytes[width - 1] ?? 0) > 0x7f
    const value = bytes.reduceRight((sum, byte, index) => {
      return sum * 256 + (isNegative && index === width - 1 ? byte - 256 : byte)
    }, 0)
    if (!Number.isSafeInteger(value)) throw invalid('number')
    return value
  }

  #take(length: number): Uint8Array {
    if (length > this.#bytes.length - this.#offset) throw invalid('length')
    this.#offset += length
    return this.#bytes.subarray(this.#offset - length, this.#offset)
  }
}

const invalid = (what: string) => new Error(`qel_tlv_invalid:${what}`)
