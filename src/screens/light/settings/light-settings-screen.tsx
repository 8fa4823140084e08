/*
 * Shows the settings of one strip, found by the id in the route, or a notice when there is none.
 * The outer component looks the strip up and the inner one joins three sources: the stored device,
 * the live Bluetooth session and the user's rights in the garden. The rights and the strip's
 * capabilities decide which sections appear and which can be changed. Edits to the basics are held
 * in a hook that also feeds the guard for unsaved work, and leaving after a removal goes through
 * that guard.
 */
import { RulerIcon } from 'phosphor-react-native/src/icons/Ruler'
import { UploadSimpleIcon } from 'phosphor-react-native/src/icons/UploadSimple'
import { useSyncExternalStore } from 'react'
import { StyleSheet, View } from 'react-native'
import { currentLightCapabilities, type LightStripSessionSnapshot } from '../../../device-control'
import type { LocalDevice } from '../../../domain'
import { useTx } from '../../../i18n'
import { LightCapabilityFeature, lightFeatureSupport } from '../../../light-protocol'
import { SHOW_SIMULATED_STRIP } from '../../../platform/build-flags'
import { useCorvane } from '../../../state/account'
import { isOnlineInCloud, useDevices, useStripConnection } from '../../../state/devices'
import { useMayControl, useMaySetUp } from '../../../state/garden'
import { isMockLightStripDevice } from '../../../state/preview/mock-light-strip'
import { CardSection, Row, Screen, ScreenHeader, ViewOnlyNotice } from '../../../ui'
import { useLeaveRemovedDevice } from '../../leave-gone'
import type { ScreenProps } from '../../navigation'
import { DeviceRemovalSection, LightWifiProvisioningSection } from '../../onboarding'
import { useUnsavedWork } from '../../unsaved-work'
import { formatStripLength } from '../calibration/strip-length'
import { LightConnectionSummary, lightConnection } from '../connection-status'
import { MissingStrip } from '../missing-strip'
import { DeleteStripButton } from './delete-strip-button'
import { StripBasics } from './strip-basics'
import { StripCapabilities, StripIdentity } from './strip-details'
import { useStripBasics } from './use-strip-basics'

type SettingsProps = ScreenProps<'LightDeviceSettings'>

export function LocalLightSettingsScreen({ navigation, route }: SettingsProps) {
  const { lightId } = route.params
  const t = useTx()
  // The kind must match as well, so the id of another sort of device ends in the notice for a
  // missing strip.
  const device = useDevices((hub) =>
    hub.devices.find(({ id, kind }) => id === lightId && kind === 'light-strip'),
  )
  useLeaveRemovedDevice(lightId)

  // The key on StripSettings mounts it anew for another strip, so edits begun for one never show
  // up on the next.
  return (
    <>
      <ScreenHeader
        title={t('light.settings.title')}
        subtitle={device?.displayName}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.page}>
        {device ? (
          <StripSettings key={device.id} device={device} navigation={navigation} />
        ) : (
          <MissingStrip body={t('light.settings.missingBody')} />
        )}
      </Screen>
    </>
  )
}

type StripSettingsProps = Pick<SettingsProps, 'navigation'> & { device: LocalDevice }

