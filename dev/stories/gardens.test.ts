// Two people go from garden to garden, sign out and in again, and change what their gardens are and who may do what there.
// Whatever comes late, what a phone shows is what an app shows that was just opened.

import type { YardRole } from '../../src/domain'
import { seeded, seededPassword } from '../cloud/seed'
import type { World } from '../cloud/world'
import { type Garden, inGarden, type Name, names } from './garden'
import { type NetworkKind, networkKinds } from './network'
import type { Person, Phone } from './phone'
import { time } from './simulated-time'
import { type Random, tellStories } from './story'

/**
 * `who` is a phone; `as`, `to` and `whom` are accounts, so Anna's phone may be signed in as the
 * guest. `garden` and `area` are positions in the list the phone has when the step is taken, and a
 * position past its end does nothing.
 */
type Step =
  | {
      do:
        | 'sign out'
        | 'delete the account'
        | 'restart'
        | 'look away'
        | 'create a garden'
        | 'delete the garden'
      who: Name
    }
  | { do: 'sign in'; who: Name; as: Person }
  | { do: 'open'; who: Name; garden: number }
  | { do: 'rename' | 'create an area'; who: Name; name: string }
  | { do: 'hand over'; who: Name; to: Person }
  | { do: 'take back'; who: Name }
  | { do: 'let'; who: Name; whom: Person; be: YardRole | 'away' }
  | { do: 'move a strip'; who: Name; area: number }
  | { do: 'save a scene'; who: Name; name: string }
  | { do: 'network'; who: Name; is: NetworkKind }
  | { do: 'sleep'; who: Name; ms: number }
  | { do: 'wait'; ms: number }

const people = ['owner', 'member', 'guest', 'installer'] as const

/**
 * A share is a weight against the sum of all shares, not a percentage.
 */
const steps: readonly [share: number, step: (random: Random, who: Name) => Step][] = [
  [8, (random, who) => ({ do: 'open', who, garden: random.between(0, 2) })],
  [6, (random) => ({ do: 'wait', ms: random.oneOf([50, 300, 2_000, 10_000, 60_000]) })],
  [2, (_, who) => ({ do: 'sign out', who })],
  [1, (_, who) => ({ do: 'delete the account', who })],
  [4, (random, who) => ({ do: 'sign in', who, as: random.oneOf(people) })],
  [3, (random, who) => ({ do: 'network', who, is: random.oneOf(networkKinds) })],
  [2, (random, who) => ({ do: 'sleep', who, ms: random.oneOf([5_000, 7_200_000]) })],
  [
    2,
    (random, who) => ({
      do: 'let',
      who,
      whom: random.oneOf(people),
      be: random.oneOf(['user', 'guest', 'away']),
    }),
  ],
  [2, (random, who) => ({ do: 'rename', who, name: `Garden ${random.between(1, 99)}` })],
  [2, (random, who) => ({ do: 'create an area', who, name: `Area ${random.between(1, 99)}` })],
  [2, (random, who) => ({ do: 'move a strip', who, area: random.between(0, 2) })],
  [2, (random, who) => ({ do: 'save a scene', who, name: `Scene ${random.between(1, 99)}` })],
  [1, (_, who) => ({ do: 'create a garden', who })],
  [1, (random, who) => ({ do: 'hand over', who, to: random.oneOf(people) })],
  [1, (_, who) => ({ do: 'take back', who })],
  [1, (_, who) => ({ do: 'delete the garden', who })],
  [2, (_, who) => ({ do: 'look away', who })],
  [1, (_, who) => ({ do: 'restart', who })],
]
/**
 * Each step stands here as often as its share, 43 entries in all, so an even draw opens a garden 8
 * times in 43.
 */
const lots = steps.flatMap(([share, step]) => Array.from({ length: share }, () => step))

