import { createStore } from 'zustand'
import {
  clearErrorDiagnostics,
  cloudFailureMessage,
  createIdempotentRequestTracker,
  getCorvaneClient,
  isSupabaseConfigured,
  type OwnershipHandover,
  type Session,
} from '../../cloud'
import { tx } from '../../i18n'
import { appState } from '../../platform/app-state'
import { askWhileMissing, noteNetworkReturn } from '../../platform/ask-again'
import { trueNow } from '../../platform/clock'
import { type KeyValueStorage, keyValueStorage } from '../../platform/key-value'
import {
  canRefreshWorkspaceSilently,
  OfflineWorkspaceRepository,
} from '../../storage/offline-workspace-repository'
import { createAccountWorkspace, emptyWorkspace, type OfflineWorkspaces } from './account-workspace'
import type { AccountClient } from './cloud-workspace'
import type { CorvaneState, CorvaneStore } from './corvane-state'
import { createLastVisit } from './last-visit'

type Surroundings = {
  isConfigured?: boolean
  /** Only a build with a backend has one. */
  getClient?: () => AccountClient
  storage?: KeyValueStorage
  offlineWorkspaces?: OfflineWorkspaces
  now?: () => number
}

/** What a change was to bring, if it is there. */
type Find<Result> = (state: CorvaneState) => Result | false | null | undefined

