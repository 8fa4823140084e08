// What each irrigation command does. Every check comes before the writing mark: until then nothing was sent.

import type { CommandReceipt, DeviceCommand, IrrigationAction } from '../../device-control/core'
import { isWholeNumberWithin } from '../../domain'
import type { TidroModelCapabilities } from '../model/controller-model'
import { isSameProgram, type TidroProgram } from '../model/programs/program'
import { validateProgramForDownload } from '../model/programs/program-editing'
import { createDefaultSettingsSnapshot, type TidroSettingsChanges } from '../model/settings'
import { DeviceCommandFactory, isTidroPin } from '../protocol'
import { isCommandTimeout, isDeviceResult, notTaken } from '../session/command-failures'
import { awaited, giveWay } from '../session/give-way'
import { isManualDuration } from '../session/operations/valves'
import type { TidroSessionController } from '../session/session-controller'
import { parseSettingsChanges, parseWateringProgram } from './command-parameters'
import { observationFromSession } from './session-observation'

/** Finds a new PIN, which never travels in a command. */
export type PinUpdateResolver = { resolve(credentialAlias: string): Promise<string | null> }

/**
 * The type parameter ties command.parameters to the action, so an entry of the table below reads
 * its own parameters without a cast.
 */
type ActionContext<Action extends IrrigationAction = IrrigationAction> = {
  session: TidroSessionController
  command: DeviceCommand<Action>
  pinUpdates: PinUpdateResolver | null
  /** Throws when the command is no longer wanted. A valve run tells how long it will keep the link busy. */
  markWriting(valveSeconds?: number): void
  /** The same question, for later steps of a command that has begun. */
  assertWanted(): void
}

/**
 * The part of the receipt that an action fills in; the status is left to the caller.
 */
type ActionOutcome = Pick<CommandReceipt, 'observation' | 'result'>

export async function runAction<Action extends IrrigationAction>(
  context: ActionContext<Action>,
): Promise<ActionOutcome> {
  const { action } = context.command
  // The type promises a known name, but a command is built at run time. Asking for own properties
  // also keeps inherited names such as "toString" from being called as an action.
  if (!Object.hasOwn(actions, action)) throw new Error(`tidro_action_unsupported:${action}`)
  return actions[action](context)
}

const actions: {
  [Action in IrrigationAction]: (context: ActionContext<Action>) => Promise<ActionOutcome>
} = {
  'irrigation.zone.open': async (context) => {
    const zone = zoneOf(context)
    const { durationSeconds } = context.command.parameters
    if (!isManualDuration(durationSeconds)) throw new Error('invalid_manual_duration')
    // This may read from the controller, yet it stays before the mark: if the read fails, the
    // command ends as not sent.
    const areDurationsKnown = await learnManualDurations(context.session)
    context.markWriting(durationSeconds)
    // Writing the durations changes the controller, so it has to follow the mark, and it has to
    // precede the opening that relies on them.
    if (!areDurationsKnown) await giveManualDurations(context.session)
    const { quality } = await context.session.openZone(zone, durationSeconds, context.assertWanted)
    return observed(context, quality)
  },
  'irrigation.zone.close': async (context) => {
    const zone = zoneOf(context)
    context.markWriting()
    const { quality } = await context.session.closeZone(zone)
    return observed(context, quality)
  },
  'irrigation.runtime.read': async (context) => {
    context.markWriting()
    await giveWay(() => context.session.readRuntime(awaited))
    return observed(context, 'reported')
  },
  'irrigation.settings.write': async ({ session, command, markWriting }) => {
    const changes = parseSettingsChanges(command.parameters.patch)
    // A threshold of 101, for example, passes the parser as a finite number and is refused here.
    assertEncodable(session, (commands) => commands.saveSettings(changes))
    markWriting()
    return { result: { settings: await writeSettings(session, changes) } }
  },
  'irrigation.settings.read': async ({ session, markWriting }) => {
    markWriting()
    return { result: { settings: await giveWay(() => session.readSettings(awaited)) } }
  },
  'irrigation.program.write': async ({ session, command, markWriting }) => {
    const program = parseWateringProgram(command.parameters.slot, command.parameters.program)
    // Settings that were not read yet count as "not a master".
    const site1IsMaster = session.getSnapshot().settings?.site1Mode === 2
    const problem = validateProgramForDownload(program, site1IsMaster)
    if (problem) throw new Error(problem)
    assertEncodable(session, (commands) => commands.downloadProgram(program, site1IsMaster))
    markWriting()
    return { result: { program: await writeProgram(session, program, site1IsMaster) } }
  },
  'irrigation.program.read': async ({ session, markWriting }) => {
    markWriting()
    const program = await giveWay(() => session.readProgram(awaited))
    // Undefined means that the controller can't tell its program, null that it has none. The
    // receipt keeps the two apart through supported.
    return { result: { supported: program !== undefined, program: program ?? null } }
  },
  'irrigation.records.read': async ({ session, markWriting }) => {
    // A read sends a request too, so it is marked like a write: a link lost afterwards makes the
    // outcome ambiguous instead of failed.
    markWriting()
    return { result: { records: await session.readRecords() } }
  },
  'irrigation.records.delete': async ({ session, markWriting }) => {
    markWriting()
    await session.deleteRecords()
    return {}
  },
  'irrigation.password.update': async ({ session, command, pinUpdates, markWriting }) => {
    // The PIN is looked up before the mark, so a missing one leaves the controller untouched. The
    // empty outcome keeps it out of the receipt.
    const pin = await findNewPin(command.parameters.credentialAlias, pinUpdates)
    markWriting()
    await session.updatePassword(pin)
    return {}
  },
}

