/*
 * Draws the controller's page with its four tabs, and the two settings pages that open as screens
 * of their own. Each goes through DeviceRoute, which makes the store and shows its content only
 * while the controller is known. Below that, components pick single values from the store, so data
 * flows down from there and choices go back as its commands. The chosen tab is the only state kept
 * here.
 */
import { DownloadSimpleIcon } from 'phosphor-react-native/src/icons/DownloadSimple'
import { GearSixIcon } from 'phosphor-react-native/src/icons/GearSix'
import { type ReactNode, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useShallow } from 'zustand/react/shallow'
import { useTx } from '../../../i18n'
import { IconButton, Screen, ScreenHeader, useIsRoomy } from '../../../ui'
import { useLeaveRemovedDevice } from '../../leave-gone'
import { type ScreenProps, useAppNavigation } from '../../navigation'
import { ControlActionBar } from '../control/control-action-bar'
import { ControlTab } from '../control/control-tab'
import { InlineNotice, LoadingCard, TidroDeviceHero, type TidroTab, TidroTabBar } from '../kit'
import { ProgramsActionBar, ProgramsTab } from '../programs/programs-tab'
import { RecordsTab } from '../records/records-tab'
import {
  anyZoneIsUncertain,
  badgeStateOf,
  buildTidroHeaderPresentation,
  connectionPresentation,
} from '../rules'
import { TidroSettingsContent } from '../settings/settings-content'
import { TidroSettingsFields } from '../settings/settings-fields'
import { SitesTab } from '../sites/sites-tab'
import { useTidroDevice } from './device-context'
import { TidroDeviceProvider } from './device-provider'
import { MissingDevice } from './missing-device'
import { PinSheet } from './pin-sheet'

export const TidroDeviceScreen = ({ route }: ScreenProps<'IrrigationDevice'>) => (
  <DeviceRoute deviceId={route.params.deviceId}>
    <DeviceDetail firstTab={route.params.tab} />
  </DeviceRoute>
)

export const TidroDeviceSettingsScreen = ({ route }: ScreenProps<'IrrigationDeviceSettings'>) => (
  <DeviceRoute deviceId={route.params.deviceId}>
    <SettingsPage title="tidro.deviceSettings">
      <TidroSettingsContent />
    </SettingsPage>
  </DeviceRoute>
)

export const TidroSeasonSettingsScreen = ({ route }: ScreenProps<'IrrigationSeasonSettings'>) => (
  <DeviceRoute deviceId={route.params.deviceId}>
    <SettingsPage title="tidro.editor.seasonAdj">
      <Screen contentStyle={styles.content}>
        <TidroSettingsFields seasonOnly />
      </Screen>
    </SettingsPage>
  </DeviceRoute>
)

/**
 * Leaves the page when its controller is removed, and otherwise puts the store around it. The PIN
 * sheet stands beside the content rather than in it, so it is there whatever the content shows.
 */
function DeviceRoute({ deviceId, children }: { deviceId: string; children: ReactNode }) {
  useLeaveRemovedDevice(deviceId)
  return (
    <TidroDeviceProvider deviceId={deviceId}>
      <FoundDevice>{children}</FoundDevice>
      <PinSheet />
    </TidroDeviceProvider>
  )
}

function FoundDevice({ children }: { children: ReactNode }) {
  // Reduced to a boolean, so a renamed or moved controller doesn't count as a change here.
  const isFound = useTidroDevice(({ device }) => device !== null)
  return isFound ? children : <MissingDevice />
}

function SettingsPage({
  title,
  children,
}: {
  /**
   * Only these two keys, so that t() can check them and no ready-made text slips in.
   */
  title: 'tidro.deviceSettings' | 'tidro.editor.seasonAdj'
  children: ReactNode
}) {
  const t = useTx()
  const navigation = useAppNavigation()
  const model = useTidroDevice(({ device }) => device?.model)
  // Without a snapshot the state is null, and the label rests on the link state alone.
  const connection = useTidroDevice(
    ({ snapshot, linkState }) => connectionPresentation(snapshot?.state ?? null, linkState).label,
  )
  return (
    <>
      <ScreenHeader title={t(title)} subtitle={`${model} · ${connection}`} onBack={navigation.goBack} />
      {children}
    </>
  )
}

