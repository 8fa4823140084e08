/*
 * Drives a CloudGardenPort against a simulated backend, from loading and signing in to changes,
 * light commands and the receipts that hold up a light while the outcome of its last command is
 * open. openGarden signs somebody in, loads the port once and returns helpers that share this port
 * and one abort signal. Tests steer the backend through its switches for delay, outcome and
 * faults, and read from backend.world what has reached it. Time is simulated: waiting moves the
 * clock on, and some tests set it themselves to reach a deadline exactly.
 */
import { describe, expect, test, vi } from 'vitest'
import { passTime, startGarden } from '../../../dev/cloud/garden.fixture'
import { seeded, seededPassword } from '../../../dev/cloud/seed'
import { createCorvaneClient } from '../../cloud'
import { acceptedForMs, unansweredForMs } from '../../cloud-control'
import { defaultStripMusicConfig, defaultStripRecipe, lightStripReferenceRevision } from '../../domain'
import { randomUuid } from '../../platform/random'
import type { WorkspaceMutation } from '../garden-port'
import type { LightCommandProgress, LightIntent } from '../light-command'
import type { WorkspaceSchedule } from '../workspace'
import { type CloudGardenOptions, CloudGardenPort } from './cloud-garden-port'
import type { GardenCloud } from './garden-cloud'

const { yardId, areaIds, controllerId, owner, member, guest, shelf } = seeded
const [deviceId] = seeded.stripIds
/**
 * With this option a guest sees what the lights can do; without it the capabilities stay empty.
 */
const withContract = { lightContractRevision: lightStripReferenceRevision }

/**
 * The change wraps the client before the port gets it, so a test can replace one method and pass
 * the rest through. The client that is returned is the unwrapped one.
 */
async function openGarden(
  who: 'owner' | 'member' | 'guest' = 'owner',
  options: CloudGardenOptions = {},
  change: (client: GardenCloud) => GardenCloud = (client) => client,
) {
  const { backend, switches, signIn } = await startGarden()
  const client = await signIn(who)
  // Every command takes a while, so that the light's reports from before it are older.
  switches.delayMs = 500
  // The port's pauses cost no real time: each moves the clock by 500 ms, whatever length was asked
  // for. That is as long as a command takes by default, so a test that needs an open outcome sets
  // a longer delay.
  const port = new CloudGardenPort(change(createCorvaneClient(client)), randomUuid, {
    wait: async () => void passTime(500),
    ...options,
  })
  const canceller = new AbortController()
  const { signal } = canceller
  await port.load(signal)
  // Reads the seeded garden afresh, whichever garden is active, and throws if it is gone so that
  // tests needn't handle a missing one.
  const read = async () => {
    const { yards } = await port.load(signal)
    const yard = yards.find(({ id }) => id === yardId)
    if (!yard) throw new Error('The garden is gone')
    return yard
  }
  const mutate = (mutation: WorkspaceMutation) => port.mutate(mutation, randomUuid(), signal)
  // Returns the states in the order in which they were reported. Each call has a request id of its
  // own, so two calls are two commands; when the command fails, the states seen so far are lost
  // with the rejection.
  const command = async (intent: LightIntent) => {
    const seen: LightCommandProgress[] = []
    const request = { yardId, deviceId, requestId: randomUuid(), intent }
    await port.command(request, signal, (progress) => void seen.push(progress))
    return seen.map(({ state }) => state)
  }
  return { backend, switches, client, port, canceller, signal, read, mutate, command }
}

const turnOn: LightIntent = { operation: 'setPower', on: true }

