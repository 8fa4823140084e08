// Light that follows music. The light hears it by itself, or the phone listens for it and keeps telling what it hears:
// then the phone must stop when the user goes, and the light with it.

import { createStore } from 'zustand/vanilla'
import type { LightControlState } from '../../../cloud'
import type { LightStripSessionController } from '../../../device-control'
import { type MessageKey, tx } from '../../../i18n'
import type { PhoneMusicSession, PhoneMusicSessionSnapshot } from '../music/phone-music-session'
import {
  type LightMusicCommand,
  type LightMusicConfig,
  musicCommandParameters,
  musicConfigForDevice,
  newsOfMusic,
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
}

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
  }))
  const { getState: get, setState: set } = store
  let phone: PhoneMusic | null = null
  let unfollowPhone = () => {}
  /** With what the light is just starting. */
  let starting: LightMusicConfig | undefined
  /** A stop makes a start under way pointless. */
  let turn = 0
  let lastStart = 0
  /** Over Bluetooth the light tells by itself what it plays. */
  let playsFarAway = false
  let lastCloudState = desk.get().cloudState
  /** The light may wait for the phone already. */
  let isPhoneStarting = false
  /** There is one microphone: whoever gets it before the last one has let go of it would lose it again. */
  let phoneStop: Promise<void> = Promise.resolve()

  const isListening = () =>
    phone?.snapshot.state === 'streaming' || phone?.snapshot.state === 'requestingPermission'

  /** Also while a call has taken the microphone away. */
  function awaitsPhone(): boolean {
    const music = desk.get().light.session?.snapshot?.musicState
    return music?.active === true && music.config.inputSource === 'phone'
  }

  const needsPhone = () => isPhoneStarting || awaitsPhone()

  function forgetStart() {
    isPhoneStarting = false
    starting = undefined
  }

  function nextTurn(): number {
    forgetStart()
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
      if (latestAnalysis && latestAnalysis.volume >= (loudest?.volume ?? 0)) loudest = latestAnalysis
      const isSeen = state !== get().phone?.state || Date.now() - shownAt >= soundPictureMs
      if (!isSeen) return
      shownAt = Date.now()
      set({ phone: { ...snapshot, latestAnalysis: latestAnalysis && loudest } })
      loudest = null
    })
    return opened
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
    const isActive = isReady ? music?.active === true : playsFarAway
    const heardBy = (music?.active && music.config.inputSource) || 'device'
    if (isActive !== get().isActive || heardBy !== get().heardBy) set({ isActive, heardBy })
    if (music?.active) learnConfig(music.config)

    if (!canControl) void dropPhone((dropped) => dropped.dispose())
    else if (!isReady) void dropPhone((dropped) => dropped.handleDisconnected())
    else if (isListening() && !awaitsPhone()) {
      // The light plays something else now: nobody needs to listen. One that is off would come back with this music.
      if (session?.snapshot?.basicState.power) void dropPhone((dropped) => dropped.handleDisconnected())
      else stopMusic().catch(() => {})
    }
  }

  function followFromAfar() {
    const { cloudState, isColored, selection } = desk.get()
    if (cloudState !== lastCloudState) playsFarAway = tellsMusic(cloudState)
    lastCloudState = cloudState
    if (isColored || selection.sceneId !== null || !isShownOn(desk.get())) playsFarAway = false
  }

  function learnConfig(config: LightMusicConfig) {
    // While the light picks the colours, it knows nothing of the user's own.
    const { color, colors, ...others } = config
    const news = newsOfMusic(lightId, config.colorMode === 'manual' ? config : others, starting)
    if (Object.keys(news).length > 0) changeConfig(news)
  }

  function changeConfig(change: Partial<LightMusicConfig>) {
    // The page with all settings may have changed others.
    const config = { ...musicConfigForDevice(lightId), ...change }
    saveMusicConfig(lightId, config)
    set({ config })
  }

  async function configure(parameters: LightMusicCommand) {
    const { status, route } = await send(undefined, 'light.music.configure', parameters)
    if (route === 'cloud') void followCloudMusic(status === 'confirmed' && parameters.enabled)
    return status
  }

  async function followCloudMusic(hasStarted: boolean) {
    const reading = afterCloudMusic(hasStarted)
    playsFarAway = hasStarted
    follow()
    await reading
    // What the cloud tells of the light lags behind.
    playsFarAway = hasStarted
    follow()
  }

  async function startMusic() {
    const { light, can, capabilities } = desk.get()
    const { config } = get()
    const isFromPhone = light.isReady && config.inputSource === 'phone'
    if (!can.music || (isFromPhone && !capabilities?.phoneMusicInput)) return

    const started = nextTurn()
    lastStart = started
    isPhoneStarting = isFromPhone
    starting = config
    try {
      const parameters = musicCommandParameters(config, true)
      const status = await configure({
        ...parameters,
        ...(!light.isReady && { source: 'controller-microphone' }),
      })
      await phoneStop
      const session = hub.getState().getLightSession(lightId)
      const isHeard = status === 'confirmed' && isFromPhone
      if (isHeard && session && started === turn) await listen(session, started)
    } finally {
      if (started === turn) forgetStart()
    }
  }

  async function listen(session: LightStripSessionController, started: number) {
    const { config } = get()
    const opened = openPhone(session)
    await opened.start(config.sensitivity)
    const { state, errorMessage } = opened.snapshot
    if (started !== turn || state === 'streaming') return
    set({ phone: opened.snapshot.permanentlyDenied ? opened.snapshot : null })
    await configure(musicCommandParameters(config, false)).catch(() => {})
    const error = new Error(state === 'permissionDenied' ? 'permission_denied' : (errorMessage ?? ''))
    const title: MessageKey = 'light.phoneMicNotStarted'
    desk.reportError(error, { title: tx(title), fallbackMessage: tx('light.checkMicPermission') })
  }

  async function stopMusic() {
    const stopped = nextTurn()
    if (phone) phoneStop = phone.stop()
    await phoneStop
    // The user wants music again.
    if (lastStart > stopped) return
    set({ phone: null })
    await configure(musicCommandParameters(get().config, false))
  }

  return {
    store,
    follow,
    changeConfig(change: Partial<LightMusicConfig>) {
      changeConfig(change)
      if (change.sensitivity !== undefined) phone?.setSensitivity(change.sensitivity)
    },
    /** Another screen may have changed it. */
    readConfig: () => set({ config: musicConfigForDevice(lightId) }),
    startMusic: () => attempt('light.musicStartFailed', startMusic),
    stopMusic: () => attempt('light.musicStopFailed', stopMusic),
    openSettings: () => void phone?.openSettings().catch((error) => desk.reportError(error)),

    /** The user turns to something else. What the light plays by itself goes on. */
    leaveTab() {
      if (needsPhone()) stopMusic().catch(() => {})
    },
    async close() {
      const wasNeeded = needsPhone()
      await dropPhone((dropped) => dropped.handlePageLeft())
      if (!wasNeeded) return
      const config = { ...get().config, inputSource: 'phone' } as const
      await hub
        .getState()
        .execute({ deviceId: lightId }, 'light.music.configure', musicCommandParameters(config, false))
        .catch(() => {})
    },
  }
}

function tellsMusic(cloudState: LightControlState | null): boolean {
  const { active, fingerprint } = cloudState?.presetReport ?? {}
  return active === true && fingerprint?.includes('"effect":"Music"') === true
}