function DeviceDetail({ firstTab = 'control' }: { firstTab?: TidroTab }) {
  // The route's tab counts for the first drawing only; after that the tab bar decides.
  const [tab, setTab] = useState(firstTab)
  const isLoaded = useTidroDevice((device) => !device.loading)
  // The capital letters are needed: JSX takes a lowercase name for a native element. Actions are
  // null for tabs without a bar.
  const { body: TabBody, actions: TabActions } = tabs[tab]
  const isRoomy = useIsRoomy()
  // Built once and placed in two ways: as the header of the records list, or at the top of the
  // scrolling page.
  const top = (
    <>
      {/* With little room it scrolls away. */}
      {!isRoomy && <Hero />}
      <LocalDataState />
    </>
  )

  // Records stand outside Screen and get the top as their header. While loading, that tab goes
  // through Screen like the others, so the loading card still shows. The key gives each tab a
  // Screen of its own, so no tab takes over the scroll position of another.
  return (
    <>
      <DeviceHeader tab={tab} />
      <View style={styles.fixed}>
        {isRoomy && <Hero />}
        <TidroTabBar value={tab} onChange={setTab} />
      </View>
      {tab === 'records' && isLoaded ? (
        <RecordsTab header={top} />
      ) : (
        <Screen key={tab} contentStyle={styles.tab}>
          {top}
          {isLoaded && <TabBody />}
        </Screen>
      )}
      {isLoaded && TabActions && <TabActions />}
    </>
  )
}

function DeviceHeader({ tab }: { tab: TidroTab }) {
  const t = useTx()
  const navigation = useAppNavigation()
  const deviceId = useTidroDevice((device) => device.deviceId)
  const name = useTidroDevice(({ device }) => device?.displayName ?? '')
  const model = useTidroDevice(({ device }) => device?.model)
  // The programs tab offers the import of a backup in place of the settings. The literal types let
  // navigate() check that each route exists and takes a deviceId.
  const action =
    tab === 'programs'
      ? ({
          icon: DownloadSimpleIcon,
          label: 'tidro.importBackup',
          route: 'IrrigationProgramBackups',
        } as const)
      : ({ icon: GearSixIcon, label: 'tidro.deviceSettings', route: 'IrrigationDeviceSettings' } as const)
  return (
    <ScreenHeader
      title={name}
      subtitle={model}
      onBack={navigation.goBack}
      right={
        <IconButton
          icon={action.icon}
          variant="plain"
          diameter={44}
          aria-label={t(action.label)}
          onPress={() => navigation.navigate(action.route, { deviceId })}
        />
      }
    />
  )
}

function Hero() {
  const model = useTidroDevice(({ device }) => device?.model ?? '')
  const connected = useTidroDevice((device) => device.connected)
  // The badge follows the session's state and the link, while connected above is the plain yes or
  // no.
  const connectionState = useTidroDevice(({ snapshot, linkState }) =>
    badgeStateOf(snapshot?.state ?? null, linkState),
  )
  // The selector builds a new object each time it runs. Comparing its fields keeps the hero from
  // being drawn again at each one-second tick that changes nothing in it.
  const presentation = useTidroDevice(
    useShallow(({ snapshot, connected, capabilities }) =>
      buildTidroHeaderPresentation({
        runtime: snapshot?.runtime ?? null,
        settings: snapshot?.settings ?? null,
        rssi: snapshot?.rssi ?? null,
        connected,
        isUncertain: anyZoneIsUncertain(snapshot),
        capabilities,
      }),
    ),
  )
  return (
    <TidroDeviceHero
      model={model}
      connected={connected}
      connectionState={connectionState}
      presentation={presentation}
    />
  )
}

/**
 * A failed load ends loading too, so the error can stand above a tab that shows the values from
 * before.
 */
function LocalDataState() {
  const t = useTx()
  const isLoading = useTidroDevice((device) => device.loading)
  const error = useTidroDevice((device) => device.localError)
  return (
    <>
      {isLoading && <LoadingCard label={t('tidro.readingLocal')} />}
      {error && <InlineNotice kind="error" title={t('tidro.localReadFailed')} body={error} />}
    </>
  )
}

/**
 * The keys are the tab names, so the chosen tab leads straight to its content and its bar.
 */
const tabs = {
  control: { body: ControlTab, actions: ControlActionBar },
  sites: { body: SitesTab, actions: null },
  programs: { body: ProgramsTab, actions: ProgramsActionBar },
  records: { body: RecordsTab, actions: null },
}

const styles = StyleSheet.create({
  // Cards that are scrolled below it don't seem to hang on it.
  fixed: { gap: 10, paddingTop: 12, paddingHorizontal: 18, paddingBottom: 8 },
  tab: { gap: 12, paddingTop: 8 },
  content: { gap: 12, paddingTop: 12 },
})
