/*
 * Shows the coming runs of one program day by day and lets the user send it to the controller. A
 * store made once for the screen does the reading, connecting and writing; the parts here
 * subscribe to it and draw what it holds. It loads on focus and again when the link, the rights or
 * the controller's settings change. Notices scroll along above the days, while the button stays
 * below the list.
 */
import { useIsFocused } from '@react-navigation/native'
import { UploadSimpleIcon } from 'phosphor-react-native/src/icons/UploadSimple'
import { useEffect, useRef, useState } from 'react'
import { FlatList, StyleSheet, View } from 'react-native'
import { type StoreApi, useStore } from 'zustand'
import { useTx } from '../../../i18n'
import { isSameProgram, localCalendarDate, type TidroSite } from '../../../irrigation'
import { useCorvaneStore } from '../../../state/account'
import { useDevicesStore } from '../../../state/devices'
import { useToast } from '../../../state/toast'
import {
  darkColors,
  Footer,
  PrimaryButton,
  ScreenHeader,
  Text,
  useIsRoomy,
  ViewOnlyNotice,
} from '../../../ui'
import { type ScreenProps, useAppNavigation } from '../../navigation'
import { InlineNotice, LoadingCard, MiniButton, useCollapsedDays } from '../kit'
import { tidroRepository } from '../repository'
import { tellsProgram } from '../rules'
import { useTidroController, useTidroSources } from '../tidro'
import { createProgramPreview, type ProgramPreview } from './program-preview'
import { blockOf, blockText, createProgramSyncPort, type ProgramSyncState } from './program-sync'
import { programText } from './program-texts'
import { learnRunningProgram } from './running-program'
import { ScheduleDay } from './schedule-list'

/** Every run that a program will make, before it goes to the controller. */
export function TidroProgramPreviewScreen(props: ScreenProps<'IrrigationProgramPreview'>) {
  const t = useTx()
  const preview = useProgramPreview(props)
  // Selecting single values spares the list a render when only loading, syncing or connecting
  // changes. The notices and the footer follow the whole store themselves.
  const state = useStore(preview, (values) => values.state)
  const { collapsedDays, toggleDay } = useCollapsedDays()
  const nameOf = ({ name, disabled }: TidroSite) =>
    disabled ? `${name} · ${t('tidro.sites.disabled')}` : name
  // Keyed by site number for the days to look up: a disabled site 3 named Lawn gives the key 3
  // with Lawn, a dot and the word for disabled. Empty until the first state is there.
  const siteNames = Object.fromEntries(state?.sites.map((site) => [site.number, nameOf(site)]) ?? [])
  const syncError = useStore(preview, (values) => values.syncError)
  const list = useRef<FlatList>(null)

  // It is told above the first day, and the button can be pressed from any.
  useEffect(() => {
    // A new attempt clears the error before it starts, so failing twice with the same text scrolls
    // up twice. Clearing it leaves the list where it is.
    if (syncError) list.current?.scrollToOffset({ offset: 0 })
  }, [syncError])

  return (
    <>
      <ScreenHeader
        title={state ? t('tidro.preview.titleWithTag', { tag: state.program.tag }) : t('tidro.preview.title')}
        onBack={props.navigation.goBack}
      />
      <FlatList
        ref={list}
        data={state?.preview.sections ?? []}
        keyExtractor={({ dateKey }) => dateKey}
        renderItem={({ item }) => (
          <ScheduleDay
            section={item}
            siteNames={siteNames}
            isOpen={!collapsedDays.has(item.dateKey)}
            onToggle={() => toggleDay(item.dateKey)}
          />
        )}
        ListHeaderComponent={<Notices preview={preview} deviceId={props.route.params.deviceId} />}
        initialNumToRender={4}
        showsVerticalScrollIndicator={false}
        style={styles.list}
        contentContainerStyle={styles.content}
      />
      <SyncFooter preview={preview} deviceId={props.route.params.deviceId} />
    </>
  )
}

type PreviewProps = { preview: StoreApi<ProgramPreview> }