describe('loading', () => {
  test('a garden comes with everything in it', async () => {
    const { port, signal } = await openGarden()
    const { account, activeYardId, yards } = await port.load(signal)
    expect([account, activeYardId]).toEqual([{ id: owner.id, email: owner.email, name: 'Olivia' }, yardId])
    // Lists must match in length too, so the empty objects count: four members are expected,
    // though only the first is looked at.
    expect(yards).toMatchObject([
      {
        id: yardId,
        role: 'owner',
        timezone: 'Asia/Shanghai',
        areas: [{ name: 'Patio' }, { name: 'Pool' }, { name: 'Lawn' }],
        devices: [
          {
            id: deviceId,
            on: false,
            serial: 'DEVICE-1',
            segmentCount: 60,
            color: { mode: 'colorTemperature', kelvin: 4000 },
            capabilities: { rgb: true, recipe: { canRead: true }, stopColorShow: true },
          },
          { name: 'Fence strip' },
        ],
        controllers: [{ id: controllerId }],
        members: [{ id: owner.id, role: 'owner' }, {}, {}, {}],
        featureState: {
          members: 'ready',
          schedules: 'ready',
          controllerSchedules: 'ready',
          diy: 'unavailable',
        },
      },
    ])
  })

  test('what fails is marked, what is missing too, and a lost session ends it', async () => {
    // Taking a part of the client away makes its feature 'unavailable', which differs from 'error'
    // for a call that was made and failed.
    const { switches, port, signal, read } = await openGarden('owner', {}, (client) => ({
      ...client,
      appScenes: undefined,
    }))
    // Faults are set by the name of the backend function. Losing these two doesn't stop the
    // loading: the settings are marked, and the light carries its own controlError.
    switches.faults.set('device-settings-v1', 'unavailable').set('light-command-v1', 'unavailable')
    expect(await read()).toMatchObject({
      featureState: { deviceSettings: 'error', scenes: 'unavailable', groups: 'ready' },
      devices: [{ name: 'Patio strip', visible: true, controlError: 'cloud_control_unavailable' }, {}],
    })
    switches.faults.clear()
    // An expired token is not marked on the members as another fault would be: the whole loading
    // is rejected, since nothing more can be read without a session.
    switches.faults.set('list_yard_members_v1', 'token-expired')
    await expect(port.load(signal)).rejects.toMatchObject({ code: 'unauthenticated' })
  })

  test('a cancelled reading reports nothing as broken', async () => {
    const { port, canceller, signal } = await openGarden()
    // Not awaited, so that the abort falls into the running load. It must reject with the reason
    // of the abort rather than return a garden full of features marked 'error'.
    const reading = port.load(signal)
    canceller.abort(new Error('left'))
    await expect(reading).rejects.toThrow('left')
  })

  test.each([
    { options: {}, capabilities: null },
    { options: withContract, capabilities: { power: true } },
  ])('guests see what lights can do with a contract: $capabilities', async ({ options, capabilities }) => {
    const { read } = await openGarden('guest', options)
    const [light] = (await read()).devices
    expect(light?.controlError).toBeUndefined()
    // Without a contract null is compared with null; with one, only the named capability has to
    // match. A guest's light without capabilities is no fault, hence no controlError above.
    expect(light?.capabilities ?? null).toEqual(capabilities && expect.objectContaining(capabilities))
  })
})

describe('signing in', () => {
  test('a new account, its code, and a new password by a recovery code', async () => {
    const { backend, port, signal } = await openGarden()
    const email = 'nina@example.com'
    // Looked up at each call, because the recovery code is sent long after the one for signing up.
    const codeFor = () => backend.world.mails.find(({ to }) => to === email)?.code ?? ''
    const step = (request: Parameters<typeof port.auth>[0]) => port.auth(request, signal)

    await step({ operation: 'logout' })
    expect((await port.load(signal)).account).toBeNull()
    const account = { operation: 'register', email, password: 'garden-nina-1' } as const
    // The refused attempt leaves the address free: the same registration with a better password
    // goes through next.
    await expect(step({ ...account, password: 'gardener' })).rejects.toThrow('password_invalid')
    expect(await step(account)).toEqual({ registration: 'confirmation-required' })
    await step({ operation: 'verify', email, code: codeFor(), purpose: 'signup' })
    expect((await port.load(signal)).account?.email).toBe(email)

    const reset = { operation: 'reset', password: 'garden-nina-2' } as const
    // Being signed in is not enough for a new password; a recovery code has to be verified first.
    await expect(step(reset)).rejects.toThrow('recovery_required')
    passTime(60_000)
    await step({ operation: 'forgot', email })
    await step({ operation: 'verify', email, code: codeFor(), purpose: 'recovery' })
    await step(reset)
    await step({ operation: 'login', email, password: reset.password })
    // One recovery serves one reset: after it and a fresh login, the next reset is refused again.
    await expect(step(reset)).rejects.toThrow('recovery_required')
  })

  test('the host hears of a session that ends elsewhere, not of steps taken here', async () => {
    const { client, port, signal, mutate } = await openGarden()
    await mutate({ operation: 'selectYard', yardId })
    let endings = 0
    port.onSessionInvalidated(() => {
      endings += 1
    })
    // Goes past the port, as a sign-in elsewhere would. The same account signing in again ends
    // nothing and keeps the selected garden.
    await client.auth.signInWithPassword({ email: owner.email, password: seededPassword })
    expect([endings, port.selected]).toEqual([0, { accountId: owner.id, yardId }])
    // Another account does end the session: the host is told once, and the selection, which
    // belonged to the owner, is cleared.
    await client.auth.signInWithPassword({ email: member.email, password: seededPassword })
    expect([endings, port.selected]).toEqual([1, null])
    await port.auth({ operation: 'login', email: owner.email, password: seededPassword }, signal)
    await port.auth({ operation: 'logout' }, signal)
    // Still 1, because the login and logout just before went through the port and the host knows
    // of them.
    expect(endings).toBe(1)
  })

  test.each([
    { event: 'INITIAL_SESSION', endings: 0 },
    { event: 'PASSWORD_RECOVERY', endings: 0 },
    { event: 'SIGNED_OUT', endings: 1 },
  ])("another client's event $event ends the session: $endings", async ({ event, endings }) => {
    // Holds the listener that the port registers with the client, so that the test can send events
    // by hand.
    let tell: (event: string, session: null) => void = () => {}
    const { port, mutate } = await openGarden('owner', {}, (client) => ({
      ...client,
      auth: {
        ...client.auth,
        onAuthStateChange(listener) {
          tell = listener as typeof tell
          return () => {}
        },
      },
    }))
    await mutate({ operation: 'selectYard', yardId })
    let heard = 0
    port.onSessionInvalidated(() => {
      heard += 1
    })
    // The session is null in every row, so the name of the event alone decides: a client that
    // starts without a session has not lost one.
    tell(event, null)
    expect([heard, port.selected === null]).toEqual([endings, endings > 0])
  })
})

