// Yards, their areas, members and owners, as the backend is asked about them.

import { expect, test } from 'vitest'
import {
  type BackendAnswer,
  type BackendRequest,
  connect,
  sessionAnswer,
  startBackend,
} from '../backend.fixture'

/**
 * The shape of a version 4 UUID: the third group starts with 4, the fourth with 8, 9, a or b. The
 * id is new at each call, so only its form can be compared.
 */
const uuid = expect.stringMatching(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/)

/**
 * Deliberately holds values that the app doesn't take as they are: an unknown role, another
 * country and a longitude sent as text.
 */
const yardRow = {
  id: 'yard-1',
  code: 'Y1',
  name: 'Orchard',
  address: null,
  time_zone: 'Asia/Shanghai',
  role: 'admin',
  owner_id: 'user-1',
  country_code: 'US',
  longitude: '121.5',
  latitude: null,
  created_at: '2026-01-01',
  updated_at: '2026-01-02',
}

/**
 * `answer` runs for each request, so a test can reply by path, or change a variable between two
 * calls.
 */
async function cloud(answer: (request: BackendRequest) => BackendAnswer) {
  const backend = await startBackend(answer)
  return { ...connect(backend), requests: backend.requests }
}

test('yard rows are read leniently', async () => {
  const { yards } = await cloud(() => ({ json: [yardRow] }))
  // `admin` falls back to `guest`, the role with the least rights, `US` becomes `CN`, and '121.5'
  // is turned into a number.
  expect(await yards.list()).toEqual([
    {
      id: 'yard-1',
      code: 'Y1',
      name: 'Orchard',
      address: null,
      timeZone: 'Asia/Shanghai',
      countryCode: 'CN',
      longitude: 121.5,
      latitude: null,
      role: 'guest',
      ownerId: 'user-1',
      createdAt: '2026-01-01',
      updatedAt: '2026-01-02',
    },
  ])
})

// Without a position, `yard_location` must be missing from the body, while two nulls are sent as
// nulls. The middle case sits on the very edge of both ranges, which is still allowed.
test.each([
  { position: {}, sent: {} },
  { position: { longitude: 180, latitude: -90 }, sent: { yard_location: { longitude: 180, latitude: -90 } } },
  {
    position: { longitude: null, latitude: null },
    sent: { yard_location: { longitude: null, latitude: null } },
  },
])('a yard is created at $position', async ({ position, sent }) => {
  const { yards, requests } = await cloud(() => ({ json: yardRow }))
  await yards.create({ name: 'Orchard', timeZone: 'Asia/Shanghai', ...position })
  expect(requests[0]).toMatchObject({ method: 'POST', path: '/rest/v1/rpc/create_yard_v1' })
  expect(requests[0]?.body).toEqual({
    yard_name: 'Orchard',
    yard_address: null,
    yard_time_zone: 'Asia/Shanghai',
    initial_area_names: [],
    request_id: uuid,
    ...sent,
  })
})

// Half a position, a number paired with null, a longitude just past 180, and a value that is no
// number.
test.each([
  { longitude: 10 },
  { longitude: 10, latitude: null },
  { longitude: 180.1, latitude: 0 },
  { longitude: 0, latitude: Number.NaN },
])('a yard at $longitude, $latitude is refused before anything is sent', async (position) => {
  const { yards, requests } = await cloud(() => ({ json: yardRow }))
  const creation = yards.create({ name: 'Orchard', timeZone: 'Asia/Shanghai', ...position })
  await expect(creation).rejects.toMatchObject({
    code: 'bad_request',
    message: expect.stringContaining('经纬度'),
  })
  // The refusal has to come from the app itself, as the backend here would have accepted the yard.
  expect(requests).toEqual([])
})

// An empty list is a successful reply, yet it has to end as `not_found`. The database's own code
// survives as `serverCode` beside the app's code. A dropped connection has no HTTP status, and it
// is the case here that must be marked as worth retrying.
test.each<{ what: string; answer: BackendAnswer; error: object }>([
  { what: 'no row', answer: { json: [] }, error: { code: 'not_found', message: '庭院不存在' } },
  {
    what: 'an expired token',
    answer: { status: 401, json: { code: 'PGRST303', message: 'JWT expired', details: null, hint: null } },
    error: { code: 'unauthenticated', status: 401, serverCode: 'PGRST303' },
  },
  {
    what: 'a missing right',
    answer: { status: 403, json: { code: '42501', message: 'no', details: null, hint: null } },
    error: { code: 'forbidden' },
  },
  {
    what: 'no network',
    answer: 'dropped',
    error: { code: 'runtime_unavailable', status: undefined, retryable: true },
  },
])('reading a yard ends with $what', async ({ answer, error }) => {
  const { yards } = await cloud(() => answer)
  await expect(yards.get('yard-1')).rejects.toMatchObject({ name: 'CorvaneError', ...error })
})

test('areas come in the order that the user gave them', async () => {
  const row = {
    id: 'area-1',
    yard_id: 'yard-1',
    name: 'Pond',
    sort_order: 2,
    created_at: 'a',
    updated_at: 'b',
  }
  const { areas, requests } = await cloud(() => ({ json: [row] }))
  expect(await areas.list('yard-1')).toEqual([
    { id: 'area-1', yardId: 'yard-1', name: 'Pond', sortOrder: 2, createdAt: 'a', updatedAt: 'b' },
  ])
  // One row can't show any sorting, so the order is checked in the query: by `sort_order`, then by
  // `created_at`.
  expect(Object.fromEntries(requests[0]?.query ?? [])).toMatchObject({
    yard_id: 'eq.yard-1',
    order: 'sort_order.asc,created_at.asc',
  })
})

