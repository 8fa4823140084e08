/*
 * Carries a garden workspace's sign-in, loading, changes, scenes and light commands to a cloud
 * client. Calls that take an abort signal check that they are still wanted and that the client or
 * user allows them, then go on to the client or to the helpers that read yards, apply mutations
 * and send commands. The methods share the account state held in the class: the user seen last,
 * the chosen yard and the account proven by a recovery code. With a contract revision set, light
 * commands also leave receipts, keyed by that last seen user, so `load` or a sign-in event must
 * have supplied one first.
 */
import type {
  CloudLightGroupRun,
  CloudSceneRun,
  CorvaneClient,
  LightCommandStatus,
  LightGroupIntent,
  LightGroupRequest,
  LightGroupStatusRequest,
  SceneRequest,
  SceneStatusRequest,
} from '../../cloud'
import {
  type CloudMultiChannelPort,
  createCloudMultiChannelPort,
  createStripSceneQueries,
  type StripSceneQueries,
} from '../../cloud-control'
import {
  type DeviceRemovalPreview,
  GardenError,
  isOneOf,
  validNewPassword,
  type YardLocationSync,
} from '../../domain'
import { steadyNow } from '../../platform/clock'
import type { GardenPort, RegistrationResult, WorkspaceAuthRequest, WorkspaceMutation } from '../garden-port'
import type { LightCommandProgress, LightCommandRequest } from '../light-command'
import type { WorkspaceSnapshot, WorkspaceYard } from '../workspace'
import { type CloudLightOptions, demandLightOperation, executeCloudLight } from './execute-cloud-light'
import { demand, demandWanted, type GardenCloud, offered, whileWanted } from './garden-cloud'
import { type CommandJournal, type LightCommandReceipt, lightReceiptKey } from './light-receipts'
import { applyMutation, enterYard } from './mutations'
import { OpenLightCommands } from './open-light-commands'
import { YardReading } from './yard-reading'

export type CloudGardenOptions = Pick<CloudLightOptions, 'wait'> & {
  /** With it, lights are read and commanded by this contract, and every command leaves a receipt. */
  lightContractRevision?: string
  /** Without one, receipts end with the process. */
  commandJournal?: CommandJournal
  /**
   * Clock for the open commands; `steadyNow` when left out.
   */
  now?: () => number
}

/** How an open command ended, as far as the cloud knows; `message` where it can't be asked. */
export type LightCommandOutcome = {
  requestId: string
  /**
   * Missing when the receipt never got an execution id; the state is then 'ambiguous' and
   * `message` is set.
   */
  commandExecutionId?: string
  /**
   * The first two settle the receipt in `queryLightCommand`; 'pending' and 'ambiguous' leave the
   * command open.
   */
  state: 'executed' | 'failed' | 'pending' | 'ambiguous'
  message?: string
}

/** The gardens that the cloud keeps. */
export class CloudGardenPort implements GardenPort {
  readonly mode = 'cloud'
  /**
   * The very object that `OpenLightCommands` keeps, not a second record; `queryLightCommand` reads
   * it to see whether a command is still pending.
   */
  readonly commandReceipts: OpenLightCommands['receipts']
  readonly lightWrites: OpenLightCommands['writes']
  /** The yard that was chosen here, and by whom. */
  selected: { accountId: string; yardId: string } | null = null
  /** How many sign-in steps of its own are running. */
  ownAuth = 0
  /** Of the session that was seen last. */
  sessionUserId: string | null = null
  /** Whoever has proven with a recovery code that the account is theirs. */
  recoveryAccount: string | null = null

  // For the host; nothing here uses the first two.
  readonly stripEffects?: CorvaneClient['stripEffects']
  readonly stripSceneQueries: StripSceneQueries
  /**
   * Present only if the client has controllers; `load` hands it to each yard's reading.
   */
  readonly multiChannel?: CloudMultiChannelPort

  readonly #client: GardenCloud
  readonly #createRequestId: () => string
  readonly #options: CloudGardenOptions
  readonly #openCommands: OpenLightCommands

  constructor(client: GardenCloud, createRequestId: () => string, options: CloudGardenOptions = {}) {
    this.#client = client
    this.#createRequestId = createRequestId
    this.#options = options
    this.#openCommands = new OpenLightCommands(options.commandJournal, options.now ?? steadyNow)
    this.commandReceipts = this.#openCommands.receipts
    this.lightWrites = this.#openCommands.writes
    // Without a contract revision this stays undefined, even if the client has strip effects.
    if (options.lightContractRevision !== undefined) this.stripEffects = client.stripEffects
    this.stripSceneQueries = createStripSceneQueries(client.light, createRequestId)
    if (client.controllers) this.multiChannel = createCloudMultiChannelPort(client, createRequestId)
  }

