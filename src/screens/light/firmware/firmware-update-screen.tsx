/*
 * Shows the page on which a strip's firmware file is chosen and sent. The outer component looks
 * the strip up by the route's id; the inner one takes the update's state from useFirmwareUpdate
 * and keeps none of its own. The buttons only call the hook's pickFirmware and start, and what
 * follows comes back as a new state. That state is shared by all strips, so much of the page
 * depends on whether it belongs to this one.
 */
import { BluetoothIcon } from 'phosphor-react-native/src/icons/Bluetooth'
import { FileIcon } from 'phosphor-react-native/src/icons/File'
import { ShieldCheckIcon } from 'phosphor-react-native/src/icons/ShieldCheck'
import { UploadSimpleIcon } from 'phosphor-react-native/src/icons/UploadSimple'
import { useRef } from 'react'
import { type ScrollView, StyleSheet, View } from 'react-native'
import type { LocalDevice } from '../../../domain'
import { formatSize, useTx } from '../../../i18n'
import { useDevices } from '../../../state/devices'
import {
  CardSection,
  Footer,
  Notice,
  PrimaryButton,
  Row,
  Screen,
  ScreenHeader,
  ViewOnlyNotice,
} from '../../../ui'
import type { ScreenProps } from '../../navigation'
import { MissingStrip } from '../missing-strip'
import { UpdateProgress } from './update-progress'
import { useFirmwareUpdate } from './use-firmware-update'

export function LightFirmwareUpdateScreen({ navigation, route }: ScreenProps<'LightFirmwareUpdate'>) {
  const { lightId } = route.params
  const t = useTx()
  // Both id and kind have to match: the id of another kind of device gives undefined, just like a
  // strip that is gone, and the page then shows MissingStrip.
  const light = useDevices((hub) =>
    hub.devices.find(({ id, kind }) => id === lightId && kind === 'light-strip'),
  )

  // The key ties the inner component to one strip: for another id React mounts it anew, so its ref
  // and the hook's effects don't carry over.
  return (
    <>
      <ScreenHeader title={t('light.ota.title')} subtitle={light?.displayName} onBack={navigation.goBack} />
      {light ? (
        <FirmwareUpdate key={light.id} light={light} />
      ) : (
        <Screen contentStyle={styles.page}>
          <MissingStrip />
        </Screen>
      )}
    </>
  )
}

function FirmwareUpdate({ light }: { light: LocalDevice }) {
  const t = useTx()
  const update = useFirmwareUpdate(light)
  const { state, canUpdate, isOfThisLight, isRunning, isLeavingLocked } = update
  const { phase, firmware } = state
  const page = useRef<ScrollView>(null)
  // Unlike isRunning, this is also true for 'completed' and 'failed', so the progress card stays
  // to show how the update ended.
  const hasBegun = phase !== 'idle' && phase !== 'file-selected'

  // While an update runs, or the state is another strip's, the file button is disabled and the
  // footer is gone. A failed update keeps its file, so a retry can start at once; a completed one
  // clears it, and the start button then gives the missing file as its reason.
  return (
    <>
      <Screen scrollRef={page} scrollEnabled={!isLeavingLocked} contentStyle={styles.page}>
        <View style={styles.notices}>
          {!isOfThisLight && isRunning && (
            <Notice
              tone="info"
              title={t('light.ota.otherDeviceTitle')}
              body={t('light.ota.otherDeviceBody')}
            />
          )}
          {!canUpdate && <ViewOnlyNotice body={t('light.ota.notAllowed')} />}
          <Notice
            tone="info"
            icon={BluetoothIcon}
            title={t('light.ota.deviceModeTitle')}
            body={t('light.ota.deviceModeBody')}
          />
          <Notice
            tone="info"
            icon={ShieldCheckIcon}
            title={t('light.ota.localFirmwareTitle')}
            body={t('light.ota.localFirmwareBody')}
          />
        </View>
        <CardSection title={t('light.ota.firmwareSection')}>
          <Row
            icon={FileIcon}
            title={firmware?.name ?? t('light.ota.noFile')}
            subtitle={firmware ? formatSize(firmware.sizeBytes) : t('light.ota.fileHint')}
          />
          <View style={styles.choose}>
            <PrimaryButton
              kind="secondary"
              label={t('light.ota.selectFile')}
              disabled={isRunning || !isOfThisLight}
              onPress={update.pickFirmware}
            />
          </View>
        </CardSection>
        {hasBegun && isOfThisLight && (
          // The page stands still during the update, so it has to show how that goes.
          <View onLayout={({ nativeEvent }) => page.current?.scrollTo({ y: nativeEvent.layout.y - 12 })}>
            <UpdateProgress state={state} />
          </View>
        )}
        <Notice
          tone="info"
          icon={UploadSimpleIcon}
          title={t('light.ota.beforeTitle')}
          body={t('light.ota.beforeBody')}
        />
      </Screen>
      {!isRunning && isOfThisLight && (
        <Footer>
          <PrimaryButton
            label={t(phase === 'failed' ? 'light.ota.retry' : 'light.ota.startAction')}
            disabled={!canUpdate}
            whyNot={canUpdate && !firmware && t('light.ota.noFile')}
            onPress={update.start}
            style={styles.start}
          />
        </Footer>
      )}
    </>
  )
}

const styles = StyleSheet.create({
  page: { gap: 24, paddingTop: 12 },
  notices: { gap: 8 },
  choose: { padding: 14 },
  start: { flex: 1 },
})
