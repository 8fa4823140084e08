// What each command for a light strip means on Bluetooth: which parameters it needs, and what its session does.

import {
  assertLightDiyProgramProtocolAvailable,
  validateWifiNetworkCredentials,
  type WifiProvisioningState,
} from '../../../light-protocol'
import type { BluetoothStripAction, Command, SegmentAssignment } from '../../core'
import { kelvinToMireds } from '../color-temperature'
import { hasLogicalColor } from '../session/capability-guards'
import { applyDesign } from './design-action'
import type { LightAction, LightActionOutcome, LightActionRun } from './light-action'
import { configureMusic } from './music-action'
import { isIndex, requireColor, requirePercent } from './parameter-checks'
import { applyScene, setSceneParameters } from './scene-actions'
import { cancelTopology, commitTopology, previewTopology } from './topology-actions'

export type { LightActionOutcome } from './light-action'

/**
 * The mapped type asks for one entry per BluetoothStripAction and gives each entry the parameters
 * of its own action. The keys matter at run time too: isLightCommand takes them as the list of
 * what a strip can do.
 */
const lightActions: { [Action in BluetoothStripAction]: LightAction<Action> } = {
  async 'light.power.set'({ session, deviceId, parameters: { on }, markWriting }) {
    // Only a real boolean passes: 1 or 'true' is refused before the session is called.
    if (typeof on !== 'boolean') throw new Error('light_power_invalid')
    return { observation: await session.setPower(deviceId, on, markWriting) }
  },
  async 'light.brightness.set'({ session, deviceId, parameters: { brightness }, markWriting }) {
    requirePercent(brightness, 'light_brightness_invalid')
    return { observation: await session.setBrightness(deviceId, brightness, markWriting) }
  },
  async 'light.color.setGlobal'({ session, deviceId, parameters, markWriting }) {
    const color = requireColor(parameters.color)
    return { observation: await session.setGlobalColor(deviceId, color, markWriting) }
  },
  async 'light.color.setTemperature'({ session, deviceId, parameters, markWriting }) {
    // The capability comes first, so a strip without 'cw' answers unsupported even when the
    // parameters are wrong as well.
    if (!hasLogicalColor(session, 'cw')) throw new Error('light_color_temperature_unsupported')
    // The strip keeps its brightness; other routes send the one given.
    requirePercent(parameters.brightnessPercent, 'light_color_temperature_brightness_invalid')
    // The conversion is also the range check: 4000 K gives 250 mireds, while anything outside 2700
    // to 6500 K throws light_color_temperature_invalid.
    const mireds = kelvinToMireds(parameters.kelvin)
    return { observation: await session.setWholeColorTemperature(deviceId, mireds, markWriting) }
  },
  async 'light.color.paintSegments'({ session, deviceId, parameters, markWriting }) {
    const { topologyRevision, assignments } = parameters
    // Revision 0 is valid; an empty list of assignments is not.
    if (!isIndex(topologyRevision) || assignments.length === 0) {
      throw new Error('light_segment_parameters_invalid')
    }
    // All assignments are checked before the session gets any, so a bad third one also keeps the
    // first two from being painted.
    assignments.forEach(checkAssignment)
    return { observation: await session.paintSegments(deviceId, assignments, topologyRevision, markWriting) }
  },
  'light.scene.apply': applyScene,
  'light.scene.parameters.set': setSceneParameters,
  async 'light.effect.stop'({ session, deviceId, markWriting }) {
    return { observation: await session.stopEffect(deviceId, markWriting) }
  },
  'light.effect.applyDesign': applyDesign,
  'light.music.configure': configureMusic,
  async 'light.wifi.provisioning.read'({ session }) {
    return wifiOutcome(await session.readWifiProvisioningState())
  },
  async 'light.wifi.provisioning.configure'({ session, parameters, markWriting }) {
    // The validator returns null for good credentials and otherwise the text that becomes the
    // error message.
    const problem = validateWifiNetworkCredentials(parameters)
    if (problem !== null) throw new Error(problem)
    return wifiOutcome(await session.setWifiCredentials(parameters, markWriting))
  },
  async 'light.wifi.provisioning.cancel'({ session, markWriting }) {
    return wifiOutcome(await session.cancelWifiProvisioning(markWriting))
  },
  'light.topology.preview': previewTopology,
  'light.topology.commit': commitTopology,
  'light.topology.cancel': cancelTopology,
}

/**
 * Looks at own keys only, so an inherited name such as 'toString' doesn't pass as a command.
 */
export const isLightCommand = (command: Command): command is Command<BluetoothStripAction> =>
  Object.hasOwn(lightActions, command.action)

export async function runLightAction(command: Command, run: LightActionRun): Promise<LightActionOutcome> {
  const { action } = command
  // Has to come before the lookup. The table has no entry for these two actions, so behind it they
  // would end as light_action_unsupported and never reach the assertion's own error.
  if (action === 'light.diy.upload' || action === 'light.diy.start') assertLightDiyProgramProtocolAvailable()
  if (!isLightCommand(command)) throw new Error(`light_action_unsupported:${action}`)
  return perform(command, run)
}

/**
 * The type parameter keeps an action and its parameters paired, which a lookup with the plain
 * union of commands would lose.
 */
const perform = <Action extends BluetoothStripAction>(
  { action, parameters }: Command<Action>,
  run: LightActionRun,
) => lightActions[action]({ ...run, parameters })

/**
 * Both ends may be the same segment: start 4 with end 4 passes, start 4 with end 3 throws.
 */
function checkAssignment({ start, end, color }: SegmentAssignment) {
  if (!isIndex(start) || !isIndex(end) || end < start) throw new Error('orvoble_segment_assignment_invalid')
  // The session checks the brightness before it writes.
  requireColor(color)
}

/**
 * Copies the state, so that setting a field of the result doesn't change the object the session
 * returned.
 */
const wifiOutcome = (state: WifiProvisioningState): LightActionOutcome => ({ result: { ...state } })
