// The app doesn't use this yet.

// What each command does to the simulated strip. Numbers out of range are clamped, and what is no number counts as not
// given.

import type { Command, CommandAction, CommandParameters, CommandReceipt } from '../../device-control'
import { isPlainRecord, roundWithin } from '../../domain'
import { type LampColor, type LampPatch, lampColorFromRgb, type MultiChannelLamp } from '../lamps'
import {
  createMockLightStripSnapshot,
  MOCK_LIGHT_STRIP_MAX_SEGMENTS,
  type MockLightStripRuntime,
  patchMockLightStrip,
} from './mock-light-strip'

/** How long a previewed length waits for its commit. */
export const mockPreviewSeconds = 120

/**
 * A command together with the state it acts on. The caller owns that state: it passes in the
 * present runtime and the length on trial, and stores what comes back.
 */
type MockStripCommand = Command & {
  runtime: MockLightStripRuntime
  operationId: string
  /** The length on trial. */
  pendingPreviewSegments?: number
}

/**
 * previewSegments is the length still on trial after the command, and is absent after a commit or
 * a cancel.
 */
type MockStripOutcome = {
  runtime: MockLightStripRuntime
  previewSegments?: number
  receipt: CommandReceipt
}

export function executeMockLightStripCommand(command: MockStripCommand): MockStripOutcome {
  const { runtime, operationId, pendingPreviewSegments } = command
  // Goes before all else, so that these commands fail instead of being confirmed without effect
  // like others that have no entry in lampChanges. The runtime and a length on trial stay as they
  // are.
  if (command.action.startsWith('light.wifi.provisioning.')) {
    return {
      runtime,
      previewSegments: pendingPreviewSegments,
      receipt: {
        operationId,
        route: 'ble',
        status: 'failed',
        errorCode: 'unsupported',
        errorMessage: 'Wi-Fi provisioning is disabled for the simulator.',
      },
    }
  }

  // The observation is built from the runtime passed in, so a command that changes something must
  // pass the changed one, or the receipt would report the old state.
  const receiptOf = (changed: MockLightStripRuntime): CommandReceipt => ({
    operationId,
    route: 'ble',
    status: 'confirmed',
    observation: createMockLightStripSnapshot(changed).observation,
  })
  if (command.action === 'light.topology.preview') {
    const { totalSegments } = command.parameters
    // Without a usable number the present length is tried. On a strip of 10, a missing value gives
    // 10, 0 gives 1 and 100 gives 64.
    const previewSegments = segmentsWithin(numberOr(totalSegments, runtime.segmentCount))
    const result = { previewRemainingSeconds: mockPreviewSeconds, effectiveCutUnits: previewSegments }
    // The transactionId is the token that a later commit or cancel has to bring. The runtime is
    // returned unchanged, as a preview only lends a length.
    const receipt = { ...receiptOf(runtime), transactionId: `${operationId}:topology`, result }
    return { runtime, previewSegments, receipt }
  }
  // Leaving out previewSegments is what ends the trial. The runtime never took on the tried
  // length, so there is nothing to restore.
  if (command.action === 'light.topology.cancel') return { runtime, receipt: receiptOf(runtime) }
  if (command.action === 'light.topology.commit') {
    const segmentCount = segmentsWithin(pendingPreviewSegments ?? runtime.segmentCount)
    // The revision goes up with each commit, even if the length is the same as before.
    const changed = { ...runtime, segmentCount, topologyRevision: runtime.topologyRevision + 1 }
    return { runtime: changed, receipt: receiptOf(changed) }
  }

  // Both commands store which program it is, but only the start has an entry in lampChanges, so an
  // upload leaves the lamp alone.
  const isProgram = command.action === 'light.diy.upload' || command.action === 'light.diy.start'
  const patch = lampPatch(command, runtime)
  const changed = {
    ...runtime,
    ...(isProgram && diyProgramOf(command.parameters)),
    lamp: patch ? patchMockLightStrip(runtime.lamp, patch) : runtime.lamp,
  }
  // A length on trial outlives ordinary commands, so it's passed on.
  return { runtime: changed, previewSegments: pendingPreviewSegments, receipt: receiptOf(changed) }
}

/**
 * Gives undefined for an action without an entry, and the caller then keeps the lamp as it is.
 */
const lampPatch = <Action extends CommandAction>(
  { action, parameters }: Command<Action>,
  runtime: MockLightStripRuntime,
) => lampChanges[action]?.(parameters, runtime)

/**
 * Ends a scene and music and switches the strip on. It's spread first in the colour commands, so
 * that painting segments can still put its own stripFeature over it.
 */
const plainColor: LampPatch = { on: true, stripFeature: 'color', stripSceneId: null, musicActive: false }

