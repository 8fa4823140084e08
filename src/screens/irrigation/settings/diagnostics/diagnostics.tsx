/*
 * Draws the diagnostics screen from two sources: the live values of the controller's connection,
 * and the log state that one hook holds. The top component calls that hook once and passes its
 * result down, so the log's card and the buttons for saving and clearing see the same progress.
 * The connection card reads the device values by itself. Clearing goes through a dialog first, and
 * its button is disabled while an archive is being saved.
 */
import { FileZipIcon } from 'phosphor-react-native/src/icons/FileZip'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { formatSize, type MessageKey, tx, useTx } from '../../../../i18n'
import type { TidroProtocolCapabilities } from '../../../../irrigation'
import { CardSection, PrimaryButton, Row, SwitchRow, showDialog } from '../../../../ui'
import { useTidroDevice } from '../../device'
import { InlineNotice } from '../../kit'
import { connectionPresentation } from '../../rules'
import { formatRemaining } from './log-texts'
import { locatorSummary } from './summary'
import { type DiagnosticsLog, useDiagnosticsLog } from './use-diagnostics-log'

/** What the app knows of the connection, and the way to hand it to support. */
export function Diagnostics() {
  const t = useTx()
  // A second call further down would keep its own summary and progress flags, and the card would
  // miss what the buttons do.
  const log = useDiagnosticsLog()
  const error = useTidroDevice(({ snapshot }) => snapshot?.error)
  return (
    <>
      <ConnectionSummary />
      <LogSection log={log} />
      {error && <InlineNotice kind="error" title={t('tidro.diag.recentError')} body={error} />}
      <InlineNotice title={t('tidro.diag.redactedTitle')} body={t('tidro.diag.redactedBody')} />
      <PrimaryButton
        label={t(log.isSaving ? 'tidro.diag.savingFile' : 'tidro.diag.saveFile')}
        icon={FileZipIcon}
        kind="secondary"
        isRunning={log.isSaving}
        onPress={log.saveArchive}
      />
      <PrimaryButton
        label={t(log.isClearing ? 'tidro.diag.clearingLogs' : 'tidro.diag.clearLogs')}
        icon={TrashIcon}
        kind="danger"
        isRunning={log.isClearing}
        disabled={log.isSaving}
        onPress={() => askToClear(log.clear)}
      />
    </>
  )
}

/**
 * Each value has its own selector. Device and snapshot may both be missing, so the rows have to
 * work without them.
 */
function ConnectionSummary() {
  const t = useTx()
  const device = useTidroDevice((values) => values.device)
  const snapshot = useTidroDevice((values) => values.snapshot)
  const linkState = useTidroDevice((values) => values.linkState)
  const capabilities = snapshot?.protocolCapabilities
  // Anything but "stable" is shown as the compatible identity, also when there is no device.
  const isStable = device?.identityQuality === 'stable'
  return (
    <CardSection title={t('tidro.diag.summary')}>
      <Row
        title={t('tidro.diag.connection')}
        value={connectionPresentation(snapshot?.state ?? null, linkState).label}
      />
      <Row title={t('tidro.settings.model')} value={device?.model} />
      <Row
        title={t('tidro.diag.firmwareShort')}
        value={snapshot?.firmwareVersion || t('tidro.settings.notReported')}
      />
      <Row
        title={t('tidro.diag.identity')}
        value={t(isStable ? 'tidro.diag.identityStable' : 'tidro.diag.identityCompat')}
      />
      <Row title={t('tidro.diag.bleLocator')} value={locatorSummary(snapshot)} />
      {readbacks.map(([field, title]) => (
        <Row key={field} title={t(title)} value={t(supportText(capabilities?.[field]))} />
      ))}
    </CardSection>
  )
}

/**
 * The order here is the order of the rows. The satisfies clause makes the compiler check each
 * field and message key, while as const keeps them literal for the lookup in the capabilities.
 */
const readbacks = [
  ['settingsReadback', 'tidro.diag.settingsReadback'],
  ['programReadback', 'tidro.diag.programReadback'],
  ['passwordReadback', 'tidro.diag.passwordReadback'],
] as const satisfies readonly (readonly [keyof TidroProtocolCapabilities, MessageKey])[]

/**
 * Keeps "not supported" apart from "not known": false gives the first, while null and undefined,
 * as before there is a snapshot, give the second.
 */
function supportText(isSupported: boolean | null | undefined): MessageKey {
  if (isSupported === true) return 'tidro.diag.capSupported'
  return isSupported === false ? 'tidro.diag.capUnsupported' : 'tidro.diag.capUnknown'
}

/**
 * Works before the summary was read: size, file count and dropped events then count as zero.
 * Storage is called unavailable only on an explicit false, so a missing summary doesn't look like
 * a failure. Detailed mode comes separately from the hook and has a value from the first render.
 */
function LogSection({ log: { summary, detailedMode, setDetailedMode } }: { log: DiagnosticsLog }) {
  const t = useTx()
  // With zero, the row for dropped events is left out altogether.
  const droppedEvents = summary?.droppedEventCount ?? 0
  return (
    <CardSection title={t('tidro.diag.localLogs')}>
      <SwitchRow
        title={t('tidro.diag.detailMode')}
        subtitle={t('tidro.diag.detailModeHint')}
        value={detailedMode.active}
        onChange={setDetailedMode}
      />
      <Row title={t('tidro.diag.detailRemaining')} value={formatRemaining(detailedMode)} />
      <Row
        title={t('tidro.diag.logSize')}
        subtitle={t('tidro.diag.logSizeHint')}
        value={formatSize(summary?.totalBytes ?? 0)}
      />
      <Row
        title={t('tidro.diag.logFiles')}
        value={
          summary?.storageAvailable === false
            ? t('tidro.diag.storageUnavailable')
            : t('tidro.diag.fileCount', { count: summary?.fileCount ?? 0 })
        }
      />
      {droppedEvents > 0 && (
        <Row
          title={t('tidro.diag.droppedEvents')}
          subtitle={t('tidro.diag.droppedHint')}
          value={String(droppedEvents)}
        />
      )}
    </CardSection>
  )
}

/**
 * Only the second button calls clear; cancelling leaves the log as it is. The texts come from tx,
 * since this runs in a press handler, where a hook can't be called.
 */
const askToClear = (clear: () => Promise<void>) =>
  showDialog({
    title: tx('tidro.diag.clearTitle'),
    message: tx('tidro.diag.clearBody'),
    buttons: [
      { text: tx('common.cancel'), style: 'cancel' },
      { text: tx('common.clear'), style: 'destructive', onPress: () => void clear() },
    ],
  })
