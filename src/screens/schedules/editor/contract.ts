// What the schedule editor reads of the garden, and what it keeps while the user works.

import type { MultiChannelController } from '../../../cloud-control'
import type { LightCalendarCapabilities, YardLightGroup } from '../../../device-hub'
import type {
  ControllerScheduleSnapshot,
  LocalDevice,
  MultiChannelScheduledLightState,
  RepeatRule,
  ScheduleAction,
  ScheduleActionKind,
  ScheduleDefinition,
  ScheduleKind,
  ScheduleTargetSeed,
} from '../../../domain'
import type { YardWorkspace } from '../../../state/garden'
import type { ExplicitState, ScheduleDraft, ScheduleTargetOption, SolarTime } from '../model'

export type LampState = Exclude<MultiChannelScheduledLightState, { mode: 'restore' }>

/** The effect that comes back when the user returns to its kind is kept beside the state, and never stored. */
export type EditedLightState = (ExplicitState & { effectDraft?: ExplicitState['effect'] }) | LampState

/** The garden as it is now. */
export type EditorWorld = {
  accountId: string | null
  yard: YardWorkspace
  canControl: boolean
  devices: readonly LocalDevice[]
  lightGroups: readonly YardLightGroup[]
  controllers: readonly MultiChannelController[]
  controllerSchedules: readonly ScheduleDefinition[]
  snapshots: ReadonlyMap<string, ControllerScheduleSnapshot>
  errors: ReadonlyMap<string, string>
  uncertainIds: ReadonlySet<string>
}

/** What the screen was opened with. */
export type EditorRequest = { scheduleId?: string; kind?: ScheduleKind; target?: ScheduleTargetSeed }

export type EditorPage = 'target' | 'action' | 'effect'

export type EditorValues = {
  request: EditorRequest
  kind: ScheduleKind
  /** None until there is a target. */
  draft: ScheduleDraft | null
  /** The stored schedule that the draft was made from, as it was then. */
  base: ScheduleDefinition | null
  /** What was chosen before there is a draft. */
  pending: { name: string; repeatRule: RepeatRule; solarTime: SolarTime }
  /** The last one is on top. */
  pages: readonly EditorPage[]
  isTimeOpen: boolean
  /** A copy of one action, which "Done" puts into the draft. */
  editing: { index: number; action: ScheduleAction } | null
  lightState: EditedLightState | null
  isBusy: boolean
  /** What the draft and `pending` began with, or were saved as: only what differs from it is unsaved work. */
  opened: { draft: ScheduleDraft | null; pending: EditorValues['pending'] }
  /** Of the strip that `key` names. */
  calendar: { key: string; capabilities: LightCalendarCapabilities | null; hasFailed: boolean } | null
}

export type EditorOperations = {
  rename(name: string): void
  setRepeat(rule: RepeatRule): void
  setSolarTime(time: SolarTime): void

  openTargets(): void
  /** Asks first when the repeat rule or the actions can't stay. */
  chooseTarget(option: ScheduleTargetOption): void

  switchPower(index: number, kind: ScheduleActionKind): void
  addAction(): void
  removeAction(index: number): void
  openTime(index: number): void
  closeTime(): void
  openAction(index: number): void
  editAction(action: ScheduleAction): void
  toggleOutput(outputId: string): void
  commitAction(): void
  /** Without a state, as the action has it. */
  openLight(index: number): void
  openLightOfAction(action: ScheduleAction, state: EditedLightState): void
  editLight(state: EditedLightState): void
  commitLight(): void
  closePage(): void

  readCalendar(): void
  refreshController(): Promise<void>
  retryController(): Promise<void>
  save(): Promise<void>
  askToRemove(): void
}

export type ScheduleEditorState = EditorValues & EditorOperations
