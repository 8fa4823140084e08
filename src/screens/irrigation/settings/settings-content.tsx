/*
 * Builds the body of an irrigation device's settings page, which switches between a settings list
 * and diagnostics. The blocks take no props: each picks what it needs from the device state
 * through useTidroDevice, and changes go back through commands from the same place, such as
 * onPlace, onConnect and onRemove. Only two things are local state: which page is shown and which
 * sheet is open. Rights are checked block by block, so someone who may not edit still sees the
 * values, with the controls locked.
 */
import { BluetoothIcon } from 'phosphor-react-native/src/icons/Bluetooth'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { tx, useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import {
  CardSection,
  GlassCard,
  PrimaryButton,
  Row,
  Screen,
  Segments,
  SwitchRow,
  showDialog,
  ViewOnlyNotice,
} from '../../../ui'
import { AreaChoices } from '../../onboarding'
import { useTidroDevice } from '../device'
import { connectionPresentation } from '../rules'
import { Diagnostics } from './diagnostics/diagnostics'
import { locatorSummary } from './diagnostics/summary'
import { NameSheet } from './name-sheet'
import { NewPinSheet } from './new-pin-sheet'
import { TidroSettingsFields } from './settings-fields'

type Page = 'settings' | 'diagnostics'

/** What stands below the header of the settings page. */
export function TidroSettingsContent() {
  const t = useTx()
  const [page, setPage] = useState<Page>('settings')
  // The key ties Screen to the chosen page. Switching therefore mounts a new Screen, and nothing
  // it held for one page carries over to the other.
  return (
    <>
      <Segments<Page>
        options={[
          { value: 'settings', label: t('tidro.settings.tab') },
          { value: 'diagnostics', label: t('tidro.settings.diagTab') },
        ]}
        value={page}
        onChange={setPage}
        style={styles.pages}
      />
      <Screen key={page} contentStyle={styles.content}>
        {page === 'settings' ? <Settings /> : <Diagnostics />}
      </Screen>
    </>
  )
}

/**
 * The notice only informs. Each block below asks for canEdit itself, so a new block that changes
 * something needs its own check as well.
 */
function Settings() {
  const canEdit = useTidroDevice((device) => device.canEdit)
  return (
    <>
      {!canEdit && <ViewOnlyNotice />}
      <View style={styles.common}>
        <CommonSettings />
        <Place />
      </View>
      <TidroSettingsFields />
      <DeviceInfo />
      <ConnectButton />
      <DeviceActions />
    </>
  )
}

function CommonSettings() {
  const t = useTx()
  // One state serves both sheets, so they can't be open at the same time.
  const [openSheet, setOpenSheet] = useState<'name' | 'pin' | null>(null)
  const displayName = useTidroDevice(({ device }) => device?.displayName)
  const canEdit = useTidroDevice((device) => device.canEdit)
  // Changing the PIN asks for more than changing the name: a live connection and a device whose
  // identityQuality is 'stable', on top of the right to edit. The name row needs canEdit alone and
  // so also works offline.
  const canChangePin = useTidroDevice(
    ({ connected, canEdit, device }) => connected && canEdit && device?.identityQuality === 'stable',
  )
  // What was saved after its sheet had been closed leaves another one open.
  const close = (sheet: 'name' | 'pin') => setOpenSheet((open) => (open === sheet ? null : open))
  return (
    <CardSection title={t('tidro.settings.common')}>
      <Row
        title={t('tidro.settings.deviceName')}
        value={displayName}
        onPress={canEdit ? () => setOpenSheet('name') : undefined}
      />
      <Row
        title={t('tidro.settings.devicePin')}
        value={t('tidro.pin4')}
        onPress={canChangePin ? () => setOpenSheet('pin') : undefined}
      />
      <NameSheet visible={openSheet === 'name'} onClose={() => close('name')} />
      <NewPinSheet visible={openSheet === 'pin'} onClose={() => close('pin')} />
    </CardSection>
  )
}

function Place() {
  const t = useTx()
  const areas = useCorvane((account) => account.areas)
  // Until the device is known it counts as having no area, and below as not shown on the home
  // screen.
  const areaId = useTidroDevice(({ device }) => device?.areaId ?? null)
  const homeVisible = useTidroDevice(({ device }) => device?.homeVisible ?? false)
  // Both controls share this lock, so a second change can't be started from here while the device
  // is busy with the first.
  const isLocked = useTidroDevice(({ canEdit, busy }) => !canEdit || busy)
  const onPlace = useTidroDevice((device) => device.onPlace)
  // Each control hands onPlace only the field it changes, { areaId } or { homeVisible }, so moving
  // the device to another area says nothing about its place on the home screen.
  return (
    <>
      <CardSection isPadded>
        <AreaChoices
          areas={areas}
          areaId={areaId}
          disabled={isLocked}
          onChange={(areaId) => onPlace({ areaId })}
        />
      </CardSection>
      <GlassCard flat>
        <SwitchRow
          title={t('management.showOnHome')}
          value={homeVisible}
          disabled={isLocked}
          onChange={(homeVisible) => onPlace({ homeVisible })}
        />
      </GlassCard>
    </>
  )
}

function DeviceInfo() {
  const t = useTx()
  const model = useTidroDevice(({ device }) => device?.model)
  const firmware = useTidroDevice(({ snapshot }) => snapshot?.firmwareVersion)
  const locator = useTidroDevice(({ snapshot }) => locatorSummary(snapshot))
  // The label combines the state in the snapshot with the state of the link. Without a snapshot
  // the first is passed as null, so a label is worked out before anything has been read.
  const connection = useTidroDevice(
    ({ snapshot, linkState }) => connectionPresentation(snapshot?.state ?? null, linkState).label,
  )
  // The firmware falls back with || and not ??, so an empty version text also reads as not
  // reported.
  return (
    <CardSection title={t('tidro.settings.deviceInfo')}>
      <Row title={t('tidro.settings.model')} value={model} />
      <Row title={t('tidro.settings.firmware')} value={firmware || t('tidro.settings.notReported')} />
      <Row title={t('tidro.settings.bleConnection')} value={connection} />
      <Row title={t('tidro.settings.bleId')} value={locator} />
    </CardSection>
  )
}

function ConnectButton() {
  const t = useTx()
  const isOutOfReach = useTidroDevice((device) => device.isOutOfReach)
  const isConnecting = useTidroDevice((device) => device.connecting)
  const onConnect = useTidroDevice((device) => device.onConnect)
  // The button exists only while the device is out of reach. During an attempt it stays, with
  // another label and marked as running, for as long as isOutOfReach holds.
  if (!isOutOfReach) return null
  return (
    <PrimaryButton
      label={t(isConnecting ? 'tidro.connecting' : 'tidro.settings.connectBle')}
      icon={BluetoothIcon}
      isRunning={isConnecting}
      onPress={() => onConnect()}
    />
  )
}

function DeviceActions() {
  const t = useTx()
  // No connection is asked for here, so a device that is out of reach can still be removed.
  const canRemove = useTidroDevice((device) => device.canEdit && !device.busy)
  const onRemove = useTidroDevice((device) => device.onRemove)
  return (
    <CardSection title={t('tidro.settings.operations')}>
      <Row
        title={t('tidro.settings.deleteDevice')}
        subtitle={t('tidro.settings.deleteSubtitle')}
        danger
        disabled={!canRemove}
        onPress={() => askToRemove(onRemove)}
      />
    </CardSection>
  )
}

/**
 * Runs outside a component and therefore takes its texts from tx, not from the useTx hook. Removal
 * starts only from the destructive button; cancelling has no handler. The promise is not awaited,
 * so the dialog does not wait for the outcome.
 */
const askToRemove = (remove: () => Promise<void>) =>
  showDialog({
    title: tx('tidro.settings.deleteTitle'),
    message: tx('tidro.settings.deleteBody'),
    buttons: [
      { text: tx('common.cancel'), style: 'cancel' },
      { text: tx('tidro.settings.deleteDevice'), style: 'destructive', onPress: () => void remove() },
    ],
  })

const styles = StyleSheet.create({
  pages: { marginTop: 12, marginHorizontal: 18, marginBottom: 8 },
  content: { gap: 24, paddingTop: 8 },
  common: { gap: 12 },
})
