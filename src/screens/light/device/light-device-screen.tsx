/*
 * Shows one light strip under four routes, each mapped to a page of the same view.
 * `LocalLightDeviceScreen` first looks the strip up in the device store and mounts a
 * `LightControlProvider` around the page when it is there. Below that provider, state is read
 * through `useLight` and commands go out through `useLightControl`, so neither hook may be used
 * above it. `RudidevLightPage` joins the light's state with its groups, its area and the
 * navigation, and hands the result to `RudidevLightDeviceView` as plain props and ready-made
 * elements.
 */
import type { ComponentType } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useDevices } from '../../../state/devices'
import { Screen, ScreenHeader } from '../../../ui'
import { useLeaveRemovedDevice } from '../../leave-gone'
import { type LightControlMode, lightSceneNameKey } from '../../light-controls'
import type { ScreenProps } from '../../navigation'
import { isPowerKnown, isShownOn, shownDailyPreset, shownScene } from '../control/shown-effect'
import { MissingStrip } from '../missing-strip'
import { LightControlProvider, useLight, useLightControl } from './light-control-context'
import { LightColorPanel, LightDoodle, LightEffectLibrary, LightMusic, LightScenes } from './light-panels'
import { LightBrightnessCard, LightConnectionLine, LightNotice, LightPowerButton } from './light-parts'
import { type LightPage, RudidevLightDeviceView } from './rudidev-light-device-view'

type LightRoute = 'LightDevice' | 'LightColorControl' | 'LightMusicControl' | 'LightDoodleControl'

export type LightPageProps = Pick<ScreenProps<LightRoute>, 'navigation'> & { page: LightPage }

export type LightDeviceScreenProps = ScreenProps<LightRoute> & {
  /** What is drawn of the light. */
  presentation?: ComponentType<LightPageProps>
}

/** One light strip, over whichever way it can be reached. */
export function LocalLightDeviceScreen({
  route,
  navigation,
  presentation: Page = RudidevLightPage,
}: LightDeviceScreenProps) {
  const { lightId } = route.params
  const t = useTx()
  // Id and kind must both match, so a device of another kind under this id counts as missing. The
  // selector gives a boolean, so other changes in the device list don't render the screen again.
  const isKnown = useDevices((hub) =>
    hub.devices.some(({ id, kind }) => id === lightId && kind === 'light-strip'),
  )
  // Stands before the early return because React needs the same hooks in the same order on every
  // render, whether or not the strip is found.
  useLeaveRemovedDevice(lightId)
  if (!isKnown) {
    return (
      <>
        <ScreenHeader title={t('light.deviceTitle')} onBack={navigation.goBack} />
        <Screen contentStyle={{ paddingTop: 12 }}>
          <MissingStrip />
        </Screen>
      </>
    )
  }
  // The key ties the provider to one strip: another `lightId` in the same screen mounts a new
  // provider and page, so no state kept inside them passes from one light to the next.
  return (
    <LightControlProvider key={lightId} lightId={lightId} firstTab={firstTabs[route.name]}>
      <Page navigation={navigation} page={pages[route.name]} />
    </LightControlProvider>
  )
}

/**
 * A full `Record`, so a route added to `LightRoute` doesn't compile until it has a page here.
 */
const pages: Record<LightRoute, LightPage> = {
  LightDevice: 'home',
  LightColorControl: 'color',
  LightMusicControl: 'music',
  LightDoodleControl: 'doodle',
}

/**
 * Partial on purpose: for `LightDevice` and `LightColorControl` the lookup gives undefined, and
 * `firstTab` is then left unset.
 */
const firstTabs: Partial<Record<LightRoute, LightControlMode>> = {
  LightMusicControl: 'music',
  LightDoodleControl: 'doodle',
}

