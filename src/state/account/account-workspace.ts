// The gardens of whoever is signed in: read from the cloud, copied to this phone, and forgotten with the account.
// Every wait may be overtaken, by another account, another yard or a later read. What was begun before that no longer
// counts, so nobody ever sees another person's or another garden's data.

import type { StoreApi } from 'zustand'
import { CorvaneError, cloudFailureMessage } from '../../cloud'
import type { CloudArea, CloudYard } from '../../domain'
import { tx } from '../../i18n'
import type { OfflineWorkspaceRepository } from '../../storage/offline-workspace-repository'
import { type AccountClient, readCloudWorkspace } from './cloud-workspace'
import type { AccountWorkspace, CorvaneState, LostRight } from './corvane-state'
import type { LastVisit } from './last-visit'
import { createLoads, type Load } from './loads'

export const emptyWorkspace: AccountWorkspace = {
  profile: null,
  capabilities: null,
  installerOrganization: null,
  yards: [],
  activeYard: null,
  areas: [],
  members: [],
  protectionsByYard: {},
  workspaceSource: 'none',
  lostRight: null,
}

export type OfflineWorkspaces = Pick<OfflineWorkspaceRepository, 'getReadable' | 'save' | 'setActiveYard'>

type Surroundings = {
  store: StoreApi<CorvaneState>
  getClient: () => AccountClient
  lastVisit: LastVisit
  offlineWorkspaces: OfflineWorkspaces
  now: () => number
}