function useProgramPreview({ navigation, route }: ScreenProps<'IrrigationProgramPreview'>) {
  const { deviceId, slot } = route.params
  const sources = useTidroSources()
  const hub = useDevicesStore()
  const account = useCorvaneStore()
  const notify = useToast((toasts) => toasts.notify)
  const isFocused = useIsFocused()
  const { connected, canEdit, snapshot } = useTidroController(deviceId)
  const settings = snapshot?.settings
  // Made at the first render only, so a later render can't drop a write under way. The functions
  // below look up the session, the garden and the focus when they are called, not when the store
  // is made.
  const [preview] = useState(() =>
    createProgramPreview({
      deviceId,
      slot,
      port: createProgramSyncPort({ ...sources, hub, repository: tidroRepository }),
      // Asks the hub for the session at each call, so that after connecting again the present
      // session is used and not an earlier one.
      learnRunning: (how) =>
        learnRunningProgram(hub.getState().getTidroSession(deviceId), tidroRepository, deviceId, how),
      connect: () => hub.getState().connectDevice(deviceId),
      // The store takes this hold before it writes and calls the returned function afterwards,
      // also when writing failed.
      keepLink: () => hub.getState().needLink(deviceId, 'press'),
      notify,
      isLookedAt: navigation.isFocused,
      // Compared before and after a write: if another garden was opened in between, the outcome is
      // neither notified nor followed by going back.
      yardId: () => account.getState().activeYard?.id ?? null,
      goBack: navigation.goBack,
    }),
  )

  // biome-ignore lint/correctness/useExhaustiveDependencies: what the controller tells changes what can be done
  useEffect(() => {
    // Several of these values may change in quick succession. Each change starts another load, and
    // the store drops the results of all but the newest.
    if (isFocused) void preview.getState().load()
  }, [preview, isFocused, connected, canEdit, settings])
  return preview
}

function Notices({ preview, deviceId }: PreviewProps & { deviceId: string }) {
  const t = useTx()
  // One notice serves both errors, and a failed write goes before a failed read. The loading card
  // is for the first load only: a later one leaves the earlier state on view.
  const { state, loading, readError, syncError } = useStore(preview)
  return (
    <View style={styles.notices}>
      <Text>{t('tidro.preview.subtitle')}</Text>
      {loading && !state && <LoadingCard label={t('tidro.preview.generating')} />}
      {state && <StateNotices state={state} deviceId={deviceId} />}
      {state && !state.ready && <OfflineNotice preview={preview} />}
      {state && <RunningProgram state={state} deviceId={deviceId} />}
      {(syncError ?? readError) && (
        <InlineNotice
          kind="error"
          title={t('tidro.preview.cannotSync')}
          body={syncError ?? readError ?? undefined}
        />
      )}
    </View>
  )
}

function StateNotices({ state, deviceId }: { state: ProgramSyncState; deviceId: string }) {
  // These conditions don't exclude each other, so a paused controller with an incomplete draft
  // gets both notices. The conflict notice leads to the editor of the same slot; on coming back
  // here, focus starts a new load.
  const { preview, validation, canEdit, settings, program } = state
  const t = useTx()
  const conflictText = useConflictText(deviceId)
  const navigation = useAppNavigation()
  return (
    <>
      {settings?.standby && (
        <InlineNotice kind="warning" title={t('tidro.paused')} body={t('tidro.pausedBody')} />
      )}
      {preview.hasConflict && (
        <InlineNotice kind="error" title={t('tidro.preview.conflictTitle')} body={conflictText}>
          <MiniButton
            label={t('tidro.editorScreen.title', { tag: program.tag })}
            active
            onPress={() => navigation.navigate('IrrigationProgramEditor', { deviceId, slot: program.slot })}
          />
        </InlineNotice>
      )}
      {!preview.hasRuns && (
        <InlineNotice title={t('tidro.preview.noRunsTitle')} body={t('tidro.preview.noRunsBody')} />
      )}
      {validation && (
        <InlineNotice
          kind="warning"
          title={t('tidro.preview.draftIncompleteTitle')}
          body={t('tidro.preview.draftIncompleteBody')}
        />
      )}
      {!canEdit && <ViewOnlyNotice title={t('tidro.readOnlyTitle')} body={t('tidro.preview.readOnlyBody')} />}
    </>
  )
}

function OfflineNotice({ preview }: PreviewProps) {
  const t = useTx()
  // The store's connect doesn't count its calls, so the button is disabled while one is running.
  const { connecting, connect } = useStore(preview)
  return (
    <InlineNotice
      kind="warning"
      title={t('tidro.preview.offlineTitle')}
      body={t('tidro.preview.offlineBody')}
    >
      <MiniButton
        label={t(connecting ? 'tidro.connecting' : 'tidro.connectDevice')}
        active
        disabled={connecting}
        onPress={connect}
      />
    </InlineNotice>
  )
}

