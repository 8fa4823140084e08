// Light that follows music. The light hears it by itself, or the phone listens for it and keeps telling what it hears:
// then the phone must stop when the user goes, and the light with it.

import { createStore } from 'zustand/vanilla'
import type { LightControlState } from '../../../cloud'
import type { LightStripSessionController } from '../../../device-control'
import { stripMusicEffects } from '../../../domain'
import { type MessageKey, tx } from '../../../i18n'
import { steadyNow } from '../../../platform/clock'
import { demandConfirmed } from '../../../state/receipt-failure'
import type { PhoneMusicSession, PhoneMusicSessionSnapshot } from '../music/phone-music-session'
import {
  askForMusic,
  forgetPlayedMusic,
  type LightMusicCommand,
  type LightMusicConfig,
  musicCommandParameters,
  musicConfigForDevice,
  newsOfMusic,
  returnToPlayedMusic,
  saveMusicConfig,
} from '../music-config'
import type { LightDesk } from './light-desk'
import { isShownOn } from './shown-effect'

/** The phone's microphone, at work for one light. */
export type PhoneMusic = Pick<
  PhoneMusicSession,
  | 'snapshot'
  | 'subscribe'
  | 'setSensitivity'
  | 'start'
  | 'stop'
  | 'handlePageLeft'
  | 'handleDisconnected'
  | 'openSettings'
  | 'dispose'
>

export type OpenPhoneMusic = (sink: Pick<LightStripSessionController, 'pushMusicFeatures'>) => PhoneMusic

export type MusicState = {
  config: LightMusicConfig
  /** The light plays music. */
  isActive: boolean
  /** Whose microphone that music follows. */
  heardBy: LightMusicConfig['inputSource']
  /** Null while the phone has nothing to do with it. */
  phone: PhoneMusicSessionSnapshot | null
  /** Why music from the phone has ended without its user: the app was left, or something else took the sound away. */
  ending: 'hidden' | 'interrupted' | null
  /** What the user has asked for last, until it's known what became of that. */
  underWay: 'start' | 'stop' | null
}

type Session = LightStripSessionController | null

/** What each light showed before it followed this phone, and the link over which it did: a page may close before it ends. */
const followers = new Map<string, { session: Session; before: NonNullable<Session>['snapshot'] }>()

/** Sound comes in fifty pieces a second. The screen shows the loudest of a few, and has time for other things. */
const soundPictureMs = 80