function zoneOf({
  session,
  command,
}: ActionContext<'irrigation.zone.open' | 'irrigation.zone.close'>): number {
  const { zone } = command.parameters
  const { endpointId } = command.target
  // The endpoint is optional. Where it is given, it must name the same zone: "zone:2" with zone 3
  // is refused.
  if (endpointId && endpointId !== `zone:${zone}`) throw new Error('irrigation_endpoint_zone_mismatch')
  if (!isWholeNumberWithin(zone, 1, modelOf(session).channelCount)) throw new Error('invalid_zone')
  return zone
}

/**
 * An opening writes those of all zones, so they have to be known. Connecting may have missed them. False when the firmware
 * doesn't tell them.
 */
async function learnManualDurations(session: TidroSessionController): Promise<boolean> {
  // Settings can be present without having been told by the controller, so the list of fresh names
  // is asked.
  const areKnown = () => session.getSnapshot().freshSettings.includes('manualDurationsSeconds')
  // With one zone there are no durations of other zones to preserve.
  if (modelOf(session).channelCount === 1 || areKnown()) return true
  try {
    await giveWay(() => session.readSettings(awaited))
    return areKnown()
  } catch (failure) {
    // A refusal is an answer: this firmware won't tell. Other failures, such as silence, are
    // passed on and end the command before anything is written.
    if (isDeviceResult(failure)) return false
    throw failure
  }
}

/** Otherwise no valve of such a controller could ever be opened by hand. */
async function giveManualDurations(session: TidroSessionController) {
  const settings =
    session.getSnapshot().settings ?? createDefaultSettingsSnapshot(modelOf(session).channelCount)
  await session.writeSettings({ manualDurationsSeconds: settings.manualDurationsSeconds })
}

/** Where the answer got lost, the controller is asked what it has now. */
async function writeSettings(session: TidroSessionController, changes: TidroSettingsChanges) {
  try {
    return await session.writeSettings(changes)
  } catch (failure) {
    // A timeout alone leaves open whether the write took effect; other failures are passed on as
    // they are.
    if (!isCommandTimeout(failure)) throw failure
    // If asking fails as well, the first failure is thrown, so the outcome stays unknown.
    const settings = await giveWay(() => session.readSettings(awaited)).catch(() => {
      throw failure
    })
    const names = Object.keys(changes) as (keyof TidroSettingsChanges)[]
    const { freshSettings } = session.getSnapshot()
    // A setting that the answer left out proves nothing about the write.
    if (!names.every((name) => freshSettings.includes(name))) throw failure
    // As text, lists compare by content: [10, 20] becomes "10,20" on both sides.
    if (names.every((name) => String(settings[name]) === String(changes[name]))) return settings
    throw notTaken()
  }
}

/**
 * Settles a lost answer as writeSettings does. A failed or unsupported reading keeps the timeout;
 * no program, or a different one, means that the write was not taken.
 */
async function writeProgram(session: TidroSessionController, program: TidroProgram, site1IsMaster: boolean) {
  try {
    return await session.writeProgram(program, site1IsMaster)
  } catch (failure) {
    if (!isCommandTimeout(failure)) throw failure
    const running = await giveWay(() => session.readProgram(awaited)).catch(() => undefined)
    if (running === undefined) throw failure
    if (running && isSameProgram(running, program)) return running
    throw notTaken()
  }
}

/**
 * Throws while the session doesn't know its model, since zone ranges and frames depend on it.
 */
function modelOf(session: TidroSessionController): TidroModelCapabilities {
  const { deviceCapabilities } = session.getSnapshot()
  if (!deviceCapabilities) throw new Error('tidro_session_model_missing')
  return deviceCapabilities
}

/** What no frame can hold is refused before the command counts as sent. */
function assertEncodable(
  session: TidroSessionController,
  encode: (commands: DeviceCommandFactory) => Uint8Array,
) {
  encode(new DeviceCommandFactory(modelOf(session)))
}

async function findNewPin(credentialAlias: string, pinUpdates: PinUpdateResolver | null): Promise<string> {
  const alias = credentialAlias.trim()
  if (!alias) throw new Error('credential_alias_required')
  if (!pinUpdates) throw new Error('tidro_pin_update_resolver_missing')
  const pin = await pinUpdates.resolve(alias)
  if (!pin) throw new Error('tidro_pin_update_secret_missing')
  if (!isTidroPin(pin)) throw new Error('invalid_legacy_pin')
  return pin
}

/**
 * Leaves the key out where the session has nothing to observe, instead of setting it to undefined.
 */
function observed({ session, command }: ActionContext, quality: 'reported' | 'acknowledged'): ActionOutcome {
  const observation = observationFromSession(command.target.deviceId, session, quality)
  return observation ? { observation } : {}
}