describe('changes', () => {
  const [patio, pool, lawn] = areaIds
  const place = { location: 'Lime Walk', timezone: 'Europe/Madrid', longitude: -3.7, latitude: 40.4 }

  test('gardens, areas and the profile', async () => {
    const { port, signal, read, mutate } = await openGarden()
    await mutate({ operation: 'updateProfile', name: 'Olive' })
    await mutate({ operation: 'updateYard', yardId, name: 'Garden', ...place })
    // With an id the area is renamed, without one a new area is made.
    await mutate({ operation: 'saveArea', yardId, name: 'Terrace', id: patio })
    await mutate({ operation: 'saveArea', yardId, name: 'Pond' })
    await mutate({ operation: 'removeArea', yardId, id: pool })
    // A new area is added at the end of the list.
    const pond = (await read()).areas.at(-1)?.id ?? ''
    // The order names every remaining area once; the removed pool must be left out.
    await mutate({ operation: 'reorderAreas', yardId, ids: [pond, lawn, patio] })
    expect(await read()).toMatchObject({
      name: 'Garden',
      location: 'Lime Walk',
      longitude: -3.7,
      areas: [{ name: 'Pond' }, { name: 'Lawn' }, { name: 'Terrace' }],
    })

    await mutate({ operation: 'createYard', name: 'Balcony', ...place })
    const created = await port.load(signal)
    expect(created.account?.name).toBe('Olive')
    // The garden just created becomes the active one, and once it is removed the seeded garden is
    // active again.
    const balconyId = created.activeYardId ?? ''
    expect(balconyId).not.toBe(yardId)
    await mutate({ operation: 'removeYard', yardId: balconyId, confirmation: 'Balcony' })
    expect((await port.load(signal)).activeYardId).toBe(yardId)
  })

  test('devices, groups and scenes', async () => {
    const { port, signal, read, mutate } = await openGarden()
    const { macAddress, serialNumber } = shelf.strip
    const device = { operation: 'bindDevice', yardId, name: 'Gate', areaId: lawn } as const
    // The same strip is bound twice in this test, here by its MAC address and after its removal by
    // its serial number, which shows that removing it sets it free.
    await mutate({ ...device, lookupKind: 'mac', serial: macAddress })
    const gate = (await read()).devices.find(({ name }) => name === 'Gate')?.id ?? ''
    await mutate({ operation: 'saveDevice', yardId, id: gate, name: 'Door', areaId: null, visible: false })
    await mutate({ operation: 'applyYardLocation', yardId, deviceId: gate })
    // Delivering the location takes as long as a command, so the clock has to move on before the
    // installation can be in sync.
    passTime(500)
    expect(await port.installation(yardId, gate, signal)).toMatchObject({ status: 'in_sync' })
    expect((await read()).devices.at(-1)).toMatchObject({ name: 'Door', visible: false })
    expect(await port.previewRemoval(yardId, gate, signal)).toMatchObject({ name: 'Door' })
    const removal = { operation: 'removeDevice', yardId, id: gate, confirmation: 'Door' } as const
    // The right name alone doesn't remove a device; the physical removal must be confirmed as
    // well.
    await expect(mutate({ ...removal, physicalRemovalConfirmed: false })).rejects.toThrow(
      'physical_removal_required',
    )
    await mutate({ ...removal, physicalRemovalConfirmed: true })
    await mutate({ ...device, lookupKind: 'serial', serial: serialNumber })

    const group = { id: randomUuid(), name: 'Strips', areaId: null, memberIds: [deviceId] }
    const scene = { id: randomUuid(), name: 'Night', actions: [{ deviceId, on: true }] }
    await mutate({ operation: 'saveGroup', yardId, group })
    await mutate({ operation: 'saveScene', yardId, scene })
    // The scene was saved without an icon and without a target kind, and comes back with both
    // filled in.
    expect(await read()).toMatchObject({
      groups: [{ ...group, homeVisible: true, revision: 1 }],
      scenes: [{ icon: '☀', actions: [{ targetKind: 'device' }] }],
    })
    const run = { yardId, sceneId: scene.id, requestId: randomUuid(), expectedRevision: 1 }
    await port.executeScene(run, signal)
    const asked = { yardId, requestId: randomUuid(), runRequestId: null }
    expect(await port.sceneStatus({ ...asked, sceneId: scene.id }, signal)).toMatchObject({ revision: 1 })
    await port.controlGroup(
      { yardId, groupId: group.id, requestId: randomUuid(), expectedRevision: 1, intent: turnOn },
      signal,
    )
    expect(await port.groupStatus({ ...asked, groupId: group.id }, signal)).toMatchObject({ revision: 1 })

    // A removal has to name the revision it means; without one it is a bad request, and the scene
    // is still there for the next line.
    await expect(mutate({ operation: 'removeScene', yardId, id: scene.id })).rejects.toThrow('bad_request')
    await mutate({ operation: 'removeScene', yardId, id: scene.id, expectedRevision: 1 })
    await mutate({ operation: 'removeGroup', yardId, id: group.id, expectedRevision: 1 })
    expect(await read()).toMatchObject({ groups: [], scenes: [] })
  })

  test('members, and the garden itself for a while', async () => {
    const { read, mutate } = await openGarden()
    await mutate({ operation: 'saveMember', yardId, memberId: guest.id, role: 'user' })
    await mutate({ operation: 'removeMember', yardId, id: guest.id })
    await mutate({ operation: 'removeMember', yardId })
    // Whoever was removed can be added again by email, and gets the role given now, not the 'user'
    // from before.
    await mutate({ operation: 'saveMember', yardId, email: guest.email, role: 'guest' })
    const { members, name } = await read()
    expect(members.find(({ id }) => id === guest.id)?.role).toBe('guest')

    const transfer = { operation: 'transfer', yardId, memberId: member.id, confirmation: name } as const
    // The owner cannot be the receiver of their own garden.
    await expect(mutate({ ...transfer, memberId: owner.id })).rejects.toThrow('not_found')
    await mutate(transfer)
    const { handover, protectionUntil, role } = await read()
    // The protection shown on the garden is the one of the handover, and the former owner's role
    // is now anything but 'owner'.
    expect([handover?.toMemberId, protectionUntil, role]).toEqual([
      member.id,
      handover?.protectedUntil,
      expect.not.stringMatching('owner'),
    ])
    const revocation = { operation: 'revokeOwnership', yardId, handoverId: handover?.id ?? '' } as const
    // The name is right here, so it is the unknown handover that is refused; the next line shows
    // that space around the name does no harm.
    await expect(mutate({ ...revocation, handoverId: 'x', confirmation: name })).rejects.toThrow('forbidden')
    await mutate({ ...revocation, confirmation: ` ${name} ` })
    expect((await read()).role).toBe('owner')
  })

  // A template: each test replaces the target, and the id 'new' gives way to the one that the
  // cloud assigns.
  const evening: WorkspaceSchedule = {
    id: 'new',
    kind: 'fixed-time',
    name: 'Evening',
    enabled: true,
    target: { kind: 'device', id: deviceId },
    targetName: '',
    targetDetail: '',
    repeatRule: { kind: 'weekly', weekdays: [1], excludedDates: [] },
    actions: [{ id: 'off', kind: 'power-off', time: { kind: 'clock', hour: 23, minute: 0 } }],
  }

  test.each([
    { what: 'weekly', options: {}, owner: { deviceId } },
    { what: 'calendar', options: withContract, owner: { deviceId } },
    { what: "a controller's", options: {}, owner: { controllerId } },
  ])('schedules: $what', async ({ options, owner: whose }) => {
    const { read, mutate } = await openGarden('member', options)
    // Each row names either a controller or the strip. The id becomes the target, and the row
    // itself is spread into the mutations to say whose schedule it is.
    const id = whose.controllerId ?? deviceId
    const schedule = { ...evening, target: { kind: 'device' as const, id } }
    await mutate({ operation: 'saveSchedule', yardId, schedule, ...whose })
    const [saved] = (await read()).schedules
    if (!saved) throw new Error('Nothing was saved')
    expect(saved).toMatchObject({ name: 'Evening', deliveryBinding: { revision: 1, syncStatus: 'pending' } })

    // Its binding tells where a stored schedule belongs.
    await mutate({ operation: 'saveSchedule', yardId, schedule: { ...saved, name: 'Night' } })
    const stored = { yardId, id: saved.id, ...whose }
    // Saving made revision 1 and renaming it revision 2, so 2 is expected here. Switching it off
    // makes revision 3, which the removal below names.
    await mutate({ operation: 'setScheduleEnabled', ...stored, enabled: false, expectedRevision: 2 })
    await mutate({ operation: 'syncSchedules', yardId, ...whose })
    expect((await read()).schedules).toMatchObject([{ name: 'Night', enabled: false }])
    // Without its device or controller and without a revision the removal is refused before
    // anything is deleted.
    await expect(mutate({ operation: 'removeSchedule', yardId, id: saved.id })).rejects.toThrow(
      'cloud_schedule_invalid',
    )
    await mutate({ operation: 'removeSchedule', ...stored, expectedRevision: 3 })
    expect((await read()).schedules).toEqual([])
  })

  // Several rows use a real id in the wrong place, such as the garden's id for an area. The order
  // [lawn, lawn, pool] has the right length but names one area twice. The last row is parsed from
  // JSON to get past the type check; every plain object inherits 'toString', so finding something
  // under that name must not count as knowing the operation.
  test.each<{ who: 'owner' | 'member' | 'guest'; mutation: WorkspaceMutation; code: string }>([
    { who: 'owner', mutation: { operation: 'selectYard', yardId: deviceId }, code: 'forbidden' },
    { who: 'member', mutation: { operation: 'removeArea', yardId, id: lawn }, code: 'forbidden' },
    { who: 'guest', mutation: { operation: 'syncSchedules', yardId, deviceId }, code: 'forbidden' },
    {
      who: 'owner',
      mutation: { operation: 'removeYard', yardId, confirmation: ' Garden by the pool ' },
      code: 'confirmation_mismatch',
    },
    { who: 'owner', mutation: { operation: 'removeArea', yardId, id: yardId }, code: 'not_found' },
    {
      who: 'owner',
      mutation: { operation: 'reorderAreas', yardId, ids: [lawn, lawn, pool] },
      code: 'bad_request',
    },
    { who: 'owner', mutation: { operation: 'removeMember', yardId, id: owner.id }, code: 'owner_protected' },
    {
      who: 'owner',
      mutation: { operation: 'saveMember', yardId, memberId: yardId, role: 'user' },
      code: 'not_found',
    },
    { who: 'owner', mutation: JSON.parse('{"operation":"toString"}'), code: 'cloud_feature_unavailable' },
  ])('$who: $mutation.operation ends with $code', async ({ who, mutation, code }) => {
    const { mutate } = await openGarden(who)
    await expect(mutate(mutation)).rejects.toMatchObject({ code })
  })
})

