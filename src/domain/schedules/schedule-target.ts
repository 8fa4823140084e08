export type ScheduleEndpointType = 'light-strip' | 'rgbtw' | 'tw' | 'other'

/** All items of one selection are of one kind. */
type ScheduleSelectionItem = { kind: 'group' | 'ungrouped-device'; id: string }

/** What a schedule acts on. */
export type ScheduleTargetRef =
  /** A light strip, or a controller switched as a whole. */
  | { kind: 'device'; id: string }
  /** One zone, output or channel of its parent: "zone:2" of an irrigation controller, "3" of a light controller. */
  | { kind: 'endpoint'; id: string; parentDeviceId: string }
  | { kind: 'light-group'; id: string }
  | { kind: 'scene'; id: string }
  | MultiChannelSelectionRef

/** A whole zone of a multi-channel light controller, or lamps of one type; without `channelId`, from every zone. */
export type MultiChannelSelectionRef = {
  kind: 'multi-channel-selection'
  parentDeviceId: string
  channelId?: number
} & (
  | { scope: 'channel' }
  | { scope: 'selection'; endpointType: ScheduleEndpointType; targets: ScheduleSelectionItem[] }
)

/** What a device's screen hands to the schedule editor: the target, with the texts and actions to begin with. */
export type ScheduleTargetSeed = {
  ref: ScheduleTargetRef
  name: string
  detail: string
  template: 'controller-power' | 'light' | 'timed-run' | 'pulse' | 'scene'
  /** How long a new timed run lasts. */
  defaultDurationSeconds?: number
}
