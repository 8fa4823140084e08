// The app doesn't use this yet.

import { decodeBase64, encodeBase64 } from '../../platform/base64'
import { type BuiltInRecipe, decodeBuiltInRecipe, encodeBuiltInRecipe } from '../recipes'

export function encodeRecipeBase64(recipe: BuiltInRecipe): string {
  return encodeBase64(encodeBuiltInRecipe(recipe))
}

/** Padding may be missing. */
export function decodeRecipeBase64(text: string): BuiltInRecipe {
  // Padding is cut off first, so the length check sees data characters only. A remainder of one is
  // impossible, since a single character carries six bits, less than a byte. Empty text fails too.
  const unpadded = text.replace(/=+$/, '')
  if (!/^[A-Za-z0-9+/]+$/.test(unpadded) || unpadded.length % 4 === 1) {
    throw new Error('diy_recipe_base64_invalid')
  }
  return decodeBuiltInRecipe(decodeBase64(unpadded))
}
