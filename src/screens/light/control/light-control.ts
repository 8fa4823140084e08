// Everything that one light's screen does with its light. The screen opens it, tells when it comes to the front, and
// closes it.

import { tx } from '../../../i18n'
import type { KeyValueStorage } from '../../../platform/key-value'
import { type HsvColor, type RgbColor, rgbToHsv } from '../../light-controls/colors'
import type { LightControlMode } from '../../light-controls/control-modes'
import { onTakenCommand } from '../../light-controls/taken-commands'
import type { LightAutoConnectOptions } from '../auto-connect'
import { PhoneMusicSession } from '../music/phone-music-session'
import { createLightActions } from './light-actions'
import { createLightConnection } from './light-connection'
import { createLightDesk, type LightDeskDependencies, type LightDeskState } from './light-desk'
import { createLightReports } from './light-reports'
import { createMusicControl, type OpenPhoneMusic } from './music-control'
import { createSegmentPainting } from './segment-painting'
import { takenLook } from './taken-looks'

export type LightControlDependencies = LightDeskDependencies & {
  openPhoneMusic?: OpenPhoneMusic
  storage?: KeyValueStorage
  autoConnect?: LightAutoConnectOptions
}

export type LightControl = ReturnType<typeof createLightControl>

export function createLightControl({
  openPhoneMusic = (sink) => new PhoneMusicSession({ sink }),
  storage,
  autoConnect,
  ...dependencies
}: LightControlDependencies) {
  const desk = createLightDesk(dependencies)
  const reports = createLightReports(desk, considerNews)
  const connection = createLightConnection(desk, reports, autoConnect)
  const actions = createLightActions(desk)
  const segments = createSegmentPainting(desk, storage)
  const music = createMusicControl(desk, openPhoneMusic, afterCloudMusic)
  const { get, set } = desk
  desk.onConfirmed(reports.takeObservation)
  // The first picture already shows what is known.
  reports.takeNewest()

  /** The light, the way to it or the user's role may have changed. */
  function follow() {
    const { observation, askedPower } = get().light
    desk.refresh()
    const { light } = get()
    if (light.askedPower === false && askedPower !== false) actions.giveWay()
    if (desk.takeDoubt()) void connection.readForAWhile()
    // A session that is only beginning knows nothing of the light yet.
    reports.follow(light.session?.snapshot ? light.session : null)
    if (light.observation !== observation) reports.takeStored()
    considerNews()
  }

  function considerNews() {
    connection.consider()
    segments.followStrip()
    music.follow()
  }

  /** Over this way the light doesn't tell that it plays to music: without a word nothing would answer the tap. */
  async function afterCloudMusic(hasStarted: boolean) {
    reports.forgetShownEffect()
    if (hasStarted) {
      desk.forgetColor()
      desk.notify(tx('light.musicRunning'))
    }
    await connection.afterCloudShow()
  }

  const isWhole = () => get().scope === 'whole'

  async function pickColor(color: RgbColor) {
    set({ color, hsv: rgbToHsv(color) })
    await (isWhole() ? actions.pickWholeColor(color) : segments.pickSegmentColor(color))
  }

  return {
    ...actions,
    lightId: dependencies.lightId,
    store: desk.store,
    segments,
    music,
    pickColor,

    /** Gives the function that ends it. */
    open(): () => void {
      const sources = [dependencies.hub, dependencies.sessions, dependencies.garden]
      const unsubscribe = [
        ...sources.map((source) => source.subscribe(follow)),
        desk.store.subscribe((now, before) => now.cloudState !== before.cloudState && music.follow()),
        dependencies.hub.getState().needLink(dependencies.lightId),
        onTakenCommand((lightId, command) => {
          const taken = lightId === dependencies.lightId && takenLook(command)
          if (taken) reports.takeLook(taken)
        }),
      ]
      follow()
      return () => {
        for (const end of unsubscribe) end()
        actions.stop()
        void music.leave()
        reports.stop()
      }
    },
    /** The screen has come to the front. Gives the function for when it leaves it. */
    focus(): () => void {
      music.readConfig()
      connection.focus()
      return connection.blur
    },
    askCloudAgain: connection.askCloudAgain,
    connect: () => void connection.connectLight('manual'),
    hold: (isHeld: boolean) => set({ isHeld }),

    chooseTab(tab: LightControlMode) {
      if (get().tab === 'music' && tab !== 'music') void music.leave()
      set({ tab })
    },
    chooseScope: (scope: LightDeskState['scope']) => set({ scope }),
    chooseColorMode: (colorMode: LightDeskState['colorMode']) => set({ colorMode }),

    releaseWheel: (hsv: HsvColor) => pickColor(actions.moveWheel(hsv)),
    pickColorNumbers: (color: RgbColor) => (isWhole() ? actions.pickWholeNumbers(color) : pickColor(color)),
    async pickQuickColor(color: RgbColor) {
      set({ scope: 'whole' })
      await pickColor(color)
    },
    async releaseEmitter(id: 'white' | 'yellow', percent: number) {
      actions.moveEmitter(id, percent)
      if (isWhole()) await actions.applyWholeEmitters(segments.notePaintedStrip)
      else await segments.applySegmentEmitters()
    },
  }
}
