/*
 * Reads and changes yards through database procedures called on a Supabase client. The calls that
 * yield a yard select one shared set of columns, and `mapYard` turns their rows into `CloudYard`
 * values. Creating and updating build their common arguments in one place, which also checks the
 * position, so a bad position rejects the call before a request is sent. Removal selects no
 * columns and only waits for the answer.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { type CloudYard, type PlainRecord, validYardCoordinates } from '../../domain'
import { CorvaneError } from '../errors/errors'
import { answerOf } from '../requests/answer'
import { createRequestId } from '../requests/request-id'
import { choice, count, optionalText, type RowOf, rowsOf, singleRpcRow, text } from '../requests/rows'

/** Both null take the yard's position away; both left out keep it as it is. */
export type YardPosition = { longitude?: number | null; latitude?: number | null }

export type CloudYardUpdate = YardPosition & {
  name: string
  address?: string | null
  timeZone: string
  requestId?: string
}

export type CloudYardInput = CloudYardUpdate & {
  /** The names of the areas that the yard starts with. */
  initialAreas?: string[]
}

/**
 * The row type that `mapYard` takes is derived from this literal, so the column list and the
 * mapping have to change together.
 */
export const YARD_RPC_SELECT =
  'id,code,name,address,time_zone,role,owner_id,created_at,updated_at,country_code,longitude,latitude'

export function createYardsApi(client: SupabaseClient) {
  const call = (procedure: string, parameters?: PlainRecord) =>
    answerOf(client.rpc(procedure, parameters).select(YARD_RPC_SELECT))

  return {
    async list(): Promise<CloudYard[]> {
      return rowsOf(await call('list_yards_v1')).map(mapYard)
    },

    async get(yardId: string): Promise<CloudYard> {
      const [row] = rowsOf(await call('get_yard_v1', { target_yard_id: yardId }))
      // An empty answer becomes a `not_found` error here, so callers of `get` never have to handle
      // a missing yard as a value.
      if (row) return mapYard(row)
      throw new CorvaneError('not_found', '庭院不存在')
    },

    async create(yard: CloudYardInput): Promise<CloudYard> {
      const rows = await call('create_yard_v1', {
        ...yardArguments(yard),
        initial_area_names: yard.initialAreas ?? [],
      })
      return mapYard(singleRpcRow(rows))
    },

    async update(yardId: string, yard: CloudYardUpdate): Promise<CloudYard> {
      return mapYard(
        singleRpcRow(await call('update_yard_v1', { target_yard_id: yardId, ...yardArguments(yard) })),
      )
    },

    // The default id is made anew for each call. A caller that wants a repeated removal to carry
    // the same id has to pass it.
    async remove(yardId: string, requestId = createRequestId()): Promise<void> {
      await answerOf(client.rpc('delete_yard_v1', { target_yard_id: yardId, request_id: requestId }))
    },
  }
}

/**
 * An address left out is sent as null, while coordinates left out add no argument at all. An
 * update that should keep the address must therefore pass it again.
 */
const yardArguments = (yard: CloudYardUpdate) => ({
  yard_name: yard.name,
  yard_address: yard.address ?? null,
  yard_time_zone: yard.timeZone,
  ...yardLocationArguments(yard),
  request_id: yard.requestId ?? createRequestId(),
})

/**
 * With both coordinates left out the result is `{}`, so spreading it adds no `yard_location`. Two
 * nulls send a location whose members are both null. A mixed pair such as a number and null counts
 * as neither case and must pass `validYardCoordinates`, or the call ends in `bad_request`.
 */
export function yardLocationArguments({ longitude, latitude }: YardPosition) {
  if (longitude === undefined && latitude === undefined) return {}
  const isCleared = longitude === null && latitude === null
  if (isCleared || validYardCoordinates({ longitude, latitude })) {
    return { yard_location: { longitude, latitude } }
  }
  throw new CorvaneError('bad_request', '经纬度必须成对填写且位于有效范围')
}

export function mapYard(row: RowOf<typeof YARD_RPC_SELECT>): CloudYard {
  return {
    id: text(row.id),
    code: text(row.code),
    name: text(row.name),
    address: optionalText(row.address),
    timeZone: text(row.time_zone),
    countryCode: 'CN',
    longitude: degreesOf(row.longitude),
    latitude: degreesOf(row.latitude),
    role: choice(row.role, ['owner', 'user'], 'guest'),
    ownerId: text(row.owner_id),
    createdAt: text(row.created_at),
    updatedAt: text(row.updated_at),
  }
}

/**
 * Zero is a real coordinate, so the test is for null and undefined and not for falsy values.
 */
const degreesOf = (value: unknown) => (value === null || value === undefined ? null : count(value))
