// What a light's screen shows of it, and the one road on which its commands leave.
//
// A control answers the finger at once, so two versions are kept: the shown one, and what the light is known to have. A
// failed change goes back to the known one.

import { shallow } from 'zustand/shallow'
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { LightControlState } from '../../../cloud'
import {
  type CloudStripAction,
  type Command,
  type CommandParameters,
  type CommandReceipt,
  currentLightCapabilities,
  type LightBasicState,
  type RoutePreference,
  type StripAction,
} from '../../../device-control'
import {
  type DeviceHub,
  type DeviceRuntimeState,
  isOutdatedWish,
  type Wish,
  type Wished,
} from '../../../device-hub'
import { type MessageKey, tx } from '../../../i18n'
import type { LocalLightCapabilities } from '../../../light-protocol'
import type { Readable } from '../../../state/active-workspace'
import type { ErrorFeedbackOptions } from '../../../state/error-feedback'
import { demandConfirmed, receiptFailure } from '../../../state/receipt-failure'
import { silentStrip } from '../../../state/silent-strip'
import type { ToastOptions } from '../../../state/toast'
import { type HsvColor, hsvToRgb, type RgbColor } from '../../light-controls/colors'
import type { LightControlMode } from '../../light-controls/control-modes'
import { tellTakenCommand } from '../../light-controls/taken-commands'
import type { EmitterLevels } from '../../light-controls/white-emitters'
import type { KeepWatch } from '../../still-here'
import { BrightnessDraftGuard } from '../brightness-draft-guard'
import { type LightEffectSelection, LightEffectSelectionGuard, noEffect } from '../effect-selection-guard'
import { humanError } from './human-error'
import { type LightAbilities, lightAbilities } from './light-abilities'
import { type LightFacts, lightFacts, liveSnapshot } from './light-facts'
import { isTold, type TakenLook, takenLook } from './taken-looks'

export type LightDeskDependencies = {
  lightId: string
  firstTab?: LightControlMode
  hub: Readable<DeviceHub>
  sessions: Readable<Pick<DeviceRuntimeState, 'sessions'>>
  garden: Readable<{ canControl: boolean }>
  notify: (text: string, options?: ToastOptions) => void
  reportError: (error: unknown, options?: ErrorFeedbackOptions) => void
  /** Whether the screen is still open, and whether the user is still in its garden. */
  keepWatch: KeepWatch
  watchGarden: KeepWatch
}

/** A command with its parameters, and the route where it matters: what `send` takes, and whatever passes it on. */
export type LightOrder = {
  [Action in StripAction]: [action: Action, parameters: CommandParameters[Action], route?: RoutePreference]
}[StripAction]

/** How the whole light looks. */
export type LightLook = {
  color: RgbColor
  /** Where the colour lies on the wheel. */
  hsv: HsvColor
  colorMode: 'rgb' | 'cct'
  kelvin: number
  /** Percent. */
  whites: Required<EmitterLevels>
}

export type LightDeskState = LightLook & {
  light: LightFacts
  capabilities: LocalLightCapabilities | null
  cloudState: LightControlState | null
  /** The cloud is still to tell what the light can do. */
  isAskingCloud: boolean
  /** Why the cloud couldn't tell it, in the user's words. */
  cloudFailure: string | null
  can: LightAbilities
  basicState: LightBasicState | null
  /** The light, or the cloud for it, has told how it looks. */
  isLookTold: boolean
  /** The light shows the colour, as far as anybody knows: no white, and none that was only made up here. */
  isColored: boolean
  /** Percent. */
  brightness: number
  /** The light, or somebody for it, has told its brightness. */
  isBrightnessKnown: boolean
  selection: LightEffectSelection
  /** The selection is on its way to the light. */
  isSelecting: boolean
  /** Why the last attempt to connect it failed, in the user's words. */
  unreached: string | null
  /** The user has asked for another attempt. */
  isRetrying: boolean
  /** Over which the last command went. */
  lastRoute: 'ble' | 'cloud' | null
  /** A finger is on the wheel or the strip: the page stands still, and nothing moves under the finger. */
  isHeld: boolean
  tab: LightControlMode
  /** What a colour is for. */
  scope: 'whole' | 'segments'
}

export type LightDesk = ReturnType<typeof createLightDesk>

const coral: HsvColor = { hue: 8, saturation: 0.66, value: 0.87 }

