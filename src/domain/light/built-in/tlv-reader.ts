// The app doesn't use this yet.

// The few elements of the Matter TLV encoding that the strip's payloads use, read byte by byte.

export const tlv = { structure: 0x15, end: 0x18, array: 0x36 }

/** By control byte: how many bytes an unsigned integer takes. */
const integerWidths = new Map([
  [0x24, 1],
  [0x25, 2],
  [0x26, 4],
  [0x27, 8],
])

export class TlvReader {
  readonly #bytes: readonly number[]
  readonly #failure: (code: string) => Error
  #position = 0

  constructor(bytes: readonly number[], failure: (code: string) => Error) {
    this.#bytes = bytes
    this.#failure = failure
  }

  get position(): number {
    return this.#position
  }

  get isAtEnd(): boolean {
    return this.#position === this.#bytes.length
  }

  peek(): number | undefined {
    return this.#bytes[this.#position]
  }

  byte(): number {
    const byte = this.#bytes[this.#position]
    if (byte === undefined) throw this.#failure('builtin_truncated')
    this.#position += 1
    return byte
  }

  expect(control: number) {
    if (this.byte() !== control) throw this.#failure('builtin_tlv_type')
  }

  /** The value that follows the control byte and the tag. */
  integer(control: number): number {
    const width = integerWidths.get(control)
    if (!width) throw this.#failure('builtin_tlv_type')
    let value = 0
    for (let place = 0; place < width; place += 1) value += this.byte() * 256 ** place
    return value
  }
}

/** Null unless the text is made of one or more pairs of hexadecimal digits. */
export function hexToBytes(text: string): number[] | null {
  if (!/^(?:[\da-f]{2})+$/i.test(text)) return null
  return Array.from({ length: text.length / 2 }, (_, index) =>
    Number.parseInt(text.slice(index * 2, index * 2 + 2), 16),
  )
}
