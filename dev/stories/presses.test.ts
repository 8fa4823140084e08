// One person presses one thing after the other, in a cloud that takes its time, and beside one strip another one is dead or
// held by somebody else. Each press is carried out once and in its turn, the newest stands at the end, and nobody waits for
// somebody else's strip.

import { type Garden, inGarden } from './garden'
import { type Asked, type Button, LightsInHand } from './lights-in-hand'
import { tiredClouds } from './network'
import { outside, time } from './simulated-time'
import { type Random, tellStories } from './story'

type Step =
  | { do: 'press'; button: Button }
  | { do: 'press on its page'; strip: number }
  | { do: 'color the group'; percent: number }
  | { do: 'play on the group'; number: number }
  | { do: 'wait'; ms: number }

const steps: readonly ((random: Random) => Step)[] = [
  (random) => ({
    do: 'press',
    button: random.oneOf(['first strip', 'second strip', 'group', 'group', 'evening', 'night']),
  }),
  (random) => ({ do: 'press on its page', strip: random.between(0, 1) }),
  (random) => ({ do: 'color the group', percent: random.between(1, 100) }),
  (random) => ({ do: 'play on the group', number: random.between(0, 3) }),
]

const pollingMs = 750
/** Nobody wants any more what takes longer. */
const patienceMs = 60_000
/** Where the cloud hangs, it's what Bluetooth needs. */
const answerMs = { good: 300, 'needs 1 s': 1_200, 'needs 3 s': 3_200, 'needs 9 s': 9_400, hanging: 3_500 }

/** What is the matter with the second strip. */
const troubles = ['none', 'dead', 'taken', 'away'] as const

tellStories<Step>('presses', {
  nextStep: (random) =>
    random.chance(0.5)
      ? { do: 'wait', ms: random.oneOf([100, 600, 2_000, 5_000, 12_000, 40_000]) }
      : random.oneOf(steps)(random),

  play: (story, random) =>
    inGarden(random, async (garden) => {
      const setting = {
        cloud: random.oneOf(['good', 'good', ...tiredClouds, 'hanging'] as const),
        obeyMs: random.oneOf([0, 0, 400, 3_000]),
        trouble: random.oneOf(troubles),
        areNear: [random.chance(0.5), random.chance(0.5)],
      }
      const evening = await beginEvening(garden, setting)
      try {
        for (const step of story) {
          await evening.play(step)
          await time.pass(1)
        }
        const untruth = await evening.judge()
        return untruth && `${JSON.stringify(setting)}\n${untruth}`
      } finally {
        evening.end()
      }
    }),
})

type Setting = {
  cloud: keyof typeof answerMs
  obeyMs: number
  trouble: (typeof troubles)[number]
  areNear: boolean[]
}

type Press = { at: number; on: boolean | null; steps: number; promptMs: number }
/** The strip was told to be on or off. */
type Deed = { at: number; on: boolean }

