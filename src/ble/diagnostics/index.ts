export {
  DEVICE_DIAGNOSTIC_DETAIL_DURATION_MS,
  type DetailedModeSnapshot,
  type DiagnosticEventInput,
  type DiagnosticExportFile,
  type DiagnosticsSummary,
  getLocalDeviceDiagnostics,
  LocalDeviceDiagnostics,
  resetLocalDeviceDiagnosticsForTests,
} from './log'
export {
  DEVICE_DIAGNOSTIC_MAX_TOTAL_BYTES,
  DEVICE_DIAGNOSTIC_RETENTION_MS,
  type DiagnosticFileInfo,
  diagnosticFilesToPrune,
} from './log-files'
export { redactDiagnosticData, redactDiagnosticText } from './redaction'
