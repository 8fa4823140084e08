/*
 * Shows one zone in detail and lets its name, photo and manual duration be edited. A site editor
 * store, created once for the screen, holds the stored site beside the edits; the parts show an
 * edit where there is one and the stored value otherwise, and nothing is written before save. The
 * store loads when the screen gains focus and again when the device changes. The schedule below
 * only displays: it combines the program held by the editor with the live snapshot of the
 * controller.
 */
import { useIsFocused } from '@react-navigation/native'
import { CameraIcon } from 'phosphor-react-native/src/icons/Camera'
import { ImageIcon } from 'phosphor-react-native/src/icons/Image'
import { TimerIcon } from 'phosphor-react-native/src/icons/Timer'
import { useEffect, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { type StoreApi, useStore } from 'zustand'
import { useTx } from '../../../i18n'
import {
  comingRunsOfSite,
  MANUAL_DURATION_MAX_SECONDS,
  MANUAL_DURATION_MIN_SECONDS,
  type TidroSite,
} from '../../../irrigation'
import { files } from '../../../platform/files'
import { pickPhoto, takeKeptPhoto } from '../../../platform/photos'
import { useGardenStore, useMayControl } from '../../../state/garden'
import { useToast } from '../../../state/toast'
import {
  CardSection,
  darkColors,
  Field,
  Footer,
  LargeSectionHeader,
  PrimaryButton,
  Row,
  Screen,
  ScreenHeader,
  Text,
  useErrorFeedback,
  ViewOnlyNotice,
} from '../../../ui'
import type { ScreenProps } from '../../navigation'
import { useUnsavedWork } from '../../unsaved-work'
import { useNow } from '../../use-now'
import { InlineNotice, LoadingCard, TidroDurationSheet } from '../kit'
import { TidroScheduleList } from '../programs/schedule-list'
import { useRunningProgram } from '../programs/use-running-program'
import { tidroRepository } from '../repository'
import { formatDuration, reasonForRest, tellsProgram, tellsRuns } from '../rules'
import { useTidroController } from '../tidro'
import { createSiteEditor, hasUnsavedEdits, type SiteEditor } from './site-editor'
import { SitePhoto } from './site-photo'

export function TidroSiteDetailScreen({ navigation, route }: ScreenProps<'IrrigationSiteDetail'>) {
  const { deviceId, siteNumber } = route.params
  const t = useTx()
  const editor = useSiteEditor(deviceId, siteNumber)
  const site = useStore(editor, (state) => state.site)
  // While saving, the edits are still in the store but no longer count as unsaved, so they don't
  // hold up leaving the screen.
  useUnsavedWork(useStore(editor, (state) => !state.saving && hasUnsavedEdits(state)))
  // Read again, the site stays on the screen.
  const isWaiting = useStore(editor, (state) => state.loading && state.site === null)

  // Exactly one of three things fills the screen: the loading card, the notice that the site is
  // missing, or the site with its parts. The save button comes only with the site, but sits
  // outside the scrolling content.
  return (
    <>
      <ScreenHeader
        title={site?.name ?? t('tidro.zoneN', { n: siteNumber })}
        subtitle={t('tidro.siteDetail.subtitle')}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        {isWaiting && <LoadingCard label={t('tidro.siteDetail.loading')} />}
        {!isWaiting && !site && (
          <InlineNotice
            kind="error"
            title={t('tidro.siteDetail.missingTitle')}
            body={t('tidro.siteDetail.missingBody')}
          />
        )}
        {site && <SiteProfile editor={editor} site={site} />}
        {site && <SiteSchedule editor={editor} site={site} deviceId={deviceId} />}
      </Screen>
      {site && <SaveButton editor={editor} site={site} />}
    </>
  )
}

/**
 * Creates the editor and ties its loading to the focus of the screen. It returns the store itself
 * and not its state, so each part can subscribe to what it needs.
 */
function useSiteEditor(deviceId: string, siteNumber: number) {
  const garden = useGardenStore()
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()
  const isFocused = useIsFocused()
  const { device } = useTidroController(deviceId)
  // The initialiser runs only on the first render, which keeps the same store and its edits
  // through later ones. The ids are fixed at that moment, so one mounted screen serves one zone.
  const [editor] = useState(() =>
    createSiteEditor({
      deviceId,
      siteNumber,
      repository: tidroRepository,
      files,
      pickPhoto,
      takeKeptPhoto,
      notify,
      reportError,
      // A function and not a value, because the right to edit can change after the editor was
      // made. It is looked up at the time of each question.
      canEdit: () => garden.getState().canControl,
    }),
  )

  // biome-ignore lint/correctness/useExhaustiveDependencies: a device that has changed is read again
  useEffect(() => {
    // Out of focus nothing is loaded, and dropLoads runs when focus is lost, the device changes or
    // the screen goes away. Loading again on return is harmless to unsaved input, since the editor
    // keeps edits apart from the site.
    if (!isFocused) return
    void editor.getState().load()
    return () => editor.getState().dropLoads()
  }, [editor, isFocused, device])
  useRunningProgram(deviceId, editor.getState().load)
  return editor
}

/**
 * The site is passed along although the editor holds it too: there it may be null, and here it has
 * already been checked.
 */
type SitePartProps = { editor: StoreApi<SiteEditor>; site: TidroSite }

function SiteProfile({ editor, site }: SitePartProps) {
  const t = useTx()
  // Without a selector this part renders again on each change in the store, including every letter
  // typed into the name.
  const { edits, saving, edit, pickPhoto } = useStore(editor)
  const mayControl = useMayControl()
  const [isPicking, setIsPicking] = useState(false)
  // The sheet opens at the edited duration, so choosing a second time continues from the first
  // choice.
  const seconds = edits.manualDurationSeconds ?? site.manualDurationSeconds

  // Checks again on confirming, because the right may have been lost or a save begun while the
  // sheet was open; false then tells the sheet that nothing was taken. Otherwise the duration only
  // joins the edits and waits for save.
  function confirmDuration(manualDurationSeconds: number) {
    if (!mayControl || saving) return false
    edit({ manualDurationSeconds })
  }

  // The photo is compared with undefined and not joined with ??, because null is a value of its
  // own here: undefined means unchanged, null means no photo. The duration sheet is mounted only
  // while it is open, so it starts afresh from the current seconds each time.
  return (
    <>
      <CardSection title={t('tidro.siteDetail.profile')}>
        <SitePhoto
          photoPath={edits.photoPath === undefined ? site.photoPath : edits.photoPath}
          emptyLabel={t('tidro.siteDetail.noPhoto')}
          style={styles.photo}
        />
        <View style={styles.form}>
          <View style={styles.buttons}>
            <PrimaryButton
              label={t('tidro.siteDetail.takePhoto')}
              icon={CameraIcon}
              kind="secondary"
              disabled={!mayControl}
              onPress={() => pickPhoto('camera')}
              style={styles.button}
            />
            <PrimaryButton
              label={t('tidro.siteDetail.album')}
              icon={ImageIcon}
              kind="secondary"
              disabled={!mayControl}
              onPress={() => pickPhoto('library')}
              style={styles.button}
            />
          </View>
          <Field
            label={t('tidro.siteDetail.name')}
            value={edits.name ?? site.name}
            onChangeText={(name) => edit({ name })}
            editable={mayControl}
            maxLength={32}
          />
        </View>
        <View style={styles.separator} />
        <Row
          icon={TimerIcon}
          title={t('tidro.control.manualDuration')}
          value={formatDuration(seconds)}
          disabled={!mayControl || saving}
          onPress={() => setIsPicking(true)}
        />
      </CardSection>
      {!mayControl && (
        <ViewOnlyNotice title={t('tidro.readOnlyTitle')} body={t('tidro.siteDetail.readOnlyBody')} />
      )}
      {isPicking && (
        <TidroDurationSheet
          title={t('tidro.control.manualDuration')}
          seconds={seconds}
          minimum={MANUAL_DURATION_MIN_SECONDS}
          maximum={MANUAL_DURATION_MAX_SECONDS}
          onClose={() => setIsPicking(false)}
          onConfirm={confirmDuration}
        />
      )}
    </>
  )
}

function SaveButton({ editor, site }: SitePartProps) {
  const t = useTx()
  const saving = useStore(editor, (state) => state.saving)
  // A name of nothing but spaces counts as missing. As long as the name is untouched, the stored
  // one is judged.
  const hasName = useStore(editor, ({ edits }) => (edits.name ?? site.name).trim() !== '')
  const save = useStore(editor, (state) => state.save)
  const mayControl = useMayControl()
  // The missing name is given as the reason only to those who may edit; for the others the button
  // is simply disabled, since a name would not help them.
  return (
    <Footer>
      <PrimaryButton
        label={t(saving ? 'tidro.siteDetail.saving' : 'tidro.siteDetail.save')}
        isRunning={saving}
        disabled={!mayControl}
        whyNot={mayControl && !hasName && t('common.stillMissing', { what: t('tidro.siteDetail.name') })}
        onPress={save}
        style={styles.button}
      />
    </Footer>
  )
}

function SiteSchedule({ editor, site, deviceId }: SitePartProps & { deviceId: string }) {
  const t = useTx()
  const program = useStore(editor, (state) => state.program)
  const storedSettings = useStore(editor, (state) => state.settings)
  const { device, capabilities, snapshot } = useTidroController(deviceId)
  const now = useNow()
  // The settings in the live snapshot come first, and those the editor loaded from storage step in
  // when there are none, so a schedule can be shown without a connection.
  const settings = snapshot?.settings ?? storedSettings
  const rest = reasonForRest(site, settings)
  // A resting zone, or one whose device isn't known, gets an empty list without any calculation,
  // and the notice takes its place. If no settings are known at all, the first site is not treated
  // as a master valve.
  const sections =
    device && !rest
      ? comingRunsOfSite({
          program,
          settings,
          siteNumber: site.number,
          runtime: snapshot?.runtime ?? null,
          site1IsMaster: settings?.site1Mode === 2,
          usesRotationProgram: capabilities.usesRotationProgram,
          now,
        })
      : []

  // The hint and the empty notice ask different questions: tellsProgram looks at the controller as
  // a whole, while tellsRuns also takes this program into account.
  return (
    <View style={styles.schedule}>
      <LargeSectionHeader label={t('tidro.siteDetail.syncedSchedule')} />
      <Text>
        {t(
          tellsProgram(capabilities, snapshot)
            ? 'tidro.siteDetail.scheduleHint'
            : 'tidro.sites.writtenHereTitle',
        )}
      </Text>
      {sections.length > 0 ? (
        <TidroScheduleList sections={sections} />
      ) : (
        <NoSchedule rest={rest} isProgramTold={tellsRuns(capabilities, snapshot, program)} />
      )}
    </View>
  )
}

/**
 * Explains an empty schedule. A reason for rest takes precedence over what is known of the
 * program.
 */
function NoSchedule({ rest, isProgramTold }: { rest: 'disabled' | 'paused' | null; isProgramTold: boolean }) {
  const t = useTx()
  if (rest === 'paused') return <InlineNotice title={t('tidro.paused')} body={t('tidro.pausedBody')} />
  // Paused has returned above, so what is left here is a disabled zone.
  if (rest) {
    return <InlineNotice title={t('tidro.siteDetail.noSyncedTitle')} body={t('tidro.control.noZonesBody')} />
  }
  // Separates knowing that there is no run from not knowing whether there is one; only the title
  // differs.
  return (
    <InlineNotice
      title={t(isProgramTold ? 'tidro.siteDetail.noSyncedTitle' : 'tidro.sites.noKnownRun')}
      body={t('tidro.siteDetail.noSyncedBody')}
    />
  )
}

const styles = StyleSheet.create({
  content: { gap: 24, paddingTop: 12 },
  photo: { height: 190 },
  form: { gap: 14, padding: 14 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  button: { flexGrow: 1 },
  separator: { height: StyleSheet.hairlineWidth, backgroundColor: darkColors.lineStrong },
  schedule: { gap: 10 },
})
