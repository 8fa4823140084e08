// The installer's public card, as its form holds it.

import type { CorvaneClient, InstallerOrganization, InstallerOrganizationInput } from '../../cloud'
import type { CorvaneState } from '../../state/account'
import type { SharedFields } from '../shared-fields'

export type InstallerCard = {
  name: string
  contact: string
  email: string
  phone: string
  /** One after the other, with commas between. */
  regions: string
  /** Nobody changes it on a phone, but it's sent with the rest. */
  logoUrl: string | null
}

export const installerCardOf = (organization: InstallerOrganization): InstallerCard => ({
  name: organization.name,
  contact: organization.contactName,
  email: organization.serviceEmail,
  phone: organization.servicePhone ?? '',
  regions: joinRegions(organization.serviceRegions),
  logoUrl: organization.logoUrl,
})

/** As it comes back from the cloud, however it was typed. */
export const tidyInstallerCard = ({ name, contact, email, phone, regions, logoUrl }: InstallerCard) => ({
  name: name.trim(),
  contact: contact.trim(),
  // The same on every phone: a Turkish one would make a dotless "ı" of an "I".
  email: email.trim().toLowerCase(),
  phone: phone.trim(),
  regions: joinRegions(splitRegions(regions)),
  logoUrl,
})

export const isInstallerCardComplete = ({ name, contact, email }: InstallerCard) =>
  name.trim() !== '' && contact.trim() !== '' && email.trim().includes('@')

/** Of a tidy card. */
export const organizationInput = (card: InstallerCard): InstallerOrganizationInput => ({
  name: card.name,
  contactName: card.contact,
  serviceEmail: card.email,
  servicePhone: card.phone || null,
  serviceRegions: splitRegions(card.regions),
  logoUrl: card.logoUrl,
})

type CardSources = {
  organization: InstallerOrganization
  account: Pick<CorvaneState, 'updateInstallerOrganization'>
  client: () => Pick<CorvaneClient, 'installer'>
}

/** How its editor reads and saves it. */
export const sharedInstallerCard = ({
  organization,
  account,
  client,
}: CardSources): SharedFields<InstallerCard> => ({
  stored: installerCardOf(organization),
  readNewest: async () => installerCardOf((await client().installer.getOrganization()) ?? organization),
  send: (card) => account.updateInstallerOrganization(organizationInput(card)),
  canSave: isInstallerCardComplete,
  tidy: tidyInstallerCard,
})

const joinRegions = (regions: readonly string[]) => regions.join('、')

const splitRegions = (regions: string) =>
  regions
    .split(/[、,，]/)
    .map((region) => region.trim())
    .filter(Boolean)
