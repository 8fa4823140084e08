/*
 * Turns linkages and parts of them into text for display. Where the device name and the function
 * are stored separately, they are joined in the user's language; otherwise the stored text is
 * shown unchanged.
 */
import { tx } from '../../../i18n'
import type { Linkage } from '../../../state/garden'
import { clockText } from '../model'
import { functionLabel } from './linkage-options'

export type ActiveTimeRange = NonNullable<Linkage['activeTimeRange']>

/**
 * What openLinkage uses when no range is stored. The end is 23:59, the last minute a clock shows
 * before midnight.
 */
export const allDay: ActiveTimeRange = {
  start: { kind: 'clock', hour: 0, minute: 0 },
  end: { kind: 'clock', hour: 23, minute: 59 },
}

/** "00:00–23:59" */
export const timeRangeText = ({ start, end }: ActiveTimeRange): string =>
  `${clockText(start)}–${clockText(end)}`

/** "Gate Open" */
export const deviceFunctionText = (name: string, value: string): string =>
  value ? tx('automation.deviceFunction', { name, function: functionLabel(value) }) : name

export const triggerText = (linkage: Linkage): string =>
  storedText(linkage.trigger, linkage.triggerDeviceName, linkage.triggerFunction)

export const actionText = (linkage: Linkage): string =>
  storedText(linkage.action, linkage.actionDeviceName, linkage.actionFunction)

/** Older linkages have only the text, with the function in Chinese. */
const storedText = (text: string, deviceName: string | undefined, value: string | undefined) =>
  deviceName && value ? deviceFunctionText(deviceName, value) : text
