// What a check says to records in which one part is not what it should be, as a faulty cloud may send them.

const strangers = [null, true, -1, 0.5, 1e300, '', 'constructor', [], [null], {}, { length: 1 }]

/** The different messages with which the check throws, in alphabetical order. */
export function refusalsOfSpoiled(check: (value: unknown) => unknown, validValue: unknown): string[] {
  const messages = new Set<string>()
  for (const value of spoiled(validValue)) {
    try {
      check(value)
    } catch (error) {
      messages.add(error instanceof Error ? error.message : String(error))
    }
  }
  return [...messages].sort()
}

/** The value with each of its parts in turn replaced by something that doesn't belong there. */
function* spoiled(value: unknown): Generator<unknown> {
  yield* strangers
  if (typeof value !== 'object' || value === null) return
  for (const [key, part] of Object.entries(value)) {
    for (const spoiledPart of spoiled(part)) {
      const copy = structuredClone(value) as Record<string, unknown>
      copy[key] = spoiledPart
      yield copy
    }
  }
}
