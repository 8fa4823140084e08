// The app doesn't use this yet.

import { BluetoothIcon } from 'phosphor-react-native/src/icons/Bluetooth'
import { GearSixIcon } from 'phosphor-react-native/src/icons/GearSix'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { WifiHighIcon } from 'phosphor-react-native/src/icons/WifiHigh'
import { StyleSheet, View } from 'react-native'
import type { LocalDevice } from '../../../domain'
import { useTx } from '../../../i18n'
import { useGarden, useMayControl } from '../../../state/garden'
import {
  darkColors,
  GlassCard,
  IconButton,
  Picture,
  PrimaryButton,
  radii,
  Screen,
  ScreenHeader,
  Segments,
  Text,
} from '../../../ui'
import { lightControlModes } from '../../light-controls'
import type { AppNavigation } from '../../navigation'
import { DeviceScheduleSection, lightDetailScheduleSeed, useStripScheduleReads } from '../../schedules'
import { useLight, useLightControl } from './light-control-context'
import {
  type LightDeviceScreenProps,
  type LightPageProps,
  LocalLightDeviceScreen,
} from './light-device-screen'
import { LightColorPanel, LightDoodle, LightEffectLibrary, LightMusic, LightScenes } from './light-panels'
import { LightBrightnessCard, LightConnectionLine, LightNotice, LightPowerButton } from './light-parts'

/** A light with a tab for each instrument. */
export const IndoorLightDeviceScreen = (props: LightDeviceScreenProps) => (
  <LocalLightDeviceScreen {...props} presentation={IndoorLightPage} />
)

/**
 * Everything here reads the light through the context's hooks, so the page works only below a
 * LightControlProvider. Notice, strip card and brightness stay in place above the tabs, and `tab`
 * from the store decides which panel is drawn below them. A panel that isn't chosen is unmounted
 * and loses whatever state it kept itself.
 */
function IndoorLightPage({ navigation }: LightPageProps) {
  const t = useTx()
  const { lightId, chooseTab } = useLightControl()
  // The device in here may still be missing: the title is then empty, and the schedules are left
  // out.
  const light = useLight((state) => state.light)
  // Music and doodle follow these flags at once. The recipe mode is passed as true until
  // light.isReady and follows can.recipes only from then on.
  const can = useLight((state) => state.can)
  const tab = useLight((state) => state.tab)
  // While this is true the page doesn't scroll, so a finger that drags a control doesn't move the
  // page along with it.
  const isHeld = useLight((state) => state.isHeld)

  return (
    <>
      <ScreenHeader
        title={light.device?.displayName ?? ''}
        subtitle={light.cloudDetail?.runtime.displayName ?? light.device?.model}
        onBack={navigation.goBack}
        right={
          <IconButton
            icon={GearSixIcon}
            variant="plain"
            diameter={44}
            aria-label={t('light.settingsA11y')}
            onPress={() => navigation.navigate('LightDeviceSettings', { lightId })}
          />
        }
      />
      <Screen scrollEnabled={!isHeld} contentStyle={styles.page}>
        <LightNotice />
        <StripCard />
        <LightBrightnessCard />
        <Segments
          options={lightControlModes({
            musicMode: can.music,
            doodleMode: can.doodle,
            recipeMode: !light.isReady || can.recipes,
          })}
          value={tab}
          onChange={chooseTab}
        />
        {tab === 'color' && <LightColorPanel hasSegments />}
        {tab === 'scenes' && <LightScenes />}
        {tab === 'doodle' && <LightDoodle />}
        {tab === 'music' && <LightMusic />}
        {tab === 'diy' && (
          <>
            <PrimaryButton
              icon={PlusIcon}
              label={t('light.diy.newProgram')}
              disabled={!light.canControl}
              onPress={() => navigation.navigate('LightDiyEditor', { lightId })}
            />
            <LightEffectLibrary />
          </>
        )}
        {tab !== 'diy' && light.device && <StripSchedules device={light.device} navigation={navigation} />}
      </Screen>
    </>
  )
}

/**
 * The device is required here. The page checks for it before drawing this component, so the hooks
 * inside can run without conditions.
 */
type StripSchedulesProps = { device: LocalDevice; navigation: AppNavigation }

/**
 * The seed made from the device is the section's target, and also the target of an opened schedule
 * that brings none of its own. Viewing all goes back to a Tabs screen that is already in the
 * stack, instead of putting another on top of this one.
 */
function StripSchedules({ device, navigation }: StripSchedulesProps) {
  // These are the active yard's schedules, unfiltered; the target passed beside them says which
  // light the section is about.
  const schedules = useGarden(({ activeYard }) => activeYard.schedules)
  // Editing schedules hangs on this permission, not on light.canControl, which disables the button
  // for a new program.
  const mayControl = useMayControl()
  const seed = lightDetailScheduleSeed(device)
  // Called for its effect alone, with nothing returned that is used here.
  useStripScheduleReads(device.id)
  return (
    <DeviceScheduleSection
      target={seed}
      schedules={schedules}
      canEdit={mayControl}
      onOpenSchedule={(scheduleId, target = seed) =>
        navigation.navigate('ScheduleEditor', { scheduleId, source: 'detail', target })
      }
      onViewAll={(target) => navigation.popTo('Tabs', { screen: 'Automation', params: { target } })}
    />
  )
}

function StripCard() {
  // Undefined as long as the device isn't known: the name stays blank, while picture and power
  // button are drawn all the same.
  const name = useLight(({ light }) => light.device?.displayName)
  return (
    <GlassCard flat style={styles.strip}>
      <Picture
        source={require('../../../assets/images/devices/sunset-strip-thumbnail.jpg')}
        style={styles.picture}
      />
      <View style={styles.texts}>
        <Text kind="name" numberOfLines={1}>
          {name}
        </Text>
        <LightConnectionLine />
        <LastRoute />
      </View>
      <LightPowerButton />
    </GlassCard>
  )
}

/**
 * Draws nothing until a route is known, so the gap between the card's texts doesn't open for an
 * empty row.
 */
function LastRoute() {
  const t = useTx()
  const lastRoute = useLight((state) => state.lastRoute)
  if (!lastRoute) return null
  // Whatever isn't 'cloud' counts as Bluetooth, here and in the text below. A further route would
  // need both places changed together.
  const RouteIcon = lastRoute === 'cloud' ? WifiHighIcon : BluetoothIcon
  return (
    <View style={styles.route}>
      <RouteIcon size={13} color={darkColors.mutedStrong} />
      <Text kind="detail" style={styles.shrinking}>
        {t(lastRoute === 'cloud' ? 'light.lastRouteCloud' : 'light.lastRouteBle')}
      </Text>
    </View>
  )
}

/**
 * `texts` takes the width left between picture and power button. `shrinking` lets a long route
 * text wrap within its row, since React Native doesn't shrink a row's children by default.
 */
const styles = StyleSheet.create({
  page: { gap: 12, paddingTop: 12 },
  strip: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 14 },
  picture: { width: 64, height: 64, borderRadius: radii.md },
  texts: { flex: 1, gap: 6 },
  route: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  shrinking: { flexShrink: 1 },
})
