// The bytes of a TLV value: a control byte of tag form and type, the tag, then the value, little-endian.
//
// Every tap and every answer comes through here, so it makes nothing that it doesn't give away: writing goes into
// one buffer that grows, reading moves along the bytes.

import type { TlvNode } from './tlv'

const contextTag = 0x20
const typeMask = 0x1f
const int = 0x00
const uint = 0x04
const falseValue = 0x08
const trueValue = 0x09
const utf8 = 0x0c
const octets = 0x10
const nullValue = 0x14
const struct = 0x15
const array = 0x16
const endOfContainer = 0x18

/** Deeper than any value of the light; keeps hostile input from exhausting the stack. */
const maxDepth = 16

/** The longest a node's control byte, tag and number can be. */
const longestHead = 10

let buffer = new Uint8Array(1024)
let end = 0

export function encodeTlv(node: TlvNode): Uint8Array {
  end = 0
  writeNode(node)
  return buffer.slice(0, end)
}

function writeNode(node: TlvNode): void {
  if (end + longestHead > buffer.length) makeRoom(longestHead)
  switch (node.kind) {
    case 'struct':
    case 'array':
      writeHead(node.kind === 'struct' ? struct : array, node.tag)
      for (const child of node.children) writeNode(child)
      if (end === buffer.length) makeRoom(1)
      buffer[end++] = endOfContainer
      break
    case 'uint':
      writeNumber(uint, node.tag, node.value, node.value)
      break
    case 'int':
      // A signed number needs the width of twice its size.
      writeNumber(int, node.tag, node.value, node.value < 0 ? -2 * node.value - 1 : 2 * node.value)
      break
    case 'bool':
      writeHead(node.value ? trueValue : falseValue, node.tag)
      break
    case 'utf8':
      // Unlike `encodeUtf8` this replaces half a character, which nobody could read back.
      writeBytes(utf8, node.tag, textEncoder.encode(node.value))
      break
    case 'bytes':
      writeBytes(octets, node.tag, node.value)
      break
    case 'null':
      writeHead(nullValue, node.tag)
  }
}

const textEncoder = new TextEncoder()

function makeRoom(length: number): void {
  const larger = new Uint8Array(2 * (buffer.length + length))
  larger.set(buffer)
  buffer = larger
}

function writeHead(type: number, tag: number | null): void {
  if (tag === null) {
    buffer[end++] = type
  } else {
    buffer[end++] = contextTag | type
    buffer[end++] = tag
  }
}

/** The two lowest bits of the type choose the width: 1, 2, 4 or 8 bytes. */
function writeNumber(type: number, tag: number | null, value: number, size: number): void {
  if (size < 0x100) {
    writeHead(type, tag)
    buffer[end++] = value
  } else if (size < 0x1_0000) {
    writeHead(type + 1, tag)
    buffer[end++] = value
    buffer[end++] = value >> 8
  } else if (size < 0x1_0000_0000) {
    writeHead(type + 2, tag)
    writeUint32(value)
  } else {
    writeHead(type + 3, tag)
    writeUint32(value)
    writeUint32(Math.floor(value / 0x1_0000_0000))
  }
}

/** Bit operations keep the lowest 32 bits, also of larger and of negative numbers. */
function writeUint32(value: number): void {
  buffer[end++] = value
  buffer[end++] = value >>> 8
  buffer[end++] = value >>> 16
  buffer[end++] = value >>> 24
}

function writeBytes(type: number, tag: number | null, bytes: Uint8Array): void {
  writeNumber(type, tag, bytes.length, bytes.length)
  if (end + bytes.length > buffer.length) makeRoom(bytes.length)
  buffer.set(bytes, end)
  end += bytes.length
}

/**
 * The bytes must hold one value and nothing after it. Bytes within the value aren't copied, which would take most of the time
 * of a long one: whoever gives an answer to read leaves it as it is.
 */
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
    const control = this.#byte()
    if (control === endOfContainer) return null
    const tagForm = control & ~typeMask
    if (tagForm !== 0 && tagForm !== contextTag) throw invalid('tag form')
    const tag = tagForm === 0 ? null : this.#byte()

    const type = control & typeMask
    if (type < uint) return { kind: 'int', tag, value: this.#signed(type & 3) }
    if (type < falseValue) return { kind: 'uint', tag, value: this.#unsigned(type & 3) }
    if (type === struct) return { kind: 'struct', tag, children: this.#children(depth) }
    if (type === array) return { kind: 'array', tag, children: this.#children(depth) }
    if (type === falseValue || type === trueValue) return { kind: 'bool', tag, value: type === trueValue }
    if (type === nullValue) return { kind: 'null', tag }
    if (type >= utf8 && type < octets)
      return { kind: 'utf8', tag, value: textDecoder.decode(this.#text(type)) }
    if (type >= octets && type < nullValue) return { kind: 'bytes', tag, value: this.#text(type) }
    throw invalid('type')
  }

  #children(depth: number): TlvNode[] {
    if (depth === maxDepth) throw invalid('depth')
    const children: TlvNode[] = []
    for (let child = this.node(depth + 1); child; child = this.node(depth + 1)) children.push(child)
    return children
  }

  #byte(): number {
    const byte = this.#bytes[this.#offset++]
    if (byte === undefined) throw invalid('length')
    return byte
  }

  /** `widthCode` is 0 to 3 for 1, 2, 4 or 8 bytes. */
  #unsigned(widthCode: number): number {
    if (widthCode === 0) return this.#byte()
    if (widthCode === 1) return this.#byte() | (this.#byte() << 8)
    const low = this.#uint32()
    return widthCode === 2 ? low : safe(low + this.#uint32() * 0x1_0000_0000)
  }

  #signed(widthCode: number): number {
    if (widthCode === 0) return (this.#byte() << 24) >> 24
    if (widthCode === 1) return (this.#unsigned(1) << 16) >> 16
    const low = this.#uint32()
    return widthCode === 2 ? low | 0 : safe(low + (this.#uint32() | 0) * 0x1_0000_0000)
  }

  #uint32(): number {
    return (this.#byte() | (this.#byte() << 8) | (this.#byte() << 16) | (this.#byte() << 24)) >>> 0
  }

  #text(type: number): Uint8Array {
    const length = this.#unsigned(type & 3)
    if (length > this.#bytes.length - this.#offset) throw invalid('length')
    this.#offset += length
    return this.#bytes.subarray(this.#offset - length, this.#offset)
  }
}

const textDecoder = new TextDecoder()

function safe(value: number): number {
  if (!Number.isSafeInteger(value)) throw invalid('number')
  return value
}

const invalid = (what: string) => new Error(`qel_tlv_invalid:${what}`)