async function beginEvening(garden: Garden, setting: Setting) {
  const { cloud, strips, phones } = garden
  const phone = phones.anna
  const hand = new LightsInHand(
    phone,
    strips.map(({ deviceId }) => deviceId),
  )
  const untruths: string[] = []
  const presses = strips.map((): Press[] => [])
  const isWell = (strip: number) => strip === 0 || setting.trouble === 'none'
  const isReached = (strip: number) =>
    isWell(strip) && (setting.cloud !== 'hanging' || setting.areNear[strip] === true)

  await hand.furnish()
  for (const [index, { strip }] of strips.entries()) {
    for (const other of Object.values(phones))
      other.carry(strip, other === phone && setting.areNear[index] === true)
  }
  const { deeds, sent } = followStrips(garden)
  bringTrouble(garden, setting)
  await phone.visit()
  cloud.switches.delayMs = setting.obeyMs
  phone.setNetwork(setting.cloud)

  /** There and back; where the strip takes its time, the cloud is asked for the outcome. */
  const stepMs =
    answerMs[setting.cloud] + (setting.obeyMs > 0 ? setting.obeyMs + pollingMs + answerMs[setting.cloud] : 0)

  const isCertain = (strip: number, { on, promptMs }: Press) =>
    on !== null && isReached(strip) && promptMs <= patienceMs

  function note(asked: readonly Asked[]) {
    for (const { strip, on, steps = 1 } of asked) {
      // One before it may still be under way, and Bluetooth needs some time.
      const longestBefore = Math.max(0, ...(presses[strip] ?? []).map((before) => before.steps))
      const promptMs = (longestBefore + steps) * stepMs + 1_500
      const press = { at: time.now, on, steps, promptMs }
      presses[strip]?.push(press)
      if (!isCertain(strip, press)) continue
      const expectObeyed = () => {
        const isLast = presses[strip]?.at(-1) === press
        if (isLast && strips[strip]?.strip.state.isOn !== on)
          untruths.push(
            `${strips[strip]?.name} wasn't ${on} ${promptMs} ms after the press at ${clock(press.at)}`,
          )
      }
      outside(() => setTimeout(expectObeyed, promptMs))
    }
  }

  const startedAt = time.now
  const clock = (at: number) => `${at - startedAt} ms`

  async function play(step: Step): Promise<void> {
    switch (step.do) {
      case 'wait':
        return time.pass(step.ms)
      case 'press':
        return note(hand.press(step.button))
      case 'press on its page':
        return note(await hand.pressOnPage(step.strip))
      case 'color the group':
        return note(hand.colorGroup(step.percent))
      case 'play on the group':
        return note(hand.playOnGroup(step.number))
    }
  }

  async function judge(): Promise<string | null> {
    await time.pass(Math.max(20_000, 4 * stepMs))
    for (const [strip, { name }] of strips.entries()) {
      const [shown, isOn] = [hand.powerOf(strip), strips[strip]?.strip.state.isOn]
      // What it has just done is still to be told, and asked for once more.
      const isSettled = (deeds[strip]?.at(-1)?.at ?? 0) < time.now - 2 * stepMs
      const isKnown = isReached(strip) || setting.cloud !== 'hanging'
      if (presses[strip]?.length && isKnown && isSettled && shown !== isOn)
        untruths.push(`${name} is shown as ${shown}, it is ${isOn}`)
    }
    phone.setNetwork('good')
    await time.pass(120_000)
    for (const [strip, { name }] of strips.entries()) {
      const [shown, isOn] = [hand.powerOf(strip), strips[strip]?.strip.state.isOn]
      if (shown !== isOn) untruths.push(`in the end ${name} is shown as ${shown}, it is ${isOn}`)
      const asked = presses[strip] ?? []
      const last = asked.at(-1)
      if (last && isCertain(strip, last) && last.on !== isOn)
        untruths.push(`in the end ${name} is ${isOn}, but ${last.on} was asked for last`)
      const repeated = findRepetition(asked, deeds[strip] ?? [], ({ promptMs }) => promptMs)
      if (repeated) untruths.push(`${name} was told ${repeated.on} once more at ${clock(repeated.at)}`)
      const resent = findRepetition(asked, sent[strip] ?? [], () => 0)
      if (resent)
        untruths.push(`${name} was told ${resent.on} twice through the cloud at ${clock(resent.at)}`)
    }
    return untruths[0] ?? null
  }

  return { play, judge, end: () => hand.forgetPages() }
}

function bringTrouble({ cloud: { switches }, strips: [, second] }: Garden, { trouble }: Setting) {
  if (!second || trouble === 'none') return
  const { deviceId, strip } = second
  if (trouble === 'dead') switches.deadDeviceIds.add(deviceId)
  else switches.offlineDeviceIds.add(deviceId)
  if (trouble === 'taken') strip.connected({ notify() {}, drop() {} })
  else strip.goSilent()
}

/** Gives what each strip was told, also where it's that already, and what was sent to it through the cloud. */
function followStrips({ cloud, strips }: Garden) {
  const deeds = strips.map((): Deed[] => [])
  const sent = strips.map((): Deed[] => [])
  for (const [index, { strip }] of strips.entries()) {
    let { isOn } = strip.state
    Object.defineProperty(strip.state, 'isOn', {
      enumerable: true,
      get: () => isOn,
      set(on: boolean) {
        isOn = on
        deeds[index]?.push({ at: time.now, on })
      },
    })
  }
  const { commands } = cloud.world
  const keep = commands.push
  commands.push = (...orders) => {
    for (const { deviceId, changes } of orders) {
      const strip = strips.findIndex((one) => one.deviceId === deviceId)
      for (const { state } of changes)
        if ('on' in state) sent[strip]?.push({ at: time.now, on: state.on === true })
    }
    return keep.apply(commands, orders)
  }
  return { deeds, sent }
}

/**
 * Each deed comes of a press of its own, in their order. A copy may still be on its way by then, and whatever undoes the newest
 * press is put right.
 */
function findRepetition(
  presses: readonly Press[],
  deeds: readonly Deed[],
  copyMs: (press: Press) => number,
): Deed | null {
  let next = 0
  for (const [index, deed] of deeds.entries()) {
    const begun = presses.filter(({ at }) => at <= deed.at)
    const own = begun.findIndex(({ on }, place) => place >= next && (on ?? deed.on) === deed.on)
    const isCopy = begun.some((press) => press.on === deed.on && deed.at <= press.at + copyMs(press))
    const isMended = deeds[index - 1]?.on !== deed.on && begun.at(-1)?.on === deed.on
    if (own >= 0) next = own + 1
    else if (!isCopy && !isMended) return deed
  }
  return null
}