describe('commands to lights', () => {
  const blue = {
    mode: 'hueSaturation',
    hueDegrees: 240,
    saturationPercent: 100,
    brightnessPercent: 50,
  } as const
  // Describes the light for which a design was made. It must agree with the seeded strip of 60
  // segments, or the command is refused as made for another light.
  const compatibility = { profileRevision: 'rgbw-pixel-100mm.1', activeSegmentCount: 60 }
  const ranges = [{ startIndex: 0, segmentCount: 60, color: blue }]
  // Speed and intensity are left out, so each row adds its own.
  const aurora = { operation: 'applyPreset', key: 'aurora', direction: 'forward' } as const

  test('power is followed until the light reports it', async () => {
    const { command } = await openGarden('member')
    expect(await command(turnOn)).toEqual(['accepted', 'pending', 'executed', 'reported'])
  })

  test.each<LightIntent>([
    { operation: 'setBrightness', brightness: 20 },
    { operation: 'setGlobalColor', color: blue },
    { operation: 'paintSegments', ranges, compatibility },
    { ...aurora, speed: 10, intensity: 65 },
    { ...aurora, speed: 10, intensity: 65, catalogRevision: lightStripReferenceRevision },
    { operation: 'configureMusic', configuration: defaultStripMusicConfig() },
    { operation: 'applyRecipe', recipe: defaultStripRecipe(), compatibility },
    { operation: 'stopColorShow' },
  ])('$operation is carried out, and shown where the light can tell', async (intent) => {
    const { backend, command } = await openGarden('member', withContract)
    // A painted strip cannot show in its report what was painted, so this command ends with
    // 'executed'.
    const isSilent = intent.operation === 'paintSegments'
    expect(await command(intent)).toEqual([
      'accepted',
      'pending',
      'executed',
      ...(isSilent ? [] : ['reported']),
    ])
    // The list must match in length, so exactly one command has reached the cloud.
    expect(backend.world.commands).toMatchObject([{ deviceId, isCarriedOut: true }])
  })

  test.each<{ intent: LightIntent; revision: string | undefined }>([
    { intent: turnOn, revision: 'contract' },
    { intent: { ...aurora, speed: 10, intensity: 65 }, revision: undefined },
    { intent: { ...aurora, speed: 10, intensity: 65, catalogRevision: 'catalog' }, revision: 'catalog' },
  ])('the light is read by the revision $revision', async ({ intent, revision }) => {
    const asked: unknown[] = []
    const options = { lightContractRevision: 'contract' }
    const { command } = await openGarden('member', options, (client) => ({
      ...client,
      light: {
        ...client.light,
        // Notes the revision and passes the request on to the unwrapped client, so the light still
        // answers.
        getControlState(request) {
          asked.push(request.contractRevision)
          return client.light.getControlState(request)
        },
      },
    }))
    // The revisions here are made-up words, so the command may fail; only the question that was
    // asked matters.
    await command(intent).catch(() => {})
    // The last question counts, since loading the garden may have read the light before. A preset
    // is read by the revision of its own catalog, and by none if it names none, even though the
    // port was given a contract.
    expect(asked.at(-1)).toBe(revision)
  })

  const changed = 'recipe_topology_or_profile_changed'
  // Each row breaks one rule while the light is ready for commands. The range that starts at 5
  // with 56 segments would end at 61 on a strip of 60. The music preset is well formed but still
  // refused, with a code of its own.
  test.each<{ intent: LightIntent; code: string }>([
    { intent: { operation: 'setBrightness', brightness: 101 }, code: 'bad_request' },
    {
      intent: { operation: 'setGlobalColor', color: { ...blue, brightnessPercent: 120 } },
      code: 'bad_request',
    },
    {
      intent: {
        operation: 'setGlobalColor',
        color: { mode: 'colorTemperature', kelvin: 9000, brightnessPercent: 1 },
      },
      code: 'bad_request',
    },
    { intent: { operation: 'paintSegments', ranges: [] }, code: 'bad_request' },
    {
      intent: { operation: 'paintSegments', ranges: [{ startIndex: 5, segmentCount: 56, color: blue }] },
      code: 'bad_request',
    },
    {
      intent: {
        operation: 'paintSegments',
        ranges,
        compatibility: { ...compatibility, activeSegmentCount: 9 },
      },
      code: changed,
    },
    {
      intent: {
        operation: 'applyRecipe',
        recipe: defaultStripRecipe(),
        compatibility: { ...compatibility, profileRevision: 'x' },
      },
      code: changed,
    },
    { intent: { ...aurora, speed: 10.5, intensity: 65 }, code: 'bad_request' },
    { intent: { ...aurora, speed: 10, intensity: 65, sensitivity: 50 }, code: 'bad_request' },
    { intent: { ...aurora, key: 'sunset', speed: 25, intensity: 1 }, code: 'bad_request' },
    { intent: { ...aurora, key: 'music_rhythm', speed: 50, intensity: 80 }, code: 'capability_unavailable' },
    { intent: JSON.parse('{"operation":"explode"}'), code: 'cloud_feature_unavailable' },
  ])('$intent is refused before anything is sent: $code', async ({ intent, code }) => {
    const { backend, port, command } = await openGarden('member', withContract)
    await expect(command(intent)).rejects.toMatchObject({ code })
    // A refusal must not leave a receipt behind either, as that would hold up the next valid
    // command.
    expect([backend.world.commands, port.pendingLightCommand(yardId, deviceId)]).toEqual([[], null])
  })

  test('guests only look', async () => {
    // The contract is given, so it is the role that stands in the way and not missing
    // capabilities.
    const { command } = await openGarden('guest', withContract)
    await expect(command(turnOn)).rejects.toMatchObject({ code: 'forbidden' })
  })

  test.each([
    { outcome: 'failed', code: 'command_failed' },
    { outcome: 'cancelled', code: 'command_cancelled' },
    { outcome: 'ambiguous', code: 'command_ambiguous' },
  ] as const)('what the cloud calls $outcome fails with $code', async ({ outcome, code }) => {
    // This port has neither a contract nor a journal, and passes each outcome on as a code of its
    // own. With both, as under 'receipts', a cancelled command is rejected as ambiguous until it
    // has been asked about.
    const { switches, command } = await openGarden()
    switches.outcome = outcome
    await expect(command(turnOn)).rejects.toMatchObject({ code })
  })
})

