/*
 * Lists the devices of one area in the open garden. The area comes from the route as a name, and
 * the garden's devices are filtered by it on each render, so the list follows changes in the
 * stores. Unknown, empty and filled lists each get their own content.
 */
import { MapPinIcon } from 'phosphor-react-native/src/icons/MapPin'
import { StyleSheet } from 'react-native'
import { useTx } from '../../i18n'
import { useMayControl } from '../../state/garden'
import { CardSection, Message, PrimaryButton, Screen, ScreenHeader } from '../../ui'
import type { ScreenProps } from '../navigation'
import { UnknownDevices } from '../unknown-devices'
import { GardenDeviceRow, useDeviceDetails } from './garden-device-row'
import { useGardenDevices } from './use-garden-devices'

export function YardAreaDetailScreen({ navigation, route }: ScreenProps<'YardAreaDetail'>) {
  const { area } = route.params
  const t = useTx()
  const detailsOf = useDeviceDetails()
  const mayControl = useMayControl()
  // Stays undefined while the devices are unknown, which keeps that case apart from an area
  // without devices. Areas are matched by their exact name, as a device carries no other reference
  // to its area here.
  const devices = useGardenDevices()?.filter((device) => device.area === area)

  // The three bodies exclude one another: undefined shows the placeholder, a length of 0 the
  // message, and more than 0 the rows. The way to device management is only offered to those who
  // may control the garden.
  return (
    <>
      <ScreenHeader
        title={area}
        subtitle={devices && t('yards.deviceCount', { count: devices.length })}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        {!devices && <UnknownDevices />}
        {devices?.length === 0 && (
          <Message icon={MapPinIcon} title={t('yards.noDevicesInArea')}>
            {mayControl && (
              <PrimaryButton
                label={t('management.title')}
                kind="secondary"
                onPress={() => navigation.navigate('DeviceManagement')}
              />
            )}
          </Message>
        )}
        {devices && devices.length > 0 && (
          <CardSection title={t('yards.regionDevices')}>
            {devices.map((device) => (
              <GardenDeviceRow
                key={`${device.place.kind}:${device.place.id}`}
                device={device}
                subtitle={detailsOf(device)}
              />
            ))}
          </CardSection>
        )}
      </Screen>
    </>
  )
}

const styles = StyleSheet.create({ content: { paddingTop: 12 } })
