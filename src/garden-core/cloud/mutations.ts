// The changes to an account's gardens. Every check comes before the one write.

import type { OwnershipHandover, YardMember } from '../../cloud'
import type { CloudYard } from '../../domain'
import type { WorkspaceMutation } from '../garden-port'
import { requirePermission } from '../workspace'
import { demand, type GardenCloud, offered, whileWanted } from './garden-cloud'
import { changeSchedules } from './schedule-mutations'
import { activeProtection } from './yard-reading'

/**
 * What a change needs besides the mutation itself: the client, the signed-in user, request ids,
 * the signal that each cloud call here is awaited under, and the callback that switches the
 * selected yard.
 */
export type MutationCall = {
  client: GardenCloud
  userId: string
  /** Goes with the write. */
  requestId: string
  /** For the questions before it. */
  createRequestId: () => string
  signal: AbortSignal
  lightContractRevision?: string
  selectYard: (yardId: string) => void
}

type Operation = WorkspaceMutation['operation']
type Mutation<Name extends Operation> = Extract<WorkspaceMutation, { operation: Name }>

/**
 * A change's result is ignored by `applyMutation`; it matters only whether the promise resolves or
 * rejects.
 */
type Change<Name extends Operation> = (mutation: Mutation<Name>, call: MutationCall) => Promise<unknown>

export async function applyMutation(mutation: WorkspaceMutation, call: MutationCall): Promise<void> {
  const { operation } = mutation
  // An own-property check keeps inherited names such as `toString` from being taken for
  // operations. The cast is needed because the compiler can't tie the looked-up function to the
  // type of this mutation.
  const change = Object.hasOwn(changes, operation) ? (changes[operation] as Change<Operation>) : undefined
  await offered(change)(mutation, call)
}

/**
 * The mapped type demands an entry for each operation, so adding one to `WorkspaceMutation` fails
 * to compile until it is handled here.
 */
