// Fixed forms of text that records carry: ids, calendar dates, points in time.

const uuid = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i
const calendarDate = /^\d{4}-\d{2}-\d{2}$/
const dateTime =
  /^(\d{4}-\d{2}-\d{2})T([01]\d|2[0-3]):[0-5]\d(:[0-5]\d(\.\d+)?)?(Z|[+-]([01]\d|2[0-3]):?[0-5]\d)?$/i

/** Only the form counts, in either letter case; no version digit is asked for. */
export function isUuidText(value: unknown): value is string {
  return typeof value === 'string' && uuid.test(value)
}

/** A real day written as year, month and day: "2024-02-29". Such texts sort by date. */
export function isCalendarDate(value: unknown): value is string {
  if (typeof value !== 'string' || !calendarDate.test(value)) return false
  // Some engines let 30 February roll over into March, others refuse it.
  const midnight = Date.parse(`${value}T00:00:00.000Z`)
  return Number.isFinite(midnight) && new Date(midnight).toISOString().startsWith(value)
}

/** An ISO 8601 date and time, with or without its offset. Read here because engines differ in what they accept. */
export function isDateTimeText(value: unknown): value is string {
  return typeof value === 'string' && isCalendarDate(dateTime.exec(value)?.[1])
}
