/*
 * Answers the calls that list, read, create, change and delete yards, working directly on the
 * world that the call carries. Each procedure first passes its body through readFields with one
 * reader per field, then looks at the caller's role where a yard already exists, and yardRow turns
 * yards into the rows of the answer. Stored yards have camel-case keys while bodies and rows have
 * snake-case ones, so placeOf translates on the way in and yardRow on the way out.
 */
import { randomInt, randomUUID } from 'node:crypto'
import { isNumberWithin, isPlainRecord } from '../../../src/domain'
import { type Call, enterYard, type Operation, once, roleIn } from '../call'
import { devicesOf, isoTime } from '../devices/devices'
import { unbindDevice } from '../devices/removal'
import { asString, asTextList, asUuid, asVisibleText, ifPresent, orNull, readFields } from '../fields'
import { protectedHandover } from '../handovers'
import { Refusal } from '../refusal'
import type { Yard } from '../world'
import { newArea } from './areas'

const yardFields = {
  yard_name: asVisibleText,
  yard_address: orNull(asString),
  yard_time_zone: timeZone,
  yard_location: ifPresent(position),
  request_id: asUuid,
}

export const yardProcedures: Record<string, Operation> = {
  list_yards_v1(body, call) {
    readFields(body, {})
    return call.world.yards.filter((yard) => roleIn(yard, call)).map((yard) => yardRow(yard, call))
  },

  get_yard_v1(body, call) {
    const { target_yard_id } = readFields(body, { target_yard_id: asUuid })
    const yard = call.world.yards.find(({ id }) => id === target_yard_id)
    // A yard that doesn't exist and one where the caller has no role give the same empty list, so
    // the answer doesn't tell them apart.
    return yard && roleIn(yard, call) ? [yardRow(yard, call)] : []
  },

  create_yard_v1: once((body, call) => {
    // request_id stays behind in `fields`, but placeOf picks its three keys by name, so it doesn't
    // end up in the stored yard.
    const { initial_area_names, ...fields } = readFields(body, {
      ...yardFields,
      initial_area_names: asTextList,
    })
    const time = isoTime(call.now)
    const yard: Yard = {
      id: randomUUID(),
      code: `CV-${fourDigits()}-${fourDigits()}`,
      ...placeOf(fields),
      longitude: fields.yard_location?.longitude ?? null,
      latitude: fields.yard_location?.latitude ?? null,
      createdAt: time,
      updatedAt: time,
      members: [{ accountId: call.account.id, role: 'owner', joinedAt: time }],
    }
    call.world.yards.push(yard)
    // The yard is in the world before its areas are made. The index is passed on with each name,
    // so the first one gets 0.
    for (const [index, name] of initial_area_names.entries()) newArea(call, yard.id, name, index)
    return [yardRow(yard, call)]
  }),

  update_yard_v1: once((body, call) => {
    const { target_yard_id, ...fields } = readFields(body, { ...yardFields, target_yard_id: asUuid })
    const yard = enterYard(call, target_yard_id, 'user')
    // Changes the stored yard in place. Object.assign skips an undefined yard_location, so the old
    // coordinates stay; a location of two nulls overwrites both.
    Object.assign(yard, placeOf(fields), fields.yard_location, { updatedAt: isoTime(call.now) })
    return [yardRow(yard, call)]
  }),

  delete_yard_v1: once((body, call) => {
    const { target_yard_id } = readFields(body, { target_yard_id: asUuid, request_id: asUuid })
    const yard = enterYard(call, target_yard_id, 'owner')
    // Must come before deleteYard, which changes the world at once. Even the owner is refused
    // while this holds.
    if (protectedHandover(call, yard.id)) throw new Refusal(403, 'forbidden', 'The handover can be undone')
    deleteYard(call, yard)
  }),
}

/** With everything that stands in it; its devices can be bound again. */
export function deleteYard(call: Call, yard: Yard) {
  const { world } = call
  for (const device of devicesOf(world, yard.id)) unbindDevice(call, device)
  // Compares by identity, so the caller must pass the very object from world.yards. A copy would
  // lose its areas and scenes while the yard itself stayed.
  world.yards = world.yards.filter((candidate) => candidate !== yard)
  world.areas = world.areas.filter(({ yard_id }) => yard_id !== yard.id)
  world.handovers = world.handovers.filter(({ row }) => row.yard_id !== yard.id)
  world.scenes = world.scenes.filter(({ yardId }) => yardId !== yard.id)
  world.lightGroups = world.lightGroups.filter(({ yardId }) => yardId !== yard.id)
  world.effects = world.effects.filter(({ yardId }) => yardId !== yard.id)
}

/**
 * The role is that of the caller, so one yard gives different rows to different accounts. owner_id
 * is undefined if no member is an owner.
 */
function yardRow(yard: Yard, call: Call) {
  return {
    id: yard.id,
    code: yard.code,
    name: yard.name,
    address: yard.address,
    time_zone: yard.timeZone,
    role: roleIn(yard, call),
    owner_id: yard.members.find(({ role }) => role === 'owner')?.accountId,
    created_at: yard.createdAt,
    updated_at: yard.updatedAt,
    country_code: 'CN',
    longitude: yard.longitude,
    latitude: yard.latitude,
  }
}

type YardFields = { yard_name: string; yard_address: string | null; yard_time_zone: string }

const placeOf = ({ yard_name, yard_address, yard_time_zone }: YardFields) => ({
  name: yard_name,
  address: yard_address,
  timeZone: yard_time_zone,
})

/**
 * Draws from 0 to 9999 and pads, so 42 becomes "0042" and the code keeps its length.
 */
const fourDigits = () => String(randomInt(10_000)).padStart(4, '0')

function timeZone(value: unknown): string {
  const name = asVisibleText(value)
  // Throws for a zone that doesn't exist.
  new Intl.DateTimeFormat('en', { timeZone: name })
  return name
}

/** Two nulls take the place away. */
function position(value: unknown) {
  // Anything but a record leaves both values undefined. They aren't null, so they miss the next
  // branch and end in the refusal.
  const { longitude, latitude } = isPlainRecord(value) ? value : {}
  if (longitude === null && latitude === null) return { longitude, latitude }
  // Both have to be numbers in range: a longitude of 121 with a latitude of null is refused, not
  // half stored.
  if (isNumberWithin(longitude, -180, 180) && isNumberWithin(latitude, -90, 90))
    return { longitude, latitude }
  throw new Refusal(400, 'bad_request', 'The position is incomplete or out of range')
}