function RudidevLightPage({ navigation, page }: LightPageProps) {
  const t = useTx()
  const control = useLightControl()
  const { lightId } = control
  const light = useLight((state) => state.light)
  const can = useLight((state) => state.can)
  const isOn = useLight(isShownOn)
  const isKnown = useLight(isPowerKnown)
  const scene = useLight(shownScene)
  const preset = useLight(shownDailyPreset)
  const isLookTold = useLight((state) => state.isLookTold)
  // Limited to daily presets, so that choosing a scene doesn't mark the daily grid as pending:
  // with `isSelecting` true and a selection of `{ sceneId: 5, dailyPresetId: null }` this is
  // false.
  const isPresetPending = useLight((state) => state.isSelecting && state.selection.dailyPresetId !== null)
  const isHeld = useLight((state) => state.isHeld)
  const isAsking = useLight((state) => state.isAskingCloud)
  // An empty group list means "in no group" only while the store holds no error, so the flag
  // travels along with the list.
  const areGroupsKnown = useDevices(({ error }) => error === null)
  // `filter` builds a new array each time. `useShallow` compares the members instead, so a store
  // update that leaves the same group objects in place causes no render.
  const groups = useDevices(
    useShallow(({ lightGroups }) => lightGroups.filter(({ memberIds }) => memberIds.includes(lightId))),
  )
  // Undefined while the device is null or no area has its id; the view then gets the "unassigned"
  // text.
  const area = useCorvane(({ areas }) => areas.find(({ id }) => id === light.device?.areaId)?.name)

  // The order decides. Power comes first, so a scene still remembered for a light that is off
  // isn't named as playing. Then a scene goes before a daily preset, and with neither the text
  // depends on whether the look has been told.
  function currentEffect() {
    if (!isOn) return t(isKnown ? 'light.cloud.off' : 'power.unknown')
    if (scene) return t(lightSceneNameKey(scene.descriptor.sceneId))
    if (preset) return t(`rudidevLight.dailyPresets.${preset.id}`)
    return t(isLookTold ? 'rudidevLight.currentCustom' : 'power.on')
  }

  // Exactly one group opens directly. Two or more go to the list of groups, and so does an empty
  // list that can't be relied on because of an error. The editor opens only when the strip is
  // known to be in no group.
  function openGroups() {
    const [group, ...others] = groups
    if (group && others.length === 0) navigation.navigate('LightGroup', { groupId: group.id })
    else if (group || !areGroupsKnown) {
      navigation.popTo('Tabs', { screen: 'Scenes', params: { section: 'groups' } })
    } else navigation.navigate('GroupEditor')
  }

  // With no groups `join` gives an empty string, which `||` turns into null so that the view can
  // use its own fallback text. Segment editing depends on the connection: a ready strip gets the
  // segment editor, otherwise the DIY editor opens with kind `segment`.
  return (
    <RudidevLightDeviceView
      page={page}
      name={light.device?.displayName ?? ''}
      area={area ?? t('areas.unassigned')}
      currentEffect={currentEffect()}
      selectedDailyPresetId={preset?.id ?? null}
      dailySelectionPending={isPresetPending}
      isOn={isOn}
      connection={<LightConnectionLine />}
      power={<LightPowerButton circular />}
      brightness={<LightBrightnessCard />}
      colorPanel={<LightColorPanel borderless={page === 'home'} />}
      musicPanel={<LightMusic />}
      doodlePanel={<LightDoodle />}
      scenes={<LightScenes rudidev />}
      library={<LightEffectLibrary />}
      notice={<LightNotice />}
      canControl={light.canControl}
      colorAvailable={can.anyColor}
      presetsAvailable={can.color}
      dailyAvailable={can.color && can.brightness}
      segmentAvailable={can.segmentDesigns}
      recipeAvailable={light.canControl}
      musicAvailable={can.music}
      localReady={light.isReady}
      isAsking={isAsking}
      groupName={groups.map(({ name }) => name).join(t('schedule.listJoin')) || null}
      areGroupsKnown={areGroupsKnown}
      gestureActive={isHeld}
      onBack={navigation.goBack}
      onSettings={() => navigation.navigate('LightDeviceSettings', { lightId })}
      onPreset={control.pickQuickColor}
      onDailyPreset={control.applyDailyPreset}
      onSegments={() =>
        light.isReady
          ? navigation.navigate('LightSegmentEditor', { lightId })
          : navigation.navigate('LightDiyEditor', { lightId, kind: 'segment' })
      }
      onCreateEffect={() => navigation.navigate('LightDiyEditor', { lightId })}
      onSchedule={() =>
        navigation.popTo('Tabs', {
          screen: 'Automation',
          params: { target: { kind: 'device', id: lightId } },
        })
      }
      onGroup={openGroups}
      onOpenPage={(next) =>
        navigation.push(next === 'music' ? 'LightMusicControl' : 'LightDoodleControl', { lightId })
      }
    />
  )
}
