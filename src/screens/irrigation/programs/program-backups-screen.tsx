/*
 * Lists the backups for the current account, yard and controller model, and imports one of them
 * once the user has confirmed it. `useProgramBackups` makes one store for as long as the screen is
 * mounted, and loads it anew when the screen gains focus or the owner changes. The screen draws
 * the store's state as a spinner, an error, an empty notice or cards. A press on a card goes
 * through `ask` to the store's `importBackup`, which checks the right to edit once more.
 */
import { useIsFocused } from '@react-navigation/native'
import { ArchiveIcon } from 'phosphor-react-native/src/icons/Archive'
import { useEffect, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useStore } from 'zustand'
import { formatDateTime, useTx } from '../../../i18n'
import { PROGRAM_TAGS, type TidroProgramBackup } from '../../../irrigation'
import { useCorvane } from '../../../state/account'
import { useGardenStore } from '../../../state/garden'
import { useToast } from '../../../state/toast'
import {
  darkColors,
  GlassCard,
  Screen,
  ScreenHeader,
  showDialog,
  Text,
  useErrorFeedback,
  ViewOnlyNotice,
} from '../../../ui'
import type { ScreenProps } from '../../navigation'
import { useStillHere } from '../../still-here'
import { InlineNotice, LoadingCard, MiniButton } from '../kit'
import { tidroRepository } from '../repository'
import { useTidroController } from '../tidro'
import { createProgramBackups, type ProgramBackups } from './program-backups'

export function TidroProgramBackupsScreen(props: ScreenProps<'IrrigationProgramBackups'>) {
  const t = useTx()
  const { loading, backups, readError, importingId, importBackup } = useProgramBackups(props)
  const { canEdit } = useTidroController(props.route.params.deviceId)

  // Only the second button starts the import; cancelling has no handler. The promise can be left
  // alone because `importBackup` reports a failed import itself.
  const ask = (backup: TidroProgramBackup) =>
    showDialog({
      title: t('tidro.backups.importTitle'),
      message: t('tidro.backups.importBody', { name: backup.name }),
      buttons: [
        { text: t('common.cancel'), style: 'cancel' },
        { text: t('tidro.backups.confirmImport'), onPress: () => void importBackup(backup) },
      ],
    })

  // The spinner needs an empty list, so loading again on focus leaves the cards in place. An error
  // can stand above cards from an earlier load, since a failed read doesn't clear them. The empty
  // notice waits until loading has ended without an error, or a failed read would look like a
  // phone without backups. While one import runs, the buttons of all cards are disabled.
  return (
    <>
      <ScreenHeader
        title={t('tidro.backups.title')}
        subtitle={t('tidro.backups.subtitle')}
        onBack={props.navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        {loading && backups.length === 0 && <LoadingCard label={t('tidro.backups.loading')} />}
        {readError && <InlineNotice kind="error" title={readError} />}
        {!loading && !readError && backups.length === 0 && (
          <InlineNotice title={t('tidro.backups.emptyTitle')} body={t('tidro.backups.emptyBody')} />
        )}
        {!canEdit && (
          <ViewOnlyNotice title={t('tidro.readOnlyTitle')} body={t('tidro.backups.readOnlyBody')} />
        )}
        {backups.map((backup) => (
          <BackupCard
            key={backup.id}
            backup={backup}
            isImporting={backup.id === importingId}
            disabled={!canEdit || importingId !== null}
            onImport={() => ask(backup)}
          />
        ))}
      </Screen>
    </>
  )
}

function useProgramBackups({ navigation, route }: ScreenProps<'IrrigationProgramBackups'>): ProgramBackups {
  const { deviceId } = route.params
  const garden = useGardenStore()
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()
  const keepWatch = useStillHere()
  const isFocused = useIsFocused()
  const accountId = useCorvane((account) => account.accountId)
  const yardId = useCorvane((account) => account.activeYard?.id)
  const { device, capabilities } = useTidroController(deviceId)
  const model = device && capabilities.model
  // The function given to `useState` runs at the first drawing only, so the list and a running
  // import outlast later drawings. The store accordingly keeps the dependencies of that first
  // drawing, `deviceId` among them.
  const [backups] = useState(() =>
    createProgramBackups({
      deviceId,
      repository: tidroRepository,
      notify,
      reportError,
      keepWatch,
      // Asked at the moment of the import. A plain value would be fixed at what it was when the
      // store was made.
      canEdit: () => garden.getState().canControl,
      goBack: navigation.goBack,
    }),
  )

  // Losing focus starts nothing and doesn't stop a load under way; coming back loads again, so the
  // list takes in what was changed elsewhere meanwhile.
  useEffect(() => {
    if (!isFocused) return
    // An owner needs all three parts. Until they are known, or when one goes away, null is loaded,
    // which empties the list instead of leaving the backups of a former owner in view.
    const owner = accountId && yardId && model ? { accountId, yardId, model } : null
    void backups.getState().load(owner)
  }, [backups, isFocused, accountId, yardId, model])
  // Without a selector, the screen is drawn again at every change of the store.
  return useStore(backups)
}

/**
 * `isImporting` marks the one card whose backup is being imported and only changes the button's
 * label; `disabled` also holds for the others meanwhile.
 */
type BackupCardProps = {
  backup: TidroProgramBackup
  isImporting: boolean
  disabled: boolean
  onImport: () => void
}

function BackupCard({ backup, isImporting, disabled, onImport }: BackupCardProps) {
  const t = useTx()
  const { name, model, programs, selectedProgramSlot, createdAt } = backup
  // Slots count from 1 and the tags from 0, so slot 1 takes `PROGRAM_TAGS[0]`. A backup without a
  // selected slot gets a text that says so.
  const slot = selectedProgramSlot
    ? t('tidro.backups.currentSlot', { slot: PROGRAM_TAGS[selectedProgramSlot - 1] })
    : t('tidro.backups.slotUnspecified')
  // The visible label changes during an import, while the spoken one keeps naming the backup and
  // the action. With several cards, that name is what tells their buttons apart by ear.
  return (
    <GlassCard flat style={styles.card}>
      <ArchiveIcon size={22} color={darkColors.amberText} />
      <View style={styles.texts}>
        <Text kind="name">{name}</Text>
        <Text kind="detail">{`${formatDateTime(createdAt)} · ${slot}`}</Text>
        <Text kind="detail">
          {`${model} · ${t('tidro.backups.programCount', { count: programs.length })}`}
        </Text>
      </View>
      <View style={styles.action}>
        <MiniButton
          label={t(isImporting ? 'tidro.backups.importing' : 'tidro.backups.import')}
          aria-label={`${name} · ${t('tidro.backups.import')}`}
          disabled={disabled}
          onPress={onImport}
        />
      </View>
    </GlassCard>
  )
}

const styles = StyleSheet.create({
  content: { gap: 12, paddingTop: 12 },
  card: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12, padding: 14 },
  // With large text the button goes below.
  texts: { flexGrow: 1, flexBasis: 190, gap: 2 },
  action: { marginLeft: 'auto' },
})
