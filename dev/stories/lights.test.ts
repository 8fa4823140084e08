// Two people switch, dim and colour the strips of a garden: one by one, as a group, in scenes, from the home tab and from a
// light's own page, near them and far away.

import { lightPercentToLevel } from '../../src/domain'
import { builtinSceneIdForRecipe } from '../../src/light-protocol'
import { isShownOn, shownColor } from '../../src/screens/light/control/shown-effect'
import { toneOf } from '../../src/screens/light/reported-look'
import { isSameTone, rgbToHsv } from '../../src/screens/light-controls/colors'
import type { StripLight } from '../../src/simulator/light-strip/light-strip-state'
import { type Garden, inGarden, type Name, names } from './garden'
import { type Asked, type Button, LightsInHand, type Look } from './lights-in-hand'
import { type NetworkKind, networkKinds, outages } from './network'
import type { Phone } from './phone'
import { outside, time } from './simulated-time'
import { type Random, tellStories } from './story'

type Step =
  /** What a button does depends on what it shows. */
  | { do: 'press'; who: Name; button: Button }
  | { do: 'press on its page'; who: Name; strip: number }
  | { do: 'dim'; who: Name; strip: number; percent: number }
  | { do: 'choose'; who: Name; strip: number; look: Look; number: number }
  | { do: 'color the group'; who: Name; percent: number }
  /** One effect or preset after the other, and then the power button. */
  | { do: 'hesitate'; who: Name; strip: number; look: 'effect' | 'preset'; numbers: number[] }
  | { do: 'paint'; who: Name; strip: number; segment: number }
  | { do: 'play on the group'; who: Name; number: number }
  | { do: 'stop the music'; who: Name; strip: number }
  | { do: 'leave the page'; who: Name; strip: number }
  | { do: 'rename'; who: Name; what: 'group' | 'scenes' }
  | { do: 'network'; who: Name; is: NetworkKind }
  /** Somebody starts the app in it, and presses a button. */
  | { do: 'start without the cloud'; who: Name; is: NetworkKind; sinceMs: number; button: Button }
  | { do: 'bluetooth'; who: Name; isOn: boolean }
  | { do: 'lose the link'; who: Name; strip: number }
  | { do: 'walk'; who: Name; isNear: boolean }
  | { do: 'strips obey after'; ms: number }
  | { do: 'sleep'; who: Name; ms: number }
  | { do: 'restart'; who: Name }
  | { do: 'wait'; ms: number }

/**
 * The steps that disturb a phone. They go through `befall`, and `play` then works out anew since
 * when the person can count on the lights.
 */
type Mishap =
  'network' | 'start without the cloud' | 'bluetooth' | 'lose the link' | 'walk' | 'sleep' | 'restart'

const aButton = (random: Random) =>
  random.oneOf(['first strip', 'second strip', 'group', 'evening', 'night'] as const)

/**
 * The shares add up to 47, so a press on the home tab comes up in 8 of 47 steps and a restart in 1
 * of 47.
 */
