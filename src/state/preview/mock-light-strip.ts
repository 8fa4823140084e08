// The app doesn't use this yet.

// A light strip that exists in the app's memory only. Its records look like those of a strip reached over Bluetooth, so
// every screen works with it.

import { LIGHT_STRIP_DRIVER_ID } from '../../device-control'
import { type DeviceStateSnapshot, type LocalDevice, roundWithin } from '../../domain'
import {
  LightCapabilityFeature,
  type LightTopology,
  type LocalLightCapabilities,
  type ProfileDetail,
  SceneParameterFlags,
  type StripProfile,
} from '../../light-protocol'
import type { LampColor, LampPatch, MultiChannelLamp } from '../lamps'

/**
 * The lamp, the device and the snapshot all carry this id, so `isMockLightStripDevice` can
 * recognise the strip by its id alone.
 */
export const MOCK_LIGHT_STRIP_ID = 'mock-real-light-strip'
export const MOCK_LIGHT_STRIP_NAME = '灯带模拟设备'
export const MOCK_LIGHT_STRIP_MODEL = 'ORVO-BLE 4.0'
/**
 * Used for the cut units of the topology and of the profile detail, and for the logical segments
 * in the capabilities. One number serves both because `mockStripProfile` has one logical segment
 * to a cut unit. At ten centimetres each, 64 units make 6.4 metres.
 */
export const MOCK_LIGHT_STRIP_MAX_SEGMENTS = 64

export const isMockLightStripDevice = (id: string) => id === MOCK_LIGHT_STRIP_ID

/** Replaced as a whole by every command. */
export type MockLightStripRuntime = {
  lamp: MultiChannelLamp
  /** Each can be cut off. */
  segmentCount: number
  /** Rises with every change of the strip's length. */
  topologyRevision: number
  /** The program last uploaded or started. */
  diyProgramId?: string
  /**
   * Goes into the snapshot beside `diyProgramId`. A new runtime has neither.
   */
  diyContentHash?: string
}

/** What the user may edit. */
export type MockLightStripMetadata = Pick<LocalDevice, 'displayName' | 'areaId' | 'homeVisible'>

const coral: LampColor = { hex: '#E56B53', preset: 'color' }

/**
 * Builds a new lamp on each call, though `color` and `colors[0]` are the same `coral` object. That
 * `color` equals the first of `colors` is a rule which `patchMockLightStrip` keeps.
 */
export const createMockLightStrip = (): MultiChannelLamp => ({
  id: MOCK_LIGHT_STRIP_ID,
  name: MOCK_LIGHT_STRIP_NAME,
  type: 'light-strip',
  on: true,
  brightness: 72,
  temperature: 4000,
  colorMode: 'rgb',
  rgbEffect: 'static',
  speed: 50,
  stripScene: 'none',
  stripSceneId: null,
  sceneIntensity: 60,
  sceneDirection: 'forward',
  stripFeature: 'color',
  musicActive: false,
  musicSensitivity: 55,
  color: coral,
  colors: [coral],
  effect: 'static',
})

/**
 * Ten segments of ten centimetres and ten lights each: a strip of one metre with 100 lights. The
 * revision starts at 1, so it must be raised together with any change to `segmentCount`.
 */
export const createMockLightStripRuntime = (): MockLightStripRuntime => ({
  lamp: createMockLightStrip(),
  segmentCount: 10,
  topologyRevision: 1,
})

export const createMockLightStripMetadata = (): MockLightStripMetadata => ({
  displayName: MOCK_LIGHT_STRIP_NAME,
  areaId: null,
  homeVisible: true,
})

/** A strip may hold one colour for each segment, so unlike other lamps it has no limit of colours. */
export function patchMockLightStrip(lamp: MultiChannelLamp, patch: LampPatch): MultiChannelLamp {
  // A list with colours in it wins over a single colour, and a single colour replaces the whole
  // list. An empty list counts as no list: `{ colors: [], color: red }` gives `[red]`. With
  // neither, the result is undefined and the next line keeps the lamp's colours.
  const patched = patch.colors?.length ? patch.colors : patch.color && [patch.color]
  // Copies each new colour, so that later changes to the caller's objects don't reach the lamp.
  // Colours that the patch doesn't touch stay the same array.
  const colors = patched?.map((color) => ({ ...color })) ?? lamp.colors
  // The lower bound is 1 here, while the brightness below may go down to 0. A value missing from
  // the patch is taken from the lamp and passes through the same bounds.
  const percent = (name: 'speed' | 'sceneIntensity' | 'musicSensitivity') =>
    roundWithin(patch[name] ?? lamp[name], 1, 100)
  // The order matters: the computed fields come after `...patch`, or its raw numbers and an empty
  // `colors` would win over them. Fields not named here, such as `on` or `stripScene`, are taken
  // from the patch as they are.
  return {
    ...lamp,
    ...patch,
    brightness: roundWithin(patch.brightness ?? lamp.brightness, 0, 100),
    speed: percent('speed'),
    sceneIntensity: percent('sceneIntensity'),
    musicSensitivity: percent('musicSensitivity'),
    colors,
    color: colors[0] ?? lamp.color,
  }
}

/** Bits of a topology's flags. */
export const mockTopologyFlags = { previewActive: 1, persistedAndSelectable: 4 + 8 } as const

/**
 * Committed and effective length are the same number because no preview of another length is
 * running; the missing `previewActive` bit and the zero seconds left say the same. With ten
 * segments and revision 1 the result holds 10, 10, flags 12 and revision 1.
 */