tellStories<Step>('gardens', {
  // Draws the step, then the phone, then the details. Another order would tell other stories from
  // the same seed. Anna gets three steps in four.
  nextStep: (random) => random.oneOf(lots)(random, random.chance(0.75) ? 'anna' : 'bert'),
  // Gives a sentence about what went wrong, or null if the story held.
  play: (story, random) =>
    inGarden(random, async (garden) => {
      // The cabin must exist before the first visit, so that both phones start out with it in the
      // cloud.
      addCabin(garden.cloud.world)
      for (const name of names) await garden.phones[name].visit()
      const wanted: Record<Name, Wanted> = {
        anna: { who: 'owner', yardId: null },
        bert: { who: 'member', yardId: null },
      }
      for (const step of story) {
        if (step.do === 'wait') await time.pass(step.ms)
        else await take(step, garden.phones[step.who], wanted[step.who])
        // Steps are mostly begun without waiting for their end. The check after each one catches
        // what is foreign for a while and would be gone by the time of judging.
        await time.pass(1)
        for (const name of names) {
          const foreign = findForeign(garden.phones[name], garden.cloud.world)
          if (foreign) return `${name} sees ${foreign} of another garden`
        }
      }
      return judge(garden, wanted)
    }),
})

/** What somebody asked for last. No garden where they may be in any. */
type Wanted = { who: Person | null; yardId: string | null; deletedId?: string | null }

/** A second garden, with the strip that hung by the fence. */
function addCabin({ yards, areas, devices }: World) {
  const [pool] = yards
  if (!pool) throw new Error('no garden')
  const id = '00000000-0000-4000-8000-000000000099'
  yards.push({ ...structuredClone(pool), id, code: 'CV-2026-0099', name: 'Cabin' })
  areas.push({
    ...structuredClone(areas[0] as (typeof areas)[0]),
    id: `${id.slice(0, -2)}98`,
    yard_id: id,
    name: 'Porch',
  })
  for (const { binding } of devices) {
    // Garden and area change together, because the strip's old area belongs to the first garden.
    if (binding?.deviceId === seeded.stripIds[1]) Object.assign(binding, { yardId: id, areaId: null })
  }
}

/** What isn't the open garden's. */
function findForeign({ app }: Phone, { devices, scenes }: World): string | null {
  // Compares what is shown with where the cloud keeps it now. With no garden open, a bound device
  // still shown counts as foreign, so signing out has to empty the lists as well. What the cloud
  // no longer stores is left to `judge`.
  const { activeYard } = app.account.getState()
  const { devices: shown, cloudScenes } = app.hub.getState()
  const device = shown.find(({ cloudDeviceId }) =>
    devices.some(({ binding }) => binding?.deviceId === cloudDeviceId && binding?.yardId !== activeYard?.id),
  )
  const scene = cloudScenes.find(({ id }) =>
    scenes.some((stored) => stored.id === id && stored.yardId !== activeYard?.id),
  )
  return device?.displayName ?? scene?.name ?? null
}

/**
 * Takes the step and notes in `wanted` what it should lead to. `begin` lets work run on into later
 * steps, while `use` is waited for.
 */
