/*
 * Shows one set of light controls for all members and sends each choice as a group command. What
 * is shown comes from the choice made here, else from what the strips tell, and for brightness
 * from a usual value at last. A choice is shown at once, before its command is answered; when the
 * command fails, settle drops the choices and has the strips' states read again. Leaving or
 * entering the screen drops them too. What can be pressed depends on canControl and on the
 * abilities that the members share.
 */
import { useIsFocused } from '@react-navigation/native'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useShallow } from 'zustand/react/shallow'
import type { CommandParameters, StripAction } from '../../../device-control'
import type { YardLightGroup } from '../../../device-hub'
import type { LocalDevice } from '../../../domain'
import { useTx } from '../../../i18n'
import { LIGHT_SCENE_CATALOG, type LightSceneCatalogEntry } from '../../../light-protocol'
import { useDevices, useDevicesStore, useStripGroupPower } from '../../../state/devices'
import { PrimaryButton } from '../../../ui'
import { commonStripGroupLightingCapabilities, StripsUnread, useControlStates } from '../../groups'
import {
  atFullValue,
  brightnessOfNumbers,
  type HsvColor,
  hsvToRgb,
  InlineNotice,
  LightColorControlPanel,
  type LightSceneFilter,
  LightScenesPanel,
  type RgbColor,
  rgbToHsv,
  SliderCard,
  StripLightingTabs,
} from '../../light-controls'
import type { LightOrder } from '../control/light-desk'
import { groupBrightness, groupSceneId, groupTone } from './group-look'
import { GroupStripLibrary, type GroupStripLibraryProps } from './group-strip-library'
import { lightUpGroup } from './light-up-group'
import type { GroupCommands } from './use-group-commands'

type LightGroupLightControlsProps = {
  group: YardLightGroup
  members: readonly LocalDevice[]
  canControl: boolean
  /** While a finger is on the wheel the page must stand still. */
  onControlGestureChange: (isActive: boolean) => void
  onEditEffect: GroupStripLibraryProps['onEdit']
  /** Sends a command and tells how it went. */
  run: GroupCommands['run']
}

