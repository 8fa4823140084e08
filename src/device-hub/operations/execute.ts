// Sends one command to one device. Which way it goes is the application service's business; the hub guards it, and
// keeps what it shows of the device in step.

import {
  type Command,
  type CommandAction,
  type CommandReceipt,
  type CommandTarget,
  type RoutePreference,
  type ScopeCheck,
  traitsOf,
  type Wished,
  whatItSets,
} from '../../device-control'
import { boundCloudDeviceId, isOneOf } from '../../domain'
import { beginPatience } from '../../platform/clock'
import { createLocalId } from '../../storage/local-ids'
import type { DeviceHubOperations, ThroughCloud } from '../hub'
import type { HubContext, YardVisit } from '../hub-context'
import { confirmedCloudPowerReportFromReceipt } from '../inventory/cloud-power'
import { saveLightCapabilities } from '../light-capabilities'
import { sessionSnapshotOf } from '../runtime/device-runtime-store'
import { type Aspect, aspectsOf, outdatedWish, type Wish } from '../wishes'
import { byEitherWay, isNearFirst, reach, renewSession, wasAwayLately } from './listening'
import { readyLightSession } from './runs/bluetooth-batch'
import { lookInto } from './unclear-ends'

/** For a strip whose link breaks over a command. */
const reconnectingMs = 5_500