test('a changed role is read back, and a member who has left meanwhile is reported', async () => {
  // The change itself is answered with null, and only the list holds members. The role in the
  // result can therefore come only from the second request.
  const { members, requests } = await cloud(({ path }) => ({
    json: path.endsWith('list_yard_members_v1')
      ? [{ user_id: 'user-2', role: 'user', service_regions: 'x' }]
      : null,
  }))
  expect(await members.updateRole('yard-1', 'user-2', 'user', 'request-1')).toMatchObject({ role: 'user' })
  // The first request is the change, the second the reading of the list.
  expect(requests[0]?.body).toMatchObject({ target_role: 'user', request_id: 'request-1' })
  // `user-3` isn't in the list, so the call fails although the change before it was answered
  // without an error.
  await expect(members.updateRole('yard-1', 'user-3', 'user')).rejects.toMatchObject({
    code: 'not_found',
    message: '成员不存在',
  })
})

test('a member is found by a normalised address', async () => {
  // The edge function wraps its result in `ok` and `data`, and only `data` reaches the mapper.
  // Fields left out of it show the defaults: null for the name, an empty masked address, and
  // `consumer`.
  const { members, requests } = await cloud(() => ({
    json: { ok: true, data: { user_id: 'user-2', already_member: 1 } },
  }))
  expect(await members.findByEmail('yard-1', ' Bo@Example.com')).toEqual({
    userId: 'user-2',
    displayName: null,
    avatarUrl: null,
    maskedEmail: '',
    accountType: 'consumer',
    alreadyMember: true,
  })
  // The spaces are gone and the capitals lowered before the address is sent.
  expect(requests[0]?.body).toEqual({ action: 'find', yardId: 'yard-1', email: 'bo@example.com' })
})

test('a yard without a handover has no protection; an answer without a row is a failure', async () => {
  // Read anew at each request, so each assignment below decides the next answer.
  let data: unknown = null
  const { ownership } = await cloud(() => ({ json: { ok: true, data } }))
  expect(await ownership.getProtectionState('yard-1')).toBeNull()
  // The missing `kind` and the unknown status `pending` both fall back to the mapper's defaults.
  data = [{ id: 'handover-1', status: 'pending', protected_until: '2026-02-01' }]
  expect(await ownership.getProtectionState('yard-1')).toMatchObject({
    kind: 'installer_delivery',
    status: 'applied',
    protectedUntil: '2026-02-01',
  })
  // Null says that there was no handover; an empty list says nothing, so it must not be read as
  // null.
  data = []
  await expect(ownership.getProtectionState('yard-1')).rejects.toMatchObject({ code: 'internal_error' })
})

test('profile changes touch only what they name', async () => {
  // The profile row has no address. The expected `email` comes from the session, which is why the
  // test signs in first.
  const answers: Record<string, unknown> = {
    '/auth/v1/token': sessionAnswer(),
    '/auth/v1/user': sessionAnswer().user,
    '/rest/v1/profiles': { id: 'user-1', account_type: 'installer' },
  }
  const { auth, profile, requests } = await cloud(({ path }) => ({ json: answers[path] }))
  await auth.signInWithPassword({ email: 'ana@example.com', password: 'secret' })
  expect(await profile.update({ displayName: '  ' })).toMatchObject({
    accountType: 'installer',
    displayName: null,
    email: 'ana@example.com',
  })
  // Signing in sends requests of its own, so the last one is examined. A blank name is sent as
  // null, which clears it.
  expect(requests.at(-1)).toMatchObject({ method: 'PATCH', body: { display_name: null } })
  // A null here would wipe a picture that the caller never mentioned.
  expect(requests.at(-1)?.body).not.toHaveProperty('avatar_url')
})

test('an account counts as deleted only when the backend says so', async () => {
  // `pending` arrives in a well-formed, successful answer and must still be refused, or the app
  // would treat a living account as gone.
  let status = 'pending'
  const { account } = await cloud(() => ({ json: { ok: true, data: { status } } }))
  await expect(account.requestDeletion({ requestId: 'r' })).rejects.toThrow('服务端未返回预期的账号删除结果')
  status = 'deleted'
  expect(await account.requestDeletion({ requestId: 'r' })).toEqual({ status: 'deleted' })
})

test('installers read their organisation and their customers', async () => {
  // Every path but the organisation's gets the same single record, of `yard-1`, whichever yard is
  // asked for.
  const { installer, installerPortal } = await cloud(({ path }) => ({
    json: path.endsWith('get_installer_organization_v1')
      ? []
      : [
          {
            id: 'record-1',
            yard_id: 'yard-1',
            current_role: 'installer',
            installed_device_count: '7',
            protection: 'x',
          },
        ],
  }))
  expect(await installer.getOrganization()).toBeNull()
  // An unknown role becomes `guest`, the text '7' a number, a missing count 0, and a `protection`
  // that is no record null.
  expect(await installerPortal.getYardSummary('yard-1')).toMatchObject({
    currentRole: 'guest',
    installedDeviceCount: 7,
    onlineDeviceCount: 0,
    protection: null,
  })
  // The answer still holds only the record of `yard-1`, so the summary has to be matched by yard
  // and not taken as the first row.
  await expect(installerPortal.getYardSummary('yard-2')).rejects.toThrow('庭院不存在或已无权访问')
})
