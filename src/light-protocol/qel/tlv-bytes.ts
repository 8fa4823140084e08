// The bytes of a TLV value: a control byte of tag form and type, the tag, then the value, little-endian.

import { type TlvNode, tlv } from './tlv'

const contextTag = 0x20
const typeMask = 0x1f
const types = {
  int: 0x00,
  uint: 0x04,
  false: 0x08,
  true: 0x09,
  utf8: 0x0c,
  bytes: 0x10,
  null: 0x14,
  struct: 0x15,
  array: 0x16,
  endOfContainer: 0x18,
}

/** The two lowest bits of a number's or text's type choose its width, or that of its length. */
const widths = [1, 2, 4, 8] as const

/** Deeper than any value of the light; keeps hostile input from exhausting the stack. */
const maxDepth = 16

export function encodeTlv(node: TlvNode): Uint8Array {
  return Uint8Array.from(nodeBytes(node))
}

function nodeBytes(node: TlvNode): number[] {
  switch (node.kind) {
    case 'struct':
    case 'array': {
      const type = node.kind === 'struct' ? types.struct : types.array
      return [...head(node, type), ...node.children.flatMap(nodeBytes), types.endOfContainer]
    }
    case 'uint':
    case 'int': {
      const width = widths.find((count) => fits(node.value, count, node.kind)) ?? 8
      const type = (node.kind === 'uint' ? types.uint : types.int) + widths.indexOf(width)
      return [...head(node, type), ...littleEndian(node.value, width)]
    }
    case 'bool':
      return head(node, node.value ? types.true : types.false)
    case 'utf8':
      // Unlike `encodeUtf8` this replaces half a character, which nobody could read back.
      return textBytes(node, types.utf8, new TextEncoder().encode(node.value))
    case 'bytes':
      return textBytes(node, types.bytes, node.value)
    case 'null':
      return head(node, types.null)
  }
}

const head = ({ tag }: TlvNode, type: number) => (tag === null ? [type] : [contextTag | type, tag])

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
    if (control === types.endOfContainer) return null
    const tagForm = control & ~typeMask
    if (tagForm !== 0 && tagForm !== contextTag) throw invalid('tag form')
    const tag = tagForm === 0 ? null : this.#integer(1, false)

    const type = control & typeMask
    const width = widths[type & 3] ?? 1
    if (type < types.uint) return tlv.int(this.#integer(width, true), tag)
    if (type < types.false) return tlv.uint(this.#integer(width, false), tag)
    if (type === types.false || type === types.true) return tlv.bool(type === types.true, tag)
    if (type >= types.utf8 && type < types.bytes) {
      return tlv.utf8(new TextDecoder().decode(this.#take(this.#integer(width, false))), tag)
    }
    if (type >= types.bytes && type < types.null)
      return tlv.bytes(this.#take(this.#integer(width, false)).slice(), tag)
    if (type === types.null) return tlv.null(tag)
    if (type === types.struct) return tlv.struct(this.#children(depth), tag)
    if (type === types.array) return tlv.array(this.#children(depth), tag)
    throw invalid('type')
  }

  #children(depth: number): TlvNode[] {
    if (depth === maxDepth) throw invalid('depth')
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
