import {
  type BuiltInRecipe,
  logicalSegmentsForCutUnits,
  type MusicFeatureFrame,
  type OrvoBleVersion,
  type ProfileDetail,
  type QelSchedule,
  type QelScheduleRunStatus,
  type RecipeScene,
  type StaticColorRange,
  stripProfileFromDetail,
  type WifiNetworkCredentials,
  type WifiProvisioningErrorName,
} from '../../light-protocol'

/** What a strip is built as. */
export type StripHardware = {
  protocolVersion: OrvoBleVersion
  firmwareVersion: string
  featureBits: number
  /** The longest frame that it takes. */
  maxRxFrame: number
  profile: ProfileDetail
  /** Bits of `ColorFeature`. */
  colorFeatureMap: number
  needsDstOffset: boolean
}

export type StripShow =
  { kind: 'recipe'; recipe: BuiltInRecipe } | { kind: 'static'; ranges: readonly StaticColorRange[] }

/** What tests and the remote control may look at and change. */
export type StripLight = {
  isOn: boolean
  /** 0 to 254, as are hue and saturation. */
  level: number
  colorMode: 'hueSaturation' | 'temperature'
  hue: number
  saturation: number
  mireds: number
  show: StripShow | null
}

export type StripState = StripLight & {
  /** Rises with every change of the light. */
  stateRevision: number
  cutUnits: number
  topologyRevision: number
  /** False until a length was committed. */
  hasStoredTopology: boolean
  preview: { token: number; cutUnits: number; expiresAt: number } | null
  lastPreviewToken: number
  wifi: StripWifi
  /** Null until it is set. */
  clock: { utc: Date; utcOffsetSeconds: number | null; dstOffsetSeconds: number | null } | null
  scenes: RecipeScene[]
  schedules: QelSchedule[]
  lastRuns: QelScheduleRunStatus[]
  /** The latest ones, oldest first. */
  musicFrames: MusicFeatureFrame[]
  isUpdatingFirmware: boolean
}

type StripWifi = {
  stored: WifiNetworkCredentials | null
  candidate: (WifiNetworkCredentials & { joinsAt: number; expiresAt: number }) | null
  attemptId: number
  lastError: WifiProvisioningErrorName
  networkReason: number
  /** How the next attempts end, and how long they take. */
  outcome: WifiProvisioningErrorName
  joinMs: number
}

export type StripDevice = { hardware: StripHardware; state: StripState; now: () => number }

export function newStripState(): StripState {
  return {
    isOn: false,
    level: 254,
    colorMode: 'hueSaturation',
    hue: 0,
    saturation: 0,
    mireds: 250,
    show: null,
    stateRevision: 0,
    cutUnits: 50,
    topologyRevision: 1,
    hasStoredTopology: false,
    preview: null,
    lastPreviewToken: 0,
    wifi: {
      stored: null,
      candidate: null,
      attemptId: 0,
      lastError: 'none',
      networkReason: 0,
      outcome: 'none',
      joinMs: 3000,
    },
    clock: null,
    scenes: [],
    schedules: [],
    lastRuns: [],
    musicFrames: [],
    isUpdatingFirmware: false,
  }
}

export function changeLight({ state }: StripDevice, change: Partial<StripLight>): void {
  Object.assign(state, change)
  state.stateRevision = (state.stateRevision + 1) % 0x10000
}

/** The preview that runs now. */
export function currentPreview({ state, now }: StripDevice) {
  if (state.preview && now() >= state.preview.expiresAt) state.preview = null
  return state.preview
}

export const segmentsOf = ({ hardware }: StripDevice, cutUnits: number): number =>
  logicalSegmentsForCutUnits(stripProfileFromDetail(hardware.profile), cutUnits)

export const activeSegmentsOf = (device: StripDevice): number =>
  segmentsOf(device, currentPreview(device)?.cutUnits ?? device.state.cutUnits)

/** The strip says no; some refusals explain themselves with data. */
export class StripRefusal extends Error {
  readonly status: number
  readonly data: readonly number[]

  constructor(status: number, data: readonly number[] = []) {
    super(`light_strip_refuses:${status}`)
    this.status = status
    this.data = data
  }
}