async function take(step: Exclude<Step, { do: 'wait' }>, phone: Phone, wanted: Wanted) {
  const { account, accountDeletion, client } = phone.app
  const isIn = account.getState().authStatus === 'signed-in'
  switch (step.do) {
    case 'network':
      return phone.setNetwork(step.is)
    case 'restart':
      return phone.restart()
    case 'look away':
      return phone.visit()
    case 'sleep':
      phone.sleep()
      // The whole time passes before waking, while the other phone and the cloud go on.
      await time.pass(step.ms)
      return phone.wake()
    case 'sign in': {
      if (isIn) return
      const { email } = seeded[step.as]
      // The form waits for its answer.
      const isDone = await phone.use(() =>
        client.auth.signInWithPassword({ email, password: seededPassword }).then(
          () => true,
          () => false,
        ),
      )
      // Only a sign-in that succeeded changes what is wanted; without network the old wish stands.
      // `deletedId` is kept, so what an earlier account left behind is still looked for.
      if (isDone) Object.assign(wanted, { who: step.as, yardId: null })
      return
    }
    case 'sign out':
      if (!isIn) return
      // Noted before the work begins: the phone must end up signed out even if the network is away
      // now. Signing out also calls off a deletion, so nothing is expected of one.
      Object.assign(wanted, { who: null, deletedId: null })
      return phone.begin(async () => {
        await accountDeletion.giveUp()
        await account.getState().signOut()
      })
    case 'delete the account':
      if (!isIn) return
      // `who` stays as it is, because the deletion may not get through. `judge` asks the cloud
      // whether the account is gone.
      wanted.deletedId = account.getState().accountId
      return phone.begin(accountDeletion.deleteAccount)
    case 'open': {
      const yard = account.getState().yards[step.garden]
      if (!yard) return
      // The last garden asked for wins, even if an earlier switch ends later.
      wanted.yardId = yard.id
      return phone.begin(() => account.getState().switchYard(yard.id))
    }
    case 'create a garden':
    case 'take back':
      // Either may change which garden is open, so none is demanded. Both then go on to `change`
      // below.
      wanted.yardId = null
  }
  if (isIn) phone.begin(() => change(step, phone))
}

/** What pages offer in the open garden, to whoever may do it. */
function change(step: Step, { app: { account, hub } }: Phone): unknown {
  const { accountId, activeYard, yards, areas, members, protectionsByYard, ...operations } =
    account.getState()
  const strip = hub.getState().devices.find(({ kind }) => kind === 'light-strip')
  // Without an open garden the role falls back to guest, which rules out what only owners or
  // members may do. Creating a garden and taking one back need no role.
  const { id = '', role = 'guest', timeZone = '' } = activeYard ?? {}
  const isOwner = role === 'owner'
  switch (step.do) {
    case 'create a garden':
      return operations.createYard({
        ...{ name: `New ${time.now}`, address: '', timeZone: 'Europe/Madrid', initialAreas: ['Lawn'] },
        ...{ latitude: 40, longitude: -3, requestId: crypto.randomUUID() },
      })
    case 'delete the garden':
      // The last garden is never deleted.
      return isOwner && yards.length > 1 && operations.removeYard(id)
    case 'rename':
      return isOwner && operations.updateYard(id, { name: step.name, timeZone })
    case 'hand over':
      return isOwner && operations.assignOwnershipToMember(id, seeded[step.to].id)
    case 'take back': {
      // Looks through all gardens, not just the open one, for one this account has handed over.
      const handover = Object.values(protectionsByYard).find((each) => each?.fromOwnerId === accountId)
      return handover && operations.revokeOwnership(handover.id, handover.yardNameSnapshot)
    }
    case 'let': {
      const { id: userId, email } = seeded[step.whom]
      if (!isOwner || userId === accountId) return
      if (step.be === 'away') return operations.removeMember(id, userId)
      // One step serves both cases: a member gets the new role, anybody else is added with it.
      return members.some((member) => member.userId === userId)
        ? operations.updateMemberRole(id, userId, step.be)
        : operations.addMemberByEmail(id, email, step.be, userId)
    }
    case 'create an area':
      return role !== 'guest' && operations.createArea(id, step.name)
    case 'move a strip': {
      // With two areas, position 2 finds none and the strip stays where it is.
      const areaId = areas[step.area]?.id
      return role !== 'guest' && strip && areaId && hub.getState().updateDevice(strip.id, { areaId })
    }
    case 'save a scene': {
      if (role === 'guest' || !strip?.cloudDeviceId) return
      const action = { deviceId: strip.cloudDeviceId, targetKind: 'device', on: true } as const
      return hub.getState().saveCloudScene({ name: step.name, icon: '☾', actions: [action] })
    }
  }
}