function StripSettings({ device, navigation }: StripSettingsProps) {
  const { id: lightId, cloudDeviceId } = device
  const t = useTx()
  const activeYard = useCorvane((account) => account.activeYard)
  const isOnline = useDevices((hub) => isOnlineInCloud(hub, device))
  const connection = useStripConnection(lightId)
  // Null unless the strip is connected, so what reads it falls back to the stored device.
  const live = useLiveSnapshot(lightId)

  const isReady = connection === 'ready'
  // The simulated strip loses its firmware section only in builds that show it; in other builds
  // every strip has one.
  const hasFirmware = !SHOW_SIMULATED_STRIP || !isMockLightStripDevice(lightId)
  const isBound = device.cloudBindingStatus === 'bound'
  const mayControl = useMayControl()
  // The right to set up depends on whether the strip is bound to the cloud. It is narrower in use
  // than `mayControl`: the basics and the delete button need it, while Wi-Fi and firmware need
  // only control.
  const canChange = useMaySetUp(isBound)

  const basics = useStripBasics(device)
  // Changes that are being saved no longer count as unsaved.
  const leaveSettled = useUnsavedWork(basics.isChanged && !basics.isSaving)
  // Handed to both ways of removal, so either one ends at the top of the stack by way of the
  // guard.
  const leaveRemoved = () => leaveSettled(navigation.popToTop)

  const capabilities = currentLightCapabilities(device, live)
  const { topology, stripProfile } = capabilities
  // Stays empty unless both the topology and the profile are known; the row then shows no value.
  const length = topology && stripProfile && formatStripLength(stripProfile, topology.committedCutUnits)
  // What the strip says now goes before what was stored. Only "unsupported" hides the Wi-Fi
  // section. Any other answer shows it, but it counts as connected only with "supported" and a
  // ready connection.
  const wifi = lightFeatureSupport(
    live?.capabilities ?? device.capabilities,
    LightCapabilityFeature.wifiProvisioning,
  )

  // At most one of the two notices appears: guests get the first, and users who may control but
  // not set up get the second. At the end, the cloud removal needs a bound strip, its cloud id and
  // an active yard; if one is missing, the local delete button takes its place.
  return (
    <>
      {!mayControl && <ViewOnlyNotice body={t('light.settings.guestLockedBody')} />}
      {mayControl && !canChange && <ViewOnlyNotice title={t('controllerCloud.ownerSettingsOnly')} />}
      <StripBasics basics={basics} canChange={canChange} />
      <CardSection title={t('connection.routes')}>
        <Row
          title={t('connection.status')}
          subtitle={t('light.settings.connectionRoutesHint')}
          right={
            <View accessible>
              <LightConnectionSummary state={lightConnection(connection)} cloudOnline={isOnline} />
            </View>
          }
        />
      </CardSection>
      <StripIdentity device={device} />
      <StripCapabilities capabilities={capabilities} />
      {wifi !== 'unsupported' && (
        <LightWifiProvisioningSection
          deviceId={lightId}
          canEdit={mayControl}
          connected={isReady && wifi === 'supported'}
          isOnline={isOnline}
        />
      )}
      {hasFirmware && (
        <CardSection title={t('light.ota.settingsSection')}>
          <Row
            icon={UploadSimpleIcon}
            title={t('light.ota.settingsTitle')}
            subtitle={t('light.ota.settingsHint')}
            disabled={!mayControl}
            onPress={() => navigation.navigate('LightFirmwareUpdate', { lightId })}
          />
        </CardSection>
      )}
      <CardSection title={t('light.settings.topology')}>
        <Row
          icon={RulerIcon}
          title={t('light.calibration.title')}
          subtitle={t('light.calibration.entryHint')}
          value={length ?? undefined}
          onPress={() => navigation.navigate('LightLengthCalibration', { lightId })}
        />
      </CardSection>
      {isBound && cloudDeviceId && activeYard ? (
        <DeviceRemovalSection
          yardId={activeYard.id}
          deviceId={cloudDeviceId}
          deviceName={device.displayName}
          onRemoved={leaveRemoved}
        />
      ) : (
        <DeleteStripButton device={device} canChange={canChange} onDeleted={leaveRemoved} />
      )}
    </>
  )
}

/** What the strip tells while it is connected, else null. */
function useLiveSnapshot(lightId: string): LightStripSessionSnapshot | null {
  const session = useDevices((hub) => hub.getLightSession(lightId))
  const isConnected = useStripConnection(lightId) === 'ready'
  // React compares snapshots by identity, so the session must keep giving the same object until
  // something changes. The subscribe function is new on every render, which makes React subscribe
  // again and so follow a session that was replaced. Without a session there is nothing to remove,
  // hence the empty function.
  const snapshot = useSyncExternalStore(
    (listener) => session?.subscribe(listener) ?? (() => {}),
    () => session?.snapshot ?? null,
  )
  // A session can still hold its last snapshot after the connection is lost, and that must not
  // pass for live. The check comes after the hooks because they have to run on every render.
  return isConnected ? snapshot : null
}

const styles = StyleSheet.create({ page: { gap: 24, paddingTop: 12 } })