/** Every other command is confirmed and changes nothing. */
const lampChanges: {
  /**
   * Ties each entry to the parameters of its own action. The types don't hold for what arrives at
   * run time, so the entries check the values themselves: power 'yes' counts as off.
   */
  [Action in CommandAction]?: (
    parameters: CommandParameters[Action],
    runtime: MockLightStripRuntime,
  ) => LampPatch
} = {
  'light.power.set': ({ on }) => ({ on: on === true }),
  'light.brightness.set': ({ brightness }, { lamp }) => ({
    brightness: numberOr(brightness, lamp.brightness),
  }),
  'light.color.setGlobal': ({ color }) => ({ ...plainColor, colors: [colorOf(color)] }),
  'light.color.setTemperature': ({ kelvin, brightnessPercent }, { lamp }) => ({
    ...plainColor,
    brightness: numberOr(brightnessPercent, lamp.brightness),
    colors: [colorOfTemperature(numberOr(kelvin, 4000))],
  }),
  'light.color.paintSegments': ({ assignments }, runtime) => ({
    ...plainColor,
    stripFeature: 'segments',
    colors: paintedColors(runtime, assignments),
  }),
  'light.scene.apply': ({ sceneId }) => ({
    on: true,
    stripFeature: 'scene',
    stripSceneId: numberOr(sceneId, 0),
    musicActive: false,
  }),
  'light.scene.parameters.set': ({ sceneId, speed, intensity, direction, colors }, { lamp }) => ({
    on: true,
    stripFeature: 'scene',
    stripSceneId: numberOr(sceneId, 0),
    speed: numberOr(speed, lamp.speed),
    sceneIntensity: numberOr(intensity, lamp.sceneIntensity),
    sceneDirection: isDirection(direction) ? direction : lamp.sceneDirection,
    colors: Array.isArray(colors) ? colors.filter(isPlainRecord).map(colorOf) : [],
  }),
  'light.effect.stop': () => ({
    stripFeature: 'color',
    stripSceneId: null,
    musicActive: false,
    effect: 'static',
  }),
  'light.diy.start': () => ({ on: true, stripFeature: 'diy', musicActive: false }),
  'light.music.configure': ({ enabled, sensitivity, intensity, color, colorMode }, { lamp }) => ({
    ...(enabled === true && { on: true, stripFeature: 'music' }),
    musicActive: enabled === true,
    musicSensitivity: numberOr(sensitivity, lamp.musicSensitivity),
    sceneIntensity: numberOr(intensity, lamp.sceneIntensity),
    ...(color && colorMode === 'manual' ? { colors: [colorOf(color)] } : {}),
  }),
}

/**
 * Doesn't convert: the text '50' is no number here, and neither are NaN and the infinities. They
 * all give the fallback.
 */
const numberOr = (value: unknown, fallback: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : fallback

/**
 * Ids may come as numbers: 5 is stored as '5'.
 */
const textOf = (value: unknown) => (value === undefined || value === null ? '' : String(value))

const diyProgramOf = ({ programId, contentHash }: CommandParameters['light.diy.start']) => ({
  diyProgramId: textOf(programId),
  diyContentHash: textOf(contentHash),
})

const segmentsWithin = (count: number) => roundWithin(count, 1, MOCK_LIGHT_STRIP_MAX_SEGMENTS)

/**
 * Any other value, such as 'sideways', makes the caller keep the lamp's present direction.
 */
const isDirection = (value: unknown): value is MultiChannelLamp['sceneDirection'] =>
  value === 'forward' || value === 'reverse' || value === 'ping-pong'

function colorOf(color: unknown): LampColor {
  const { red, green, blue } = isPlainRecord(color) ? color : {}
  const rgb = { red: numberOr(red, 0), green: numberOr(green, 0), blue: numberOr(blue, 0) }
  // The preset is set after the spread because lampColorFromRgb names a white when the digits
  // match one. A colour that came by command stays a plain colour.
  return { ...lampColorFromRgb(rgb), preset: 'color' }
}

/** From candlelight at 2,700 K to white at 6,500 K. */
function colorOfTemperature(kelvin: number): LampColor {
  // The share of the way between the two ends, held within 0 and 1. For 4,000 K it's 1300 / 3800,
  // about 0.34, which gives green 212 and blue 166. At 2,000 K it's 0, so the result is #FFBE78.
  const coolness = Math.min(1, Math.max(0, (kelvin - 2700) / 3800))
  return colorOf({ red: 255, green: 190 + 65 * coolness, blue: 120 + 135 * coolness })
}

/** Later assignments go over earlier ones. */
function paintedColors({ segmentCount, lamp }: MockLightStripRuntime, assignments: unknown): LampColor[] {
  // Starts with one colour for each segment, so unpainted segments keep theirs. Where the lamp has
  // fewer colours than segments, its main colour fills in.
  const colors = Array.from({ length: segmentCount }, (_, index) => lamp.colors[index] ?? lamp.color)
  for (const assignment of Array.isArray(assignments) ? assignments.filter(isPlainRecord) : []) {
    const color = colorOf(assignment.color)
    // The end is included and can't pass the last segment: on 10 segments, 3 to 20 paints 3 to 9.
    // Without a usable end it's -1 and nothing is painted, while a missing start counts as 0.
    const last = Math.min(segmentCount - 1, numberOr(assignment.end, -1))
    for (let index = Math.max(0, numberOr(assignment.start, 0)); index <= last; index++) colors[index] = color
  }
  return colors
}
