/*
 * Lists a garden's devices for whoever enterYard admits as 'guest', with presence worked out by
 * isOnline at each call, while cloud_bound and issue_count are the same for every device.
 */
import { enterYard, type Operation } from '../call'
import { devicesOf, isOnline } from '../devices/devices'
import { asUuid, readFields } from '../fields'

export const deviceHealthProcedures: Record<string, Operation> = {
  list_device_health_summary_v1(body, call) {
    const { target_yard_id } = readFields(body, { target_yard_id: asUuid })
    enterYard(call, target_yard_id, 'guest')
    return devicesOf(call.world, target_yard_id).map((device) => ({
      device_id: device.binding.deviceId,
      yard_id: target_yard_id,
      name: device.binding.name,
      kind: device.kind,
      cloud_bound: true,
      presence: isOnline(call, device) ? 'online' : 'offline',
      last_updated_at: device.observedAt,
      issue_count: 0,
    }))
  },
}