  /** Calls back when the session ends or goes over to another user, unless a step taken here did that. */
  onSessionInvalidated(callback: () => void): () => void {
    // Clients other than ours know more events.
    return this.#client.auth.onAuthStateChange((event: string, session) => {
      const userId = session?.user.id ?? null
      // Must be worked out before the next line overwrites the stored id. With 'a' stored,
      // SIGNED_IN for 'b' counts as a change of user; with null stored, the same event is a first
      // sign-in and invalidates nothing.
      const isOther = this.sessionUserId !== null && this.sessionUserId !== userId
      if (isOneOf(event, ['SIGNED_IN', 'INITIAL_SESSION'])) this.sessionUserId = userId
      const isOver = event === 'SIGNED_OUT' || (event === 'SIGNED_IN' && isOther)
      if (!isOver) return
      // The choice and the recovery proof belong to the old session, so they go even when a step
      // taken here caused the event; only the callback is held back then.
      this.selected = null
      this.recoveryAccount = null
      if (this.ownAuth === 0) callback()
    })
  }

  async load(signal: AbortSignal): Promise<WorkspaceSnapshot> {
    const client = this.#client
    const user = await whileWanted(signal, client.auth.getUser())
    this.sessionUserId = user?.id ?? null
    // Being signed out is a normal result with an empty workspace, not an error, and neither
    // profile nor yards are asked for.
    if (!user) {
      this.selected = null
      return { account: null, yards: [], activeYardId: null }
    }

    const [profile, cloudYards] = await whileWanted(
      signal,
      Promise.all([client.profile.get(), client.yards.list()]),
    )
    const reader = {
      client,
      createRequestId: this.#createRequestId,
      multiChannel: this.multiChannel,
      lightContractRevision: this.#options.lightContractRevision,
    }
    const yards: WorkspaceYard[] = []
    // Yards are read one after another in the cloud's order, which also decides the fallback
    // below.
    for (const yard of cloudYards) yards.push(await new YardReading(reader, yard, signal).read())

    // A choice counts only for the account that made it. If 'a' chose yard 2 and 'b' is now signed
    // in, the chosen id is null and the first yard becomes active; the same happens when the
    // chosen yard is no longer listed. With no yards at all, the active id is null.
    const chosenId = this.selected?.accountId === user.id ? this.selected.yardId : null
    const activeYard = yards.find(({ id }) => id === chosenId) ?? yards[0]
    return {
      account: {
        id: user.id,
        email: profile.email ?? user.email ?? '',
        name: profile.displayName ?? '',
      },
      yards,
      activeYardId: activeYard?.id ?? null,
    }
  }

  async auth(request: WorkspaceAuthRequest, signal: AbortSignal): Promise<RegistrationResult | undefined> {
    demandWanted(signal)
    // A count rather than a flag, because steps can overlap: with two running it goes 2, 1, 0, and
    // the first to finish doesn't let session callbacks through while the other is still counted.
    // The `finally` below keeps a failed step from muting them for good.
    this.ownAuth += 1
    try {
      return await whileWanted(signal, this.#takeSignInStep(request, signal))
    } finally {
      this.ownAuth -= 1
    }
  }

  /**
   * Recovering a password spans several calls: 'forgot' or 'sendOtp' requests the mail, 'verify'
   * with purpose 'recovery' stores the user's id, and 'reset' accepts a new password only for that
   * id. State is changed after the client call has succeeded, so a failed call leaves it as it
   * was.
   */
  async #takeSignInStep(
    request: WorkspaceAuthRequest,
    signal: AbortSignal,
  ): Promise<RegistrationResult | undefined> {
    const { auth } = this.#client
    switch (request.operation) {
      case 'login':
        await auth.signInWithPassword({ email: request.email, password: request.password })
        this.recoveryAccount = null
        return
      case 'register':
        return this.#register(request, signal)
      case 'sendOtp':
        if (request.purpose === 'signup') await auth.resendSignupEmail(request.email)
        else if (request.purpose === 'recovery') await auth.requestPasswordReset(request.email)
        else await auth.sendEmailOtp(request.email, { createUser: false })
        return
      case 'forgot':
        await auth.requestPasswordReset(request.email)
        return
      case 'verify': {
        const { email, code, purpose = 'email' } = request
        const { user } = await auth.verifyEmailOtp(email, code, purpose)
        // A code verified for another purpose proves no recovery and also drops an earlier proof.
        this.recoveryAccount = purpose === 'recovery' ? user.id : null
        return
      }
      case 'reset': {
        demand(validNewPassword(request.password), 'password_invalid')
        const user = await whileWanted(signal, auth.getUser())
        // The current user is fetched afresh and must be the one who proved the recovery. Without
        // a proof the stored id is null, which no user's id equals.
        demand(user && user.id === this.recoveryAccount, 'recovery_required')
        await auth.updatePassword(request.password)
        // The proof is used up; another reset needs a new code.
        this.recoveryAccount = null
        return
      }
      case 'logout':
        await auth.signOut()
        this.selected = null
        this.recoveryAccount = null
    }
  }

  async #register(
    {
      email,
      password,
      displayName,
      emailRedirectTo,
    }: Extract<WorkspaceAuthRequest, { operation: 'register' }>,
    signal: AbortSignal,
  ): Promise<RegistrationResult> {
    demand(validNewPassword(password), 'password_invalid')
    const { auth } = this.#client
    const { session, emailConfirmationRequired } = await whileWanted(
      signal,
      auth.signUpWithEmail({ email, password, displayName, emailRedirectTo }),
    )
    // A session means that the user is signed in at once. Without one, the client must say that
    // the address awaits confirmation; if it says neither, the result is an error rather than a
    // guess.
    if (session) {
      this.recoveryAccount = null
      return { registration: 'signed-in' }
    }
    demand(emailConfirmationRequired, 'registration_result_missing')
    return { registration: 'confirmation-required' }
  }

  async mutate(mutation: WorkspaceMutation, requestId: string, signal: AbortSignal): Promise<void> {
    demandWanted(signal)
    const user = await whileWanted(signal, this.#client.auth.getUser())
    demand(user, 'unauthenticated')
    await applyMutation(mutation, {
      client: this.#client,
      userId: user.id,
      requestId,
      createRequestId: this.#createRequestId,
      signal,
      lightContractRevision: this.#options.lightContractRevision,
      // The account is stored with the yard so that `load` can ignore the choice for anyone else.
      selectYard: (yardId) => {
        this.selected = { accountId: user.id, yardId }
      },
    })
    // An abort during the mutation makes the call fail here, although the change may already have
    // been made.
    demandWanted(signal)
  }

  /** How far the yard's location has reached the device. */
  async installation(yardId: string, deviceId: string, signal: AbortSignal): Promise<YardLocationSync> {
    const settings = offered(this.#client.devices.settings)
    const request = { yardId, deviceId, requestId: this.#createRequestId() }
    return whileWanted(signal, settings.getYardLocationSync(request))
  }

  async previewRemoval(yardId: string, deviceId: string, signal: AbortSignal): Promise<DeviceRemovalPreview> {
    const removal = offered(this.#client.devices.removal)
    return whileWanted(signal, removal.preview({ yardId, deviceId, requestId: this.#createRequestId() }))
  }

  async executeScene(request: SceneRequest, signal: AbortSignal): Promise<CloudSceneRun> {
    demandWanted(signal)
    const scenes = offered(this.#client.appScenes)
    await this.#enterYard(request, signal)
    return whileWanted(signal, scenes.execute(request))
  }

  /**
   * Only looks up a run, so unlike `executeScene` it doesn't enter the yard first.
   */
  async sceneStatus(request: SceneStatusRequest, signal: AbortSignal): Promise<CloudSceneRun | null> {
    demandWanted(signal)
    return whileWanted(signal, offered(this.#client.appScenes).status(request))
  }

  async controlGroup(
    request: LightGroupRequest & { intent: LightGroupIntent },
    signal: AbortSignal,
  ): Promise<CloudLightGroupRun> {
    demandWanted(signal)
    const groups = offered(this.#client.lightGroups)
    await this.#enterYard(request, signal)
    return whileWanted(signal, groups.control(request))
  }

  async groupStatus(
    request: LightGroupStatusRequest,
    signal: AbortSignal,
  ): Promise<CloudLightGroupRun | null> {
    demandWanted(signal)
    return whileWanted(signal, offered(this.#client.lightGroups).status(request))
  }

  async command(
    request: LightCommandRequest,
    signal: AbortSignal,
    onProgress: (progress: LightCommandProgress) => void,
  ): Promise<void> {
    demandWanted(signal)
    demandLightOperation(request.intent)
    await this.#enterYard(request, signal)
    const { yardId, deviceId, requestId } = request
    const { lightContractRevision: contractRevision, wait } = this.#options
    const send = (report: typeof onProgress) =>
      executeCloudLight(this.#client.light, request, signal, report, this.#createRequestId, {
        contractRevision,
        wait,
      })
    // Without a contract revision, the command runs with no receipt and progress goes straight to
    // the caller.
    if (contractRevision === undefined) return send(onProgress)

    const userId = this.sessionUserId
    demand(userId, 'unauthenticated')
    const key = lightReceiptKey(userId, yardId, deviceId)
    return this.#openCommands.run(key, requestId, signal, (onAccepted) =>
      send((progress) => {
        // The execution id is passed to the open command before the caller hears of the progress,
        // so an error thrown by the caller's callback can't keep it from being noted.
        if (progress.commandExecutionId !== undefined) onAccepted(progress.commandExecutionId)
        onProgress(progress)
      }),
    )
  }

  /**
   * What became of the light's last command is open, unless this is null. It holds up the next one for some seconds,
   * which then takes its place.
   */
  pendingLightCommand(yardId: string, deviceId: string): LightCommandReceipt | null {
    const key = this.#receiptKey(yardId, deviceId)
    return key === null ? null : this.#openCommands.find(key)
  }

  /** Asks the cloud how the light's open command ended; once that is known, it holds up nothing. */
  async queryLightCommand(yardId: string, deviceId: string): Promise<LightCommandOutcome> {
    const key = this.#receiptKey(yardId, deviceId)
    const receipt = this.pendingLightCommand(yardId, deviceId)
    if (key === null || !receipt) throw new GardenError('not_found')
    // While the receipt is still pending, the question is refused instead of being put to the
    // cloud.
    demand(this.commandReceipts.get(key)?.state !== 'pending', 'command_in_progress')

    const { requestId, commandExecutionId } = receipt
    // The cloud is asked by execution id, so without one there is nothing to ask. The receipt
    // stays open.
    if (commandExecutionId === null) return { requestId, state: 'ambiguous', message: unacceptedMessage }
    const answer = await this.#client.light.getCommandStatus({
      commandExecutionId,
      requestId: this.#createRequestId(),
    })
    // The key is built again because the session may have passed to another user during the wait;
    // an answer for the earlier user's light must not be reported or settle anything.
    const isAboutIt =
      answer.commandExecutionId === commandExecutionId && key === this.#receiptKey(yardId, deviceId)
    demand(isAboutIt, 'command_ambiguous')

    const state = outcomes[answer.status]
    // Suppose two questions about command e1 run at once. The first answer settles it and command
    // e2 starts; when the second answer arrives, the open id is e2, so e2's receipt is left alone.
    const isOver = state === 'executed' || state === 'failed'
    // Another question may have freed the light before, and the next command may be on its way.
    const isStillOpen = this.#openCommands.find(key)?.commandExecutionId === commandExecutionId
    if (isOver && isStillOpen) this.#openCommands.settle(key)
    return { requestId, commandExecutionId, state }
  }

  /**
   * Null when receipts are off or no user has been seen; callers then find no open command.
   */
  #receiptKey(yardId: string, deviceId: string): string | null {
    const hasReceipts = this.#options.lightContractRevision !== undefined
    return hasReceipts && this.sessionUserId !== null
      ? lightReceiptKey(this.sessionUserId, yardId, deviceId)
      : null
  }

  /** Guests only look. */
  #enterYard({ yardId }: { yardId: string }, signal: AbortSignal) {
    return enterYard({ client: this.#client, signal }, yardId, 'user')
  }
}

/**
 * Tells the user that it is unknown whether the request was accepted and that it must not be sent
 * again.
 */
const unacceptedMessage = '原请求受理结果未知，不能重新发送；需服务端查询该 requestId。'

/**
 * A cancelled command counts as failed and thus frees the light. The `Record` type makes a newly
 * added status a type error until it is mapped here.
 */
const outcomes: Record<LightCommandStatus['status'], LightCommandOutcome['state']> = {
  succeeded: 'executed',
  failed: 'failed',
  cancelled: 'failed',
  ambiguous: 'ambiguous',
  pending: 'pending',
}