export function createMusicControl(
  desk: LightDesk,
  openPhoneMusic: OpenPhoneMusic,
  afterCloudMusic: (hasStarted: boolean) => Promise<void>,
) {
  const { lightId, hub, send, attempt } = desk
  const store = createStore<MusicState>(() => ({
    config: musicConfigForDevice(lightId),
    isActive: false,
    heardBy: 'device',
    phone: null,
    ending: null,
    underWay: null,
  }))
  const { getState: get, setState: set } = store
  let phone: PhoneMusic | null = null
  let unfollowPhone = () => {}
  /** A stop makes a start under way pointless. */
  let turn = 0
  let lastStart = 0
  let startUnderWay: Promise<void> = Promise.resolve()
  let lastAsked: Promise<void> | null = null
  /** In which the phone came to listen. */
  let listeningTurn: number | null = null
  /** Over Bluetooth the light tells by itself what it plays. One that is off goes on with it later. */
  let hasFarMusic = false
  const playsFarAway = () => hasFarMusic && isShownOn(desk.get())
  let lastCloudState = desk.get().cloudState
  /** What the cloud tells of the light lags behind a command. */
  let staleReadings = 0
  /** Which of the two is being asked to play: first the microphone, then the light. */
  let phoneStart: 'microphone' | 'light' | null = null
  /** It was told that the phone has gone. */
  let releasedSession: Session = null
  /** There is one microphone: whoever gets it before the last one has let go of it would lose it again. */
  let phoneStop: Promise<void> = Promise.resolve()

  const isListening = () =>
    phone?.snapshot.state === 'streaming' || phone?.snapshot.state === 'requestingPermission'

  /** Also while a call has taken the microphone away. */
  function awaitsPhone(): boolean {
    const music = desk.get().light.session?.snapshot?.musicState
    return music?.active === true && music.config.inputSource === 'phone'
  }

  /** It would wait for sound that never comes. */
  function isForsaken(session: Session): boolean {
    const follower = followers.get(lightId)
    const isLinkNew = follower !== undefined && follower.session !== session
    // One that was switched off meanwhile would come back with the phone's music.
    const isDark = follower !== undefined && session?.snapshot?.basicState.power === false
    return (get().ending !== null || isLinkNew) && (awaitsPhone() || isDark) && session !== releasedSession
  }

  const needsPhone = () => phoneStart === 'light' || awaitsPhone()

  function nextTurn(): number {
    phoneStart = null
    turn += 1
    return turn
  }

  function openPhone(session: LightStripSessionController): PhoneMusic {
    if (phone) return phone
    const opened = openPhoneMusic(session)
    phone = opened
    let shownAt = 0
    let loudest: PhoneMusicSessionSnapshot['latestAnalysis'] = null
    unfollowPhone = opened.subscribe((snapshot) => {
      if (phone !== opened) return
      const { state, latestAnalysis } = snapshot
      if (turn === listeningTurn && (state === 'idle' || state === 'error')) {
        return endWithoutUser(state === 'idle' ? 'hidden' : 'interrupted')
      }
      if (latestAnalysis && latestAnalysis.volume >= (loudest?.volume ?? 0)) loudest = latestAnalysis
      const isSeen = state !== get().phone?.state || steadyNow() - shownAt >= soundPictureMs
      if (!isSeen) return
      shownAt = steadyNow()
      set({ phone: { ...snapshot, latestAnalysis: latestAnalysis && loudest } })
      loudest = null
    })
    return opened
  }

  function endWithoutUser(ending: MusicState['ending']) {
    // A start under way has nobody to listen for it any more.
    nextTurn()
    set({ ending, phone: null })
    follow()
  }

  async function dropPhone(end: (dropped: PhoneMusic) => Promise<void>) {
    nextTurn()
    if (!phone) return
    const dropped = phone
    phone = null
    unfollowPhone()
    set({ phone: null })
    phoneStop = end(dropped)
    await phoneStop
  }

  function follow() {
    const { isReady, canControl, session } = desk.get().light
    const music = isReady ? session?.snapshot?.musicState : null
    followFromAfar()
    const isActive = isReady ? music?.active === true : playsFarAway()
    const heardBy = (music?.active && music.config.inputSource) || 'device'
    if (get().isActive && !isActive) forgetPlayedMusic(lightId)
    if (isActive !== get().isActive || heardBy !== get().heardBy) set({ isActive, heardBy })
    // What is about to be replaced is no news.
    if (music?.active && phoneStart !== 'microphone') learnConfig(music.config)

    if (!canControl) void dropPhone((dropped) => dropped.dispose())
    else if (!isReady) {
      if (turn === listeningTurn) set({ ending: 'interrupted' })
      void dropPhone((dropped) => dropped.handleDisconnected())
    } else if (isForsaken(session)) {
      releasedSession = session
      void leavePhone(true)
    } else if (isListening() && !phoneStart && !awaitsPhone()) {
      // The light plays something else now: nobody needs to listen. One that is off would come back with this music.
      if (session?.snapshot?.basicState.power) void dropPhone((dropped) => dropped.handleDisconnected())
      else stopMusic().catch(() => {})
    }
  }

  function followFromAfar() {
    const { cloudState, isColored, selection } = desk.get()
    if (cloudState !== lastCloudState && staleReadings === 0) {
      const told = toldMusic(cloudState)
      hasFarMusic = told !== null
      if (told) learnNews(told)
    }
    lastCloudState = cloudState
    if (isColored || selection.sceneId !== null) hasFarMusic = false
  }

  function learnConfig(config: LightMusicConfig) {
    // While the light picks the colours, it knows nothing of the user's own.
    const { color, colors, ...others } = config
    learnNews(config.colorMode === 'manual' ? config : others)
  }

  function learnNews(told: Partial<LightMusicConfig>) {
    const news = newsOfMusic(lightId, told)
    if (Object.keys(news).length > 0) changeConfig(news)
  }

  function changeConfig(change: Partial<LightMusicConfig>) {
    // The page with all settings may have changed others.
    const config = { ...musicConfigForDevice(lightId), ...change }
    saveMusicConfig(lightId, config)
    set({ config })
  }

  async function configure(parameters: LightMusicCommand) {
    const receipt = await send(undefined, 'light.music.configure', parameters)
    const { status, route } = receipt
    if (route === 'cloud') {
      void followCloudMusic(parameters.enabled && (status === 'confirmed' || playsFarAway()))
    }
    return receipt
  }

  const play = (config: LightMusicConfig, inputSource: LightMusicConfig['inputSource']) =>
    askForMusic(lightId, { ...config, inputSource }, configure)

  async function followCloudMusic(isPlaying: boolean) {
    staleReadings += 1
    const reading = afterCloudMusic(isPlaying && !playsFarAway())
    hasFarMusic = isPlaying
    follow()
    await reading
    staleReadings -= 1
  }

  /** The light gets what is changed while it plays. A newer change takes the place of those that still wait. */
  const playChange = (config: LightMusicConfig) =>
    attempt('light.music.failed', async () => {
      await startUnderWay
      if (!get().isActive || !isShownOn(desk.get()) || config !== get().config) return
      try {
        const receipt = await play(config, get().heardBy)
        if (receipt.status !== 'accepted') demandConfirmed(receipt, tx('light.music.unconfirmed'))
      } catch (error) {
        if (config === get().config) set({ config: returnToPlayedMusic(lightId) })
        throw error
      }
    })

  async function startMusic() {
    const { light, can, capabilities } = desk.get()
    const inputSource = light.isReady ? get().config.inputSource : 'device'
    if (!can.music || (inputSource === 'phone' && !capabilities?.phoneMusicInput)) return

    const started = nextTurn()
    lastStart = started
    releasedSession = null
    set({ ending: null })
    if (inputSource === 'device') await play(get().config, inputSource)
    else if (await listen(started)) await playWhatPhoneHears(started)
  }

  /** Before the light is touched: it goes on as it is if the phone may not listen. */
  async function listen(started: number): Promise<boolean> {
    phoneStart = 'microphone'
    await phoneStop
    const session = hub.getState().getLightSession(lightId)
    if (!session || started !== turn) return false
    const opened = openPhone(session)
    await opened.start(get().config.sensitivity)
    if (started !== turn) return false
    const { state, errorMessage, permanentlyDenied } = opened.snapshot
    if (state === 'streaming') return true

    phoneStart = null
    set({ phone: permanentlyDenied ? opened.snapshot : null })
    // It waits for a phone that has gone.
    if (awaitsPhone()) configure(musicCommandParameters(get().config, false)).catch(() => {})
    if (state === 'idle') endWithoutUser('hidden')
    else {
      const error = new Error(state === 'permissionDenied' ? 'permission_denied' : (errorMessage ?? ''))
      const title: MessageKey = 'light.phoneMicNotStarted'
      const advice = state === 'permissionDenied' ? 'light.checkMicPermission' : 'light.micInUse'
      desk.reportError(error, { title: tx(title), fallbackMessage: tx(advice) })
    }
    return false
  }

  async function playWhatPhoneHears(started: number) {
    const { session } = desk.get().light
    listeningTurn = started
    // The effect that it comes back on with is told only to whoever asks.
    if (session?.snapshot?.basicState.power === false) await session.readRecipeState().catch(() => {})
    if (started !== turn) return
    const before = awaitsPhone() ? followers.get(lightId)?.before : session?.snapshot
    followers.set(lightId, { session, before: before ?? null })
    phoneStart = 'light'
    try {
      await play(get().config, 'phone')
    } finally {
      if (started === turn) {
        phoneStart = null
        if (awaitsPhone()) follow()
        else await dropPhone((dropped) => dropped.handlePageLeft())
      }
    }
  }

  async function stopMusic() {
    const stopped = nextTurn()
    if (phone) phoneStop = phone.stop()
    await phoneStop
    // The user wants music again.
    if (lastStart > stopped) return
    set({ phone: null })
    await configure(musicCommandParameters(get().config, false))
    followers.delete(lightId)
  }

  /** Nobody stays to listen. What the light plays by itself goes on. */
  async function leavePhone(wasNeeded = needsPhone()) {
    const silence = dropPhone((dropped) => dropped.handlePageLeft())
    if (wasNeeded) await returnLight(silence).catch(() => {})
  }

  /** The light goes back to what it showed before it followed the phone, unless something else is asked for meanwhile. */
  function returnLight(silence: Promise<void>) {
    const { ask, execute, getLightSession } = hub.getState()
    const target = { deviceId: lightId }
    const before = followers.get(lightId)?.before
    return ask([lightId], { look: true }, async (wish) => {
      await silence
      const session = getLightSession(lightId)
      const isOn = session?.snapshot?.basicState.power === true
      // What a dark light comes back with is told only to whoever asks.
      const isStillMusic = isOn || !session || (await session.readRecipeState().then(awaitsPhone, () => true))
      if (!isStillMusic) return void followers.delete(lightId)
      const wasOn = before?.basicState.power !== false
      const recipe = isOn && before?.recipeState?.recipe
      const playBefore = async () => recipe && wish.isWanted() && session?.applyRecipe(lightId, recipe)
      // In its place at once: in between the light would shine in one colour, perhaps brightly. Darkness keeps it, too.
      const isReplaced = await playBefore().catch(() => false)
      if (isOn && !wasOn) await execute(target, 'light.power.set', { on: false }, 'auto', undefined, wish)
      const off = musicCommandParameters({ ...get().config, inputSource: 'phone' }, false)
      if (!isReplaced) await execute(target, 'light.music.configure', off, 'auto', undefined, wish)
      if (wish.isWanted()) followers.delete(lightId)
    })
  }

  /** Through the cloud it may take seconds. */
  function show(underWay: 'start' | 'stop', title: MessageKey, work: () => Promise<void>): Promise<void> {
    set({ underWay })
    const ended = attempt(title, work).then(() => {
      if (ended === lastAsked) set({ underWay: null })
    })
    lastAsked = ended
    return ended
  }

  return {
    store,
    follow,
    async changeConfig(change: Partial<LightMusicConfig>) {
      changeConfig(change)
      if (change.sensitivity !== undefined) phone?.setSensitivity(change.sensitivity)
      // Another microphone has a button of its own.
      if (change.inputSource === undefined) await playChange(get().config)
    },
    /** Another screen may have changed it. */
    readConfig: () => set({ config: musicConfigForDevice(lightId) }),
    startMusic() {
      startUnderWay = show('start', 'light.musicStartFailed', startMusic)
      return startUnderWay
    },
    stopMusic: () => show('stop', 'light.musicStopFailed', stopMusic),
    openSettings: () => void phone?.openSettings().catch((error) => desk.reportError(error)),
    leave: () => leavePhone(),
  }
}

/** Null while no music plays. */
function toldMusic(cloudState: LightControlState | null): Partial<LightMusicConfig> | null {
  const { active, fingerprint } = cloudState?.presetReport ?? {}
  if (!active || !fingerprint?.includes('"effect":"Music"')) return null
  const effect = stripMusicEffects[Number(/"variant":(\d+)/.exec(fingerprint)?.[1])]
  return effect ? { effect } : {}
}
