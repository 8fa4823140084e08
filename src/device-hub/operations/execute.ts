// Sends one command to one device. Which way it goes is the application service's business; the hub guards it, and
// keeps what it shows of the device in step.

import type { Command, CommandReceipt, CommandTarget, ScopeCheck } from '../../device-control'
import { createLocalId } from '../../storage/local-ids'
import type { DeviceHubOperations } from '../hub'
import type { HubContext, YardVisit } from '../hub-context'
import { confirmedCloudPowerReportFromReceipt } from '../inventory/cloud-power'
import { saveLightCapabilities } from '../light-capabilities'
import { sessionSnapshotOf } from '../runtime/device-runtime-store'
import { watchForLateDevices } from './late-devices'
import { reachWhileCloudIsSilent } from './listening'
import { powerAfter } from './power-after'

/** What a light does in the same moment in which it's asked to. */
const momentary = /^light\.(power|brightness|color|scene)\./

/** The phone may fall asleep before a command is out. Nobody wants a light to change when the phone wakes up. */
const patienceMs = 60_000

export function createExecuteOperation(hub: HubContext): Pick<DeviceHubOperations, 'execute'> {
  const { runtime, runtimeStore, cloudPower, now } = hub

  const execute: DeviceHubOperations['execute'] = hub.changingYard(
    async (visit, target, action, parameters, routePreference = 'auto', operationId, confirm) => {
      const isTopologyOverBluetooth = routePreference === 'ble' && action.startsWith('light.topology.')
      const assertSameSession = isTopologyOverBluetooth ? sessionGuard(hub, target) : () => {}
      const askedAt = now()
      const assertCurrent = () => {
        visit.confirm()
        confirm?.()
        assertSameSession()
        if (momentary.test(action) && now() - askedAt > patienceMs) throw new Error('command_outdated')
      }
      const running = createLocalId('ui-operation')
      runtimeStore.getState().beginOperation(running)
      try {
        // A phone that scans connects badly.
        await hub.get().stopScan()
        assertCurrent()
        if (action === 'light.power.set' && routePreference === 'auto') {
          await reachWhileCloudIsSilent(hub, visit, target)
          assertCurrent()
        }
        const receipt = await runtime.applicationService.execute(visit.scope, target, action, parameters, {
          routePreference,
          assertCurrent,
          connectionPolicy: isTopologyOverBluetooth ? 'connected-only' : 'allow',
          operationId,
        })
        const on = powerAfter({ action, parameters } as Command)
        if (on !== null) await followPower(visit, target, on, receipt)
        if (action === 'light.topology.commit' && receipt.status === 'confirmed') {
          await refreshCapabilities(visit, target)
        }
        return withRemedy(hub, target, receipt)
      } finally {
        runtimeStore.getState().endOperation(running)
      }
    },
  )

  async function followPower(
    visit: YardVisit,
    { deviceId }: CommandTarget,
    on: boolean,
    receipt: CommandReceipt,
  ) {
    const report = confirmedCloudPowerReportFromReceipt(receipt)
    if (report) {
      visit.confirm()
      cloudPower.apply(deviceId, report)
    }
    const { route, status, errorCode } = receipt
    const isSilent = errorCode === 'runtime_unavailable'
    const hasAnswered = status === 'confirmed' || status === 'accepted'
    // Of any other failure nobody knows whether the cloud was asked at all.
    if (route === 'cloud' && (isSilent || hasAnswered) && visit.isCurrent()) {
      hub.stripCommands.areUnanswered = isSilent
      // Which devices it reaches, for instance, couldn't be read meanwhile.
      if (hub.get().isCloudSilent && !isSilent) void hub.get().refreshHomeDevices()
    }
    // Also of a command without an answer nobody knows yet what came of it.
    if (route === 'cloud' && (status === 'accepted' || status === 'ambiguous')) {
      void watchForLateDevices(hub, visit)
    }
    if (route === 'cloud' && status === 'confirmed' && report?.on !== on)
      await cloudPower.readBack(visit, deviceId, on)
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

/** Where neither way was open, the user can't mend the network, but may switch Bluetooth on. */
function withRemedy(
  { get }: HubContext,
  { deviceId }: CommandTarget,
  receipt: CommandReceipt,
): CommandReceipt {
  const { devices, isBluetoothOff } = get()
  const isStrip = devices.some(({ id, kind }) => id === deviceId && kind === 'light-strip')
  const isOutOfReach = isStrip && isBluetoothOff && receipt.errorCode === 'runtime_unavailable'
  return isOutOfReach ? { ...receipt, errorMessage: 'ble_powered_off' } : receipt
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
