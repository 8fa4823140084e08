/** The UTF-8 bytes of a text; byte limits count these. A lone surrogate keeps its own three-byte form. */
export function encodeUtf8(text: string): Uint8Array {
  const bytes: number[] = []
  for (const character of text) bytes.push(...encodeCodePoint(character.codePointAt(0) ?? 0))
  return Uint8Array.from(bytes)
}

function encodeCodePoint(code: number): number[] {
  if (code <= 0x7f) return [code]
  if (code <= 0x7ff) return [0xc0 | (code >> 6), continuation(code)]
  if (code <= 0xffff) return [0xe0 | (code >> 12), continuation(code >> 6), continuation(code)]
  return [0xf0 | (code >> 18), continuation(code >> 12), continuation(code >> 6), continuation(code)]
}

const continuation = (bits: number) => 0x80 | (bits & 0x3f)