export function createLightDesk(dependencies: LightDeskDependencies) {
  const { lightId, firstTab = 'color', hub, sessions, garden, reportError, watchGarden } = dependencies

  const readFacts = () => lightFacts(hub.getState(), sessions.getState(), garden.getState(), lightId)
  const readCapabilities = (light: LightFacts) =>
    light.device && currentLightCapabilities(light.device, liveSnapshot(light))

  const firstLook: LightLook = {
    color: hsvToRgb(coral),
    hsv: coral,
    colorMode: 'rgb',
    kelvin: 4000,
    whites: { white: 0, yellow: 0 },
  }
  const store: StoreApi<LightDeskState> = createStore(() => {
    const light = readFacts()
    const capabilities = readCapabilities(light)
    return {
      ...firstLook,
      light,
      capabilities,
      cloudState: null,
      isAskingCloud: light.isOnline && !light.isReady,
      cloudFailure: null,
      can: lightAbilities(light, capabilities, null),
      basicState: null,
      isLookTold: false,
      isColored: false,
      brightness: 50,
      isBrightnessKnown: false,
      selection: noEffect,
      isSelecting: false,
      unreached: null,
      isRetrying: false,
      lastRoute: null,
      isHeld: false,
      tab: firstTab,
      scope: 'whole',
    }
  })
  const { getState: get, setState: set } = store

  const choices = new LightEffectSelectionGuard(noEffect)
  const brightnessDrafts = new BrightnessDraftGuard()
  /** `hasColor` once the light has told its colour, or has taken one. */
  let known = { ...firstLook, brightness: 50, hasColor: false }

  let lastSnapshot = liveSnapshot(get().light)

  /** Reads again what the light is and can do. */
  function refresh(): void {
    const before = get()
    const light = readFacts()
    const snapshot = liveSnapshot(light)
    if (shallow(light, before.light) && snapshot === lastSnapshot) return
    lastSnapshot = snapshot
    const capabilities = sameOr(before.capabilities, readCapabilities(light))
    judge({ light, capabilities, cloudState: before.cloudState })
  }

  const setCloudState = (cloudState: LightControlState | null) => judge({ ...get(), cloudState })

  /** What can't be done any more isn't left open either. */
  function judge({
    light,
    capabilities,
    cloudState,
  }: Pick<LightDeskState, 'light' | 'capabilities' | 'cloudState'>) {
    const before = get()
    const can = lightAbilities(light, capabilities, cloudState)
    const isTemperatureNew = can.temperature !== null && before.can.temperature === null
    const view = {
      tab: before.tab,
      scope: before.scope,
      colorMode: isTemperatureNew ? known.colorMode : before.colorMode,
    }
    set({ light, capabilities, cloudState, can, ...possibleView(view, light, can) })
  }

  /** Null for a choice that was overtaken. */
  function publish(selection: LightEffectSelection | null) {
    if (selection) set({ selection, isSelecting: choices.applying })
  }

  function learnBrightness(brightness: number) {
    known = { ...known, brightness }
    set({ brightness: brightnessDrafts.reconcileReported(brightness), isBrightnessKnown: true })
  }

  /** What the light has now. It is shown, unless the user is just choosing something else. */
  function learnLook(look: Partial<LightLook>) {
    const { colorMode = known.colorMode, ...rest } = look
    // Somebody may have turned to the other kind of colour without choosing one yet.
    const shown = colorMode === known.colorMode ? rest : look
    known = { ...known, ...look, hasColor: known.hasColor || look.color !== undefined }
    if (!get().isHeld && !choices.applying) set({ ...shown, isColored: isKnownColored() })
  }

  const isKnownColored = () => known.hasColor && known.colorMode === 'rgb'

  /** The light shows something else than one colour now. */
  function forgetColor() {
    known = { ...known, hasColor: false }
    set({ isColored: false })
  }

  function showKnownLook() {
    const { color, hsv, kelvin, whites } = known
    if (!get().isHeld) set({ color, hsv, kelvin, whites, isColored: isKnownColored() })
  }

  /** Notes what the user has just asked for, and does the work when it's the light's turn. */
  async function ask<Result>(wished: Wished, work: (wish: Wish) => Promise<Result>): Promise<Result> {
    ownWishes += 1
    try {
      return await hub.getState().ask([lightId], wished, work)
    } finally {
      ownWishes -= 1
    }
  }
  let ownWishes = 0

  /**
   * Gives the receipt of a command that took effect or may have. Its observation counts unless another effect was chosen
   * meanwhile. The wish is that of whose work the command is a part, if any.
   */
  async function send(wish: Wish | undefined, ...order: LightOrder): Promise<CommandReceipt> {
    const [action, parameters, route = 'auto'] = order
    if (!get().light.canControl) throw new Error('forbidden')
    const token = choices.currentToken
    const target = { deviceId: lightId }
    const receipt = await hub.getState().execute(target, action, parameters, route, undefined, wish)
    if (receipt.route === 'ble' || receipt.route === 'cloud') set({ lastRoute: receipt.route })
    if (receipt.status === 'confirmed') {
      if (receipt.route === 'cloud') tellTakenCommand(lightId, { action, parameters } as Command<StripAction>)
      if (choices.isCurrent(token)) takeObservation(receipt)
    } else if (receipt.status === 'failed') {
      throw receiptFailure(receipt, tx('light.unconfirmed'))
    } else isUnsure = true
    return receipt
  }

  /** What became of a command wasn't told, or not here: once that is known, the light has to be read again. */
  let isUnsure = false
  let takeObservation: (receipt: CommandReceipt) => void = () => {}

  /**
   * Fails with the text unless the light has confirmed the command, or the cloud goes on seeing to it. False where something
   * newer takes only this step's place: the next ones still count.
   */
  async function sendSurely(wish: Wish, unconfirmed: MessageKey, ...order: LightOrder): Promise<boolean> {
    try {
      const receipt = await send(wish, ...order)
      const [action, parameters] = order
      const look = takenLook({ action, parameters } as Command<CloudStripAction>)
      if (look) passedOn = receipt.status === 'accepted' ? { look, unconfirmed, wish } : null
      if (receipt.status !== 'accepted') demandConfirmed(receipt, tx(unconfirmed))
      return true
    } catch (error) {
      if (!isOutdatedWish(error) || !wish.isWanted()) throw error
      return false
    }
  }

  /** What the cloud has taken for the light. Whether the light does it shows only later. */
  let passedOn: { look: TakenLook; unconfirmed: MessageKey; wish: Wish } | null = null

  /** To be called with what the cloud tells of the light. */
  function judgePassedOn(state: LightControlState) {
    if (!passedOn || readFacts().isBusy) return
    const { look, unconfirmed, wish } = passedOn
    passedOn = null
    const isNewest = wish.isNewest(lightId, 'look') && wish.isNewest(lightId, 'brightness')
    const aboutDevice = get().light.device?.displayName
    if (isNewest && !isTold(look, state)) reportError(null, { message: tx(unconfirmed), aboutDevice })
  }

  /** As it is now, also when nobody looks at the light any more. */
  function readPower(): boolean | null {
    const light = readFacts()
    return liveSnapshot(light)?.basicState.power ?? light.lastPower
  }

  const isCertainlyOn = (wish: Wish) => wish.isAlone(lightId) && readPower() === true

  async function ensureLightPowerOn(wish: Wish, route?: RoutePreference) {
    if (!isCertainlyOn(wish) && wish.isWanted(lightId, 'on'))
      await sendSurely(wish, 'light.unconfirmedPower', 'light.power.set', { on: true }, route)
  }

  /** Whoever switches a light and leaves takes it for done: they hear of a failure anywhere in the garden. */
  async function attempt(title: MessageKey, work: () => Promise<unknown>) {
    const isSameGarden = watchGarden()
    const aboutDevice = get().light.device?.displayName
    try {
      await work()
    } catch (error) {
      if (!isSameGarden()) return
      const silence = silentStrip(error, aboutDevice ?? '')
      reportError(error, silence ?? { title: tx(title), message: humanError(error), aboutDevice })
    }
  }

  return {
    ...dependencies,
    store,
    get,
    set,
    choices,
    brightnessDrafts,
    known: () => known,
    isKnownColored,
    refresh,
    setCloudState,
    publish,
    learnBrightness,
    learnLook,
    forgetColor,
    showKnownLook,
    ask,
    send,
    sendSurely,
    judgePassedOn,
    readPower,
    isCertainlyOn,
    ensureLightPowerOn,
    /** Whether the light has to be read again, now that nothing is on its way to it. */
    takeDoubt(): boolean {
      const { isBusy } = get().light
      // Its group was told something, for instance.
      if (isBusy && ownWishes === 0) isUnsure = true
      const wasUnsure = isUnsure && !isBusy
      if (wasUnsure) isUnsure = false
      return wasUnsure
    },
    attempt,
    onConfirmed(take: typeof takeObservation) {
      takeObservation = take
    },
  }
}

