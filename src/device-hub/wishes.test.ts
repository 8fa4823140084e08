/*
 * Checks how wishes wait in line, overtake each other and show on buttons. Each test builds its
 * own `garden`, with a clock that moves only by `sleep` and the open wishes as last published. Its
 * `ask` starts work that lasts until `end` is called, and `done` collects what has begun and what
 * was overtaken. Between the steps `settle` lets waiting promises run.
 */
import { expect, test } from 'vitest'
import { createWishes, isOutdatedWish, type OpenWishes, type Wish, type Wished } from './wishes'

function garden() {
  let time = 0
  let open: OpenWishes = {}
  const done: string[] = []
  const wishes = createWishes(
    () => time,
    (shown) => {
      open = shown
    },
  )
  return {
    wishes,
    done,
    // A function, because `open` is replaced at each publication and a plain property would keep
    // the first one.
    shown: () => open,
    sleep: (ms: number) => {
      time += ms
    },
    /** Work that ends when it's told to. */
    ask(name: string, keys: string[], wished: Wished) {
      let end = () => {}
      const ending = new Promise<void>((resolve) => {
        end = resolve
      })
      let wish: Wish | null = null
      // The rejection is turned into an entry of `done`, so `outcome` can be awaited whichever way
      // the wish ends.
      const outcome = wishes
        .ask(keys, wished, async (given) => {
          wish = given
          done.push(name)
          await ending
        })
        .catch((error) => done.push(isOutdatedWish(error) ? `${name} was overtaken` : String(error)))
      // Null until the work has begun, so a test has to settle before it reads the wish.
      return { end, outcome, wish: () => wish as Wish | null }
    },
  }
}

/**
 * `setImmediate` comes after the promise callbacks that are already due, including those they
 * bring about.
 */
const settle = () => new Promise((resolve) => setImmediate(resolve))

test('devices obey in the order of the presses, and what was overtaken while it waited is never done', async () => {
  const { ask, done } = garden()
  const aurora = ask('aurora', ['strip'], { on: true, look: true })
  // Lets aurora begin. Otherwise fire, which sets the same things, would overtake it while it
  // waited.
  await settle()
  const fire = ask('fire', ['strip'], { on: true, look: true })
  // Takes both lines at once, so "other on" waits behind it although nothing runs on that device
  // yet. It's overtaken there, but still wanted on the strip, and so it's done.
  const off = ask('off', ['strip', 'other'], { on: false })
  const other = ask('other on', ['other'], { on: true })
  await settle()
  expect(done).toEqual(['aurora'])
  aurora.end()
  await fire.outcome
  await settle()
  expect(done).toEqual(['aurora', 'fire was overtaken', 'off'])
  off.end()
  await settle()
  expect(done.at(-1)).toBe('other on')
  other.end()
})

test('a failure is told only while somebody still wants what has failed', async () => {
  const { wishes } = garden()
  const press = (on: boolean) =>
    wishes.ask(['strip'], { on }, async () => {
      await settle()
      throw new Error('strip_silent')
    })
  // Both presses come before any work can begin: the first is outdated on its turn and never
  // reaches its own error.
  const outcomes = await Promise.allSettled([press(true), press(false)])
  const reasons = outcomes.map((outcome) => outcome.status === 'rejected' && outcome.reason)
  expect(reasons.map(isOutdatedWish)).toEqual([true, false])
})

test('a failure is told however long it took, unless something else was asked for since', async () => {
  const { wishes, sleep } = garden()
  const failSlowly = async () => {
    await settle()
    // The time passes during the work. Whether its error is told depends on `isNewest`, which
    // ignores age, and not on `isWanted`.
    sleep(70_000)
    throw new Error('strip_silent')
  }
  await expect(wishes.ask(['strip'], { on: true }, failSlowly)).rejects.toThrow('strip_silent')
})

test('a newer wish takes the place of an older one only in what both set', async () => {
  const { ask, shown } = garden()
  const dinner = ask('dinner', ['strip'], { on: true, look: true, brightness: 55 })
  await settle()
  const slider = ask('slider', ['strip'], { brightness: 21 })
  // The slider sets no `on`, so the one from dinner stays on show.
  expect(shown()).toEqual({ strip: { on: true } })
  expect(dinner.wish()?.isWanted('strip', 'look')).toBe(true)
  expect(dinner.wish()?.isWanted('strip', 'brightness')).toBe(false)
  // Power alone overtakes all three aspects, so dinner loses its look as well.
  ask('off', ['strip'], { on: false })
  expect(dinner.wish()?.isWanted()).toBe(false)
  dinner.end()
  slider.end()
})

test('a wish for a device means its parts, a wish for a part only this one', async () => {
  const { ask } = garden()
  const output = ask('output', ['box:output:1'], { on: true })
  await settle()
  const master = ask('master', ['box'], { on: false })
  expect(output.wish()?.isWanted()).toBe(false)
  // Parts share the line of their device: master begins, and has a wish to read, only after this.
  output.end()
  await settle()
  // Newer for this part alone. Master is looked up under "box", where its own wish is still the
  // newest.
  ask('another output', ['box:output:2'], { on: true })
  expect(master.wish()?.isWanted()).toBe(true)
})

test('nobody wants any more what a sleeping phone has kept, or what was asked in another garden', async () => {
  const { ask, sleep, done, wishes, shown } = garden()
  const first = ask('first', ['strip'], { look: true })
  // Sets something else than the first, so only the hour that passes can make it outdated.
  const late = ask('late', ['strip'], { brightness: 3 })
  await settle()
  sleep(3_600_000)
  first.end()
  await late.outcome
  expect(done).toEqual(['first', 'late was overtaken'])

  const here = ask('here', ['strip'], { on: true })
  await settle()
  // `here` was asked after the sleep, so it's this call and not its age that ends it.
  wishes.forget()
  expect(here.wish()?.isWanted()).toBe(false)
  expect(shown()).toEqual({})
})

test('the next in line waits for what is still arriving, not for what is still looked into', async () => {
  const { wishes, shown } = garden()
  const steps: string[] = []
  const ends: (() => void)[] = []
  // Resolvers are kept in the order of the calls: `ends[0]` frees the line, `ends[1]` closes the
  // wish.
  const later = () => new Promise<void>((resolve) => void ends.push(resolve))
  await wishes.ask(['strip'], { on: true }, async (wish) => {
    wish.holdsLineUntil(later())
    wish.staysOpenUntil(later())
  })
  const next = wishes.ask(['strip'], { brightness: 20 }, async (wish) =>
    steps.push(`alone: ${wish.isAlone('strip')}`),
  )
  await settle()
  expect(steps).toEqual([])
  ends[0]?.()
  await next
  // The first wish no longer holds the line but is still open, so the strip isn't alone and `on`
  // still shows.
  expect([steps, shown()]).toEqual([['alone: false'], { strip: { on: true } }])
  ends[1]?.()
  await settle()
  expect(shown()).toEqual({})
})

test('what was told as failed may still happen: it shows nowhere, but nobody relies on the device', async () => {
  const { wishes, shown } = garden()
  let end = () => {}
  const known = new Promise<void>((resolve) => {
    end = resolve
  })
  // With nothing to stay open for, the wish stops showing at once, but it remains in the list
  // until `known` settles.
  await wishes.ask(['strip'], { on: true }, async (wish) => wish.staysUncertainUntil(known))
  expect(shown()).toEqual({})
  const isAlone = () => wishes.ask(['strip'], { brightness: 20 }, async (wish) => wish.isAlone('strip'))
  expect(await isAlone()).toBe(false)
  end()
  await settle()
  expect(await isAlone()).toBe(true)
})