const changes: { [Name in Operation]: Change<Name> } = {
  async selectYard({ yardId }, { client, signal, selectYard }) {
    // Selecting writes nothing to the cloud. The list is read afresh, so a yard that the account
    // no longer has is refused before the selection moves.
    const yards = await whileWanted(signal, client.yards.list())
    demand(
      yards.some(({ id }) => id === yardId),
      'forbidden',
    )
    selectYard(yardId)
  },

  updateProfile: ({ name }, { client, signal }) =>
    whileWanted(signal, client.profile.update({ displayName: name })),

  async createYard(yard, { client, signal, requestId, selectYard }) {
    const { id } = await whileWanted(signal, client.yards.create({ ...yardInput(yard), requestId }))
    // The id exists only once the cloud has answered, so a failed creation leaves the selection
    // where it was.
    selectYard(id)
  },

  async updateYard(yard, call) {
    const { client, signal, requestId } = call
    const { id } = await enterYard(call, yard.yardId, 'owner')
    await whileWanted(signal, client.yards.update(id, { ...yardInput(yard), requestId }))
  },

  async removeYard({ yardId, confirmation }, call) {
    const { client, signal, requestId } = call
    const { name } = await enterYard(call, yardId, 'owner')
    // The typed name must equal the yard's current name exactly, spaces included, as nothing is
    // trimmed here.
    demand(confirmation === name, 'confirmation_mismatch')
    await whileWanted(signal, client.yards.remove(yardId, requestId))
  },

  async saveArea({ yardId, id, name }, call) {
    const { client, signal, requestId } = call
    // Without an id this asks only for the owner's role, and a new area is created. With one, the
    // area must belong to this yard, since the update call itself carries no yard id.
    await enterAreas(call, yardId, id)
    const area = { name, requestId }
    await whileWanted<unknown>(signal, id ? client.areas.update(id, area) : client.areas.create(yardId, area))
  },

  async removeArea({ yardId, id }, call) {
    const { client, signal, requestId } = call
    await enterAreas(call, yardId, id)
    await whileWanted(signal, client.areas.remove(id, requestId))
  },

  async reorderAreas({ yardId, ids }, call) {
    const { client, signal, requestId } = call
    const areas = await enterAreas(call, yardId)
    // Equal length plus every area being present also rules out repeats and strangers. For areas
    // a, b and c, the order a, a, b has the right length but lacks c.
    const isOrder = ids.length === areas.length && areas.every(({ id }) => ids.includes(id))
    demand(isOrder, 'bad_request')
    await whileWanted(signal, client.areas.reorder(yardId, ids, requestId))
  },

  async saveMember({ yardId, role, memberId, email = '' }, call) {
    const { client, signal, requestId } = call
    await enterYard(call, yardId, 'owner')
    // A member id means a change of role and an email means an invitation by address, so only the
    // first has someone to look up beforehand.
    if (memberId) await demandOrdinaryMember(call, yardId, memberId)
    await whileWanted(
      signal,
      memberId
        ? client.members.updateRole(yardId, memberId, role, requestId)
        : client.members.addByEmail(yardId, email, role, requestId),
    )
  },

  async removeMember({ yardId, id }, call) {
    const { client, signal, requestId } = call
    await enterYard(call, yardId, 'owner')
    // Without an id there is nobody to remove, so this resolves with nothing written, though the
    // owner check has already run.
    if (!id) return
    await demandOrdinaryMember(call, yardId, id)
    await whileWanted(signal, client.members.remove(yardId, id, requestId))
  },

  async transfer({ yardId, memberId, confirmation }, call) {
    const { client, signal, requestId, userId } = call
    const protection = await readProtection(call, yardId)
    const { name } = await enterYard(call, yardId, 'owner')
    // Ownership can't be passed on while a handover is still in force for the yard.
    demand(protection === null, 'ownership_protected')
    demand(confirmation === name, 'confirmation_mismatch')
    const successor = await findMember(call, yardId, memberId)
    // The new owner must already be a member, and neither the caller nor someone who is an owner.
    demand(successor && successor.userId !== userId && successor.role !== 'owner', 'not_found')
    await whileWanted(signal, client.ownership.assignExistingMember(yardId, memberId, requestId))
  },

  async revokeOwnership({ yardId, handoverId, confirmation }, call) {
    const { client, signal, requestId, userId } = call
    const protection = await readProtection(call, yardId)
    // No yard role is asked for here. The right to revoke comes from the handover itself: it must
    // be the one named, and the caller must be the owner it was made from. With no handover in
    // force, the first comparison fails.
    demand(protection?.id === handoverId && protection.fromOwnerId === userId, 'forbidden')
    // Outer spaces are forgiven here, and the name is held against the one kept in the handover,
    // because the yard isn't read. The trimmed name is also what gets sent.
    const typedName = confirmation.trim()
    demand(typedName === protection.yardNameSnapshot, 'confirmation_mismatch')
    await whileWanted(signal, client.ownership.revoke(handoverId, typedName, requestId))
  },

  async bindDevice({ yardId, lookupKind, serial, name, areaId = null }, call) {
    const { client, signal, requestId, createRequestId } = call
    await enterYard(call, yardId, 'owner')
    const onboarding = offered(client.devices.lightStripOnboarding)
    if (areaId) await findArea(call, yardId, areaId)
    // The lookup gets an id of its own, so that it isn't mistaken for the binding, which carries
    // the call's `requestId`.
    const question = { yardId, requestId: createRequestId() }
    // The typed text is a MAC address or a serial number, depending on `lookupKind`. Binding then
    // uses the ids that the lookup returned, not what was typed.
    const { thingId, macAddress } = await whileWanted(
      signal,
      lookupKind === 'mac'
        ? onboarding.lookupByMac({ ...question, macAddress: serial })
        : onboarding.lookupBySerialNumber({ ...question, serialNumber: serial }),
    )
    const binding = await whileWanted(
      signal,
      onboarding.bind({ yardId, thingId, macAddress, name, areaId, requestId }),
    )
    // This runs after the write. A failure means the answer speaks of another yard or thing; it
    // does not undo the binding.
    demand(binding.yardId === yardId && binding.thingId === thingId, 'cloud_invalid_response')
  },

  // Who may change or remove a device is for the backend to say.
  async saveDevice({ yardId, id: deviceId, name, areaId, visible }, { client, signal, requestId }) {
    const settings = offered(client.devices.settings)
    const saved = await whileWanted(
      signal,
      settings.update({ yardId, deviceId, name, areaId, visible, requestId }),
    )
    demand(saved.yardId === yardId && saved.deviceId === deviceId, 'cloud_invalid_response')
  },

  async removeDevice(mutation, { client, signal, requestId }) {
    const { yardId, id: deviceId, confirmation, physicalRemovalConfirmed } = mutation
    const removal = offered(client.devices.removal)
    // The check asks for exactly true. The typed confirmation isn't judged here but goes along to
    // the backend.
    demand(physicalRemovalConfirmed === true, 'physical_removal_required')
    await whileWanted(
      signal,
      removal.remove({ yardId, deviceId, confirmation, physicalRemovalConfirmed, requestId }),
    )
  },

  async applyYardLocation({ yardId, deviceId }, call) {
    const { client, signal, requestId } = call
    await enterYard(call, yardId, 'owner')
    const settings = offered(client.devices.settings)
    await whileWanted(signal, settings.applyYardLocation({ yardId, deviceId, requestId }))
  },

  async saveGroup({ yardId, group }, call) {
    const { client, signal, requestId } = call
    const family = offered(client.lightGroups)
    await enterYard(call, yardId, 'user')
    // A group without a revision is sent with an expected revision of null. The revision travels
    // beside the group, not inside it. The defaults replace only undefined, so a `homeVisible` of
    // false is kept.
    const { id, name, areaId, memberIds, homeVisible = true, revision: expectedRevision = null } = group
    const saved = { id, name, areaId, memberIds, homeVisible }
    await whileWanted(signal, family.save({ yardId, requestId, expectedRevision, group: saved }))
  },

  async removeGroup({ yardId, id: groupId, expectedRevision }, call) {
    const { client, signal, requestId } = call
    const family = offered(client.lightGroups)
    await enterYard(call, yardId, 'user')
    // Saving fills in a missing revision with null, but removing insists that the caller states
    // one; an explicit null passes this check.
    demand(expectedRevision !== undefined, 'bad_request')
    await whileWanted(signal, family.remove({ yardId, groupId, requestId, expectedRevision }))
  },

  async saveScene({ yardId, scene }, call) {
    const { client, signal, requestId } = call
    const family = offered(client.appScenes)
    await enterYard(call, yardId, 'user')
    const { id, name, icon = '☀', revision: expectedRevision = null } = scene
    // An action that doesn't say what it targets is taken to target a device. The actions are
    // copied, so the mutation stays as it was.
    const actions = scene.actions.map((action) => ({ ...action, targetKind: action.targetKind ?? 'device' }))
    const saved = { id, name, icon, actions }
    await whileWanted(signal, family.save({ yardId, requestId, expectedRevision, scene: saved }))
  },

  async removeScene({ yardId, id: sceneId, expectedRevision }, call) {
    const { client, signal, requestId } = call
    const family = offered(client.appScenes)
    await enterYard(call, yardId, 'user')
    demand(expectedRevision !== undefined, 'bad_request')
    await whileWanted(signal, family.remove({ yardId, sceneId, requestId, expectedRevision }))
  },

  saveSchedule: changeSchedulesOfYard,
  removeSchedule: changeSchedulesOfYard,
  setScheduleEnabled: changeSchedulesOfYard,
  syncSchedules: changeSchedulesOfYard,
}

