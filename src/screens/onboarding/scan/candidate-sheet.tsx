/*
 * Shows one bottom sheet for two stages of adding a device. First it presents the found candidate,
 * whose name and area are edited in the flow's store before binding. When the flow has a handoff,
 * the light strip's setup takes its place, and finishing or closing that setup goes back through
 * completeHandoff. The sheet holds little itself: the candidate last shown, and what the setup
 * reports about being busy and about the outcome of closing.
 */
import { useIsFocused } from '@react-navigation/native'
import { ShieldCheckIcon } from 'phosphor-react-native/src/icons/ShieldCheck'
import { useState } from 'react'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { BottomSheet, Field, GlassCard, PrimaryButton, Row, stillMissing, Text } from '../../../ui'
import { AreaChoices } from '../choices'
import { CloudConnection } from '../cloud-connection'
import type { ScannedDeviceCandidate } from './lookup-device'
import type { ScanFlow, ScanState, StripSetupOutcome } from './scan-flow'
import { ScannedLightStripSetup } from './scanned-light-strip-setup'

type CandidateSheetProps = { flow: ScanFlow; state: ScanState; isWatched: boolean }

/** The device that was found, and, once it is bound, what a light strip still needs. */
export function CandidateSheet({ flow, state, isWatched }: CandidateSheetProps) {
  const t = useTx()
  const { candidate, handoff, binding } = state
  const isFocused = useIsFocused()
  // Counts as busy until the setup reports otherwise, so a close request that comes before its
  // first report is refused.
  const [isSetupBusy, setIsSetupBusy] = useState(true)
  // The outcome that a close request would hand to the flow. The setup may change it; until then
  // closing counts as 'skipped'.
  const [closeOutcome, setCloseOutcome] = useState<StripSetupOutcome>('skipped')

  // It stays in the sheet while that goes away.
  const [shown, setShown] = useState(candidate)
  // Setting state while rendering makes React render again at once, and the comparison with shown
  // ends that loop. A null candidate is passed over, which keeps the last one in place.
  if (candidate && candidate !== shown) setShown(candidate)

  // Tells the sheet whether it may close. Without a handoff it may, unless a binding runs. With
  // one the answer is false either way: an idle setup is ended through completeHandoff, after
  // which the flow decides what follows, and a busy one just stays.
  function mayClose() {
    if (!handoff) return !binding
    if (!isSetupBusy) flow.completeHandoff(handoff, closeOutcome)
    return false
  }

  return (
    <BottomSheet
      visible={isFocused && (candidate !== null || handoff !== null)}
      scrollable
      title={t(handoff ? 'light.wifi.onboardingTitle' : 'management.scanCandidateTitle')}
      subtitle={t(handoff ? 'light.wifi.onboardingHint' : 'management.scanCandidateHint')}
      onRequestClose={mayClose}
      onClose={() => flow.giveUpCandidate(false)}
    >
      {handoff && isFocused && (
        <ScannedLightStripSetup
          key={handoff.localDeviceId}
          deviceId={handoff.localDeviceId}
          isWatched={isWatched}
          connect={handoff.connect}
          onComplete={(outcome) => flow.completeHandoff(handoff, outcome)}
          onBusyChange={setIsSetupBusy}
          onCloseOutcomeChange={setCloseOutcome}
        />
      )}
      {!handoff && shown && <Candidate flow={flow} state={state} candidate={shown} />}
    </BottomSheet>
  )
}

type CandidateProps = { flow: ScanFlow; state: ScanState; candidate: ScannedDeviceCandidate }

function Candidate({ flow, state, candidate }: CandidateProps) {
  const t = useTx()
  const areas = useCorvane((account) => account.areas)
  const { serialText, name, areaId, binding } = state
  // Edits go straight into the flow's store. Its setState merges, so typing a name leaves the
  // chosen area as it is.
  const { setState: change } = flow.store

  return (
    <>
      <GlassCard flat>
        <Row
          icon={ShieldCheckIcon}
          title={candidate.displayName}
          subtitle={`${candidate.productKey} · SN ${serialText}`}
          right={<CloudConnection status={candidate.connectionStatus} />}
        />
        {candidate.kind === 'light-strip' && <Row title="MAC" value={candidate.macAddress} />}
      </GlassCard>
      <Field
        label={t('management.name')}
        value={name}
        onChangeText={(text) => change({ name: text })}
        maxLength={40}
        editable={!binding}
      />
      <AreaChoices
        areas={areas}
        areaId={areaId}
        disabled={binding}
        onChange={(id) => change({ areaId: id })}
      />
      <Text>{t('management.scanCandidateNotice')}</Text>
      <PrimaryButton
        label={t(binding ? 'management.cloudBinding' : 'management.cloudConfirmAction')}
        isRunning={binding}
        whyNot={stillMissing(!name.trim() && t('management.name'))}
        onPress={flow.bind}
      />
      <PrimaryButton
        kind="secondary"
        label={t('management.scanAgain')}
        disabled={binding}
        onPress={() => flow.giveUpCandidate(true)}
      />
    </>
  )
}
