/*
 * Plays random stories of two gardeners who share one garden, in simulated time, and gives the
 * first untruth found, or null. First impressions are gathered after each step. Once the steps are
 * over, both phones get a good network and are woken, and work in the editor may finish. The
 * remaining checks depend on their order: some must run before both look again, the others after
 * it.
 */
import { seeded } from '../cloud/seed'
import { type Garden, inGarden, names } from './garden'
import { networkKinds } from './network'
import {
  findBrokenWord,
  findFirstImpression,
  findLostPress,
  findUnseenChange,
  findWrongList,
  findWrongStatus,
} from './schedule-truths'
import { Gardener, kinds, playStep, type Step, type Told } from './schedule-work'
import { time } from './simulated-time'
import { type Random, tellStories } from './story'

tellStories<Step>('schedules', {
  nextStep,
  play: (steps, random) =>
    inGarden(random, async (garden) => {
      // Must come before the gardeners, who open their tabs as soon as they are made.
      plan(garden)
      const people = { anna: new Gardener('anna', garden), bert: new Gardener('bert', garden) }
      await time.pass(3_000)
      const told: Told = { savedAt: new Map(), deletedAt: new Map(), deletedIds: new Set(), touches: [] }
      const untruths: (string | null)[] = []
      for (const [place, step] of steps.entries()) {
        // The place in the story makes the name unique, which the search for doubles in
        // findBrokenWord relies on.
        await playStep(step, people[step.who], garden, told, `Plan ${place}`)
        await time.pass(1)
        // One step that isn't harmless ends the calm for the rest of the story.
        const isCalm = steps.slice(0, place + 1).every(isHarmless)
        for (const name of names) untruths.push(findFirstImpression(people[name], garden, isCalm))
      }

      for (const name of names) {
        garden.phones[name].setNetwork('good')
        garden.phones[name].wake()
      }
      // Counts in simulated seconds: at most 60 rounds of 10 seconds, so an editor that stays busy
      // can't hold up the story for good.
      for (let waited = 0; names.some((name) => people[name].isBusy) && waited < 600; waited += 10) {
        await time.pass(10_000)
      }
      await time.pass(90_000)
      // These two must come before the next look, which could bring in what the app failed to show
      // by itself.
      for (const name of names) untruths.push(findUnseenChange(people[name], garden))
      untruths.push(findLostPress(told, garden))

      for (const name of names) garden.phones[name].begin(() => people[name].tab.come())
      await time.pass(25_000)
      for (const name of names) {
        untruths.push(findWrongList(people[name], garden), findWrongStatus(people[name], garden))
        people[name].tab.leave()
      }
      untruths.push(findBrokenWord(told, garden))
      return untruths.find((untruth) => untruth !== null) ?? null
    }),
})

/** So many seconds people wait before they press again. */
const patiences = [0, 10, 90]

/**
 * The limits add up: 0.45 is past 0.4 but below 0.46, so it gives an edit, which has a share of 6
 * in 100. The schedule is just a number that pick wraps around the length of the list.
 */
function nextStep(random: Random): Step {
  const who = random.chance(0.75) ? 'anna' : 'bert'
  const schedule = random.between(0, 5)
  const device = random.between(0, 2)
  const hour = random.between(18, 21)
  const patience = random.oneOf(patiences)
  const dice = random.next()
  if (dice < 0.3) return { who, do: 'switch', schedule }
  if (dice < 0.4) return { who, do: 'create', device, kind: random.oneOf(kinds), hour, patience }
  if (dice < 0.46) return { who, do: 'edit', schedule, hour, patience }
  if (dice < 0.53) return { who, do: 'delete', schedule, patience }
  if (dice < 0.7)
    return { who, do: 'network', is: random.chance(0.6) ? 'losing' : random.oneOf(networkKinds) }
  if (dice < 0.74) return { who, do: random.oneOf(['sleep', 'wake', 'restart', 'look']) }
  if (dice < 0.78) return { who, do: 'reach', device, isOnline: random.chance(0.5) }
  if (dice < 0.8) return { who, do: 'delivery', ms: random.oneOf([0, 3_000, 20_000]) }
  return { who, do: 'wait', ms: random.oneOf([10, 300, 2_000, 15_000, 90_000]) }
}

/** While nothing else happens, nobody is alarmed. */
const isHarmless = (step: Step) =>
  !['reach', 'sleep', 'restart'].includes(step.do) && (step.do !== 'network' || step.is === 'good')

/** What the devices do already. */
function plan({ cloud: { world } }: Garden) {
  // A function, so that each schedule gets an id of its own; the checks tell schedules apart by
  // id.
  const evening = () => ({ id: crypto.randomUUID(), revision: 1, name: 'Evening', enabled: true })
  const hours = [18, 23]
  for (const deviceId of seeded.stripIds) {
    const transitions = hours.map((hour) => ({
      id: `at-${hour}`,
      time: { type: 'clock', hour, minute: 0 } as const,
      state: { power: 'off' } as const,
    }))
    // The delivery has succeeded from the start, so findWrongStatus expects no message about a
    // strip that nothing has changed.
    world.stripSchedules[deviceId] = {
      revision: 1,
      delivery: { settlesAt: 0, outcome: 'succeeded' },
      schedules: [{ ...evening(), schemaVersion: 2, repeat: { type: 'daily' }, transitions }],
    }
  }
  // At 18 this gives on, at 23 off.
  const transitions = hours.map((hour) => ({
    id: `at-${hour}`,
    time: { hour, minute: 0 },
    outputIds: ['1' as const],
    on: hour < 20,
  }))
  world.controllers[seeded.controllerId]?.schedules.push({
    ...evening(),
    weekdays: [1, 2, 3, 4, 5, 6, 7],
    transitions,
  })
}
