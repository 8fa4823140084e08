import { type CorvaneClient, CorvaneError } from '../../cloud'
import type { CloudYard } from '../../domain'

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
    () => client.profile.get().catch(() => null),
    () => client.account.getCapabilities(),
    () => client.yards.list(),
    () => wantedYardId,
  ])
  const activeYard = yards.find(({ id }) => id === wantedId) ?? yards[0] ?? null
  const protectionOf = async ({ id }: CloudYard) =>
    [id, await client.ownership.getProtectionState(id)] as const
  const [installerOrganization, areas, members, protections] = await allAnswered([
    () => (capabilities.accountType === 'installer' ? client.installer.getOrganization() : null),
    () => (activeYard ? client.areas.list(activeYard.id) : []),
    () => (activeYard ? client.members.list(activeYard.id) : []),
    () => allAnswered(yards.map((yard) => () => protectionOf(yard))),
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

type Questions<Answers extends readonly unknown[]> = {
  [Index in keyof Answers]: () => Answers[Index] | Promise<Answers[Index]>
}

/**
 * As `Promise.all`, but no answer comes after it: one that refuses something would start the next reading. A bad network
 * loses a question now and then, which is asked again for as long as any other is answered.
 */
async function allAnswered<Answers extends readonly unknown[]>(
  questions: Questions<Answers>,
): Promise<Answers> {
  const answers: unknown[] = []
  let open = [...questions.entries()]
  while (open.length > 0) {
    const outcomes = await Promise.allSettled(
      open.map(async ([index, ask]) => {
        answers[index] = await ask()
      }),
    )
    const failures = outcomes.flatMap((outcome) => (outcome.status === 'rejected' ? [outcome.reason] : []))
    const refusal = failures.find((failure) => !isLost(failure))
    if (refusal || failures.length === open.length) throw refusal ?? failures[0]
    open = open.filter((_, place) => outcomes[place]?.status === 'rejected')
  }
  return answers as unknown as Answers
}

const isLost = (failure: unknown) =>
  failure instanceof CorvaneError && failure.code === 'runtime_unavailable' && failure.status === undefined
