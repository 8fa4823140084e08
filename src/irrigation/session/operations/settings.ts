// Reading and changing a controller's settings.

import {
  createDefaultSettingsSnapshot,
  type TidroSettings,
  type TidroSettingsChanges,
  type TidroSettingsField,
  type TidroSettingsSnapshot,
  WRITABLE_SETTINGS,
} from '../../model/settings'
import { type DecodedFrame, parseSettingsResponsePatch } from '../../protocol'
import { mayHaveBeenDone, supportAfterFailure } from '../command-failures'
import type { TidroCommandOptions } from '../command-queue'
import type { TidroConnection } from '../connection'

/**
 * Gives all that is known, not only this answer: a field that the controller left out keeps its
 * earlier value, or else the default.
 */
export async function readSettings(
  connection: TidroConnection,
  options?: TidroCommandOptions,
): Promise<TidroSettingsSnapshot> {
  await askForSettings(connection, options)
  return knownSettings(connection)
}

/** Gives what the controller told this time. */
export async function askForSettings(
  connection: TidroConnection,
  options?: TidroCommandOptions,
): Promise<Partial<TidroSettings>> {
  const request = connection.commands.requestSettings()
  const answer = await connection.run(request, { retryCount: 1, ...options })
  const reported = settingsIn(connection, answer)
  takeReported(connection, reported)
  return reported
}

/** Gives what the controller told. Some firmware tells nothing of its settings; the connection goes on without. */
export async function discoverSettings(connection: TidroConnection): Promise<Partial<TidroSettings>> {
  const request = connection.commands.requestSettings()
  try {
    const answer = await connection.ask(request, { priority: 'background', interruptible: true })
    const reported = settingsIn(connection, answer)
    // Merging an empty answer would publish the default settings as if they were known. Here they
    // stay as they were, null on a first connection.
    if (hasFields(reported)) takeReported(connection, reported)
    return reported
  } catch (failure) {
    connection.learn({ settingsReadback: supportAfterFailure(failure) })
    return {}
  }
}

/**
 * Takes a turn of its own. Opening a valve holds one turn over storing the duration and switching,
 * so it calls writeSettingsNow instead.
 */
export const writeSettings = (connection: TidroConnection, changes: TidroSettingsChanges) =>
  connection.inTurn(() => writeSettingsNow(connection, changes))

/** For work that has its turn already. */
export async function writeSettingsNow(
  connection: TidroConnection,
  wanted: TidroSettingsChanges,
  options?: TidroCommandOptions,
): Promise<TidroSettingsSnapshot> {
  // From here on only the filtered changes count: what was dropped is neither sent nor confirmed
  // nor doubted.
  const changes = writableOf(wanted)
  try {
    await connection.run(connection.commands.saveSettings(changes), options)
  } catch (failure) {
    if (mayHaveBeenDone(failure)) doubt(connection, changes)
    throw failure
  }
  // Reached only when the command went through, so the accepted values are merged without being
  // read back.
  const settings = mergeSettings(connection, changes)
  connection.feed.observe({ category: 'settings', quality: 'acknowledged', settings, changes })
  return settings
}

/**
 * Falls back on defaults without publishing them. Whether a value came from the controller shows
 * in confirmedFields.
 */
export const knownSettings = ({ feed, model }: TidroConnection): TidroSettingsSnapshot =>
  feed.snapshot.settings ?? createDefaultSettingsSnapshot(model.channelCount)

/** The controller may have taken them, or not. */
function doubt(connection: TidroConnection, changes: TidroSettingsChanges) {
  // The values and their confirmation stay, only the freshness goes: with a and b fresh and a
  // doubtful change of b, a is left.
  const { freshSettings } = connection.feed.snapshot
  connection.publish({ freshSettings: freshSettings.filter((name) => !Object.hasOwn(changes, name)) })
}

/** The answer also shows whether the firmware tells its settings. */
function settingsIn(connection: TidroConnection, answer: DecodedFrame) {
  const reported = parseSettingsResponsePatch(answer, connection.model.channelCount)
  // An answer without any settings leaves the question open (null) instead of denying it (false).
  connection.learn({ settingsReadback: hasFields(reported) ? true : null })
  return reported
}

function takeReported(connection: TidroConnection, reported: Partial<TidroSettings>) {
  const settings = mergeSettings(connection, reported)
  if (hasFields(reported)) {
    connection.feed.observe({ category: 'settings', quality: 'reported', settings })
  }
  return settings
}

/** What the controller reported or accepted counts as confirmed from then on. */
function mergeSettings(connection: TidroConnection, fields: Partial<TidroSettings>): TidroSettingsSnapshot {
  const known = knownSettings(connection)
  const names = Object.keys(fields) as TidroSettingsField[]
  // The sets keep a name once, however often it is told: a known, then a and b reported, gives a
  // and b. Nothing is taken out here, while doubt() can shorten freshSettings.
  const confirmedFields = [...new Set([...(known.confirmedFields ?? []), ...names])]
  const settings = { ...known, ...fields, confirmedFields }
  const freshSettings = [...new Set([...connection.feed.snapshot.freshSettings, ...names])]
  connection.publish({ settings, freshSettings })
  return settings
}

/**
 * Only null and undefined are dropped; zero, false and empty lists are values to be written.
 */
const writableOf = (changes: TidroSettingsChanges): TidroSettingsChanges =>
  Object.fromEntries(
    WRITABLE_SETTINGS.map((name) => [name, changes[name]] as const).filter(([, value]) => value != null),
  )

const hasFields = (fields: object) => Object.keys(fields).length > 0
