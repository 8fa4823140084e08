/*
 * Reads a yard's areas straight from the table, but makes every change through a stored procedure
 * that also gets a request id. Rows from either way pass through `mapArea`, so callers see one
 * shape. A caller that repeats a change under the same request id has to pass it in, because the
 * default makes a new one at each call.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import type { CloudArea, PlainRecord } from '../../domain'
import { answerOf } from '../requests/answer'
import { createRequestId } from '../requests/request-id'
import { type RowOf, rowsOf, singleRpcRow, text } from '../requests/rows'

/**
 * Serves both as the selection in `list` and as the row type of `mapArea`, so a new column has to
 * be added here first.
 */
const areaColumns = 'id,yard_id,name,sort_order,created_at,updated_at'

export function createAreasApi(client: SupabaseClient) {
  const call = (procedure: string, parameters: PlainRecord) => answerOf(client.rpc(procedure, parameters))

  return {
    async list(yardId: string): Promise<CloudArea[]> {
      // Areas with the same `sort_order` follow their time of creation, which keeps the list
      // steady.
      const rows = client
        .from('areas')
        .select(areaColumns)
        .eq('yard_id', yardId)
        .order('sort_order')
        .order('created_at')
      return rowsOf(await answerOf(rows)).map(mapArea)
    },

    async create(
      yardId: string,
      {
        name,
        sortOrder,
        requestId = createRequestId(),
      }: { name: string; sortOrder?: number; requestId?: string },
    ): Promise<CloudArea> {
      // `??` keeps a `sortOrder` of 0 as a real position; only a missing one is sent as null.
      const row = await call('create_area_v1', {
        target_yard_id: yardId,
        area_name: name,
        requested_sort_order: sortOrder ?? null,
        request_id: requestId,
      })
      return mapArea(singleRpcRow(row))
    },

    async update(
      areaId: string,
      { name, requestId = createRequestId() }: { name: string; requestId?: string },
    ): Promise<CloudArea> {
      const row = await call('update_area_v1', {
        target_area_id: areaId,
        area_name: name,
        request_id: requestId,
      })
      return mapArea(singleRpcRow(row))
    },

    async remove(areaId: string, requestId = createRequestId()): Promise<void> {
      await call('delete_area_v1', { target_area_id: areaId, request_id: requestId })
    },

    // Takes the ids in their new order. The result keeps the order of the backend's answer and
    // isn't sorted again here.
    async reorder(yardId: string, areaIds: string[], requestId = createRequestId()): Promise<CloudArea[]> {
      const rows = await call('reorder_areas_v1', {
        target_yard_id: yardId,
        ordered_area_ids: areaIds,
        request_id: requestId,
      })
      return rowsOf(rows).map(mapArea)
    },
  }
}

/**
 * `sort_order` may come as a number or as numeric text: '2' and 2 both give 2.
 */
export function mapArea(row: RowOf<typeof areaColumns>): CloudArea {
  return {
    id: text(row.id),
    yardId: text(row.yard_id),
    name: text(row.name),
    sortOrder: Number(row.sort_order),
    createdAt: text(row.created_at),
    updatedAt: text(row.updated_at),
  }
}