function possibleView(
  { tab, scope, colorMode }: Pick<LightDeskState, 'tab' | 'scope' | 'colorMode'>,
  { isReady }: LightFacts,
  can: LightAbilities,
) {
  const isTabLost =
    (tab === 'music' && !can.music) ||
    (tab === 'doodle' && !can.doodle) ||
    ((tab === 'scenes' || tab === 'diy') && isReady && !can.recipes)
  const onlyWhite = can.temperature !== null && !can.rgb
  return {
    tab: isTabLost ? 'color' : tab,
    scope: can.segmentBrightness ? scope : 'whole',
    colorMode: onlyWhite ? 'cct' : can.temperature ? colorMode : 'rgb',
  } as const
}

/** Each report brings a new record, which seldom says anything new. */
const sameOr = <Value>(before: Value, now: Value): Value =>
  JSON.stringify(before) === JSON.stringify(now) ? before : now

type ToldPower = Pick<LightDeskState, 'light' | 'basicState'>

/** Null until the light, or the cloud for it, has told. */
export const toldPower = ({ light, basicState }: ToldPower): boolean | null =>
  (light.isReady ? basicState?.power : (light.lastPower ?? basicState?.power)) ?? null

export const isLightOn = (state: ToldPower): boolean => toldPower(state) === true

/** Nobody is about to switch it off either. */
export const isStayingOn = (state: ToldPower): boolean => isLightOn(state) && state.light.askedPower !== false
