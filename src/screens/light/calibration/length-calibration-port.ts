// How the calibration reaches its strip: through one connection, whose end is the end of every step.

import type { LightStripSessionController, LightStripSessionSnapshot } from '../../../device-control'
import { type DeviceHubStore, deviceRuntimeStore, sessionSnapshotOf } from '../../../device-hub'
import type { LengthCalibrationPort, LengthConfiguration } from './light-length-calibration'

/**
 * A port keeps the link it was made with. After a reconnect the generation no longer matches, and
 * its steps fail from then on.
 */
export type StripLink = {
  session: LightStripSessionController
  peripheralLocator: string
  /** Every connection has its own. */
  generation: number
}

type Options = {
  lightId: string
  hub: DeviceHubStore
  canEdit: boolean
  link: StripLink
  sessions?: typeof deviceRuntimeStore
}

export function lengthCalibrationPort(options: Options): LengthCalibrationPort {
  const { lightId, hub, canEdit, link, sessions = deviceRuntimeStore } = options
  const { session, peripheralLocator, generation } = link

  // Throws unless the hub still has this very session and its connection is ready with the same
  // generation. The code contains "session_changed", which lengthCalibrationErrorBody looks for.
  function assertConnected() {
    const connection = sessionSnapshotOf(sessions.getState(), peripheralLocator)
    const isSame =
      hub.getState().getLightSession(lightId) === session &&
      connection?.state === 'ready' &&
      connection.generation === generation
    if (!isSame) throw new Error('length_session_changed')
  }

  return {
    // The check is repeated after each await, because the strip may reconnect meanwhile. Otherwise
    // profile and topology could stem from two different connections.
    async read() {
      assertConnected()
      await session.ensureProfileLoaded()
      assertConnected()
      await session.readTopology()
      assertConnected()
      return lengthConfigurationOf(session.snapshot)
    },
    async execute(action, parameters) {
      assertConnected()
      // Reading stays open to those who may not edit; commands are refused here whatever the
      // screen allows.
      if (!canEdit) throw new Error('forbidden')
      return hub.getState().execute({ deviceId: lightId }, action, parameters, 'ble')
    },
  }
}

/** Fails for a strip that doesn't tell how it may be cut, or that can't be cut at all. */
export function lengthConfigurationOf(
  snapshot: Pick<
    LightStripSessionSnapshot,
    'hardwareProfileLoaded' | 'profileDetail' | 'stripProfile' | 'topology' | 'capabilities'
  > | null,
): LengthConfiguration {
  // For a null snapshot the empty object leaves all three undefined, and the check below throws.
  const { hardwareProfileLoaded, profileDetail, stripProfile: profile } = snapshot ?? {}
  if (
    !snapshot ||
    !hardwareProfileLoaded ||
    !profileDetail ||
    !profile ||
    profile.logicalSegmentsPerCutUnit < 1
  ) {
    throw new Error('length_profile_unavailable')
  }
  const { topology, capabilities } = snapshot
  // Rounded down to whole cut units: 100 segments at 3 to a unit give 33. The check above keeps
  // the divisor at 1 or more. The smallest of the three limits wins.
  const addressable = Math.floor(capabilities.maxSupportedLogicalSegments / profile.logicalSegmentsPerCutUnit)
  return {
    topology,
    profile,
    maxCutUnits: Math.min(topology.maxCutUnits, profileDetail.maxCutUnits, addressable),
  }
}