const steps: readonly [share: number, step: (random: Random, who: Name, strip: number) => Step][] = [
  [8, (random, who) => ({ do: 'press', who, button: aButton(random) })],
  [8, (random) => ({ do: 'wait', ms: random.oneOf([50, 300, 1_000, 5_000, 30_000]) })],
  [3, (_, who, strip) => ({ do: 'press on its page', who, strip })],
  [3, (random, who, strip) => ({ do: 'dim', who, strip, percent: random.between(1, 100) })],
  [
    4,
    (random, who, strip) => {
      const look = random.oneOf(['preset', 'effect', 'color', 'music'] as const)
      return { do: 'choose', who, strip, look, number: random.between(0, 3) }
    },
  ],
  [
    2,
    (random, who, strip) => {
      const look = random.oneOf(['effect', 'preset'] as const)
      const numbers = Array.from({ length: random.between(1, 4) }, () => random.between(0, 3))
      return { do: 'hesitate', who, strip, look, numbers }
    },
  ],
  [3, (random, who) => ({ do: 'network', who, is: random.oneOf(networkKinds) })],
  [
    2,
    (random, who) => {
      const sinceMs = random.oneOf([0, 600_000, 4 * 3_600_000])
      return {
        do: 'start without the cloud',
        who,
        is: random.oneOf(outages),
        sinceMs,
        button: aButton(random),
      }
    },
  ],
  [1, (random, who) => ({ do: 'color the group', who, percent: random.between(1, 100) })],
  [2, (random, who, strip) => ({ do: 'paint', who, strip, segment: random.between(0, 5) })],
  [1, (random, who) => ({ do: 'play on the group', who, number: random.between(0, 3) })],
  [1, (_, who, strip) => ({ do: 'stop the music', who, strip })],
  [1, (_, who, strip) => ({ do: 'leave the page', who, strip })],
  [1, (random, who) => ({ do: 'rename', who, what: random.oneOf(['group', 'scenes'] as const) })],
  [1, (random, who) => ({ do: 'bluetooth', who, isOn: random.chance(0.5) })],
  [1, (_, who, strip) => ({ do: 'lose the link', who, strip })],
  [1, (random, who) => ({ do: 'walk', who, isNear: random.chance(0.5) })],
  [1, (random) => ({ do: 'strips obey after', ms: random.oneOf([0, 400, 3_000]) })],
  [2, (random, who) => ({ do: 'sleep', who, ms: random.oneOf([5_000, 3_600_000]) })],
  [1, (_, who) => ({ do: 'restart', who })],
]
/**
 * Each step is repeated as often as its share says, so that a plain draw from the list respects
 * the shares.
 */
const lots = steps.flatMap(([share, step]) => Array.from({ length: share }, () => step))

tellStories<Step>('lights', {
  // Three of four steps are Anna's. This leaves longer stretches in which nobody else interferes,
  // and only those can be judged strictly.
  nextStep: (random) =>
    random.oneOf(lots)(random, random.chance(0.75) ? 'anna' : 'bert', random.between(0, 1)),

  play: (story, random) =>
    inGarden(random, async (garden) => {
      const isNear = { anna: random.chance(0.5), bert: random.chance(0.5) }
      const evening = await beginEvening(garden, isNear)
      try {
        for (const step of story) {
          await evening.play(step)
          // Keeps two steps from falling on the same millisecond, as the judging compares their
          // times.
          await time.pass(1)
        }
        return await evening.judge()
      } finally {
        // The pages are closed even if a step throws.
        evening.end()
      }
    }),
})

/**
 * Null stands for what wasn't asked: a power that may stay as it is, or a brightness that nobody
 * named.
 */
type Press = { on: boolean | null; percent: number | null; who: Name; at: number }

/** Until then every press has been carried out, or nobody wants it any more. */
const patienceMs = 90_000

/** For so long something may come of what was begun before, of which a new app knows nothing. */
const newsMs = 10_000

/** A strip beside the phone obeys by then, whatever the cloud does. */
const promptMs = 2_000

/** What left the phone before a press may arrive after it. */
const travelMs = 500

