import type { CorvaneClient } from '../../cloud'

export type AccountClient = Pick<
  CorvaneClient,
  'onShutOut' | 'auth' | 'profile' | 'account' | 'yards' | 'areas' | 'members' | 'ownership' | 'installer'
>

/** Everything that the cloud knows of the account, with one yard opened: the wanted one, else the first. */
export async function readCloudWorkspace(
  client: AccountClient,
  wantedYardId: string | Promise<string | null>,
) {
  const [profile, capabilities, yards, wantedId] = await allAnswered([
    // Only a name and a picture: no reason to show nothing at all. Null when it couldn't be read.
    client.profile.get().catch(() => null),
    client.account.getCapabilities(),
    client.yards.list(),
    wantedYardId,
  ])
  const installerOrganization =
    capabilities.accountType === 'installer' ? await client.installer.getOrganization() : null

  const activeYard = yards.find(({ id }) => id === wantedId) ?? yards[0] ?? null
  const [areas, members, protections] = await allAnswered([
    activeYard ? client.areas.list(activeYard.id) : [],
    activeYard ? client.members.list(activeYard.id) : [],
    allAnswered(yards.map(async ({ id }) => [id, await client.ownership.getProtectionState(id)] as const)),
  ])
  const protectionsByYard = Object.fromEntries(protections)
  return {
    profile,
    capabilities,
    installerOrganization,
    yards,
    activeYard,
    areas,
    members,
    protectionsByYard,
  }
}

/** As `Promise.all`, but no answer comes after it: one that refuses something would start the next reading. */
async function allAnswered<const Questions extends readonly unknown[]>(questions: Questions) {
  await Promise.allSettled(questions)
  return Promise.all(questions)
}
