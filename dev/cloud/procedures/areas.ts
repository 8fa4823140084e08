/*
 * Creates, renames, deletes and reorders the areas of a garden. Every procedure is wrapped in
 * once, reads its fields first and passes enterYard as 'user', either directly or through
 * findArea, before it changes the world. newArea checks nothing itself, so its callers must settle
 * access beforehand.
 */
import { randomUUID } from 'node:crypto'
import { type Call, enterYard, type Operation, once } from '../call'
import { devicesOf, isoTime } from '../devices/devices'
import { asCount, asDistinctIds, asUuid, asVisibleText, orNull, readFields } from '../fields'
import { Refusal } from '../refusal'
import type { AreaRow } from '../world'

export const areaProcedures: Record<string, Operation> = {
  create_area_v1: once((body, call) => {
    const { target_yard_id, area_name, requested_sort_order } = readFields(body, {
      target_yard_id: asUuid,
      area_name: asVisibleText,
      requested_sort_order: orNull(asCount),
      request_id: asUuid,
    })
    enterYard(call, target_yard_id, 'user')
    // The -1 makes the first area of an empty garden start at 0; orders 0 and 2 lead to 3.
    const last = Math.max(-1, ...areasOf(call, target_yard_id).map(({ sort_order }) => sort_order))
    return [newArea(call, target_yard_id, area_name, requested_sort_order ?? last + 1)]
  }),

  update_area_v1: once((body, call) => {
    const { target_area_id, area_name } = readFields(body, {
      target_area_id: asUuid,
      area_name: asVisibleText,
      request_id: asUuid,
    })
    const area = findArea(call, target_area_id)
    // Changes the stored row itself and returns that same object.
    return [Object.assign(area, { name: area_name, updated_at: isoTime(call.now) })]
  }),

  delete_area_v1: once((body, call) => {
    const { target_area_id } = readFields(body, { target_area_id: asUuid, request_id: asUuid })
    const area = findArea(call, target_area_id)
    call.world.areas = call.world.areas.filter((candidate) => candidate !== area)
    // Devices and light groups outlive their area, so their references are cleared; otherwise they
    // would point at a removed row.
    for (const { binding } of devicesOf(call.world, area.yard_id)) {
      if (binding.areaId === area.id) binding.areaId = null
    }
    for (const group of call.world.lightGroups) if (group.areaId === area.id) group.areaId = null
  }),

  reorder_areas_v1: once((body, call) => {
    const { target_yard_id, ordered_area_ids } = readFields(body, {
      target_yard_id: asUuid,
      ordered_area_ids: asDistinctIds,
      request_id: asUuid,
    })
    enterYard(call, target_yard_id, 'user')
    const areas = areasOf(call, target_yard_id)
    // Given distinct ids, equal length and full coverage mean the same set: for areas a and b, [b,
    // a] passes, while [b] and [b, c] are refused.
    const isComplete =
      areas.length === ordered_area_ids.length && areas.every(({ id }) => ordered_area_ids.includes(id))
    if (!isComplete) throw new Refusal(400, 'bad_request', 'The order must name every area of the garden')
    // Positions become the new order, which also closes gaps left by deleted areas.
    for (const area of areas) area.sort_order = ordered_area_ids.indexOf(area.id)
    return areas.toSorted((left, right) => left.sort_order - right.sort_order)
  }),
}

export function newArea({ world, now }: Call, yardId: string, name: string, sortOrder: number): AreaRow {
  const time = isoTime(now)
  const area = {
    id: randomUUID(),
    yard_id: yardId,
    name,
    sort_order: sortOrder,
    created_at: time,
    updated_at: time,
  }
  world.areas.push(area)
  return area
}

const areasOf = ({ world }: Call, yardId: string) => world.areas.filter(({ yard_id }) => yard_id === yardId)

/**
 * The request names only the area, so its garden is known, and access checked, only once the row
 * is found.
 */
function findArea(call: Call, areaId: string): AreaRow {
  const area = call.world.areas.find(({ id }) => id === areaId)
  if (!area) throw new Refusal(404, 'not_found', 'No such area')
  enterYard(call, area.yard_id, 'user')
  return area
}
