// What the app offers about the on and off schedules that controllers keep for their outputs.

import type { ScheduleAttempt } from '../../device-hub'
import type { ControllerScheduleSnapshot, ScheduleDefinition } from '../../domain'

export type ControllerSchedulesState = {
  /** By controller id, what was read or written last. */
  snapshots: ReadonlyMap<string, ControllerScheduleSnapshot>
  /** Of all controllers, in their order. */
  schedules: readonly ScheduleDefinition[]
  /** Controllers with a write that may or may not have been carried out; `retry` finds out. */
  uncertainIds: ReadonlySet<string>
  /** Controllers whose schedules were read since and lack the last write; `retry` sends it again. */
  undoneIds: ReadonlySet<string>
  /** By controller id, a sentence for the user; gone with the next success. */
  errors: ReadonlyMap<string, string>
  loadingIds: ReadonlySet<string>
  /** Controllers whose schedules couldn't be read the last time, and are read again. */
  unreadIds: ReadonlySet<string>

  /** All controllers unless one is named. */
  refresh(controllerId?: string): Promise<void>
  /**
   * Keeps asking how far a controller has taken over its schedules, or all of them, until the function that this
   * gives is called.
   */
  observe(controllerId?: string): () => void
  /** Gives it as it is stored. */
  save(schedule: ScheduleDefinition, attempt?: ScheduleAttempt): Promise<ScheduleDefinition>
  setEnabled(schedule: ScheduleDefinition, enabled: boolean): Promise<void>
  remove(schedule: ScheduleDefinition): Promise<void>
  /** Has the cloud send the stored schedules to the controller anew. */
  sync(controllerId: string): Promise<void>
  /** Sends the controller's unsettled write once more; without one, reads its schedules. */
  retry(controllerId: string): Promise<void>
}