describe('receipts', () => {
  /** A journal of the phone's, which a new process finds as the one before has left it. */
  function journalOf(entries = new Map<string, string>()) {
    const journal = {
      entries,
      isFull: false,
      getItem: (key: string) => entries.get(key) ?? null,
      // While isFull is set, both writing and removing throw but reading still works, so a test
      // can have a receipt that cannot be cleared away.
      setItem(key: string, value: string) {
        if (journal.isFull) throw new Error('full')
        entries.set(key, value)
      },
      removeItem(key: string) {
        if (journal.isFull) throw new Error('full')
        entries.delete(key)
      },
    }
    return journal
  }
  // One receipt for each person, garden and light. Tests plant and read entries under this key, so
  // it must match the port's own text exactly.
  const key = `garden-cloud-command:["${member.id}","${yardId}","${deviceId}"]`
  // Hands the journal back with the garden; a test may pass one that already holds the receipt of
  // an earlier process.
  const openReceipts = async (journal = journalOf()) => ({
    journal,
    ...(await openGarden('member', { ...withContract, commandJournal: journal })),
  })

  test('there is one from before the command is sent until its outcome is known', async () => {
    const journal = journalOf()
    const written: unknown[] = []
    const { port, command } = await openGarden(
      'member',
      { ...withContract, commandJournal: journal },
      (client) => ({
        ...client,
        light: {
          ...client.light,
          async setPower(request) {
            // Read at the very moment of sending, which proves that the receipt is written first:
            // if the app stops right after, the next start still knows that a command may be under
            // way.
            written.push(JSON.parse(journal.entries.get(key) ?? 'null'))
            return client.light.setPower(request)
          },
          async getCommandStatus(request) {
            // By now the cloud has accepted the command, so the receipt must carry the execution
            // id by which its outcome can be asked for.
            written.push(JSON.parse(journal.entries.get(key) ?? 'null'))
            // While the command is still being followed, a query from outside is turned away, so
            // that only one of them settles the receipt.
            await expect(port.queryLightCommand(yardId, deviceId)).rejects.toThrow('command_in_progress')
            return client.light.getCommandStatus(request)
          },
        },
      }),
    )
    await command(turnOn)
    const pending = { requestId: expect.any(String), state: 'pending', storedAt: expect.any(Number) }
    // Only the first two readings matter; each further question about the status adds another.
    expect(written.slice(0, 2)).toEqual([
      { ...pending, commandExecutionId: null },
      { ...pending, commandExecutionId: expect.any(String) },
    ])
    // With the outcome known, the receipt is gone from the journal as well as from the port's
    // memory, and a query finds nothing to ask about.
    expect([journal.entries.size, port.commandReceipts.size]).toEqual([0, 0])
    await expect(port.queryLightCommand(yardId, deviceId)).rejects.toThrow('not_found')
  })

  test.each([
    { outcome: 'cancelled', state: 'failed' },
    { outcome: 'ambiguous', state: 'ambiguous' },
  ] as const)('a command that the cloud calls $outcome stays open until it is asked: $state', async (end) => {
    const { switches, journal, port, command } = await openReceipts()
    switches.outcome = end.outcome
    await expect(command(turnOn)).rejects.toMatchObject({ code: 'command_ambiguous' })
    expect(JSON.parse(journal.entries.get(key) ?? '')).toMatchObject({ state: 'ambiguous' })
    // Meant for the next command only. What became of the first one stays as it was, as the query
    // below shows, and until that query its receipt keeps the light closed.
    switches.outcome = 'succeeded'
    await expect(command(turnOn)).rejects.toMatchObject({ code: 'command_ambiguous' })

    expect(await port.queryLightCommand(yardId, deviceId)).toMatchObject({ state: end.state })
    const next = command(turnOn)
    // A failure is an outcome, so it frees the light. An ambiguous answer settles nothing, and the
    // light stays closed.
    if (end.state === 'failed') expect(await next).toContain('reported')
    else await expect(next).rejects.toThrow('command_ambiguous')
  })

  test('a new process waits for the outcome of what the last one sent', async () => {
    const first = await openReceipts()
    // Longer than the port keeps following a command, so it gives up with the outcome still open.
    first.switches.delayMs = 60_000
    await expect(first.command(turnOn)).rejects.toThrow('command_ambiguous')

    const { client, journal } = first
    // Stands for the app after a restart: the same journal and client, but a port that remembers
    // nothing.
    const port = new CloudGardenPort(client, randomUuid, { ...withContract, commandJournal: journal })
    await port.load(first.signal)
    const request = { yardId, deviceId, requestId: randomUuid(), intent: turnOn }
    // Refused because of the receipt in the journal, as this port has sent nothing itself.
    await expect(port.command(request, first.signal, () => {})).rejects.toThrow('command_ambiguous')
    expect(await port.queryLightCommand(yardId, deviceId)).toMatchObject({ state: 'pending' })
    passTime(60_000)
    // The command is done by now, but its receipt cannot be removed. The query fails rather than
    // report an outcome while the journal still calls the command open.
    journal.isFull = true
    await expect(port.queryLightCommand(yardId, deviceId)).rejects.toThrow('command_journal_unavailable')
    journal.isFull = false
    expect(await port.queryLightCommand(yardId, deviceId)).toMatchObject({ state: 'executed' })
    expect(port.pendingLightCommand(yardId, deviceId)).toBeNull()
  })

  // One receipt cannot be parsed, the other has no execution id and no time of storing, so there
  // is nothing by which the cloud could be asked.
  test.each(['unreadable', '{"requestId":"r","commandExecutionId":null,"state":"pending"}'])(
    'the receipt %s, about which nobody can be asked, holds up the light for some seconds',
    async (receipt) => {
      const { port, command } = await openReceipts(journalOf(new Map([[key, receipt]])))
      await expect(command(turnOn)).rejects.toThrow('command_ambiguous')
      expect(await port.queryLightCommand(yardId, deviceId)).toMatchObject({
        state: 'ambiguous',
        message: expect.stringContaining('requestId'),
      })
      // The wait has an end, or a damaged entry would close the light for good; after it a new
      // command goes through and clears the receipt.
      passTime(unansweredForMs)
      expect(await command(turnOn)).toContain('reported')
      expect(port.pendingLightCommand(yardId, deviceId)).toBeNull()
    },
  )

  test.each([
    { what: 'whose answer got lost', fault: 'answer-lost', outcome: 'succeeded', heldMs: unansweredForMs },
    {
      what: 'that the backend broke down over',
      fault: 'unavailable',
      outcome: 'succeeded',
      heldMs: unansweredForMs,
    },
    { what: 'that the cloud lost track of', fault: null, outcome: 'ambiguous', heldMs: acceptedForMs },
  ] as const)(
    'a command $what is given up after $heldMs ms, and never sent again',
    async ({ fault, outcome, heldMs }) => {
      let isBroken = true
      const { backend, switches, port, command } = await openGarden('member', withContract, (client) => ({
        ...client,
        light: {
          ...client.light,
          setPower(request) {
            // Set only as the command leaves, because loading reads the lights through the same
            // backend function and would fail too.
            if (fault && isBroken) switches.faults.set('light-command-v1', fault)
            return client.light.setPower(request)
          },
        },
      }))
      switches.outcome = outcome
      const sentAt = Date.now()
      await expect(command(turnOn)).rejects.toThrow('command_ambiguous')
      // Counted rather than assumed, as the fault decides whether the lost command was recorded at
      // all.
      const sentCount = backend.world.commands.length
      isBroken = false
      switches.faults.clear()
      // Everything works again from here on, so whatever still refuses a command is the receipt.
      switches.outcome = 'succeeded'

      // Set from the moment of sending, since following the command has already moved the clock.
      // One millisecond before the deadline the light is still closed, and the one added below
      // opens it.
      vi.setSystemTime(sentAt + heldMs - 1)
      await expect(command(turnOn)).rejects.toThrow('command_ambiguous')
      passTime(1)
      expect(await command({ operation: 'setPower', on: false })).toContain('reported')
      // One more than before: the new command went out, and the abandoned one was not repeated.
      expect(backend.world.commands).toHaveLength(sentCount + 1)
      expect(port.pendingLightCommand(yardId, deviceId)).toBeNull()
    },
  )

  test('a journal that cannot be read once holds up one command at most', async () => {
    const journal = journalOf()
    const { getItem } = journal
    const { port, command } = await openReceipts(journal)
    // Replaced on the very object that the port holds, so its next reading fails. As a receipt
    // might be there, the command is refused rather than sent.
    journal.getItem = () => {
      throw new Error('busy')
    }
    await expect(command(turnOn)).rejects.toThrow('command_ambiguous')
    journal.getItem = getItem
    // The journal can be read again and holds nothing, so the doubt is gone without any waiting.
    expect(port.pendingLightCommand(yardId, deviceId)).toBeNull()
    expect(await command(turnOn)).toContain('reported')
  })

  test('without room for a receipt nothing is sent', async () => {
    const { backend, journal, command } = await openReceipts()
    journal.isFull = true
    // The receipt has to be stored before sending, so a full journal stops the command while it
    // can still be stopped.
    await expect(command(turnOn)).rejects.toThrow('command_journal_unavailable')
    expect(backend.world.commands).toEqual([])
  })

  // A refused token means that the command was not taken, so nothing stays open. After a lost
  // answer or a breakdown it may have been carried out, and the receipt must stay.
  test.each([
    { fault: 'answer-lost', error: { code: 'command_ambiguous' }, isOpen: true },
    { fault: 'unavailable', error: { code: 'command_ambiguous' }, isOpen: true },
    { fault: 'token-expired', error: { status: 401 }, isOpen: false },
  ] as const)(
    'a command whose sending ends with $fault stays open: $isOpen',
    async ({ fault, error, isOpen }) => {
      // Does nothing until the garden is open: the switches it needs come from the same call that
      // takes this wrapper.
      let breakDown = () => {}
      const { switches, port, command } = await openGarden('member', withContract, (client) => ({
        ...client,
        light: {
          ...client.light,
          setPower(request) {
            breakDown()
            return client.light.setPower(request)
          },
        },
      }))
      breakDown = () => switches.faults.set('light-command-v1', fault)
      await expect(command(turnOn)).rejects.toMatchObject(error)
      expect(port.pendingLightCommand(yardId, deviceId) !== null).toBe(isOpen)
    },
  )

  test('whoever leaves before the command is sent leaves nothing open, later the outcome is open', async () => {
    const { backend, port, canceller, signal } = await openReceipts()
    const request = { yardId, deviceId, requestId: randomUuid(), intent: turnOn }
    // The signal has ended before the call, so the rejection carries its own reason, and neither a
    // command nor a receipt is left.
    const early = port.command(request, AbortSignal.abort(new Error('left')), () => {})
    await expect(early).rejects.toThrow('left')
    expect([backend.world.commands, port.pendingLightCommand(yardId, deviceId)]).toEqual([[], null])

    // Leaves at the first progress, when the command has already been accepted. It can't be called
    // back, so the error is about the open outcome and not about leaving.
    const late = port.command(request, signal, () => canceller.abort())
    await expect(late).rejects.toThrow('command_ambiguous')
    expect(port.pendingLightCommand(yardId, deviceId)).toMatchObject({ state: 'ambiguous' })
  })
})
