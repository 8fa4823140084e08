/*
 * Looks up the lamps attached to a controller and imports the chosen ones into an area. A row
 * opens a sheet, where reading fills the list of candidates under distinct names, and importing
 * walks through that list and notes an outcome beside each lamp. Both jobs run through one shared
 * action; while either is running, the buttons are locked and the sheet declines a request to
 * close.
 */
import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { cloudErrorMessage, createRequestId } from '../../../cloud'
import type { ControllerCandidate } from '../../../domain'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useControllersStore } from '../../../state/controllers'
import {
  BottomSheet,
  CardSection,
  groupMembershipEditorStyles,
  MemberRow,
  PrimaryButton,
  Row,
  Text,
  useErrorFeedback,
  withToggled,
} from '../../../ui'
import { AreaChoices } from '../../onboarding'
import { useOneAction, useRunning } from '../../one-action'
import { withNamesOfTheirOwn } from './lamp-names'

/**
 * The sheet stays mounted while closed, so the candidates, the choice and the results are still
 * there when it's opened again.
 */
export function AttachedLamps({ controllerId }: { controllerId: string }) {
  const t = useTx()
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <CardSection title={t('controllerCloud.deviceManagement')}>
        <Row
          icon={LightbulbIcon}
          title={t('controllerCloud.syncAttached')}
          subtitle={t('controllerCloud.syncAttachedHint')}
          onPress={() => setIsOpen(true)}
        />
      </CardSection>
      <AttachedLampsSheet controllerId={controllerId} isOpen={isOpen} onClose={() => setIsOpen(false)} />
    </>
  )
}

type AttachedLampsSheetProps = { controllerId: string; isOpen: boolean; onClose: () => void }

/** Finds the lamps that are wired to the controller, and takes the chosen ones into the garden. */
export function AttachedLampsSheet({ controllerId, isOpen, onClose }: AttachedLampsSheetProps) {
  const t = useTx()
  const controllers = useControllersStore()
  const areas = useCorvane((account) => account.areas)
  const reportError = useErrorFeedback()
  const action = useOneAction<'read' | 'import'>()
  // The name of the job that is running, or null; it tells which of the two buttons shows
  // progress.
  const running = useRunning(action, (name) => name)

  // Null means nothing has been read yet; an empty list means a reading found no lamps, and that
  // alone shows the text saying so.
  const [candidates, setCandidates] = useState<ControllerCandidate[] | null>(null)
  const [chosenIds, setChosenIds] = useState<string[]>([])
  // Taken from the areas known at mounting; areas that arrive later don't change it, and without
  // any it is null.
  const [areaId, setAreaId] = useState(areas[0]?.id ?? null)
  /** By thing id. */
  const [results, setResults] = useState<ReadonlyMap<string, string>>(new Map())
  /** The same import has the same request id, however often it is tried. */
  const [requestIds] = useState(() => new Map<string, string>())

  const read = () =>
    void action.run('read', async (isStillHere) => {
      // Old outcomes go at once, but the old candidates stay listed until new ones arrive, also
      // when the reading fails.
      setResults(new Map())
      try {
        const found = await controllers.getState().discoverAttached(controllerId)
        // The sheet may have been left during the request, so nothing is stored or reported after
        // that.
        if (!isStillHere()) return
        const lamps = found.filter(({ kind }) => kind !== 'multi-channel-controller')
        // Looked up after the wait, so that the names are compared with the endpoints known by
        // now. An unknown controller counts as having none.
        const known = controllers.getState().find(controllerId)?.endpoints ?? []
        // With 'GL-12C' already known, two found lamps of that name become 'GL-12C 2' and 'GL-12C
        // 3'.
        setCandidates(withNamesOfTheirOwn(lamps, known))
        // Chosen ids could belong to lamps that this reading no longer lists.
        setChosenIds([])
      } catch (failure) {
        if (isStillHere()) reportError(failure)
      }
    })

  // A failed import is returned as text instead of being thrown, so the loop in `importChosen`
  // goes on with the next lamp.
  async function importLamp(candidate: ControllerCandidate): Promise<string> {
    const { thingId, name } = candidate
    // Everything that makes an import a different one is in the key: another area gets a new
    // request id, a plain repeat gets the old one.
    const key = JSON.stringify({ controllerId, thingId, name, areaId })
    const requestId = requestIds.get(key) ?? createRequestId()
    // Stored before the call, so that a try after a failure finds it.
    requestIds.set(key, requestId)
    try {
      await controllers.getState().importAttached({ controllerId, candidate, name, areaId, requestId })
      return t('controllerCloud.imported')
    } catch (failure) {
      return cloudErrorMessage(failure)
    }
  }

  // The choice isn't cleared afterwards, so pressing again repeats the same imports under the same
  // request ids.
  const importChosen = () =>
    void action.run('import', async (isStillHere) => {
      // One lamp at a time, in the order of the list. `candidates` and `chosenIds` are those of
      // the moment of pressing; the rows are disabled meanwhile.
      for (const candidate of candidates ?? []) {
        const { thingId } = candidate
        if (!chosenIds.includes(thingId)) continue
        // Checked before each lamp: leaving lets the import under way finish, but starts no other
        // and skips the refresh below.
        if (!isStillHere()) return
        const result = await importLamp(candidate)
        // A new map each time, since React wouldn't notice a change inside the old one.
        setResults((before) => new Map(before).set(thingId, result))
      }
      // Runs even if some imports failed. Its own failure is ignored, because each lamp already
      // shows its outcome.
      await controllers
        .getState()
        .refreshDetail(controllerId)
        .catch(() => {})
    })

  return (
    <BottomSheet
      visible={isOpen}
      scrollable
      title={t('controllerCloud.syncAttachedTitle')}
      subtitle={t('controllerCloud.syncAttachedHint')}
      onRequestClose={() => running === null}
      onClose={onClose}
    >
      <PrimaryButton
        kind="secondary"
        label={t(running === 'read' ? 'controllerCloud.readingAttached' : 'controllerCloud.readAttached')}
        isRunning={running === 'read'}
        disabled={running !== null}
        onPress={read}
      />
      {candidates?.length === 0 && (
        <Text style={styles.centered}>{t('controllerCloud.noAttachedCandidates')}</Text>
      )}
      {candidates && candidates.length > 0 && (
        <>
          <View style={groupMembershipEditorStyles.rows}>
            {candidates.map(({ thingId, name, kind }) => (
              <MemberRow
                key={thingId}
                name={name}
                detail={[`${thingId} · ${kind === 'tw-light' ? 'TW' : 'RGBTW'}`, results.get(thingId)]
                  .filter(Boolean)
                  .join('\n')}
                isChosen={chosenIds.includes(thingId)}
                disabled={running === 'import'}
                onPress={() => setChosenIds(withToggled(chosenIds, thingId))}
              />
            ))}
          </View>
          <AreaChoices areas={areas} areaId={areaId} disabled={running === 'import'} onChange={setAreaId} />
          <PrimaryButton
            label={t('controllerCloud.confirmImport')}
            isRunning={running === 'import'}
            disabled={chosenIds.length === 0 || running !== null}
            onPress={importChosen}
          />
        </>
      )}
    </BottomSheet>
  )
}

const styles = StyleSheet.create({
  centered: { textAlign: 'center' },
})
