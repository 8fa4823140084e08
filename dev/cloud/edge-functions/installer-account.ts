/*
 * Turns an account into an installer's by giving it an organization, of which it is the owner. An
 * account gets at most one here: a second activation returns the stored row and changes nothing.
 */
import { randomUUID } from 'node:crypto'
import { oneOfSeveral } from '../call'
import { isoTime } from '../devices/devices'
import { asString, asTextList, asVisibleText, orNull, readFields } from '../fields'
import type { OrganizationRow } from '../world'

export const activateInstaller = oneOfSeveral('action', {
  activate(body, { world, account, now }) {
    const fields = readFields(body, {
      action: asVisibleText,
      organizationName: asVisibleText,
      contactName: asVisibleText,
      serviceEmail: asVisibleText,
      servicePhone: orNull(asString),
      serviceRegions: asTextList,
    })
    // It carries no request id, so a repeated activation finds the first one.
    const known = world.organizations.find(({ accountId }) => accountId === account.id)
    // The fields of a repeated request are still read and must be valid, but differing names or
    // contacts are not taken over.
    if (known) return known.row

    const time = isoTime(now)
    const row: OrganizationRow = {
      id: randomUUID(),
      name: fields.organizationName,
      contact_name: fields.contactName,
      logo_url: null,
      service_phone: fields.servicePhone,
      service_email: fields.serviceEmail,
      service_regions: fields.serviceRegions,
      status: 'active',
      role: 'owner',
      created_at: time,
      updated_at: time,
    }
    account.accountType = 'installer'
    // The account id stands beside the row and not in it, and the search above relies on it.
    world.organizations.push({ accountId: account.id, row })
    return row
  },
})