async function beginEvening({ cloud, strips, phones }: Garden, isNear: Record<Name, boolean>) {
  // The position in this list is the strip's number everywhere below: in the steps, in `presses`
  // and for both people's hands.
  const cloudIds = strips.map(({ deviceId }) => deviceId)
  const hands = {
    anna: new LightsInHand(phones.anna, cloudIds),
    bert: new LightsInHand(phones.bert, cloudIds),
  }
  const presses = strips.map((): Press[] => [])
  const untruths: string[] = []
  /** What keeps phones from strips beside them. */
  const away = new Set<string>()
  /** Since when nothing has kept a phone from reaching the lights at once. */
  const smoothSince: Record<Name, number> = { anna: 0, bert: 0 }
  const startedAt: Record<Name, number> = { anna: 0, bert: 0 }
  let lastMishapAt = 0
  // Called directly rather than as a step, so being far away at the start isn't a mishap and
  // `smoothSince` stays at 0.
  for (const name of names) walk(name, isNear[name])
  await hands.anna.furnish()
  // Bert's phone has to load the group and the scenes that Anna has just saved.
  await phones.bert.visit()

  // Set up after the furnishing. From here on a strip that changes more than 90 seconds after its
  // last press does so on its own, for instance because an old wish was repeated.
  for (const [index, { strip, name }] of strips.entries()) {
    follow(strip.state, ['isOn', 'level', 'show'], (what) => {
      const waitedMs = time.now - (presses[index]?.at(-1)?.at ?? 0)
      if (waitedMs > patienceMs) untruths.push(`${name} changed ${what} ${waitedMs} ms after the last press`)
    })
  }

  // Nothing that was overtaken is sent: a light that was switched off hears only of that.
  const { commands } = cloud.world
  // The list's own `push` is wrapped to look at each command the moment it is added; the command
  // is then stored as usual.
  const keep = commands.push
  commands.push = (...sent) => {
    for (const { deviceId, changes } of sent) {
      const index = cloudIds.indexOf(deviceId)
      // A command for another device gives the index -1, for which nothing is expected.
      const press = expected(index)
      // Judged only if the phone had been undisturbed for more than ten seconds when the strip was
      // switched off, as something begun earlier may still arrive.
      const isOff = press?.on === false && press.at > smoothSince[press.who] + newsMs
      // After an off at 10,000 ms a command at 10,400 may have been on its way already; one at
      // 10,501 may not.
      const isOld = isOff && time.now > press.at + travelMs
      // Anything but a plain off is suspicious: a state that says on, and also one that has only a
      // colour or a level.
      if (isOld && changes.some(({ state }) => !('on' in state) || state.on)) {
        untruths.push(`${strips[index]?.name} was switched off, and then told ${JSON.stringify(changes)}`)
      }
    }
    return keep.apply(commands, sent)
  }

  // The default time is taken when `note` is called. The steps wait for the hand first, so the 1.5
  // seconds in which a page opens don't count as waiting for the strip.
  function note(who: Name, asked: readonly Asked[], at = time.now) {
    for (const { strip, on, percent = null } of asked) {
      // Decided before the new press is added, since that one would count as a recent press
      // itself. A strip without presses is undisturbed.
      const isUndisturbed = isAtHand(who) && presses[strip]?.every((press) => press.at < at - newsMs)
      const press = { on, percent, who, at }
      presses[strip]?.push(press)
      if (isUndisturbed && on !== null) outside(() => setTimeout(() => expectObeyed(strip, press), promptMs))
    }
  }

  /** Where only Bluetooth can reach the strips, and nobody else has connected them. */
  function isAtHand(who: Name) {
    const other = phones[who === 'anna' ? 'bert' : 'anna']
    return isCloudOut(phones[who]) && isBeside(who) && other.radio.connectedIds.length === 0
  }

  function expectObeyed(strip: number, press: Press) {
    const { who, on, at } = press
    // Asked again after the two seconds, because a newer press, a mishap or the other person's
    // link may have come between.
    const isDisturbed = presses[strip]?.at(-1) !== press || lastMishapAt > at || !isAtHand(who)
    if (isDisturbed || strips[strip]?.strip.state.isOn === on) return
    untruths.push(`${who} waited for ${strips[strip]?.name} to be ${on} while the cloud was out`)
  }

  async function play(step: Step): Promise<void> {
    // This step and the next one belong to nobody, so they are dealt with before `who` is read,
    // and they don't count as mishaps.
    if (step.do === 'wait') return time.pass(step.ms)
    if (step.do === 'strips obey after') {
      cloud.switches.delayMs = step.ms
      return
    }
    const { who } = step
    const phone = phones[who]
    const hand = hands[who]
    switch (step.do) {
      case 'press':
        return note(who, hand.press(step.button))
      case 'press on its page':
        return note(who, await hand.pressOnPage(step.strip))
      case 'dim':
        return note(who, await hand.dim(step.strip, step.percent))
      case 'choose':
        return note(who, await hand.choose(step.strip, step.look, step.number))
      case 'color the group':
        return note(who, hand.colorGroup(step.percent))
      case 'hesitate':
        // A tenth of a second lies between the choices, so a choice can overtake the one before it
        // while that is still open. The power button at the end has to win over all of them.
        for (const number of step.numbers) {
          note(who, await hand.choose(step.strip, step.look, number))
          await time.pass(100)
        }
        return note(who, await hand.pressOnPage(step.strip))
      case 'paint':
        return note(who, await hand.paint(step.strip, step.segment))
      case 'play on the group':
        return note(who, hand.playOnGroup(step.number))
      case 'stop the music':
        return note(who, await hand.stopMusic(step.strip))
      case 'leave the page':
        return hand.leavePage(step.strip)
      case 'rename':
        return hand.rename(step.what)
    }
    // Only mishaps get this far. The time is taken before `befall`, which may last for hours while
    // a phone sleeps.
    lastMishapAt = time.now
    await befall(step)
    // It's over in a moment, but may cost the press before it.
    const isReaching = phone.networkKind === 'good' || (isCloudOut(phone) && isBeside(who))
    const hasStarted = step.do === 'restart' || step.do === 'start without the cloud'
    if (hasStarted) startedAt[who] = time.now
    // After a restart at 50,000 ms the phone counts as smooth from 60,000. Where it has neither a
    // good network nor a way over Bluetooth, infinity keeps its presses from being judged until a
    // later mishap of the same person sets a new time.
    smoothSince[who] = isReaching ? Math.max(time.now, startedAt[who] + newsMs) : Number.POSITIVE_INFINITY
    // This press falls into the first ten seconds of the new app, so `expected` leaves it out.
    // `expectObeyed` still checks it if the strip is beside the phone.
    if (step.do === 'start without the cloud') note(who, hand.press(step.button))
  }

  const isCloudOut = ({ networkKind }: Phone) => ['none', ...outages].includes(networkKind)

  /** Far from the strips, the cloud is the only way. */
  function walk(who: Name, isNear: boolean) {
    // The reasons are kept apart: switching Bluetooth on again doesn't bring back somebody who has
    // walked away.
    away[isNear ? 'delete' : 'add'](`${who} walked`)
    for (const { strip } of strips) phones[who].carry(strip, isNear)
  }

  const isBeside = (who: Name) => !away.has(`${who} walked`) && !away.has(`${who} switched Bluetooth off`)

  async function befall(step: Extract<Step, { do: Mishap }>) {
    const { who } = step
    const phone = phones[who]
    switch (step.do) {
      case 'network':
        return phone.setNetwork(step.is)
      case 'bluetooth':
        away[step.isOn ? 'delete' : 'add'](`${who} switched Bluetooth off`)
        return phone.radio.setState(step.isOn ? 'PoweredOn' : 'PoweredOff')
      case 'lose the link':
        return strips[step.strip]?.strip.loseLink()
      case 'walk':
        return walk(who, step.isNear)
      case 'sleep':
        phone.sleep()
        await time.pass(step.ms)
        phone.wake()
        return
      case 'start without the cloud':
        // The network changes before the sleep, so the new app starts without the cloud and has
        // only what the old one had stored, up to four hours ago.
        phone.setNetwork(step.is)
        phone.sleep()
        await time.pass(step.sinceMs)
        await phone.restart()
        // The open pages belong to the app that has ended. Using them again would act on its old
        // stores.
        return hands[who].forgetPages()
      case 'restart':
        await phone.restart()
        return hands[who].forgetPages()
    }
  }

  /** What certainly has to come of it; null where something was in the way. */
  function expected(strip: number): Press | null {
    const last = presses[strip]?.at(-1)
    if (!last || smoothSince[last.who] > last.at) return null
    const others = presses.flat().filter(({ who }) => who !== last.who)
    // Who is faster can't be told, and a strip has one link.
    const isDisputed = presses[strip]?.some(
      (press) => others.includes(press) && press.at > last.at - patienceMs,
    )
    // While the cloud is out for the last person, a single press of the other one on either strip
    // is enough to expect nothing, because the other phone may hold the link.
    const isLinkNeeded = isCloudOut(phones[last.who])
    return isDisputed || (isLinkNeeded && others.length > 0) ? null : last
  }

  async function judge(): Promise<string | null> {
    // The final states come first. What was noticed along the way is reported only if they are
    // right, and then just the first of it.
    return (await judgeLastPresses()) ?? (await judgeWhatIsShown()) ?? untruths[0] ?? null
  }

  async function judgeLastPresses(): Promise<string | null> {
    // Fixed before the 30 seconds pass, together with the number of messages so far: what is heard
    // from now on is measured against what was expected at the end of the steps.
    const wanted = strips.map((_, strip) => expected(strip))
    const told = { anna: phones.anna.messages.length, bert: phones.bert.messages.length }
    await time.pass(30_000)
    for (const [index, { strip, name }] of strips.entries()) {
      const press = wanted[index]
      if (!press) continue
      const { who, on, percent } = press
      const { isOn, level } = strip.state
      if (on !== null && isOn !== on) return `${who} asked ${name} to be ${on} last, it is ${isOn}`
      // Compared as levels, because the strip keeps a level and not the percentage that was asked
      // for.
      if (percent !== null && level !== lightPercentToLevel(percent))
        return `${who} asked ${name} for ${percent} % last, it has level ${level}`
    }
    for (const who of names) {
      const failure = phones[who].messages.slice(told[who]).find(isFailure)
      const pressed = presses.filter((all) => all.some((press) => press.who === who))
      // A failure is held against the app only if each strip that this person pressed has a
      // certain outcome and no press on it is older than their last disturbance. Somebody who
      // pressed nothing meets this too, and has no reason to hear of a failure.
      const areAllSmooth = pressed.every(
        (all) => wanted[presses.indexOf(all)] && all.every(({ at }) => at >= smoothSince[who]),
      )
      if (failure && areAllSmooth) return `${who} heard: ${failure}`
    }
    return null
  }

  /** Once everything is as it should be again: first what stands there, then what people see who come back to it. */
  async function judgeWhatIsShown(): Promise<string | null> {
    for (const name of names) phones[name].setNetwork('good')
    await time.pass(120_000)
    for (const name of names) {
      // Has to happen before `visit`, which refreshes the phone: here it must have learned the
      // state by itself. `isSeenAtOnce` leaves out what it can't know yet.
      const untruth = findWrongStrip(name, isSeenAtOnce) ?? findWrongPage(name, isSeenAtOnce)
      if (untruth) return `before coming back, ${untruth}`
    }
    for (const name of names) await phones[name].visit()
    for (const name of names) {
      const { hub, sceneRuns, groupRuns } = phones[name].app
      const waiting = Object.keys(hub.getState().openWishes)
      const running = [...sceneRuns.getState().runningIds, ...groupRuns.getState().runningIds]
      if (waiting.length + running.length > 0) return `${name} still waits for ${[...waiting, ...running]}`
      const untruth = findWrongStrip(name)
      if (untruth) return untruth
      for (const strip of hands[name].openPages) {
        // Only the page in front is compared, so they are brought there one after the other and
        // get five seconds to catch up.
        hands[name].lookAt(strip)
        await time.pass(5_000)
        const wrong = findWrongPage(name)
        if (wrong) return wrong
      }
    }
    return null
  }

  /** What others did is seen with the next look, and so is what the last app had only begun. */
  function isSeenAtOnce(who: Name, strip: number): boolean {
    const ofStrip = presses[strip] ?? []
    const lastAt = ofStrip.at(-1)?.at ?? 0
    const start = startedAt[who]
    // With a press at 20,000 ms and an app started at 25,000, the new app may not know how the
    // press ended. A press on the strip from 35,000 on lifts this doubt.
    const wasCutShort = ofStrip.some(({ at }) => start >= at && start < at + newsMs)
    return !(wasCutShort && lastAt < start + newsMs) && ofStrip.every((press) => press.who === who)
  }

  // Without a second argument every strip is judged, which is right once the person has come back.
  function findWrongStrip(who: Name, isJudged: typeof isSeenAtOnce = () => true): string | null {
    for (const [index, { strip, name }] of strips.entries()) {
      const shown = hands[who].powerOf(index)
      const { isOn } = strip.state
      if (isJudged(who, index) && shown !== isOn) return `${who} sees ${name} as ${shown}, it is ${isOn}`
    }
    return null
  }

  /** Of the page that somebody looks at. */
  function findWrongPage(who: Name, isJudged: typeof isSeenAtOnce = () => true): string | null {
    const { page } = hands[who]
    const shown = page && strips[page.strip]
    if (!shown || !isJudged(who, page.strip)) return null
    const { name, strip } = shown
    const { isOn, level } = strip.state
    if (page.isSelecting) return `${who}'s page is still choosing for ${name}`
    if (isShownOn(page) !== isOn) return `${who}'s page shows ${name} as ${!isOn}`
    // A dark strip has no look to compare, but its level is still checked below.
    const wrongLook = isOn ? findWrongLook(page, strip.state) : null
    if (wrongLook) return `${who}'s page shows ${name} ${wrongLook}`
    const isSameLevel = lightPercentToLevel(page.brightness) === level
    return isSameLevel ? null : `${who}'s page shows ${name} at ${page.brightness} %, it has level ${level}`
  }

  function end() {
    for (const name of names) hands[name].forgetPages()
  }
  return { play, judge, end }
}

