// `String.fromCharCode` takes its characters as arguments, of which there may not be too many.
const chunkLength = 4096

export function encodeBase64(bytes: Uint8Array): string {
  let characters = ''
  for (let start = 0; start < bytes.length; start += chunkLength) {
    characters += String.fromCharCode(...bytes.subarray(start, start + chunkLength))
  }
  return btoa(characters)
}

/** Fails for a text that is not base64. */
export const decodeBase64 = (text: string): Uint8Array =>
  Uint8Array.from(atob(text), (character) => character.charCodeAt(0))