async function judge({ phones, cloud }: Garden, wanted: Record<Name, Wanted>): Promise<string | null> {
  for (const name of names) phones[name].setNetwork('good')
  // Longer than the 300 seconds after which most wrong clocks are set right. One due only after 24
  // hours may still be wrong here, and the phone must be right all the same.
  await time.pass(400_000)
  for (const name of names) await phones[name].visit()
  for (const name of names) {
    const phone = phones[name]
    // As the pages about a garden do.
    await phone.use(() => phone.app.account.getState().refresh())
    await time.pass(1_000)
    const { accountId, activeYard, yards, loadingData, error } = phone.app.account.getState()
    const { who, yardId } = wanted[name]
    const { deletedId } = wanted[name]
    // Checked only once the cloud has really dropped the account; until then its devices may stay
    // on the phone.
    if (deletedId && cloud.world.accounts.every(({ id }) => id !== deletedId)) {
      const left = await phone.app.runtime.localDevices.listYardIdsByHardwareId(deletedId)
      if (Object.keys(left).length > 0) return `${name} still has devices of a deleted account`
    }
    // Either phone may have deleted the account, as both can be signed in to the same one. Then
    // this phone must be signed out.
    const isDeleted = who && cloud.world.accounts.every(({ id }) => id !== seeded[who].id)
    if (accountId !== (who && !isDeleted ? seeded[who].id : null)) {
      return `${name} is signed in as ${accountId}, not as ${who}`
    }
    if (loadingData || error) return `${name} still waits: ${error}`
    // Being elsewhere is wrong only while the wanted garden is still in the list. After it is
    // deleted or the person is removed from it, another one may be open.
    const isElsewhere = activeYard?.id !== yardId && yards.some(({ id }) => id === yardId)
    if (isElsewhere) return `${name} is in ${activeYard?.name}, not in ${yardId}`

    const shown = whatIsShown(phone)
    // The restarted app is the measure: what the long-running one showed just before must equal
    // what a fresh one loads.
    await phone.restart()
    await time.pass(20_000)
    const isSo = whatIsShown(phone)
    const untrue = Object.keys(isSo).find((what) => shown[what] !== isSo[what])
    if (untrue) return `${name} sees as ${untrue} ${shown[untrue]}, it is ${isSo[untrue]}`
    // Now the phone starts without network and has only its stored copy. Just the gardens, the
    // open one and its areas are compared. The other phone is not affected, as each has its own
    // network.
    phone.setNetwork('none')
    await phone.restart()
    await time.pass(20_000)
    const copy = whatIsShown(phone)
    const outdated = ['gardens', 'garden', 'areas'].find((what) => copy[what] !== isSo[what])
    if (outdated) return `${name} has kept as ${outdated} ${copy[outdated]}, it is ${isSo[outdated]}`
  }
  return null
}

/**
 * Turns each part into one text, so that `===` compares whole lists and the key can name the
 * difference. Two gardens become `Cabin (owner), Pool (owner)` in whichever order they came.
 */
function whatIsShown({ app }: Phone): Record<string, string> {
  const { activeYard, yards, areas, members, profile } = app.account.getState()
  const { devices, cloudScenes, lightGroups } = app.hub.getState()
  const list = (texts: string[]) => texts.sort().join(', ')
  return {
    profile: profile?.displayName ?? '',
    gardens: list(yards.map(({ name, role }) => `${name} (${role})`)),
    garden: `${activeYard?.name} (${activeYard?.role})`,
    'the garden store': app.garden.getState().activeYard.name,
    areas: list(areas.map(({ name }) => name)),
    members: list(members.map(({ userId, role }) => `${userId} (${role})`)),
    devices: list(devices.map(({ displayName, areaId }) => `${displayName} in ${areaId}`)),
    scenes: list(cloudScenes.map(({ name }) => name)),
    groups: list(lightGroups.map(({ name }) => name)),
    controllers: list(app.controllers.getState().devices.map(({ name }) => name)),
  }
}
