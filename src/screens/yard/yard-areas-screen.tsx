import { MapPinIcon } from 'phosphor-react-native/src/icons/MapPin'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { ShieldCheckIcon } from 'phosphor-react-native/src/icons/ShieldCheck'
import { useState } from 'react'
import { StyleSheet, Text } from 'react-native'
import { useTx } from '../../i18n'
import { useGarden } from '../../state/garden'
import { CardSection, IconButton, Intro, Message, Row, Screen, ScreenHeader, uiStyles } from '../../ui'
import type { ScreenProps } from '../navigation'
import { GardenDeviceRow } from './garden-device-row'
import type { GardenDevice } from './garden-devices'
import { NewAreaSheet } from './new-area-sheet'
import { UnknownDevices } from './unknown-devices'
import { useGardenDevices } from './use-garden-devices'

export function YardAreasScreen({ navigation }: ScreenProps<'YardAreas'>) {
  const t = useTx()
  const areas = useGarden((garden) => garden.activeYard.areas)
  const canEdit = useGarden((garden) => garden.canEdit)
  const devices = useGardenDevices()
  const [isAdding, setIsAdding] = useState(false)
  const unassigned = devices?.filter(({ area }) => area === null)

  return (
    <>
      <ScreenHeader
        title={t('yards.areasAndDevices')}
        subtitle={
          unassigned
            ? t('yards.areasUnassignedMeta', { areas: areas.length, unassigned: unassigned.length })
            : t('yards.areasCount', { count: areas.length })
        }
        onBack={navigation.goBack}
        right={
          canEdit && (
            <IconButton
              icon={PlusIcon}
              variant="plain"
              diameter={44}
              aria-label={t('yards.newArea')}
              onPress={() => setIsAdding(true)}
            />
          )
        }
      />
      <Screen contentStyle={styles.content}>
        <Intro title={t('yards.deviceLocation')} body={t('yards.deviceLocationHint')} />
        {areas.length > 0 ? (
          <CardSection title={t('yards.inArea')}>
            {areas.map((area) => (
              <Row
                key={area}
                icon={MapPinIcon}
                title={area}
                subtitle={devices ? mixOf(devices.filter((device) => device.area === area)) : undefined}
                onPress={() => navigation.navigate('YardAreaDetail', { area })}
              />
            ))}
          </CardSection>
        ) : (
          <Message icon={MapPinIcon} title={t('yards.noAreasCreated')} />
        )}
        {unassigned ? <Unassigned devices={unassigned} /> : <UnknownDevices />}
        <Text style={uiStyles.body}>{t('yards.areaManageHint')}</Text>
      </Screen>
      <NewAreaSheet visible={isAdding} onClose={() => setIsAdding(false)} />
    </>
  )

  function mixOf(inArea: GardenDevice[]): string {
    const count = inArea.length
    const lights = inArea.filter(({ type }) => type === 'light').length
    const channels = inArea.filter(({ type }) => type === 'channel').length
    if (channels === 0) return t('yards.deviceCount', { count })
    return t('yards.deviceMix', { count, lights, channels })
  }
}

function Unassigned({ devices }: { devices: GardenDevice[] }) {
  const t = useTx()
  const canEdit = useGarden((garden) => garden.canEdit)
  if (devices.length === 0) {
    return (
      <Message
        icon={ShieldCheckIcon}
        title={t('yards.allDevicesAssigned')}
        body={t('yards.areaCompleteBody')}
      />
    )
  }
  return (
    <CardSection title={t('yards.unassignedSection', { count: devices.length })}>
      {devices.map((device) => (
        <GardenDeviceRow
          key={`${device.place.kind}:${device.place.id}`}
          device={device}
          subtitle={
            device.type === 'channel'
              ? t('yards.channelUnassigned', { id: device.place.id })
              : t('yards.modelUnassigned', { model: device.model })
          }
          value={canEdit ? t('yards.goAssign') : undefined}
        />
      ))}
    </CardSection>
  )
}

const styles = StyleSheet.create({ content: { gap: 24, paddingTop: 12 } })
