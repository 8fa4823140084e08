// Tells stories at random about a garden: what people do, what the network and the devices do meanwhile. At the end of
// each everything settles, and whatever the app then claims must be so. A story is named by its seed; one that ends in an
// untruth is cut down to the steps that it takes.
//
//   npm run stories lights 5000      tells so many new ones
//   npm run stories lights 1 4711    tells this one again

import { expect, test } from 'vitest'

/** A step is plain data, so that a story can be printed, shortened and told again. */
export type Subject<Step> = {
  /** What happens next. */
  nextStep(random: Random): Step
  /** Plays the story in a new garden until everything has settled. Gives what isn't so at the end; null when all is. */
  play(steps: readonly Step[], random: Random): Promise<string | null>
}

/** The same numbers for the same seed. */
export class Random {
  #state: number

  constructor(seed: number) {
    this.#state = seed >>> 0
    this.next()
  }
  /** From 0 up to 1. */
  next(): number {
    this.#state = (this.#state + 0x6d2b79f5) >>> 0
    let mixed = this.#state
    mixed = Math.imul(mixed ^ (mixed >>> 15), mixed | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  /** A whole number, both ends included. */
  between(least: number, most: number): number {
    return least + Math.floor(this.next() * (most - least + 1))
  }
  chance(share: number): boolean {
    return this.next() < share
  }
  oneOf<Item>(items: readonly Item[]): Item {
    return items[this.between(0, items.length - 1)] as Item
  }
}

const longestStory = 14
/** So many shorter versions are tried. */
const shorteningLimit = 200

/** Those that every run of the tests tells; STORIES and FIRST_STORY choose others. */
const usualCount = 300

export function tellStories<Step>(name: string, subject: Subject<Step>) {
  const count = Number(process.env.STORIES ?? usualCount)
  const first = Number(process.env.FIRST_STORY ?? 1)
  test(`${count} stories about ${name} end in the truth`, { timeout: 3_600_000 }, async () => {
    const untold: string[] = []
    for (let seed = first; seed < first + count && untold.length < 5; seed++) {
      const failure = await tell(subject, seed)
      if (failure !== null) untold.push(failure)
    }
    expect(untold.join('\n\n')).toBe('')
  })
}

async function tell<Step>(subject: Subject<Step>, seed: number): Promise<string | null> {
  const random = new Random(seed)
  const steps = Array.from({ length: random.between(2, longestStory) }, () => subject.nextStep(random))
  const play = async (some: readonly Step[]) => {
    try {
      return await subject.play(some, new Random(seed))
    } catch (failure) {
      return failure instanceof Error ? (failure.stack ?? failure.message) : String(failure)
    }
  }

  const untruth = await play(steps)
  if (untruth === null) return null
  const shortest = await shorten(steps, untruth, play)
  const lines = shortest.steps.map((step) => `  ${JSON.stringify(step)}`)
  return [`Story ${seed}:`, ...lines, shortest.untruth].join('\n')
}

/** Leaves out ever smaller parts, as long as the story still ends in an untruth. */
async function shorten<Step>(
  steps: readonly Step[],
  untruth: string,
  play: (steps: readonly Step[]) => Promise<string | null>,
) {
  let shortest = { steps, untruth }
  let triesLeft = shorteningLimit
  for (
    let length = Math.ceil(steps.length / 2);
    length >= 1;
    length = length === 1 ? 0 : Math.ceil(length / 2)
  ) {
    for (let start = 0; start < shortest.steps.length && triesLeft > 0; ) {
      const shorter = shortest.steps.toSpliced(start, length)
      triesLeft -= 1
      const stillUntrue = await play(shorter)
      if (stillUntrue === null) start += length
      else shortest = { steps: shorter, untruth: stillUntrue }
    }
  }
  return shortest
}