export const mockTopology = ({
  segmentCount,
  topologyRevision,
}: Pick<MockLightStripRuntime, 'segmentCount' | 'topologyRevision'>): LightTopology => ({
  stripProfileId: 1,
  maxCutUnits: MOCK_LIGHT_STRIP_MAX_SEGMENTS,
  committedCutUnits: segmentCount,
  effectiveCutUnits: segmentCount,
  flags: mockTopologyFlags.persistedAndSelectable,
  previewRemainingSeconds: 0,
  topologyRevision,
})

/** Ten centimetres and ten lights to a segment. */
export const mockStripProfile: StripProfile = {
  id: 1,
  driverProfileId: 1,
  colorModel: 2,
  logicalSegmentsPerCutUnit: 1,
  physicalLedsPerLogicalSegment: 10,
  cutUnitLengthTenthMillimeter: 1000,
  flags: 0,
}

/**
 * The order counts: `profileDetail` takes each channel's index from it, so red is 0, green 1, blue
 * 2 and white 3. The channels in the capabilities come from the same list and follow any change to
 * it.
 */
const channelKinds = ['red', 'green', 'blue', 'white'] as const

/**
 * White is one value for the whole strip, the other three are set for each segment. The profile id
 * 1 and the unit length of 1000 also stand in `mockStripProfile`, and `mockTopology` names the
 * same id, so they have to change together.
 */
const profileDetail: ProfileDetail = {
  id: 1,
  name: 'Simulator RGBW strip',
  buses: [],
  channels: channelKinds.map((kind, busChannelIndex) => ({
    kind,
    domain: kind === 'white' ? 'global' : 'perSegment',
    nativeBits: 8,
    busId: 0,
    busChannelIndex,
  })),
  profileTableRevision: 1,
  featureFlags: 0,
  cutUnitLengthTenthMillimeter: 1000,
  maxCutUnits: MOCK_LIGHT_STRIP_MAX_SEGMENTS,
  busCount: 0,
  channelCount: channelKinds.length,
  activeProfileId: 1,
  allowedProfileIds: [1],
}

const { cutCalibration, extension, stripProfile, topologyTransaction, profileDetailV4, nativeColorV4 } =
  LightCapabilityFeature
const { qelBody, phoneMusicInput, schedule, fragmentation } = LightCapabilityFeature

/**
 * The scene parameters are joined from every value of `SceneParameterFlags`, so a flag added there
 * is included by itself. `featureBits` names its flags one by one, and a new one has to be added
 * by hand. The topology alone depends on the runtime; `satisfies` checks the fields yet keeps
 * their exact types.
 */
const capabilitiesOf = (runtime: MockLightStripRuntime) =>
  ({
    firmwareVersion: 'SIM-3.0.0',
    colorModel: 'rgbw',
    channels: channelKinds.map((kind) => ({ kind, minimum: 0, maximum: 255 })),
    supportedSceneBitmap: 0xffff_ffff,
    sceneParameterFeatures: Object.values(SceneParameterFlags).reduce((bits, flag) => bits | flag, 0),
    featureBits:
      cutCalibration |
      extension |
      stripProfile |
      topologyTransaction |
      profileDetailV4 |
      nativeColorV4 |
      qelBody |
      phoneMusicInput |
      schedule |
      fragmentation,
    maxSupportedLogicalSegments: MOCK_LIGHT_STRIP_MAX_SEGMENTS,
    topology: mockTopology(runtime),
    stripProfile: mockStripProfile,
    profileDetail,
    stableHardwareIdentity: true,
    diyProgramV1: true,
  }) satisfies Partial<LocalLightCapabilities>

/**
 * Puts together the record from what the user may edit and what the strip can do. The capabilities
 * are worked out at the time of the call, so after a change of length the device has to be built
 * again to show it.
 */
export function createMockLocalLightDevice({
  accountId,
  yardId,
  metadata,
  runtime,
}: {
  accountId: string
  yardId: string
  metadata: MockLightStripMetadata
  runtime: MockLightStripRuntime
}): LocalDevice {
  // Read once, so that both times of the record are equal.
  const now = Date.now()
  return {
    id: MOCK_LIGHT_STRIP_ID,
    accountId,
    yardId,
    kind: 'light-strip',
    driverId: LIGHT_STRIP_DRIVER_ID,
    model: MOCK_LIGHT_STRIP_MODEL,
    ...metadata,
    hardwareId: 'SIM-LIGHT-STRIP-0001',
    identityQuality: 'stable',
    capabilitySchemaVersion: 1,
    capabilities: capabilitiesOf(runtime),
    cloudDeviceId: null,
    cloudBindingStatus: 'local-only',
    createdAt: now,
    updatedAt: now,
  }
}

/**
 * An unknown power, `null`, is reported as off. The scene is compared with `null` rather than
 * tested for truth, so a scene with id 0 would still be reported, while without a scene the key is
 * left out. `deviceRevision` carries the topology revision, the one counter the runtime has.
 */
export function createMockLightStripSnapshot({
  lamp,
  topologyRevision,
  diyProgramId,
  diyContentHash,
}: MockLightStripRuntime): DeviceStateSnapshot {
  const observedAt = Date.now()
  return {
    observation: {
      deviceId: MOCK_LIGHT_STRIP_ID,
      source: 'ble',
      sessionId: 'mock-light-strip-session',
      observedAt,
      deviceRevision: topologyRevision,
      quality: 'reported',
      state: {
        kind: 'light-strip',
        power: lamp.on === true,
        brightness: lamp.brightness,
        ...(lamp.stripSceneId !== null && { sceneId: lamp.stripSceneId }),
        topologyRevision,
        diyProgramId,
        diyContentHash,
      },
    },
    updatedAt: observedAt,
  }
}
