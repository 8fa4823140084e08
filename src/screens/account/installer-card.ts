// The installer's public card, as its form holds it.

import type { InstallerOrganization, InstallerOrganizationInput } from '../../cloud'

export type InstallerCard = {
  name: string
  contact: string
  email: string
  phone: string
  /** One after the other, with commas between. */
  regions: string
}

export const installerCardOf = (organization: InstallerOrganization): InstallerCard => ({
  name: organization.name,
  contact: organization.contactName,
  email: organization.serviceEmail,
  phone: organization.servicePhone ?? '',
  regions: organization.serviceRegions.join('、'),
})

export const isInstallerCardComplete = ({ name, contact, email }: InstallerCard) =>
  name.trim() !== '' && contact.trim() !== '' && email.trim().includes('@')

export const organizationInput = (
  card: InstallerCard,
  logoUrl: string | null,
): InstallerOrganizationInput => ({
  name: card.name.trim(),
  contactName: card.contact.trim(),
  // The same on every phone: a Turkish one would make a dotless "ı" of an "I".
  serviceEmail: card.email.trim().toLowerCase(),
  servicePhone: card.phone.trim() || null,
  serviceRegions: card.regions
    .split(/[、,，]/)
    .map((region) => region.trim())
    .filter(Boolean),
  logoUrl,
})
