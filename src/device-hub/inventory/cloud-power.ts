// What the cloud's records say of a device's power. The cloud numbers a device's states: a report with a lower number
// is older, whenever it arrives.

import type { CloudDeviceDetail, CloudDeviceListItem, EndpointOnOff } from '../../cloud'
import type { CommandReceipt } from '../../device-control'
import { wait } from '../../platform/wait'

export type CloudPowerReport = {
  on: boolean
  /** Null when the cloud gave none; such a report always counts. */
  stateVersion: number | null
  /** A date and time, as the cloud wrote it. */
  observedAt: string | null
}

type ReportedState = { stateVersion: number | null; onOff: EndpointOnOff[] }

// A light strip has one switch, under this endpoint.
const powerEndpointId = '1'

const powerEndpoint = ({ onOff }: Pick<ReportedState, 'onOff'>) =>
  onOff.find(({ endpointId }) => endpointId === powerEndpointId) ?? null

export const reportedPowerFromListItem = (item: CloudDeviceListItem | null): boolean | null =>
  (item && powerEndpoint(item)?.on) ?? null

export const reportedPowerFromDetail = ({ runtime }: CloudDeviceDetail): boolean | null =>
  powerEndpoint(runtime)?.on ?? null

export const reportedPowerObservedAtFromListItem = (item: CloudDeviceListItem | null): number | null =>
  item && epochMs(powerEndpoint(item)?.observedAt ?? item.runtimeUpdatedAt)

export const reportedPowerObservedAtFromDetail = ({ runtime }: CloudDeviceDetail): number | null =>
  epochMs(powerEndpoint(runtime)?.observedAt ?? null)

export function epochMs(text: string | null): number | null {
  const time = text === null ? Number.NaN : Date.parse(text)
  return Number.isFinite(time) ? time : null
}

/** Null unless the receipt carries the power that the cloud saw after the command. */
export function confirmedCloudPowerReportFromReceipt({
  route,
  status,
  result = {},
}: CommandReceipt): CloudPowerReport | null {
  const { reportedPower, reportedStateVersion, reportedObservedAt } = result
  if (route !== 'cloud' || status !== 'confirmed' || typeof reportedPower !== 'boolean') return null
  const isVersion = Number.isSafeInteger(reportedStateVersion) && Number(reportedStateVersion) >= 0
  return {
    on: reportedPower,
    stateVersion: isVersion ? Number(reportedStateVersion) : null,
    observedAt: typeof reportedObservedAt === 'string' ? reportedObservedAt : null,
  }
}

type CloudPowerProjection = {
  item: CloudDeviceListItem | null
  detail: CloudDeviceDetail | null
  report: CloudPowerReport
}

/** Null when one of the records knows something newer. */
export function projectConfirmedCloudPower(
  item: CloudDeviceListItem | null,
  detail: CloudDeviceDetail | null,
  report: CloudPowerReport,
): CloudPowerProjection | null {
  const newItem = item && applyConfirmedCloudPowerToListItem(item, report)
  const newDetail = detail && applyConfirmedCloudPowerToDetail(detail, report)
  const isOutdated = (item !== null && newItem === item) || (detail !== null && newDetail === detail)
  return isOutdated ? null : { item: newItem, detail: newDetail, report }
}

/** Gives the item itself when it knows something newer. */
export function applyConfirmedCloudPowerToListItem(
  item: CloudDeviceListItem,
  report: CloudPowerReport,
): CloudDeviceListItem {
  if (isOlder(report, item)) return item
  return {
    ...item,
    ...withPower(item, report),
    runtimeUpdatedAt: report.observedAt ?? item.runtimeUpdatedAt,
  }
}

/** Gives the detail itself when it knows something newer. */
export function applyConfirmedCloudPowerToDetail(
  detail: CloudDeviceDetail,
  report: CloudPowerReport,
): CloudDeviceDetail {
  const { runtime } = detail
  return isOlder(report, runtime)
    ? detail
    : { ...detail, runtime: { ...runtime, ...withPower(runtime, report) } }
}

function withPower(state: ReportedState, { on, stateVersion, observedAt }: CloudPowerReport): ReportedState {
  const power = { endpointId: powerEndpointId, on, observedAt }
  const known = powerEndpoint(state)
  return {
    stateVersion: stateVersion ?? state.stateVersion,
    onOff: known
      ? state.onOff.map((endpoint) => (endpoint === known ? power : endpoint))
      : [...state.onOff, power],
  }
}

/** Only where both are numbered. */
const isOlder = (
  { stateVersion: version }: { stateVersion: number | null },
  { stateVersion: known }: { stateVersion: number | null },
) => version !== null && known !== null && version < known

export type KnownPower = Pick<CloudDeviceListItem, 'stateVersion' | 'onOff' | 'runtimeUpdatedAt'>

/** For a device that isn't listed yet. */
export const knownPowerOf = (report: CloudPowerReport): KnownPower => ({
  ...withPower({ stateVersion: null, onOff: [] }, report),
  runtimeUpdatedAt: report.observedAt,
})

/** The fresh item, with the power known before where that is newer. */
export function preserveNewerCloudPower(
  previous: KnownPower | null | undefined,
  fresh: CloudDeviceListItem,
): CloudDeviceListItem {
  if (!previous || !isOlder(fresh, previous)) return fresh
  const { stateVersion, onOff, runtimeUpdatedAt } = previous
  return { ...fresh, stateVersion, onOff, runtimeUpdatedAt }
}

/** The fresh detail, with the newest power that the three records know. */
export function preserveNewerCloudDetailPower(
  previous: CloudDeviceDetail | null | undefined,
  fresh: CloudDeviceDetail,
  item: CloudDeviceListItem | null | undefined,
): CloudDeviceDetail {
  let newest: ReportedState = fresh.runtime
  for (const known of [previous?.runtime, item]) if (known && isOlder(newest, known)) newest = known
  const { stateVersion, onOff } = newest
  return { ...fresh, runtime: { ...fresh.runtime, stateVersion, onOff } }
}

/** Items keep their places; new ones follow in the page's order. */
export function mergeCloudDevicePages(
  existing: readonly CloudDeviceListItem[],
  page: readonly CloudDeviceListItem[],
): CloudDeviceListItem[] {
  const items = new Map(existing.map((item) => [item.deviceId, item]))
  for (const item of page) items.set(item.deviceId, preserveNewerCloudPower(items.get(item.deviceId), item))
  return [...items.values()]
}

const readBackAttempts = 10
const readBackPauseMs = 500

/**
 * The cloud confirms a command before the strip has reported its new state. Gives the first report that shows the
 * power expected, else the last one that shows any. Fails only when `assertCurrent` does.
 */
export async function readCloudPowerAfterControl(
  read: () => Promise<Omit<CloudPowerReport, 'on'> & { on: boolean | null }>,
  expectedOn: boolean,
  assertCurrent: () => void,
  sleep: (ms: number) => Promise<void> = wait,
): Promise<CloudPowerReport | null> {
  let latest: CloudPowerReport | null = null
  for (let attempt = 1; attempt <= readBackAttempts; attempt++) {
    assertCurrent()
    const report = await read().catch(() => null)
    assertCurrent()
    if (report && typeof report.on === 'boolean') latest = { ...report, on: report.on }
    if (report?.on === expectedOn) return latest
    if (attempt < readBackAttempts) await sleep(readBackPauseMs)
  }
  return latest
}
