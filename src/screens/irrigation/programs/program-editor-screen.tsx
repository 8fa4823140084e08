/*
 * Lets the user change one program and shows what becomes of the draft. The draft lives in a store
 * that is made once for the screen: it is read whenever the screen gains focus, changed by the
 * form through edit, and handed over for storing once more before the screen is removed. The form
 * holds no copy of the program, so each edit reaches it again as new store state.
 */
import { useIsFocused } from '@react-navigation/native'
import { useEffect, useState } from 'react'
import { StyleSheet } from 'react-native'
import { useStore } from 'zustand'
import { useTx } from '../../../i18n'
import { type TidroProgram, validateProgramForDownload } from '../../../irrigation'
import { useGardenStore } from '../../../state/garden'
import { Screen, ScreenHeader, Text, useErrorFeedback } from '../../../ui'
import type { ScreenProps } from '../../navigation'
import { InlineNotice, LoadingCard } from '../kit'
import { tidroRepository } from '../repository'
import { useTidroController } from '../tidro'
import { createProgramDraft, type ProgramDraft } from './program-draft'
import { TidroProgramEditor } from './program-editor'
import { useRunningProgram } from './use-running-program'

/** Changes one program on the phone; the controller gets it from the preview. */
export function TidroProgramEditorScreen(props: ScreenProps<'IrrigationProgramEditor'>) {
  const { deviceId, slot } = props.route.params
  const t = useTx()
  const { device, capabilities, canEdit } = useTidroController(deviceId)
  const draft = useProgramDraft(props)
  const { program, loading, readError, sites, site1IsMaster, edit } = draft
  // The form needs both. Once loading is over, a lack of either shows the error notice, with the
  // read error as its title if there is one.
  const isFound = program !== null && device !== null

  return (
    <>
      <ScreenHeader
        title={t('tidro.editorScreen.title', { tag: program?.tag ?? slot })}
        subtitle={t(canEdit ? 'tidro.editorScreen.subtitleEdit' : 'tidro.editorScreen.subtitleReadOnly')}
        onBack={props.navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        {loading && !program && <LoadingCard label={t('tidro.editorScreen.loading')} />}
        {isFound && (
          <TidroProgramEditor
            value={program}
            sites={sites}
            site1IsMaster={site1IsMaster}
            usesRotationProgram={capabilities.usesRotationProgram}
            readOnly={!canEdit}
            onChange={edit}
          />
        )}
        {!isFound && !loading && (
          <InlineNotice kind="error" title={readError ?? t('tidro.editorScreen.missing')} />
        )}
        {program && <DraftState draft={draft} program={program} canEdit={canEdit} />}
      </Screen>
    </>
  )
}

function useProgramDraft({ navigation, route }: ScreenProps<'IrrigationProgramEditor'>): ProgramDraft {
  const { deviceId, slot } = route.params
  const garden = useGardenStore()
  const reportError = useErrorFeedback()
  const isFocused = useIsFocused()
  // The initializer runs at the first render only, so later renders keep the same store and the
  // changes in it. The slot and device are those of that first render.
  const [draft] = useState(() =>
    createProgramDraft({
      deviceId,
      slot,
      repository: tidroRepository,
      reportError,
      // Asked at each edit and on leaving, not remembered from the first render, so a right that
      // is lost while the screen is open counts at once.
      canEdit: () => garden.getState().canControl,
    }),
  )

  // Also runs on coming back to this screen. Once something was edited, load keeps the draft's
  // program and renews only the sites and the master setting.
  useEffect(() => {
    if (isFocused) void draft.getState().load()
  }, [draft, isFocused])
  // The store never replaces its load, so this is the same function at every render.
  useRunningProgram(deviceId, draft.getState().load)
  // Removal doesn't wait for leave, so a failure to store is told through reportError, which
  // doesn't need this screen. The function that addListener returns ends the listening when the
  // effect is cleaned up.
  useEffect(
    () => navigation.addListener('beforeRemove', () => void draft.getState().leave()),
    [navigation, draft],
  )
  return useStore(draft)
}

type DraftStateProps = { draft: ProgramDraft; program: TidroProgram; canEdit: boolean }

/** What becomes of the changes. */
function DraftState({ draft, program, canEdit }: DraftStateProps) {
  const t = useTx()
  // Completeness doesn't hold back storing: a draft without start times gets the warning and is
  // still reported as saved.
  const isComplete = !validateProgramForDownload(program, draft.site1IsMaster)
  return (
    <>
      {!isComplete && canEdit && (
        <InlineNotice
          kind="warning"
          title={t('tidro.editorScreen.draftIncompleteTitle')}
          body={t('tidro.editorScreen.draftIncompleteBody')}
        />
      )}
      {draft.saveError && (
        <InlineNotice kind="error" title={t('tidro.editorScreen.saveFailedTitle')} body={draft.saveError} />
      )}
      {canEdit && (
        <Text kind="detail" role="status" style={styles.hint}>
          {t(draft.saving ? 'tidro.editorScreen.saving' : 'tidro.editorScreen.autoSaved')}
        </Text>
      )}
    </>
  )
}

const styles = StyleSheet.create({
  content: { gap: 24, paddingTop: 12 },
  hint: { marginTop: -12, textAlign: 'center' },
})
