/*
 * Shows the phone's programs for one controller, with a way to read the running program back, and
 * a bar below for previewing a sync or saving a backup. All parts take their data from the shared
 * device state through useTidroDevice, so the tab and the bar agree on the selected slot without
 * passing it between them. Reading back can end in a question before a program is replaced.
 * Writing isn't done here: the bar opens the preview page for that.
 */
import { useState } from 'react'
import { StyleSheet } from 'react-native'
import { tx, useTx } from '../../../i18n'
import { lastDownloadedProgram } from '../../../irrigation'
import { Footer, PrimaryButton, Section, showDialog, ViewOnlyNotice } from '../../../ui'
import { useAppNavigation } from '../../navigation'
import { useStillHere } from '../../still-here'
import { mayReadController, OfflineNotice, useTidroDevice } from '../device'
import { InlineNotice, MiniButton, Pane } from '../kit'
import { ProgramCard } from './program-card'
import { previewProgram } from './program-sync'

/** The four programs as the phone has them; the controller runs one. */
export function ProgramsTab() {
  const t = useTx()
  const programs = useTidroDevice((device) => device.programs)
  const canEdit = useTidroDevice((device) => device.canEdit)
  // The matching card is marked as on the device only while it has no pending changes. An edited
  // draft is no longer what the controller runs, though its slot is the same.
  const slotOnDevice = lastDownloadedProgram(programs)?.slot

  return (
    <Pane>
      <Section title={t('tidro.programs.title')} action={<ReadbackButton />}>
        {programs.map((program) => (
          <ProgramCard
            key={program.slot}
            program={program}
            isOnDevice={program.slot === slotOnDevice && !program.hasPendingChanges}
          />
        ))}
      </Section>
      <ConflictNotice />
      {!canEdit && (
        <ViewOnlyNotice title={t('tidro.readOnlyTitle')} body={t('tidro.programs.readOnlyBody')} />
      )}
      <OfflineNotice body={t('tidro.preview.offlineBody')} />
    </Pane>
  )
}

function ReadbackButton() {
  const t = useTx()
  // Reading needs both a controller that may be read now and a model that can tell its program.
  const canRead = useTidroDevice(
    (device) => mayReadController(device) && device.capabilities.supportsProgramReadback,
  )
  const onReadback = useTidroDevice((device) => device.onReadback)
  const keepWatch = useStillHere()
  const [isReading, setIsReading] = useState(false)

  async function read() {
    // Disables the button until the answer is in, so a second press can't start another reading.
    setIsReading(true)
    // The watch begins before the reading, which can outlast the visit to this screen. The dialog
    // opens only if the user is still here when the answer comes.
    const isStillHere = keepWatch()
    await onReadback((tag, replace) => isStillHere() && askToReplace(tag, replace))
    setIsReading(false)
  }

  return <MiniButton label={t('tidro.settings.readback')} disabled={!canRead || isReading} onPress={read} />
}

/**
 * Nothing is replaced by opening the dialog: `replace` runs only when its button is pressed, and
 * cancelling leaves the programs as they are.
 */
const askToReplace = (tag: string, replace: () => Promise<void>) =>
  showDialog({
    title: tx('tidro.programs.replaceTitle', { tag }),
    message: tx('tidro.programs.replaceBody', { tag }),
    buttons: [
      { text: tx('common.cancel'), style: 'cancel' },
      { text: tx('tidro.programs.replace'), style: 'destructive', onPress: () => void replace() },
    ],
  })

function ConflictNotice() {
  const t = useTx()
  // Falls back on the first program if no program has the selected slot. With an empty list there
  // is none, and the notice stays away.
  const program = useTidroDevice(
    ({ programs, selectedSlot }) => programs.find(({ slot }) => slot === selectedSlot) ?? programs[0],
  )
  const settings = useTidroDevice(({ snapshot }) => snapshot?.settings ?? null)
  const capabilities = useTidroDevice((device) => device.capabilities)
  // Works out the preview on each render, from the draft rather than from what the controller
  // runs, so the warning comes and goes with the edits.
  if (!program || !previewProgram(program, settings, capabilities).hasConflict) return null
  return (
    <InlineNotice
      kind="error"
      title={t('tidro.programs.conflictTitle')}
      body={t('tidro.programs.conflictBody')}
    />
  )
}

export function ProgramsActionBar() {
  const t = useTx()
  const navigation = useAppNavigation()
  const deviceId = useTidroDevice((device) => device.deviceId)
  const slot = useTidroDevice((device) => device.selectedSlot)
  // One program is enough for a preview, whereas a backup below needs all four and the right to
  // edit.
  const canPreview = useTidroDevice((device) => device.programs.length > 0)
  const canSaveBackup = useTidroDevice((device) => device.canEdit && device.programs.length === 4)
  const onSaveBackup = useTidroDevice((device) => device.onSaveBackup)

  return (
    <Footer>
      <PrimaryButton
        label={t('tidro.programs.previewSync')}
        disabled={!canPreview}
        onPress={() => navigation.navigate('IrrigationProgramPreview', { deviceId, slot })}
        style={styles.button}
      />
      <PrimaryButton
        label={t('tidro.programs.saveBackup')}
        kind="secondary"
        disabled={!canSaveBackup}
        onPress={onSaveBackup}
        style={styles.button}
      />
    </Footer>
  )
}

const styles = StyleSheet.create({ button: { flexGrow: 1, paddingHorizontal: 8 } })