export function createCorvaneStore({
  isConfigured = isSupabaseConfigured,
  getClient = getCorvaneClient,
  storage = keyValueStorage,
  offlineWorkspaces = new OfflineWorkspaceRepository(),
  now = trueNow,
}: Surroundings = {}): CorvaneStore {
  const lastVisit = createLastVisit(storage)
  const areaRequests = createIdempotentRequestTracker()
  let isSigningOut = false
  let isRecovering = false
  /** How often the user has gone to a garden. */
  let switches = 0

  const store = createStore<CorvaneState>()((set, get) => ({
    ...emptyWorkspace,
    authStatus: isConfigured ? 'loading' : 'unconfigured',
    session: null,
    accountId: null,
    isSessionOver: false,
    loadingData: false,
    dataReady: false,
    error: null,

    refresh: (yardId) => workspace.refresh(yardId),
    refreshHome: () => workspace.refreshHome(),

    async createYard(input) {
      const isStillHere = workspace.keepWatch()
      const client = getClient()
      const switchesBefore = switches
      const known = get().yards.map(({ id }) => id)
      const yard = await doneOrFound(client.yards.create(input), ({ yards }) =>
        yards.find(({ id, name, role }) => name === input.name && role === 'owner' && !known.includes(id)),
      )
      // The yard is there: no failure from here on may make the user create it again.
      const areas = isStillHere() ? await client.areas.list(yard.id).catch(() => []) : []
      if (!isStillHere()) return yard

      const yards = [...get().yards.filter(({ id }) => id !== yard.id), yard]
      const { activeYard } = get()
      // Whoever has gone to a garden meanwhile stays there.
      if (activeYard && switches !== switchesBefore) {
        workspace.openYard(activeYard, { yards })
        await get().refresh(activeYard.id)
        return yard
      }
      workspace.openYard(yard, { yards, areas, dataReady: true })
      lastVisit.yardId.write(yard.id).catch(() => {})
      await get().refresh(yard.id)
      return yard
    },

    async updateYard(yardId, input) {
      const isStillHere = workspace.keepWatch()
      const yard = await getClient().yards.update(yardId, input)
      if (!isStillHere()) return

      const yards = get().yards.map((known) => (known.id === yardId ? yard : known))
      workspace.openYard(yards.find(({ id }) => id === get().activeYard?.id) ?? null, { yards })
      void get().refresh(get().activeYard?.id)
    },

    async removeYard(yardId) {
      const isStillHere = workspace.keepWatch()
      const isGone = ({ yards }: CorvaneState) => yards.every(({ id }) => id !== yardId)
      workspace.expectDeletion(yardId)
      await doneOrFound<unknown>(getClient().yards.remove(yardId), isGone).catch((failure) => {
        workspace.doubtDeletion(yardId)
        throw failure
      })
      if (!isStillHere()) return

      const { activeYard, yards } = get()
      const left = yards.filter(({ id }) => id !== yardId)
      const next = activeYard?.id === yardId ? (left[0] ?? null) : activeYard
      workspace.openYard(next, { yards: left })
      lastVisit.yardId.write(next?.id ?? null).catch(() => {})
      await get().refresh(next?.id)
    },

    async createArea(yardId, name) {
      const requestId = areaRequests.requestIdFor(JSON.stringify([yardId, name]))
      const area = await changeYard(
        yardId,
        async ({ areas }) => {
          // Somebody else may have just added it, and nobody can take a second one away again.
          const stored = await areas.list(yardId)
          return stored.find((area) => area.name === name) ?? areas.create(yardId, { name, requestId })
        },
        ({ areas }) => areas.find((known) => known.name === name),
      )
      areaRequests.clear()
      return area
    },

    async switchYard(yardId) {
      const { accountId, yards } = get()
      const yard = yards.find(({ id }) => id === yardId)
      if (!yard || accountId === null) return

      switches += 1
      workspace.openYard(yard)
      const remembering = lastVisit.yardId.write(yardId)
      await remembering.catch(() => {})
      // There may be no copy, or one without this yard.
      await offlineWorkspaces.setActiveYard(accountId, yardId).catch(() => {})
      if (get().activeYard?.id === yardId) await get().refresh(yardId)
      // On a full phone the yard is open all the same; only the next start may begin in another one.
      await remembering
    },

    findMemberByEmail: async (yardId, email) => getClient().members.findByEmail(yardId, email),

    addMemberByEmail: (yardId, email, role, userId) =>
      changeYard(
        yardId,
        ({ members }) => members.addByEmail(yardId, email, role),
        ({ members }) => members.find((member) => member.userId === userId && member.role === role),
      ),

    updateMemberRole: (yardId, userId, role) =>
      changeYard(
        yardId,
        ({ members }) => members.updateRole(yardId, userId, role),
        ({ members }) => members.find((member) => member.userId === userId && member.role === role),
      ),

    async removeMember(yardId, userId) {
      // The owner is always listed: without anybody, the members weren't read.
      const isGone = ({ members }: CorvaneState) =>
        members.length > 0 && members.every((member) => member.userId !== userId)
      await changeYard<unknown>(yardId, ({ members }) => members.remove(yardId, userId), isGone)
    },

    deliverOwnershipByEmail: (yardId, email) =>
      changeYard(yardId, ({ ownership }) => ownership.deliverByEmail(yardId, email), ownHandover(yardId)),

    assignOwnershipToMember: (yardId, userId) =>
      changeYard(
        yardId,
        ({ ownership }) => ownership.assignExistingMember(yardId, userId),
        ownHandover(yardId),
      ),

    revokeOwnership(handoverId, yardNameConfirmation) {
      const handover = Object.values(get().protectionsByYard).find((each) => each?.id === handoverId)
      return changeYard(
        ({ yardId }) => yardId,
        ({ ownership }) => ownership.revoke(handoverId, yardNameConfirmation),
        ({ yards }) => yards.some(({ id, role }) => id === handover?.yardId && role === 'owner') && handover,
      )
    },

    async updateInstallerOrganization(organization) {
      const isStillHere = workspace.keepWatch()
      const installerOrganization = await getClient().installer.updateOrganization(organization)
      if (isStillHere()) {
        set({ installerOrganization })
        // What is on its way may still have the old one.
        if (get().loadingData) void get().refresh()
      }
      return installerOrganization
    },

    async signOut() {
      if (!isConfigured || isSigningOut) return
      isSigningOut = true
      closeAccount()
      const endings = await Promise.allSettled([
        lastVisit.yardId.write(null),
        lastVisit.accountId.write(null),
        getClient().auth.signOut(),
      ])
      isSigningOut = false
      for (const ending of endings) if (ending.status === 'rejected') throw ending.reason
    },

    beginPasswordRecovery() {
      isRecovering = true
      // Also for the next start: the code opens a session, which mustn't open the app.
      lastVisit.recovery.write('begun').catch(() => {})
    },

    async completePasswordRecovery() {
      isRecovering = false
      lastVisit.recovery.write(null).catch(() => {})
      const session = await getClient().auth.getSession()
      if (session) await openAccount(session)
      else closeAccount()
    },

    async leavePasswordRecovery() {
      if (!isRecovering) return
      isRecovering = false
      // There may be a session that couldn't be read.
      await get().signOut()
      if (!isRecovering) await lastVisit.recovery.write(null)
    },

    clearError: () => set({ error: null }),
  }))
  const { getState, setState } = store
  const workspace = createAccountWorkspace({ store, getClient, lastVisit, offlineWorkspaces, now })

  /**
   * An answer may get lost, and somebody else may have been faster. So a change has failed only where everything, read
   * again, doesn't show what was wanted.
   */
  async function doneOrFound<Result>(change: Promise<Result>, find: Find<Result>): Promise<Result> {
    const isStillHere = workspace.keepWatch()
    try {
      return await change
    } catch (failure) {
      if (isStillHere()) await workspace.refresh()
      const found = isStillHere() && getState().error === null && find(getState())
      if (found) return found
      throw failure
    }
  }

  /** After the change everything is read again, with the yard in front unless the user has gone to one. */
  async function changeYard<Result>(
    yardOf: string | ((result: Result) => string),
    change: (client: AccountClient) => Promise<Result>,
    find: Find<Result> = () => null,
  ): Promise<Result> {
    const isStillHere = workspace.keepWatch()
    const openedId = getState().activeYard?.id
    const switchesBefore = switches
    const isWhereItWas = () => getState().activeYard?.id === openedId
    const result = await doneOrFound(change(getClient()), (state) => isWhereItWas() && find(state))
    const yardId = typeof yardOf === 'string' ? yardOf : yardOf(result)
    const isInFront = isWhereItWas() && switches === switchesBefore
    if (isStillHere()) await workspace.refresh(isInFront ? yardId : undefined)
    return result
  }

  async function openAccount(session: Session) {
    const { accountId: heldId, dataReady, session: heldSession } = getState()
    const accountId = session.user.id
    const isSilent = canRefreshWorkspaceSilently(heldId, accountId, dataReady)
    const opened = { session, accountId, isSessionOver: false, dataReady: isSilent }
    if (heldId === accountId) setState({ ...opened, authStatus: 'signed-in' })
    else workspace.forget({ ...opened, authStatus: 'signed-in' })
    if (heldId !== null && heldId !== accountId) clearErrorDiagnostics()
    lastVisit.accountId.write(accountId).catch(() => {})
    if (heldId !== null && !heldSession) noteNetworkReturn()
    const isStillHere = workspace.keepWatch()
    if (!isSilent) await workspace.openOfflineCopy(accountId)
    if (isStillHere()) await workspace.refresh()
  }

  function closeAccount(isSessionOver = false) {
    clearErrorDiagnostics()
    workspace.forget({
      session: null,
      accountId: null,
      authStatus: 'signed-out',
      isSessionOver,
      dataReady: true,
      error: null,
    })
  }

  function followAuth(event: string, session: Session | null) {
    if (isSigningOut && event !== 'SIGNED_OUT') return
    isSigningOut = false
    if (session) void openSession(session)
    // Whoever signs out by hand has left by now.
    else endVisit(getState().authStatus !== 'signed-out')
  }

  /** What the phone has stored stays, and is there again once the same person has signed in. */
  function endVisit(isSessionOver: boolean) {
    closeAccount(isSessionOver)
    lastVisit.accountId.write(null).catch(() => {})
  }

  async function openSession(session: Session) {
    if (isRecovering) setState({ session, authStatus: 'signed-out', dataReady: true })
    else await openAccount(session)
  }

  async function openStoredSession(isWanted: () => boolean) {
    if ((await lastVisit.recovery.read()) !== null) isRecovering = true
    let session: Session | null
    try {
      session = await getClient().auth.getSession()
    } catch (error) {
      if (isWanted()) await openLastAccount(cloudFailureMessage(error, tx('errors.loadData')), isWanted)
      return
    }
    if (!isWanted()) return
    if (session) await openSession(session)
    else endVisit(false)
  }

  /** The session can't be read, as without a network: whoever was here last, and didn't sign out, goes on with the copy. */
  async function openLastAccount(error: string, isWanted: () => boolean) {
    const accountId = await lastVisit.accountId.read()
    const isOpen = accountId !== null && isWanted() && (await workspace.openOfflineCopy(accountId))
    if (!isWanted()) return
    if (isOpen) setState({ authStatus: 'signed-in', error })
    else setState({ authStatus: 'signed-out', dataReady: true, error })
  }

  function start() {
    if (!isConfigured) return () => {}
    const isStillHere = workspace.keepWatch()
    let isClosed = false
    const unsubscribe = getClient().auth.onAuthStateChange(followAuth)
    // Somebody may have taken the right away since the yards were read.
    const endShutOuts = getClient().onShutOut(() => void workspace.lookForOtherRights())
    // Others may have changed anything meanwhile, also the user's role: whatever page is open shows it.
    const unfollowApp = appState.subscribe((phase) => phase === 'active' && void workspace.refreshHome())
    void openStoredSession(() => !isClosed && isStillHere())
    const isMissing = ({ accountId, error, profile, workspaceSource }: CorvaneState) =>
      accountId !== null && (error !== null || (workspaceSource === 'remote' && profile === null))
    const stopAsking = askWhileMissing(store, isMissing, workspace.refreshQuietly)
    // Nobody tells the phone when an owner shares a garden with its user, or lets a guest do more.
    const isWaiting = ({ session, activeYard }: CorvaneState) =>
      session !== null && (activeYard === null || activeYard.role === 'guest')
    const stopWaiting = askWhileMissing(store, isWaiting, workspace.lookForOtherRights)
    return () => {
      isClosed = true
      stopAsking()
      stopWaiting()
      unsubscribe()
      endShutOuts()
      unfollowApp()
    }
  }

  return Object.assign(store, { start })
}

/** The one by which the user has given the yard away. */
const ownHandover =
  (yardId: string): Find<OwnershipHandover> =>
  ({ accountId, protectionsByYard }) => {
    const handover = protectionsByYard[yardId]
    return handover?.fromOwnerId === accountId && handover
  }
