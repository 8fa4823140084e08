import { formatDate, type tx } from '../../i18n'
import type { WorkspaceMember } from '../../state/garden'

/** Who has no name goes by their address already. */
export const contactOf = ({ name, email, phone, accountLabel }: WorkspaceMember): string =>
  [email, phone].find((contact) => contact && contact !== name) ?? accountLabel

/** Tells people apart who have no names. Nothing where nobody knows the day. */
export const sinceWhen = ({ joinedAt }: WorkspaceMember, t: typeof tx): string =>
  joinedAt ? t('yards.memberSince', { date: formatDate(Date.parse(joinedAt)) }) : ''

/** One line below the name. */
export function memberDetails(member: WorkspaceMember, t: typeof tx): string {
  const organization = member.installerOrganization?.name
  const since = sinceWhen(member, t)
  const contact = contactOf(member)
  const isTelling = contact !== member.accountLabel || !since
  return [
    [isTelling && contact, since].filter(Boolean).join(' · '),
    member.accountType === 'installer' && t('yards.installerSuffix'),
    member.accountType === 'installer' && organization && t('yards.installerOrg', { name: organization }),
    member.current && t('yards.currentAccountSuffix'),
  ]
    .filter(Boolean)
    .join('')
}

/** By what stands in the list: an address in the cloud is masked there. */
export function findListedMember(
  members: readonly WorkspaceMember[],
  typed: string,
): WorkspaceMember | undefined {
  const wanted = typed.trim().toLowerCase()
  const wantedNumber = withoutGaps(wanted)
  if (!wantedNumber) return undefined
  return members.find(
    ({ email, phone }) => email?.toLowerCase() === wanted || (phone && withoutGaps(phone) === wantedNumber),
  )
}

const withoutGaps = (number: string) => number.replace(/[\s-]/g, '')
