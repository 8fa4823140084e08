/*
 * Lets an installer's organisation be activated, read and changed, and turns the backend's rows
 * into typed objects. Activation goes through the edge function that the caller passes in, while
 * reading and updating are database procedures called on the client. Whichever way is taken, the
 * answer ends in the same mapper, so callers get one shape. That mapper builds on the smaller one
 * for contact details.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import type { PlainRecord } from '../../domain'
import { answerOf } from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'
import {
  choice,
  exactChoice,
  optionalText,
  type RowOf,
  rowsOf,
  singleRpcRow,
  text,
  textList,
} from '../requests/rows'

/**
 * Asks for no more than a plain record, so that the wider organisation row below can pass through
 * it as well.
 */
export function mapInstallerContact(row: PlainRecord) {
  return {
    id: text(row.id),
    name: text(row.name),
    contactName: text(row.contact_name),
    logoUrl: optionalText(row.logo_url),
    servicePhone: optionalText(row.service_phone),
    serviceEmail: text(row.service_email),
    serviceRegions: textList(row.service_regions),
  }
}

/** What customers see of an installer's organisation. */
export type InstallerContact = ReturnType<typeof mapInstallerContact>

export function mapInstallerOrganization(row: RowOf<typeof INSTALLER_ORGANIZATION_RPC_SELECT>) {
  return {
    ...mapInstallerContact(row),
    status: exactChoice(row.status, 'suspended', 'active'),
    /** The signed-in user's. */
    role: choice(row.role, ['admin', 'member'], 'owner'),
    createdAt: text(row.created_at),
    updatedAt: text(row.updated_at),
  }
}

export type InstallerOrganization = ReturnType<typeof mapInstallerOrganization>

/**
 * Optional members that are left out are sent as null or an empty list, so the backend can't tell
 * "not mentioned" from "none". Whoever changes one member should pass the others along with it.
 */
export type InstallerOrganizationInput = {
  name: string
  contactName: string
  logoUrl?: string | null
  servicePhone?: string | null
  serviceEmail: string
  serviceRegions?: string[]
}

export type InstallerActivation = {
  organizationName: string
  contactName: string
  serviceEmail: string
  servicePhone?: string | null
  serviceRegions?: string[]
}

export const INSTALLER_ORGANIZATION_RPC_SELECT =
  'id,name,contact_name,logo_url,service_phone,service_email,service_regions,status,role,created_at,updated_at'

export function createInstallerApi(client: SupabaseClient, installerAccount: EdgeInvoker) {
  return {
    async activate(activation: InstallerActivation): Promise<InstallerOrganization> {
      // The edge function picks its work by `action` and takes camel-case names, unlike the
      // procedures below with their snake-case parameters.
      const organization = await installerAccount({
        action: 'activate',
        organizationName: activation.organizationName,
        contactName: activation.contactName,
        serviceEmail: activation.serviceEmail,
        servicePhone: activation.servicePhone ?? null,
        serviceRegions: activation.serviceRegions ?? [],
      })
      return mapInstallerOrganization(singleRpcRow(organization))
    },

    async getOrganization(): Promise<InstallerOrganization | null> {
      const rows = client.rpc('get_installer_organization_v1').select(INSTALLER_ORGANIZATION_RPC_SELECT)
      // An empty list leaves `row` undefined, which becomes null: having no organisation is an
      // answer here, not a failure. The other two calls expect a row and use `singleRpcRow`
      // instead.
      const [row] = rowsOf(await answerOf(rows))
      return row ? mapInstallerOrganization(row) : null
    },

    async updateOrganization(organization: InstallerOrganizationInput): Promise<InstallerOrganization> {
      const row = client.rpc('update_installer_organization_v1', {
        organization_name: organization.name,
        installer_contact_name: organization.contactName,
        installer_logo_url: organization.logoUrl ?? null,
        installer_service_phone: organization.servicePhone ?? null,
        installer_service_email: organization.serviceEmail,
        installer_service_regions: organization.serviceRegions ?? [],
      })
      return mapInstallerOrganization(singleRpcRow(await answerOf(row)))
    },
  }
}
