import { isFoundBy } from '../../../i18n'
import type { ScheduleTargetOption } from '../model'

export const targetCategories = ['light', 'controller', 'irrigation', 'group', 'scene', 'other'] as const

export type TargetCategory = (typeof targetCategories)[number]

export function categoryOf({ category, seed, lightCapabilities }: ScheduleTargetOption): TargetCategory {
  if (category === 'scene') return 'scene'
  if (category === 'light-group') return 'group'
  if (category === 'multi-channel' || seed.template === 'controller-power') return 'controller'
  if (seed.template === 'timed-run') return 'irrigation'
  // A door that stays open or closed is no light, though it is switched like one.
  return seed.template === 'light' && lightCapabilities ? 'light' : 'other'
}

/** Every word of a target counts, also the id of the device that it belongs to. */
export function matchesSearch(
  { seed: { name, detail, ref } }: ScheduleTargetOption,
  search: string,
): boolean {
  const parentId = 'parentDeviceId' in ref ? ref.parentDeviceId : undefined
  return isFoundBy(search, [name, detail, parentId].filter(Boolean).join(' '))
}