export function createExecuteOperation(hub: HubContext): Pick<DeviceHubOperations, 'execute'> {
  const { runtime, runtimeStore, cloudPower, now } = hub

  const execute: DeviceHubOperations['execute'] = hub.changingYard(
    async (visit, target, action, parameters, routePreference = 'auto', operationId, wish, together) => {
      const command = { action, parameters } as Command
      const sets = whatItSets(command)
      const deviceId = localIdOf(hub, target.deviceId)
      const { activity, isMomentary } = traitsOf(action)
      const isTopologyOverBluetooth = routePreference === 'ble' && activity === 'topology'
      const assertSameSession = isTopologyOverBluetooth ? sessionGuard(hub, target) : () => {}
      const isFresh = isMomentary ? beginPatience(now) : () => true

      async function send(wish: Wish | undefined) {
        const isOpenToBoth = wish && sets && routePreference === 'auto'
        const assertCurrent = () => {
          visit.confirm()
          assertSameSession()
          if (!isFresh()) throw outdatedWish()
          if (sets) wish?.confirm(deviceId, ...aspectsOf(sets))
          else wish?.confirm()
        }
        const running = createLocalId('ui-operation')
        runtimeStore.getState().beginOperation(running)
        try {
          // A phone that scans connects badly.
          await hub.get().stopScan()
          assertCurrent()
          const sendBy: SendBy = (way, assertOpen = () => {}, onAccepted = () => {}) =>
            runtime.applicationService.execute(visit.scope, target, action, parameters, {
              routePreference: way,
              assertCurrent() {
                assertCurrent()
                assertOpen()
              },
              onAccepted,
              connectTimeoutMs: isOpenToBoth ? reconnectingMs : undefined,
              connectionPolicy: isTopologyOverBluetooth ? 'connected-only' : 'allow',
              operationId,
            })
          if (isOnlyInCloud(action)) await renewSession(hub)
          if (wish && sets) noteOrder(deviceId, sets, { command, wish })
          const end = await (isOpenToBoth
            ? sendToStrip(visit, deviceId, command, wish, sendBy, together)
            : sendBy(routePreference))
          const receipt = hasObeyed(end, sets) ? { ...end, status: 'confirmed' as const } : end
          // Somebody has removed it.
          const isGone = codesOf(receipt).some((code) => isOneOf(code, goneCodes))
          if (receipt.status === 'failed' && isGone) void hub.inventory.refreshAfterChange()
          if (wish && sets) follow(visit, deviceId, sets, receipt, wish)
          if (action === 'light.topology.commit' && receipt.status === 'confirmed') {
            await refreshCapabilities(visit, target)
          }
          return withRemedy(hub, target, receipt)
        } finally {
          runtimeStore.getState().endOperation(running)
        }
      }
      return hub.links.keep([deviceId], 'press', () =>
        wish || !sets ? send(wish) : hub.get().ask([deviceId], sets, send),
      )
    },
  )

  async function sendToStrip(
    visit: YardVisit,
    deviceId: string,
    command: Command,
    wish: Wish,
    sendBy: SendBy,
    together: ThroughCloud | undefined,
  ): Promise<CommandReceipt> {
    const device = hub.get().devices.find(({ id }) => id === deviceId)
    const { mayRepeat } = traitsOf(command.action)
    let obstacle: string | null = null
    let isMissing = false
    let unheard: CommandReceipt | null = null
    const end = await byEitherWay(hub, {
      wish,
      isNearFirst: !together && (await isNearFirst(hub, visit, deviceId)),
      async nearby(assertOpen, isLeftToCloud) {
        if (together && wasAwayLately(hub, deviceId)) return null
        const reached = await reach(hub, visit, deviceId)
        obstacle = reached === 'connected' || reached === 'away' ? null : reached
        isMissing = reached === 'away' && hub.unheardStrips.has(deviceId)
        if (reached !== 'connected' || (await isLeftToCloud())) return null
        const receipt = await sendBy('ble', assertOpen)
        const isSilent = mayRepeat === 'always' && isUnheardOf(receipt)
        // Its link broke over the command: the cloud may still reach it.
        const isCloudsTurn = isSilent && !(await isNearFirst(hub, visit, deviceId))
        if (isCloudsTurn) unheard = receipt
        return isCloudsTurn || receipt.errorCode === 'control_route_unavailable' ? null : receipt
      },
      async throughCloud(assertOpen, onAccepted) {
        const isBound = !device || boundCloudDeviceId(device) !== null
        const receipt =
          (await together?.(onAccepted)) ?? (await sendBy(isBound ? 'cloud' : 'auto', assertOpen, onAccepted))
        noteCloud(visit, receipt)
        notePresence(deviceId, receipt)
        return receipt
      },
      mayRepeat(end) {
        if (end && !isLeftUndone(end)) return false
        return mayRepeat === 'always' || end?.status === 'failed'
      },
      onLateCopy: () => void restoreNewest(deviceId, command),
    })
    // Without the cloud, it's the strip that was connected a moment ago that its user has to look after.
    if (unheard && isCloudFailing(end)) return unheard
    // Whoever has no network can still go closer.
    if (isMissing && codesOf(end).includes('runtime_unavailable'))
      return { ...end, errorMessage: 'ble_device_not_found' }
    return obstacle && isLeftUndone(end) ? { ...end, errorMessage: obstacle } : end
  }

  /** By strip, what was sent to it last for each thing that it shows. */
  const lastOrders = new Map<string, Partial<Record<Aspect, SentOrder>>>()

  function noteOrder(deviceId: string, sets: Wished, order: SentOrder) {
    const newest = Object.fromEntries(aspectsOf(sets).map((aspect) => [aspect, order]))
    lastOrders.set(deviceId, { ...lastOrders.get(deviceId), ...newest })
  }

  /** What the older command has undone is done once more, unless something newer is still to come. */
  async function restoreNewest(deviceId: string, older: Command) {
    const power = readyLightSession(hub, deviceId)?.snapshot?.basicState.power
    const undone = new Set<SentOrder>()
    for (const aspect of aspectsOf(whatItSets(older))) {
      const order = lastOrders.get(deviceId)?.[aspect]
      if (!order || order.command === older) continue
      const isAsAsked = aspect === 'on' && power === whatItSets(order.command)?.on
      if (!isAsAsked) undone.add(order)
    }
    for (const { command, wish } of undone) {
      const { action, parameters } = command
      const send = () => execute({ deviceId }, action, parameters, 'auto', undefined, wish)
      await wish.again(send).catch(() => {})
    }
  }

  function follow(visit: YardVisit, deviceId: string, sets: Wished, receipt: CommandReceipt, wish: Wish) {
    const { route, status } = receipt
    const on = sets.on ?? null
    const report = confirmedCloudPowerReportFromReceipt(receipt)
    if (report) {
      visit.confirm()
      cloudPower.apply(deviceId, report)
    }
    const isUnclear = status === 'accepted' || isUnheardOf(receipt)
    const isUntold = route === 'cloud' && status === 'confirmed' && on !== null && report?.on !== on
    if (!isUnclear && !isUntold) return
    if (isUnclear && route === 'cloud') wish.holdsLineUntil(runtime.lightCloudAdapter.untilLastEnds(deviceId))
    const known = lookInto(hub, visit, deviceId, isUnclear && sets.look ? null : on, status === 'confirmed')
    const isToldAsFailed = route === 'ble' || isCloudFailing(receipt)
    if (isToldAsFailed) wish.staysUncertainUntil(known)
    else wish.staysOpenUntil(known)
  }

  function noteCloud(visit: YardVisit, receipt: CommandReceipt) {
    const isKnownThere = typeof receipt.result?.commandExecutionId === 'string'
    const hasAnswered = isKnownThere || receipt.status === 'confirmed' || receipt.status === 'accepted'
    // Of any other failure nobody knows whether the cloud was asked at all.
    if (!visit.isCurrent() || !(hasAnswered || isCloudFailing(receipt))) return
    hub.stripCommands.areUnanswered = !hasAnswered
    // Which devices it reaches has to be read anew once it's back, and nobody knows once it's out.
    if (hub.get().isCloudSilent === hasAnswered) void hub.get().refreshHomeDevices()
  }

  /** It may have been plugged in again, or out. */
  function notePresence(deviceId: string, { status }: CommandReceipt) {
    const wasAway = hub.get().cloudPresence[deviceId] === 'offline'
    const isNews = status === 'confirmed' ? wasAway : status === 'failed'
    if (isNews) void hub.inventory.refresh('list', { isQuiet: true })
  }

  /** A strip of another length can do other things. */
  async function refreshCapabilities(visit: YardVisit, { deviceId }: CommandTarget) {
    const binding = await visit.after(runtime.localDevices.getBleBinding(deviceId))
    const session = binding?.peripheralLocator ? runtime.lightRuntime.get(binding.peripheralLocator) : null
    if (!session?.snapshot) return
    await visit.after(saveLightCapabilities(hub, visit, deviceId, session.snapshot))
    await visit.after(hub.inventory.reloadLocalDevices(visit))
  }

  return { execute }
}

