/*
 * Pins down the plain rules behind the garden screens by calling their helpers directly with small
 * hand-made records. No screen is rendered and nothing is fetched. The tests share the English
 * texts loaded once beforehand, and the helpers that compose wording get `tx` as an argument.
 * Moments are passed in as well, so the results for protection and for a new garden don't hang on
 * the real clock.
 */
import { beforeAll, expect, test } from 'vitest'
import type { OwnershipHandover } from '../../cloud'
import { initI18nForTests, tx } from '../../i18n'
import { createEmptyYardWorkspace, type WorkspaceMember } from '../../state/garden'
import { protectionHours } from './handover'
import { createLocalYard } from './local-yard'
import { findListedMember, memberDetails } from './members'
import { yardTimezoneOptions } from './time-zones'
import { findYards } from './yard-search'

beforeAll(() => initI18nForTests('en'))

/**
 * Has no email, phone or day of joining by default, so a test that gives none of them covers the
 * bare case.
 */
const member = (fields: Partial<WorkspaceMember>): WorkspaceMember => ({
  id: 'm',
  name: 'Marek',
  accountLabel: 'Account',
  role: 'user',
  roleLabel: 'User',
  ...fields,
})

// Hours are rounded up and never fall below 1: 90 minutes read as 2, exactly 60 stay 1, and
// protection that ended 5 minutes ago still reads as 1.
test.each([
  { leftMinutes: 90, hours: 2 },
  { leftMinutes: 60, hours: 1 },
  { leftMinutes: -5, hours: 1 },
])('$leftMinutes minutes of protection read as $hours h', ({ leftMinutes, hours }) => {
  const now = Date.parse('2026-05-01T12:00:00Z')
  const protectedUntil = new Date(now + leftMinutes * 60_000).toISOString()
  expect(protectionHours({ protectedUntil } as OwnershipHandover, now)).toBe(hours)
})

test.each([
  ['M***@Example.com ', true],
  ['139-0000 0000', true],
  ['m@example.com', false],
  [' - ', false],
])('%j is a listed member: %j', (typed, isListed) => {
  const members = [member({ email: 'm***@example.com' }), member({ phone: '139 0000 0000' }), member({})]
  expect(findListedMember(members, typed) !== undefined).toBe(isListed)
})

test('a member without a name shows the address once, and is told from others by the day of joining', () => {
  // Name and email are equal here, so the details leave the address out and fall back to the
  // account label until a day of joining takes its place.
  const nameless = member({ name: 'm***@hill.com', email: 'm***@hill.com' })
  expect(memberDetails(nameless, tx)).toBe('Account')
  const joinedAt = '2026-05-01T12:00:00+00:00'
  expect(memberDetails({ ...nameless, joinedAt }, tx)).toBe('Since May 1, 2026')
  expect(memberDetails(member({ email: 'm***@hill.com', joinedAt }), tx)).toBe(
    'm***@hill.com · Since May 1, 2026',
  )
})

test('an installer is listed with their company', () => {
  const installerOrganization = { name: 'Hill Gardens' } as WorkspaceMember['installerOrganization']
  const installer = member({ email: 'm***@hill.com', accountType: 'installer', installerOrganization })
  expect(memberDetails(installer, tx)).toBe('m***@hill.com · Installer · Hill Gardens')
  expect(memberDetails(member({ current: true }), tx)).toBe('Account · Current account')
})

test.each([
  ['  ', ['home', 'client']],
  ['ASIA', ['home']],
  ['guest', ['client']],
  ['lime', ['client']],
  ['malaga', ['client']],
  ['sea', []],
])('searching for %j finds %j', (search, ids) => {
  // 'client' gets no role, yet 'guest' has to find it: that is the role of an empty workspace.
  // 'malaga' finds 'Málaga', so accents don't count.
  const yards = [
    createEmptyYardWorkspace({ id: 'home', timezone: 'Asia/Tokyo', role: 'owner' }),
    createEmptyYardWorkspace({ id: 'client', timezone: 'Europe/Berlin', location: '12 Lime Walk, Málaga' }),
  ]
  expect(findYards(yards, search, tx).map(({ id }) => id)).toEqual(ids)
})

test("the phone's and the garden's own zone come before the common ones", () => {
  const zones = (phone: string, saved?: string) => yardTimezoneOptions(tx, phone, saved)
  // One zone is both the phone's and the saved one, and must not take two rows.
  expect(zones('Asia/Tokyo', 'Asia/Tokyo')).toHaveLength(11)
  expect(zones('Europe/Madrid', 'America/Lima').slice(0, 3)).toMatchObject([
    { value: 'America/Lima', region: 'Saved time zone' },
    { value: 'Europe/Madrid', region: 'Phone time zone' },
    { value: 'Asia/Shanghai' },
  ])
})

test('a garden on this phone belongs to whoever made it', () => {
  // The second argument is the moment of making in milliseconds. It gives the whole id, and its
  // last eight digits, 00450607, give the code CV-0045-0607.
  const yard = createLocalYard(
    {
      name: ' Home ',
      address: ' Lime Walk ',
      timeZone: 'Asia/Tokyo',
      areas: ['Patio'],
      position: { longitude: 7, latitude: 47 },
    },
    1_790_000_450_607,
  )
  expect(yard).toMatchObject({
    id: 'yard-1790000450607',
    yardCode: 'CV-0045-0607',
    name: 'Home',
    location: 'Lime Walk',
    role: 'owner',
    longitude: 7,
    selectedArea: '全部',
    members: [{ id: 'self', role: 'owner', current: true }],
  })
})
