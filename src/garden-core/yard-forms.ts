import {
  validYardCoordinates,
  validYardTimeZone,
  type YardLocationSync,
  type YardLocationSyncStatus,
  yardLocationSyncStatus,
} from '../domain'

/** The zone comes back as it was typed. */
export function parseYardLocationForm(longitudeText: string, latitudeText: string, timeZone: string) {
  const position = { longitude: degreesIn(longitudeText), latitude: degreesIn(latitudeText) }
  if (!validYardCoordinates(position)) throw new Error('yard_location_invalid')
  if (!validYardTimeZone(timeZone)) throw new Error('yard_timezone_invalid')
  return { ...position, timeZone, countryCode: 'CN' as const }
}

/** An empty field is no zero. */
const degreesIn = (text: string) => (text.trim() === '' ? Number.NaN : Number(text))

const syncLabels: Record<Exclude<YardLocationSyncStatus, 'unknown'>, string> = {
  pending: '等待同步',
  in_sync: '全部成功',
  partial_failed: '部分失败',
  blocked: '同步失败',
  not_configured: '庭院地理位置或时区未配置完整',
  superseded: '已由后续设置替代',
  retired: '绑定已失效',
}

/** How far a yard's location has reached a device, for its screen. */
export function presentYardLocationSync(sync: YardLocationSync) {
  const { fields, errorCode } = sync
  const status = yardLocationSyncStatus(sync)
  const unknownLabel = errorCode ? '安装信息尚未受理' : '同步状态未知'
  return {
    status,
    label: status === 'unknown' ? unknownLabel : syncLabels[status],
    fields,
    errorCode,
    canReset: status !== 'retired',
  }
}
