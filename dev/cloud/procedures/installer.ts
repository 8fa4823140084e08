/*
 * Serves an installer's organisation, their customer entries and the service records kept under
 * each entry. Everything is picked by the signed-in account's id, so no procedure takes an account
 * from the body. Customer rows are put together at each request: the entry supplies the stored
 * name and dates, the garden as it is now supplies role, owner and devices.
 */
import { randomUUID } from 'node:crypto'
import { isCalendarDate } from '../../../src/domain'
import { type Call, type Operation, roleIn } from '../call'
import { devicesOf, isOnline, isoTime } from '../devices/devices'
import { asString, asTextList, asUuid, asVisibleText, oneOf, orNull, readFields } from '../fields'
import { protectedHandover } from '../handovers'
import { Refusal } from '../refusal'
import type { CustomerYard, ServiceRecordRow } from '../world'

export const installerProcedures: Record<string, Operation> = {
  get_installer_organization_v1(body, { world, account }) {
    readFields(body, {})
    // An account without an organisation gets an empty list here, while the update below refuses
    // it with 403.
    return world.organizations.filter(({ accountId }) => accountId === account.id).map(({ row }) => row)
  },

  update_installer_organization_v1(body, { world, account, now }) {
    const fields = readFields(body, {
      organization_name: asVisibleText,
      installer_contact_name: asVisibleText,
      installer_logo_url: orNull(asString),
      installer_service_phone: orNull(asString),
      installer_service_email: asVisibleText,
      installer_service_regions: asTextList,
    })
    // The body has been read by now, so a malformed one gets 400 even from an account that is no
    // installer.
    const organization = world.organizations.find(({ accountId }) => accountId === account.id)
    if (!organization) throw new Refusal(403, 'forbidden', 'Only for installers')
    // Replaces all the editable fields together; a null logo or phone clears the stored one.
    Object.assign(organization.row, {
      name: fields.organization_name,
      contact_name: fields.installer_contact_name,
      logo_url: fields.installer_logo_url,
      service_phone: fields.installer_service_phone,
      service_email: fields.installer_service_email,
      service_regions: fields.installer_service_regions,
      updated_at: isoTime(now),
    })
    return [organization.row]
  },

  list_installer_portal_yards_v1(body, call) {
    readFields(body, {})
    return call.world.customers
      .filter(({ accountId }) => accountId === call.account.id)
      .map((customer) => customerRow(call, customer))
  },

  list_installer_service_records_v1(body, call) {
    const { target_yard_record_id } = readFields(body, { target_yard_record_id: asUuid })
    return findCustomer(call, target_yard_record_id).serviceRecords
  },

  create_installer_service_record_v1(body, call) {
    const fields = readFields(body, {
      target_yard_record_id: asUuid,
      service_record_type: oneOf('installation', 'maintenance', 'note'),
      target_service_date: asVisibleText,
      service_note: orNull(asString),
    })
    // The reader only takes the date as text, so whether it is a calendar date is checked
    // separately.
    if (!isCalendarDate(fields.target_service_date)) throw new Refusal(400, 'bad_request', 'No such day')
    const record: ServiceRecordRow = {
      id: randomUUID(),
      yard_record_id: fields.target_yard_record_id,
      record_type: fields.service_record_type,
      service_date: fields.target_service_date,
      note: fields.service_note,
      created_at: isoTime(call.now),
    }
    // An unknown customer throws before the push, so nothing is stored. Records are appended,
    // which keeps the list in the order of creation.
    findCustomer(call, fields.target_yard_record_id).serviceRecords.push(record)
    return [record]
  },
}

/**
 * Another installer's entry is answered exactly like one that doesn't exist.
 */
function findCustomer({ world, account }: Call, recordId: string): CustomerYard {
  const customer = world.customers.find(({ id, accountId }) => id === recordId && accountId === account.id)
  if (customer) return customer
  throw new Refusal(404, 'not_found', 'No such customer')
}

function customerRow(call: Call, { id, yardId, yardName, createdAt, deliveredAt }: CustomerYard) {
  const { world } = call
  const yard = world.yards.find((candidate) => candidate.id === yardId)
  // Null both when the garden has been deleted and when the installer no longer belongs to it;
  // either way the relationship shows as removed.
  const role = (yard && roleIn(yard, call)) ?? null
  const ownerId = yard?.members.find((member) => member.role === 'owner')?.accountId
  // Without a role no devices are read, so the counts are 0 and the garden's id is withheld, but
  // the stored name remains.
  const devices = role ? devicesOf(world, yardId) : []
  // Whatever is not online counts as offline: five devices with three online give two offline, and
  // the unknown count stays 0.
  const onlineCount = devices.filter((device) => isOnline(call, device)).length
  return {
    id,
    yard_id: role && yardId,
    yard_name: yardName,
    customer_display_name: world.accounts.find((account) => account.id === ownerId)?.displayName ?? null,
    relationship_status: role ? 'active' : 'removed',
    current_role: role,
    delivered_at: deliveredAt,
    disconnected_at: null,
    installed_device_count: devices.length,
    online_device_count: onlineCount,
    offline_device_count: devices.length - onlineCount,
    unknown_device_count: 0,
    protection: protectedHandover(call, yardId)?.row ?? null,
    created_at: createdAt,
    updated_at: createdAt,
  }
}