type SentOrder = { command: Command; wish: Wish }

type SendBy = (
  way: RoutePreference,
  assertOpen?: ScopeCheck,
  onAccepted?: () => void,
) => Promise<CommandReceipt>

const isOnlyInCloud = (action: CommandAction) => action.startsWith('controller.')

/** Its answer got lost, but the strip was asked since. That it's on proves no effect. */
function hasObeyed({ status, observation }: CommandReceipt, sets: Wished | null): boolean {
  const state = observation?.state
  const isAsAsked = state?.kind === 'light-strip' && state.power === sets?.on
  return status === 'ambiguous' && isAsAsked && !sets?.look
}

/** Nobody knows what became of it. */
const isUnheardOf = ({ status, observation }: CommandReceipt) => status === 'ambiguous' && !observation

const codesOf = ({ errorCode, errorMessage }: CommandReceipt) => [errorCode, errorMessage]

/** Nobody has answered, or only something that stands before the cloud. */
const isCloudFailing = (receipt: CommandReceipt) =>
  receipt.status !== 'confirmed' && codesOf(receipt).some((code) => isOneOf(code, cloudFailureCodes))

/** By the cloud, or by the strip through it. Who may not do it, or asks for what isn't there, is told so. */
const isLeftUndone = (receipt: CommandReceipt) =>
  receipt.route === 'cloud' &&
  (receipt.status === 'failed' || receipt.status === 'ambiguous') &&
  !codesOf(receipt).some((code) => isOneOf(code, refusalCodes))

const goneCodes = ['device_not_found', 'device_binding_missing']
const refusalCodes = [...goneCodes, 'forbidden']
const cloudFailureCodes = ['runtime_unavailable', 'unauthenticated', 'internal_error']

/** The caller may know the device by its cloud id. */
const localIdOf = ({ get }: HubContext, deviceId: string) =>
  get().devices.find(({ id, cloudDeviceId }) => id === deviceId || cloudDeviceId === deviceId)?.id ?? deviceId

/** Where neither way was open, the user can't mend the network, but may switch Bluetooth on. */
function withRemedy(
  { get }: HubContext,
  { deviceId }: CommandTarget,
  receipt: CommandReceipt,
): CommandReceipt {
  const { devices, isBluetoothOff } = get()
  const isStrip = devices.some(({ id, kind }) => id === deviceId && kind === 'light-strip')
  const isCloudSilent = codesOf(receipt).includes('runtime_unavailable')
  const isRemedy = isStrip && isCloudSilent && isBluetoothOff && receipt.errorMessage !== 'ble_device_taken'
  return isRemedy ? { ...receipt, errorMessage: 'ble_powered_off' } : receipt
}

/** A strip that has reconnected may have forgotten what was previewed on it. */
function sessionGuard({ get, runtimeStore }: HubContext, { deviceId }: CommandTarget): ScopeCheck {
  const locator = get().bleBindings[deviceId]?.peripheralLocator
  const session = () => sessionSnapshotOf(runtimeStore.getState(), locator)
  const generation = session()?.generation
  return () => {
    const current = session()
    if (current?.state !== 'ready' || current.generation !== generation) {
      throw new Error('light_topology_session_changed')
    }
  }
}