/** Brightness, colour, scenes and saved effects of all strips of a group at once. */
export function LightGroupLightControls(props: LightGroupLightControlsProps) {
  const { group, members, canControl, onControlGestureChange, onEditEffect, run } = props
  const t = useTx()
  // The store itself, so that lightUp hands over a getter and not the state of this render.
  const hub = useDevicesStore()
  const memberIds = members.map(({ id }) => id)
  const can = useGroupAbilities(members)

  const [tab, setTab] = useState<'color' | 'scenes' | 'library'>('color')
  // What was chosen here counts, whatever the strips go on telling. Until then they tell what is shown.
  const [chosenBrightness, setBrightness] = useState<number | null>(null)
  const [chosenColor, setColor] = useState<WheelColor | null>(null)
  // Three cases: undefined means nothing chosen here, null means that no scene is to play, and a
  // number is the chosen scene.
  const [chosenSceneId, setChosenSceneId] = useState<number | null>()
  function showTold() {
    setBrightness(null)
    setColor(null)
    setChosenSceneId(undefined)
  }
  // On their own screens they may have been dimmed one by one.
  const isFocused = useIsFocused()
  // Compared while rendering, so a return to the screen doesn't first show the old choices. The
  // state must be set before the next render, or the comparison would never settle.
  const [wasFocused, setWasFocused] = useState(isFocused)
  if (isFocused !== wasFocused) {
    setWasFocused(isFocused)
    showTold()
    if (isFocused) can.readAgain()
  }
  const knownBrightness = useDevices((devices) => groupBrightness(devices, memberIds, can.states))
  // With 30 chosen and 80 told, 30 is shown; after showTold it's 80; if no strip has told
  // anything, it's 50.
  const brightness = chosenBrightness ?? knownBrightness ?? usualBrightness
  const power = useStripGroupPower(memberIds)
  // Compared field by field, since an equal tone may come as a new object and would otherwise
  // render the controls again at each change of the store.
  const tone = useDevices(useShallow((devices) => groupTone(devices, memberIds, can.states)))
  const color = chosenColor ?? (tone && { rgb: hsvToRgb(tone), hsv: tone })
  const [filter, setFilter] = useState<LightSceneFilter>('recommended')
  const playedSceneId = useDevices((devices) => groupSceneId(devices, memberIds, can.states))
  // Not ??, because a chosen null has to hide the scene that the strips still report after a
  // colour was set or an effect stopped.
  const sceneId = chosenSceneId === undefined ? playedSceneId : chosenSceneId
  const isLocked = !canControl

  const send = <Action extends StripAction>(action: Action, parameters: CommandParameters[Action]) =>
    run((devices) => devices.executeLightGroupAction(group.id, action, parameters), 'groups.effectFailed')

  /** What no strip took isn't shown any longer. */
  async function settle(isDone: Promise<boolean>) {
    // On success the choices stay, as the strips' own news may lag behind.
    if (await isDone) return
    showTold()
    can.readAgain()
  }

  // The orders go to lightUpGroup together with the group's power, in the order in which they
  // stand here.
  const lightUp = (...orders: LightOrder[]) =>
    settle(run(() => lightUpGroup(hub.getState, group, power, orders), 'groups.effectFailed'))

  // Without a percent of its own the colour is sent at the brightness shown now, and the slider
  // stays where it is. Without hsv, as for presets and typed numbers, it's worked out from rgb.
  function applyColor({ red, green, blue }: RgbColor, hsv?: HsvColor, percent = brightness) {
    if (isLocked || !can.color) return
    const rgb = { red, green, blue }
    setColor({ rgb, hsv: hsv ?? rgbToHsv(rgb) })
    setChosenSceneId(null)
    const orders: LightOrder[] = [['light.color.setGlobal', { color: rgb, brightnessPercent: percent }]]
    // At 40 percent, a colour with 70 gives two orders: brightness 70, then the colour with 70. At
    // an equal percent the colour goes alone.
    if (percent !== brightness) {
      setBrightness(percent)
      // Over Bluetooth a colour leaves the brightness alone, and nobody is to see it brighter than they asked for.
      orders.unshift(['light.brightness.set', { brightness: percent }])
    }
    void lightUp(...orders)
  }

  // Typed numbers carry a brightness as well as a colour. Where that comes to 0 the group is
  // switched off instead, unless it's off already; the shown colour and brightness are left as
  // they are.
  function applyNumbers(rgb: RgbColor) {
    const percent = brightnessOfNumbers(rgb, color?.rgb ?? null, brightness)
    if (percent > 0) applyColor(rgb, undefined, percent)
    else if (!isLocked && power !== 'off')
      void run((devices) => devices.executeLightGroupPower(group.id, false), 'home.groupFailed')
  }

  function applyScene({ descriptor }: LightSceneCatalogEntry) {
    if (isLocked) return
    // The scene takes over from the chosen colour, so the wheel goes back to what the strips tell.
    setColor(null)
    setChosenSceneId(descriptor.sceneId)
    void settle(send('light.scene.apply', { sceneId: descriptor.sceneId }))
  }

  function stopEffect() {
    setChosenSceneId(null)
    void settle(send('light.effect.stop', {}))
  }

  // Moving the slider changes the shown value alone; letting go sends it. The saved effects don't
  // wait for the members' states, while the colour tab gives way to the unread notice. With the
  // scenes tab open, that notice stands above the scenes.
  return (
    <View style={styles.controls}>
      <SliderCard
        label={t('groups.unifiedBrightness')}
        value={brightness}
        minimum={1}
        isUnknown={can.isReading || (knownBrightness === null && !can.brightness)}
        disabled={isLocked || !can.brightness}
        onChange={setBrightness}
        onComplete={(percent) => void lightUp(['light.brightness.set', { brightness: percent }])}
      />
      <StripLightingTabs value={tab} onChange={setTab} />
      {tab === 'library' && (
        <GroupStripLibrary groupId={group.id} revision={group.revision} onEdit={onEditEffect} />
      )}
      {can.isUnread && tab !== 'library' && (
        <StripsUnread hint={t('scenes.loadFailedHint')} onRetry={can.retry} />
      )}
      {tab === 'color' &&
        !can.isUnread &&
        // The wheel keeps its room while they are asked: the strips below it can be pressed already.
        (can.color || can.isReading ? (
          <Wheel
            color={color}
            disabled={isLocked || !can.color}
            onTurn={(hsv) => setColor({ rgb: hsvToRgb(hsv), hsv })}
            onApply={applyColor}
            onApplyNumbers={applyNumbers}
            onGestureChange={onControlGestureChange}
          />
        ) : (
          <InlineNotice title={t('groups.noCommonColor')} body={t('groups.noCommonColorHint')} />
        ))}
      {tab === 'scenes' && (
        <Scenes
          available={can.scenes}
          sceneId={sceneId}
          filter={filter}
          disabled={isLocked}
          stopDisabled={isLocked || !can.stop}
          onFilter={setFilter}
          onApply={applyScene}
          onStop={stopEffect}
        />
      )}
    </View>
  )
}