export function createAccountWorkspace({
  store,
  getClient,
  lastVisit,
  offlineWorkspaces,
  now,
}: Surroundings) {
  const { getState, setState } = store
  const loads = createLoads()
  /** Of every yard opened so far: a switch shows them at once, also without a network. */
  let areasByYard: Record<string, CloudArea[]> = {}
  /** Whether all that there is to know of the open yard was read. */
  let isWhole = false
  /** Yards that the user deletes, or may have deleted: nobody takes them away. */
  const deletions = new Map<string, 'under way' | 'unanswered'>()
  /** Grows when the account behind the app changes or goes. */
  let visit = 0

  /** Gives the question whether the account is still the one of now. */
  function keepWatch() {
    const begun = visit
    return () => begun === visit
  }

  /** In one step with what comes after: whoever follows the account never sees a half of it. */
  function forget(changes: Partial<CorvaneState>) {
    visit += 1
    loads.outdateAll()
    areasByYard = {}
    isWhole = false
    setState({ ...emptyWorkspace, loadingData: false, ...changes })
  }

  /** Opens a yard at once, with what is known of it. The loads under way chose another one and no longer count. */
  function openYard(yard: CloudYard | null, changes: Partial<CorvaneState> = {}) {
    loads.outdateAll()
    isWhole = false
    const { activeYard, members } = getState()
    if (yard && changes.areas) areasByYard[yard.id] = changes.areas
    setState({
      activeYard: yard,
      areas: (yard && areasByYard[yard.id]) ?? [],
      members: yard?.id === activeYard?.id ? members : [],
      loadingData: false,
      lostRight: null,
      ...changes,
    })
    if (changes.yards) keepCopy().catch(() => {})
  }

  /** Tells whether there was a copy for an account that is still wanted. The cloud's data, once there, stays. */
  async function openOfflineCopy(accountId: string): Promise<boolean> {
    const isStillHere = keepWatch()
    const copy = await offlineWorkspaces.getReadable(accountId).catch(() => null)
    if (!copy || !isStillHere()) return false
    if (getState().workspaceSource !== 'none') return true

    const { activeYardId, profile, yards } = copy
    const activeYard = yards.find(({ id }) => id === activeYardId) ?? yards[0] ?? null
    areasByYard = copy.areasByYard
    setState({
      accountId,
      profile,
      yards,
      activeYard,
      areas: (activeYard && areasByYard[activeYard.id]) ?? [],
      // Without a garden it may be spoiled, or somebody has shared one since: only the cloud can tell.
      dataReady: activeYard !== null,
      workspaceSource: 'cache',
    })
    return true
  }

  /** Whatever learns of the gardens keeps it: otherwise a right that was taken away is back without a network. */
  async function keepCopy() {
    const { accountId, activeYard, profile, yards } = getState()
    if (accountId === null) return
    const activeYardId = activeYard?.id ?? null
    await offlineWorkspaces.save({ accountId, activeYardId, profile, yards, areasByYard, syncedAt: now() })
  }

  async function load(read: (turn: Load) => Promise<void>, { isQuiet = false } = {}) {
    const { accountId, authStatus } = getState()
    // While a new password is chosen, the session may be another account's.
    if (accountId === null || authStatus === 'signed-out') return
    const turn = loads.begin()
    if (!isQuiet) setState({ loadingData: true, error: null })
    try {
      await read(turn)
    } catch (error) {
      // The account may be gone, or its password another one: the service then says that the session is over.
      if (turn.counts() && error instanceof CorvaneError && error.code === 'unauthenticated') {
        getClient()
          .auth.getUser()
          .catch(() => {})
      }
      // The last failure is still told.
      if (turn.counts() && !isQuiet) setState({ error: cloudFailureMessage(error, tx('errors.loadData')) })
    }
    turn.end()
    if (turn.counts()) setState({ loadingData: loads.isAnyAwaited() })
  }

  async function readEverything(turn: Load, wantedYardId?: string) {
    const { accountId, activeYard: shownYard } = getState()
    const storedYardId = async () => (await lastVisit.yardId.read()) ?? shownYard?.id ?? null
    const workspace = await readCloudWorkspace(getClient(), wantedYardId ?? storedYardId()).catch(
      (failure) => {
        isWhole = false
        throw failure
      },
    )
    if (accountId === null || !turn.counts()) return

    turn.outdateOlder()
    const { activeYard, areas } = workspace
    const activeYardId = activeYard?.id ?? null
    if (activeYard) areasByYard[activeYard.id] = areas
    isWhole = true
    const profile = workspace.profile ?? getState().profile
    show({ ...workspace, profile, dataReady: true, workspaceSource: 'remote', error: null })
    // What a full phone can't keep was read all the same.
    await Promise.allSettled([
      lastVisit.accountId.write(accountId),
      lastVisit.yardId.write(activeYardId),
      keepCopy(),
    ])
  }

  async function readYards(turn: Load) {
    const client = getClient()
    const yards = await client.yards.list()
    const activeYard = yards.find(({ id }) => id === getState().activeYard?.id) ?? yards[0] ?? null
    const areas = activeYard ? await client.areas.list(activeYard.id) : []
    if (!turn.counts()) return

    if (activeYard) areasByYard[activeYard.id] = areas
    const members = activeYard?.id === getState().activeYard?.id ? getState().members : []
    show({ yards, activeYard, areas, members, workspaceSource: 'remote' })
    await Promise.allSettled([lastVisit.yardId.write(activeYard?.id ?? null), keepCopy()])
  }

  /** What came back as it was keeps its identity, so nothing that shows it is drawn again. */
  function show({ yards, ...others }: Partial<CorvaneState> & Pick<CorvaneState, 'yards'>) {
    const held: Record<string, unknown> = getState()
    const isSame = (name: string, value: unknown) => JSON.stringify(held[name]) === JSON.stringify(value)
    const known = getState().yards.filter(({ id }) => !deletions.has(id))
    for (const { id } of yards) if (deletions.get(id) === 'unanswered') deletions.delete(id)
    const { activeYard, lostRight: lastLost } = getState()
    const lostRight = isSame('yards', yards) ? lastLost : findLostRight(known, yards, activeYard?.id)
    const changes = { ...others, yards, lostRight }
    setState(Object.fromEntries(Object.entries(changes).filter(([name, value]) => !isSame(name, value))))
  }

  /** What couldn't be read before isn't forgotten over the little that home needs. */
  const readForHome = (turn: Load) => (isWhole ? readYards(turn) : readEverything(turn))

  return {
    expectDeletion: (yardId: string) => void deletions.set(yardId, 'under way'),
    /** Whether it's still there is known once the yards are read. */
    doubtDeletion(yardId: string) {
      if (getState().error === null) deletions.delete(yardId)
      else deletions.set(yardId, 'unanswered')
    },
    forget,
    keepWatch,
    openOfflineCopy,
    openYard,
    refresh: (yardId?: string) => load((turn) => readEverything(turn, yardId)),
    /** What failed stays on the screen until its answer is there. */
    refreshQuietly: () => load(readEverything, { isQuiet: true }),
    refreshHome: () => load(readForHome),
    /** For whoever was refused something, or waits for more. What is being read now will tell, or is what was refused. */
    async lookForOtherRights() {
      if (!loads.isAnyAwaited()) await load(readForHome, { isQuiet: true })
    },
  }
}

/** Of several, the one in the garden that is open. */
function findLostRight(
  before: readonly CloudYard[],
  now: readonly CloudYard[],
  openId?: string,
): LostRight | null {
  const losses = before.flatMap(({ id, name: yardName, role }): LostRight[] => {
    const roleLeft = now.find((yard) => yard.id === id)?.role ?? null
    const wasOpen = id === openId
    if (roleLeft === null) return [{ yardName, roleLeft, wasOpen }]
    // An owner who becomes a guest has handed the garden over; from one who becomes a user it was taken back.
    const isLess = (role === 'user' && roleLeft === 'guest') || (role === 'owner' && roleLeft === 'user')
    return isLess ? [{ yardName, roleLeft, wasOpen }] : []
  })
  return losses.find(({ wasOpen }) => wasOpen) ?? losses[0] ?? null
}