function findWrongLook(page: NonNullable<LightsInHand['page']>, { show, hue, saturation }: StripLight) {
  // Null for a painted strip, for one that plays nothing, and for a recipe that is no built-in
  // scene. The last of these counts as music.
  const effect = show?.kind === 'recipe' ? builtinSceneIdForRecipe(show.recipe) : null
  if (page.selection.sceneId !== effect) return `with effect ${page.selection.sceneId}, it plays ${effect}`
  const isMusic = show?.kind === 'recipe' && effect === null
  if (page.playsMusic !== isMusic) return `${isMusic ? 'without' : 'with'} music`
  const color = shownColor(page)
  if (!color) return null
  // A page that shows a plain colour is right only if the strip plays nothing and has the same
  // tone. The tones are compared with a helper, as the colour has been converted from RGB.
  const isSame = show === null && isSameTone(rgbToHsv(color), toneOf(hue, saturation))
  return isSame ? null : `in ${JSON.stringify(color)}, it has hue ${hue} and plays ${show?.kind ?? 'nothing'}`
}

const isFailure = (message: string) => message.startsWith('failure')

/** Calls the listener whenever one of the record's values is changed. */
function follow<Values extends object>(
  record: Values,
  keys: readonly (keyof Values & string)[],
  onChange: (key: string) => void,
) {
  for (const key of keys) {
    // Declared inside the loop, so each key has a variable of its own behind its accessors.
    let value = record[key]
    Object.defineProperty(record, key, {
      enumerable: true,
      get: () => value,
      set(next: typeof value) {
        // The listener runs before the new value is stored, so it would still read the old one.
        // Objects are compared by identity: a new show with the same content counts as a change.
        if (next !== value) onChange(key)
        value = next
      },
    })
  }
}