/** Where the slider of strips that have told nothing begins. */
const usualBrightness = 50

/** Only what every member can do. */
function useGroupAbilities(members: readonly LocalDevice[]) {
  // The strips may have come online, or learned something, since they were listed last.
  const devices = useDevices((hub) => hub.devices)
  // The ids go in the order of the members, because groupBrightness, groupTone and groupSceneId
  // pair each state with a member by its index.
  const { states, retry, readAgain } = useControlStates(
    members.map(({ id }) => id),
    devices,
  )
  // While the states are being read, the common abilities are worked out from an empty list.
  const { ready, brightness, rgb, scenes } = commonStripGroupLightingCapabilities(members, states ?? [])
  // One strip without a state, or without a colour show that can be stopped, is enough to disable
  // stopping. While states is null, the comparison with true gives false.
  const stop = ready && states?.every((state) => state?.colorShow?.stopAvailable) === true
  // A null among the states is a strip that couldn't be read; null instead of the list means that
  // reading goes on.
  const isUnread = states?.includes(null) === true
  return {
    states,
    isReading: states === null,
    isUnread,
    retry,
    readAgain,
    brightness,
    color: rgb,
    scenes,
    stop,
  }
}

/**
 * Both forms are kept because rgb can't give back every hue: white is 255, 255, 255 whatever hue
 * the wheel stood at.
 */
type WheelColor = { rgb: RgbColor; hsv: HsvColor }

type WheelProps = {
  /** Null where the strips differ. */
  color: WheelColor | null
  disabled: boolean
  onTurn: (hsv: HsvColor) => void
  onApply: (rgb: RgbColor, hsv?: HsvColor) => void
  onApplyNumbers: (rgb: RgbColor) => void
  onGestureChange: (isActive: boolean) => void
}

/**
 * Turning and letting go both pass through atFullValue, so the colour shown during the gesture is
 * the one that's sent. Presets come without hsv. Typed numbers take their own way, since they may
 * change the brightness or switch the group off.
 */
const Wheel = ({ color, disabled, onTurn, onApply, onApplyNumbers, onGestureChange }: WheelProps) => (
  <LightColorControlPanel
    scope="whole"
    selected={color?.rgb ?? null}
    hsv={color?.hsv ?? null}
    disabled={disabled}
    onHsvChange={(hsv) => onTurn(atFullValue(hsv))}
    onHsvComplete={(hsv) => onApply(hsvToRgb(atFullValue(hsv)), atFullValue(hsv))}
    onWheelGestureChange={onGestureChange}
    onPreset={(rgb) => onApply(rgb)}
    onApplyColor={onApplyNumbers}
  />
)

type ScenesProps = {
  available: readonly LightSceneCatalogEntry[]
  sceneId: number | null
  filter: LightSceneFilter
  disabled: boolean
  stopDisabled: boolean
  onFilter: (filter: LightSceneFilter) => void
  onApply: (scene: LightSceneCatalogEntry) => void
  onStop: () => void
}

/**
 * The whole catalog is listed and each entry is checked against the available ones. That check
 * compares objects, so available must hold the catalog's own entries, not copies. A sceneId that's
 * null or not in the catalog selects nothing.
 */
function Scenes({ available, sceneId, filter, disabled, stopDisabled, ...actions }: ScenesProps) {
  const t = useTx()
  return (
    <>
      <LightScenesPanel
        scenes={LIGHT_SCENE_CATALOG}
        filter={filter}
        selected={LIGHT_SCENE_CATALOG.find(({ descriptor }) => descriptor.sceneId === sceneId)}
        disabled={disabled}
        isSceneAvailable={(scene) => available.includes(scene)}
        emptyState={{ title: t('groups.noEffects'), body: t('groups.noEffectsHint') }}
        onFilter={actions.onFilter}
        onApply={actions.onApply}
      />
      <PrimaryButton
        kind="secondary"
        label={t('groups.stopEffect')}
        disabled={stopDisabled}
        onPress={actions.onStop}
      />
    </>
  )
}

const styles = StyleSheet.create({
  controls: { gap: 12 },
})
