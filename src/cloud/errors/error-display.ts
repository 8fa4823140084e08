// The app doesn't use this yet.

import { CorvaneError } from './errors'

export type ErrorDisplayOptions = {
  /** What the user is told in any case. */
  fallbackMessage: string
  /** Adds what only support can use. */
  includeDiagnostics: boolean
  labels: {
    errorCode: string
    serverCode: string
    httpStatus: string
    details: string
    hint: string
    requestId: string
  }
}

/** A text of several lines for a detailed view of a cloud error. */
export function formatErrorForDisplay(error: unknown, options: ErrorDisplayOptions): string {
  const { fallbackMessage, includeDiagnostics, labels } = options
  if (!(error instanceof CorvaneError)) {
    return (includeDiagnostics && error instanceof Error && error.message) || fallbackMessage
  }

  const line = (label: string, value: string | number | undefined) => (value ? [`${label}：${value}`] : [])
  return [
    fallbackMessage,
    ...line(labels.errorCode, error.code),
    ...line(labels.serverCode, error.serverCode),
    ...(includeDiagnostics
      ? [
          ...line(labels.httpStatus, error.status),
          ...line(labels.details, error.details),
          ...line(labels.hint, error.hint),
        ]
      : []),
    ...line(labels.requestId, error.requestId),
  ].join('\n')
}