async function changeSchedulesOfYard(
  mutation: Mutation<'saveSchedule' | 'removeSchedule' | 'setScheduleEnabled' | 'syncSchedules'>,
  call: MutationCall,
) {
  // Being a user of the yard is enough for schedules, whereas areas and members need the owner.
  // The whole call is handed on.
  await enterYard(call, mutation.yardId, 'user')
  await whileWanted(call.signal, changeSchedules(mutation, call))
}

/**
 * Naming the fields one by one renames two of them for the cloud and keeps `operation` and
 * `yardId` out of what is sent.
 */
const yardInput = ({
  name,
  location: address,
  timezone: timeZone,
  longitude,
  latitude,
}: Mutation<'createYard' | 'updateYard'>) => ({ name, address, timeZone, longitude, latitude })

/** The yard, where the signed-in user has at least this role. */
export async function enterYard(
  { client, signal }: Pick<MutationCall, 'client' | 'signal'>,
  yardId: string,
  role: 'owner' | 'user',
): Promise<CloudYard> {
  // An empty yard id is refused before anything is asked of the cloud.
  demand(yardId, 'cloud_feature_unavailable')
  const yard = await whileWanted(signal, client.yards.get(yardId))
  requirePermission(yard, role === 'owner')
  return yard
}

/** Gives the yard's areas; the one that is named has to be among them. */
async function enterAreas(call: MutationCall, yardId: string, areaId?: string) {
  await enterYard(call, yardId, 'owner')
  return findArea(call, yardId, areaId)
}

async function findArea({ client, signal }: MutationCall, yardId: string, areaId?: string) {
  const areas = await whileWanted(signal, client.areas.list(yardId))
  // No named area means no check. The list is returned either way, which lets `reorderAreas`
  // compare against it without a second read.
  demand(areaId === undefined || areas.some(({ id }) => id === areaId), 'not_found')
  return areas
}

async function findMember(
  { client, signal }: MutationCall,
  yardId: string,
  memberId: string,
): Promise<YardMember | undefined> {
  const members = await whileWanted(signal, client.members.list(yardId))
  // A member id is the member's user id, which is why `transfer` can compare the result with the
  // caller's own.
  return members.find(({ userId }) => userId === memberId)
}

async function demandOrdinaryMember(call: MutationCall, yardId: string, memberId: string) {
  const member = await findMember(call, yardId, memberId)
  demand(member, 'not_found')
  // An owner can be neither given another role nor removed through the member list; `transfer` is
  // the change that assigns a new owner.
  demand(member.role !== 'owner', 'owner_protected')
}

async function readProtection(
  { client, signal }: MutationCall,
  yardId: string,
): Promise<OwnershipHandover | null> {
  return activeProtection(await whileWanted(signal, client.ownership.getProtectionState(yardId)), yardId)
}
