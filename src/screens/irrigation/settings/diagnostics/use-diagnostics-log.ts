/*
 * Holds the state behind the diagnostics screen and runs its three actions on the device log:
 * switching detailed mode, saving an archive and clearing. A save passes through permission, log
 * files, summary, ZIP and file name before the file is stored, and a toast tells how it ended. The
 * log's summary is read on mounting and again after each action, while detailed mode is followed
 * through a subscription and a timer.
 */
import { useEffect, useState } from 'react'
import {
  type DetailedModeSnapshot,
  type DiagnosticsSummary,
  getLocalDeviceDiagnostics,
} from '../../../../ble'
import { clearErrorDiagnostics, getErrorDiagnostics, recordErrorDiagnostic } from '../../../../cloud'
import { useTx } from '../../../../i18n'
import { downloads } from '../../../../platform/downloads'
import { useToast } from '../../../../state/toast'
import { useErrorFeedback } from '../../../../ui'
import { useTidroDevice } from '../../device'
import { buildDiagnosticArchive, tidroDiagnosticFileName } from './archive'
import { saveTidroDiagnosticArchive } from './save-archive'
import { buildDiagnosticSummary } from './summary'

export type DiagnosticsLog = {
  /** Null until it was read. */
  summary: DiagnosticsSummary | null
  /**
   * A snapshot, not a live value: remainingMs is as old as the last reading.
   */
  detailedMode: DetailedModeSnapshot
  setDetailedMode(isOn: boolean): void
  isSaving: boolean
  saveArchive(): Promise<void>
  isClearing: boolean
  clear(): Promise<void>
}

/** The app's log of its devices, and what can be done with it. */
export function useDiagnosticsLog(): DiagnosticsLog {
  const log = getLocalDeviceDiagnostics()
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()
  const device = useTidroDevice((values) => values.device)
  const snapshot = useTidroDevice((values) => values.snapshot)
  const [summary, setSummary] = useState<DiagnosticsSummary | null>(null)
  // Read during the first render, so the switch doesn't start in the wrong position.
  const [detailedMode, setDetailedModeSnapshot] = useState(() => log.getDetailedModeSnapshot())
  const [isSaving, setIsSaving] = useState(false)
  const [isClearing, setIsClearing] = useState(false)

  const readSummary = async () => setSummary(await log.getSummary())

  useEffect(() => {
    const readMode = () => setDetailedModeSnapshot(log.getDetailedModeSnapshot())
    const unsubscribe = log.subscribe(readMode)
    // The subscription reports changes; the timer keeps the countdown moving between them.
    const timer = setInterval(readMode, 1000)
    log.getSummary().then(setSummary)
    return () => {
      unsubscribe()
      clearInterval(timer)
    }
  }, [log])

  async function saveArchive() {
    // Without a device there is no model for the file name and nothing to summarize.
    if (!device) return
    setIsSaving(true)
    try {
      // Asked before anything is read or compressed, so a refusal costs no work. Where downloads
      // is null, no permission is needed. The return below still passes through finally, which
      // resets isSaving.
      if (downloads && (await downloads.requestPermission()) !== 'granted') {
        reportError(new Error('permission_denied'), { message: t('tidro.diag.storagePermissionBody') })
        return
      }
      // Read before the summary that goes into the manifest, so the two are taken at slightly
      // different moments.
      const logFiles = await log.readExportFiles()
      const archive = await buildDiagnosticArchive({
        summary: buildDiagnosticSummary(device, snapshot),
        errors: getErrorDiagnostics(),
        logFiles,
        log: await log.getSummary(),
      })
      const fileName = tidroDiagnosticFileName(device.model)
      const { displayPath } = await saveTidroDiagnosticArchive({ archive, fileName })
      notify(t('tidro.diag.savedBody', { path: displayPath }))
    } catch (failure) {
      recordErrorDiagnostic(failure)
      const [title, text] = [t('tidro.diag.saveFailedTitle'), t('tidro.diag.saveFailedBody')]
      notify(t('common.titled', { title, text }), { variant: 'error' })
    } finally {
      setIsSaving(false)
      await readSummary()
    }
  }

  async function clear() {
    setIsClearing(true)
    // The app's own errors are cleared only after the log reports success. Otherwise they stay,
    // and the user is told that clearing was incomplete.
    if (await log.clear()) {
      clearErrorDiagnostics()
    } else {
      const [title, text] = [t('tidro.diag.clearIncompleteTitle'), t('tidro.diag.clearIncompleteBody')]
      notify(t('common.titled', { title, text }), { variant: 'error' })
    }
    await readSummary()
    setIsClearing(false)
  }

  return {
    summary,
    detailedMode,
    // Doesn't set the state itself: the switch moves when the log's snapshot is next read, by the
    // subscription or within a second by the timer.
    setDetailedMode(isOn) {
      if (isOn) log.startDetailedMode()
      else log.stopDetailedMode()
      void readSummary()
    },
    isSaving,
    saveArchive,
    isClearing,
    clear,
  }
}
