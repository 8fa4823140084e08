// A linkage while it is edited, and what is stored of it.

import type { RepeatRule } from '../../../domain'
import { tx } from '../../../i18n'
import type { Linkage } from '../../../state/garden'
import { everyDay } from '../model'
import type { LinkageDeviceOption } from './linkage-options'
import { type ActiveTimeRange, allDay } from './linkage-texts'

/** A device and what it does; null and "" while nothing is chosen. */
export type LinkageEnd = { deviceId: string | null; function: string }

export type EndName = 'trigger' | 'action'

export type LinkageDraft = Record<EndName, LinkageEnd> & {
  name: string
  repeatRule: RepeatRule
  activeTimeRange: ActiveTimeRange
}

/**
 * Fills the draft from the stored linkage, or with defaults for a new one: a standard name, every
 * day, all day, and the first offered device at both ends.
 */
export function openLinkage(
  linkage: Linkage | undefined,
  options: readonly LinkageDeviceOption[],
): LinkageDraft {
  return {
    name: linkage?.name ?? tx('automation.newLinkageName'),
    repeatRule: linkage?.repeatRule ?? everyDay(),
    activeTimeRange: linkage?.activeTimeRange ?? allDay,
    trigger: openEnd(
      { text: linkage?.trigger, deviceId: linkage?.triggerDeviceId, function: linkage?.triggerFunction },
      options,
      'trigger',
    ),
    action: openEnd(
      { text: linkage?.action, deviceId: linkage?.actionDeviceId, function: linkage?.actionFunction },
      options,
      'action',
    ),
  }
}

type StoredEnd = { text?: string; deviceId?: string; function?: string }

/** Older linkages have only a text: the device's name, directly followed by its function. */
function openEnd(stored: StoredEnd, options: readonly LinkageDeviceOption[], end: EndName): LinkageEnd {
  // Names are matched only when no id is stored. "Gate打开" starts with "Gate", so that device is
  // taken and the rest, "打开", becomes its function.
  const named = stored.deviceId ? undefined : options.find(({ name }) => stored.text?.startsWith(name))
  // A stored id is kept even if no option has it any more; linkageFromDraft then returns null
  // until another device is chosen. Text that matches no name falls back to the first option, and
  // without options the id is null.
  const deviceId = stored.deviceId ?? named?.id ?? options[0]?.id ?? null
  const option = options.find(({ id }) => id === deviceId)
  const namedFunction = named && stored.text?.slice(named.name.length)
  return {
    deviceId,
    function: stored.function || namedFunction || (option ? functionsOf(option, end)[0] : '') || '',
  }
}

export const functionsOf = (option: LinkageDeviceOption, end: EndName): readonly string[] =>
  end === 'trigger' ? option.triggerFunctions : option.actionFunctions

/** It would never act. */
export const hasNoDay = (rule: RepeatRule) => rule.kind === 'weekly' && rule.weekdays.length === 0

/** Null while something is missing. */
export function linkageFromDraft(
  { name, repeatRule, activeTimeRange, trigger, action }: LinkageDraft,
  options: readonly LinkageDeviceOption[],
  existing: Linkage | undefined,
  now = Date.now(),
): Linkage | null {
  // The draft holds only ids, so the devices are looked up again and their present names are
  // stored.
  const triggerDevice = options.find(({ id }) => id === trigger.deviceId)
  const actionDevice = options.find(({ id }) => id === action.deviceId)
  // Trimming is for this check only: " Arrival " passes and is stored with its spaces.
  if (!name.trim() || !triggerDevice || !actionDevice || !trigger.function || !action.function) return null
  if (hasNoDay(repeatRule)) return null
  // Only the id and the enabled flag come from the existing linkage. The texts join name and
  // function, "Porch" and "开启" to "Porch开启", the form that openEnd can split.
  return {
    id: existing?.id ?? `linkage-${now}`,
    name,
    enabled: existing?.enabled ?? true,
    trigger: triggerDevice.name + trigger.function,
    triggerDeviceId: triggerDevice.id,
    triggerDeviceName: triggerDevice.name,
    triggerFunction: trigger.function,
    action: actionDevice.name + action.function,
    actionDeviceId: actionDevice.id,
    actionDeviceName: actionDevice.name,
    actionFunction: action.function,
    repeatRule,
    activeTimeRange,
    meta: tx('automation.metaOneAction'),
  }
}
