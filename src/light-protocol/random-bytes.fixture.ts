// For tests: the same "random" bytes on every run, so that a failure can be seen again.

export function seededRandom(seed: number): (limit: number) => number {
  let state = seed
  return (limit) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return Math.floor((state / 2 ** 32) * limit)
  }
}

export function randomBytes(random: (limit: number) => number, maximumLength: number): Uint8Array {
  return Uint8Array.from({ length: random(maximumLength + 1) }, () => random(256))
}

/** A few bytes changed, and perhaps the end cut off. */
export function damaged(random: (limit: number) => number, bytes: Uint8Array): Uint8Array {
  const copy = bytes.slice(0, random(3) === 0 ? random(bytes.length) : bytes.length)
  for (let change = random(4); change > 0 && copy.length > 0; change -= 1) {
    copy[random(copy.length)] = random(256)
  }
  return copy
}

/** What a decoder makes of many damaged copies; those that it refuses are left out. */
export function readDamaged<Value>(bytes: Uint8Array, read: (copy: Uint8Array) => Value): Value[] {
  const random = seededRandom(7)
  return Array.from({ length: 5000 }).flatMap(() => {
    try {
      return [read(damaged(random, bytes))]
    } catch {
      return []
    }
  })
}
