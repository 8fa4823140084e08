/*
 * Shows the open garden's areas with what stands in each, followed by the devices that have none.
 * Areas and devices become known separately, so each part of the screen copes with its own data
 * being absent. Controls for a new area depend on the right to control the garden, and both of
 * them open the same sheet.
 */
import { MapPinIcon } from 'phosphor-react-native/src/icons/MapPin'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { ShieldCheckIcon } from 'phosphor-react-native/src/icons/ShieldCheck'
import { useState } from 'react'
import { StyleSheet } from 'react-native'
import { useTx } from '../../i18n'
import { useGarden, useMayControl, useMaySetUp } from '../../state/garden'
import {
  CardSection,
  IconButton,
  Intro,
  Message,
  PrimaryButton,
  Row,
  Screen,
  ScreenHeader,
  Text,
  ViewOnlyNotice,
} from '../../ui'
import type { ScreenProps } from '../navigation'
import { NoDevices } from '../no-devices'
import { UnknownDevices } from '../unknown-devices'
import { GardenDeviceRow } from './garden-device-row'
import type { GardenDevice } from './garden-devices'
import { NewAreaSheet } from './new-area-sheet'
import { UnknownGarden } from './unknown-garden'
import { useAreAreasKnown } from './use-are-areas-known'
import { useGardenDevices } from './use-garden-devices'

export function YardAreasScreen({ navigation }: ScreenProps<'YardAreas'>) {
  const t = useTx()
  const areas = useGarden((garden) => garden.activeYard.areas)
  const mayControl = useMayControl()
  const devices = useGardenDevices()
  // An empty list of areas alone could also mean that they haven't been read. Only with this flag
  // does the screen say that there are none.
  const areAreasKnown = useAreAreasKnown()
  const [isAdding, setIsAdding] = useState(false)
  // Undefined while the devices are unknown, so the header can leave the number out instead of
  // claiming zero.
  const unassigned = devices?.filter(({ area }) => area === null)
  const maySetUpBound = useMaySetUp(true)
  // Decides whether the hint about moving devices appears. An unbound device is enough for anybody
  // who may control the garden; if all are bound, the right to set up bound ones is needed too.
  const mayMoveAny = mayControl && devices?.some(({ isBound }) => !isBound || maySetUpBound)

  // The helpers countsOf and mixOf stand below this return and work because function declarations
  // are hoisted. While the areas are unknown, the unassigned part is left out as well, so just one
  // placeholder shows.
  return (
    <>
      <ScreenHeader
        title={t('yards.areasAndDevices')}
        subtitle={areAreasKnown ? countsOf(areas, unassigned) : undefined}
        onBack={navigation.goBack}
        right={
          mayControl &&
          areAreasKnown && (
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
        {!areAreasKnown && <UnknownGarden />}
        {areAreasKnown && areas.length === 0 && (
          <Message icon={MapPinIcon} title={t('yards.noAreasCreated')}>
            {mayControl && <PrimaryButton label={t('yards.newArea')} onPress={() => setIsAdding(true)} />}
          </Message>
        )}
        {areas.length > 0 && (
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
        )}
        {areAreasKnown && <Unassigned devices={devices} />}
        {mayMoveAny && <Text>{t('yards.areaManageHint')}</Text>}
        {!mayControl && <ViewOnlyNotice title={t('yards.guestReadonly')} />}
      </Screen>
      <NewAreaSheet visible={isAdding} onClose={() => setIsAdding(false)} />
    </>
  )

  // With 3 areas and 2 devices outside them, the header names both numbers. Before the devices are
  // known it names only the 3 areas.
  function countsOf({ length: count }: string[], withoutArea?: GardenDevice[]): string {
    if (!withoutArea) return t('yards.areasCount', { count })
    return t('yards.areasUnassignedMeta', { areas: count, unassigned: withoutArea.length })
  }
  function mixOf(inArea: GardenDevice[]): string {
    const count = inArea.length
    const lights = inArea.filter(({ type }) => type === 'light').length
    const channels = inArea.filter(({ type }) => type === 'channel').length
    // Without channels the plain count is enough. Three lights and two channels give count 5,
    // lights 3 and channels 2; a device of another type would be part of the count alone.
    if (channels === 0) return t('yards.deviceCount', { count })
    return t('yards.deviceMix', { count, lights, channels })
  }
}

/** Of all devices, those without an area. */
function Unassigned({ devices }: { devices: GardenDevice[] | null }) {
  const t = useTx()
  if (!devices) return <UnknownDevices />
  // Must come before the test for unassigned devices: a garden without devices has none unassigned
  // either, and would be told that all of them have an area.
  if (devices.length === 0) return <NoDevices isAside />
  const unassigned = devices.filter(({ area }) => area === null)
  if (unassigned.length === 0) {
    return (
      <Message
        icon={ShieldCheckIcon}
        title={t('yards.allDevicesAssigned')}
        body={t('yards.areaCompleteBody')}
      />
    )
  }
  // The key joins kind and id, so equal ids of two kinds of place don't collide. A channel is
  // described by its id, other devices by their model.
  return (
    <CardSection title={t('yards.unassignedSection', { count: unassigned.length })}>
      {unassigned.map((device) => (
        <GardenDeviceRow
          key={`${device.place.kind}:${device.place.id}`}
          device={device}
          subtitle={
            device.type === 'channel'
              ? t('yards.channelUnassigned', { id: device.place.id })
              : t('yards.modelUnassigned', { model: device.model })
          }
          isUnassigned
        />
      ))}
    </CardSection>
  )
}

const styles = StyleSheet.create({ content: { gap: 24, paddingTop: 12 } })