/** Nobody's program is overwritten unseen, nor begun anew by somebody who only wants to see its days. */
function RunningProgram({
  state: { program, running, sites, settings, canEdit },
  deviceId,
}: {
  state: ProgramSyncState
  deviceId: string
}) {
  const t = useTx()
  const { capabilities, snapshot } = useTidroController(deviceId)
  // Serves as both flag and text: it is empty when the controller tells its program, and otherwise
  // the explanation that is added to whichever notice is shown.
  const untold = tellsProgram(capabilities, snapshot) ? '' : t('tidro.preview.untoldBody')
  // With no running program known, there is nothing to compare. Only a controller that doesn't
  // tell its program gets a notice then.
  if (!running) return untold ? <InlineNotice title={t('tidro.preview.untoldTitle')} body={untold} /> : null

  const { tag, parameters, intervalsFrom } = running
  // A different program is about to be replaced, so its contents are spelled out. From here down
  // the two are the same, and the question is only what sending it again would do.
  if (!isSameProgram(running, program)) {
    const text = programText(running, sites, settings?.site1Mode === 2)
    return <InlineNotice title={t('tidro.preview.replaces', { tag })} body={inLines(text, untold)} />
  }
  // For repeat mode 2 the day from which the intervals count matters: if that was yesterday, the
  // user is warned that counting begins anew; if it is today, the usual advice is shown.
  const countsAnew = parameters.repeatMode === 2 && intervalsFrom !== localCalendarDate()
  // Somebody who may only look gets no advice, and inLines then leaves out the empty text. The
  // warning about counting anew is shown to them too.
  const advice = canEdit ? t('tidro.preview.switchToAnother') : ''
  return (
    <InlineNotice
      title={untold ? t('tidro.preview.untoldTitle') : t('tidro.preview.runsAlready', { tag })}
      body={inLines(countsAnew ? t('tidro.preview.countsAnew') : advice, untold)}
    />
  )
}

/**
 * Drops empty texts, so no blank line is left: an empty text and 'b' give 'b', while 'a' and 'b'
 * give two lines.
 */
const inLines = (...texts: string[]) => texts.filter(Boolean).join('\n')

/** Where the zones water one after another, a start gets in the way of all of them. */
function useConflictText(deviceId: string): string {
  const t = useTx()
  const { usesRotationProgram } = useTidroController(deviceId).capabilities
  return t(usesRotationProgram ? 'tidro.preview.conflictInRotation' : 'tidro.preview.conflictBody')
}

function SyncFooter({ preview, deviceId }: PreviewProps & { deviceId: string }) {
  const t = useTx()
  const conflictText = useConflictText(deviceId)
  const { state, syncing, sync } = useStore(preview)
  // Before the first load there is no state, which counts as no conflict.
  const hasConflict = state?.preview.hasConflict === true
  // A block doesn't disable the button: its reason goes to the button as whyNot. Only a missing
  // state disables it, as there is nothing to send yet. A second press during a write is ignored
  // by sync itself.
  const block = state && blockOf(state)
  // With little room the days come first: a conflict is told above them too.
  const isRoomy = useIsRoomy()
  return (
    <Footer>
      {isRoomy && (
        <Text kind="detail" color={hasConflict ? 'danger' : 'mutedStrong'} style={styles.footnote}>
          {hasConflict ? conflictText : t('tidro.preview.pendingHint')}
        </Text>
      )}
      <PrimaryButton
        label={t(syncing ? 'tidro.preview.syncing' : 'tidro.preview.confirmSync')}
        icon={UploadSimpleIcon}
        isRunning={syncing}
        disabled={!state}
        whyNot={block && blockText(block)}
        onPress={sync}
        style={styles.button}
      />
    </Footer>
  )
}

/**
 * The list takes all the height that the header and the footer leave, which keeps the footer at
 * the bottom also when there are few days.
 */
const styles = StyleSheet.create({
  list: { flex: 1, backgroundColor: darkColors.ink950 },
  content: { gap: 12, paddingTop: 12, paddingHorizontal: 18, paddingBottom: 24 },
  notices: { gap: 12 },
  footnote: { width: '100%', textAlign: 'center' },
  button: { flex: 1 },
})
