// The app doesn't use this yet.

// Which lights the group editor offers, and whether those chosen make a group.

import { isFoundBy } from '../../i18n'
import type { GroupDeviceOption } from '../../state/unified-groups'

export type GroupType = GroupDeviceOption['type']
export type TypeFilter = 'all' | GroupType

const filters: readonly TypeFilter[] = ['all', 'light-strip', 'tw', 'rgbtw']

export type GroupSelection = {
  /** The chosen lights that are still there. */
  members: GroupDeviceOption[]
  /** The first one decides it. */
  groupType: GroupType | null
  shownType: TypeFilter
  filters: TypeFilter[]
  /** A chosen light is gone. */
  isMissing: boolean
  isValid: boolean
  visibleOptions: GroupDeviceOption[]
}

export type SelectionInput = {
  options: readonly GroupDeviceOption[]
  selectedKeys: readonly string[]
  typeFilter: TypeFilter
  search: string
}

export function groupSelection({
  options,
  selectedKeys,
  typeFilter,
  search,
}: SelectionInput): GroupSelection {
  const members = options.filter(({ key }) => selectedKeys.includes(key))
  const groupType = members[0]?.type ?? null
  const shownType = groupType ?? typeFilter
  const isMissing = selectedKeys.length !== members.length

  return {
    members,
    groupType,
    shownType,
    filters: filters.filter(
      (type) => type === 'all' || type === shownType || options.some((option) => option.type === type),
    ),
    isMissing,
    isValid:
      members.length > 0 &&
      !isMissing &&
      members.every(({ type, disabledReason }) => type === groupType && !disabledReason),
    visibleOptions: options.filter(
      ({ type, name, subtitle }) =>
        (shownType === 'all' || type === shownType) && isFoundBy(search, `${name} ${subtitle}`),
    ),
  }
}

/** Lights of one type only, and none that can't join. */
export const canToggle = (
  { type, disabledReason }: Pick<GroupDeviceOption, 'type' | 'disabledReason'>,
  groupType: GroupType | null,
): boolean => !disabledReason && (groupType === null || type === groupType)
