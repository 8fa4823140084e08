/*
 * Shows the active garden's cloud scenes as cards that can be run, opened or made a favorite, and
 * reads them anew when they come into view. The caller makes the refresh state with
 * `useScenesRefresh` and hands it to the screen, while the scenes themselves and the last error
 * come from the devices store. From these the screen picks cards, a placeholder, the empty message
 * or a failure with a retry. Runs go through the light switches, and `useSceneExecutions` tells a
 * card whether its scene is running.
 */
import { useFocusEffect } from '@react-navigation/native'
import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { PlayIcon } from 'phosphor-react-native/src/icons/Play'
import { SparkleIcon } from 'phosphor-react-native/src/icons/Sparkle'
import { SunIcon } from 'phosphor-react-native/src/icons/Sun'
import { useCallback, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import type { CloudScene } from '../../cloud'
import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { useDevices, useDevicesStore } from '../../state/devices'
import { useSceneExecutions } from '../../state/executions'
import { useMayControl } from '../../state/garden'
import { homeShortcutKey } from '../../state/home-shortcut-favorites'
import { useToast } from '../../state/toast'
import { darkColors, Message, Picture, Placeholder, PrimaryButton, Section, SmallButton } from '../../ui'
import { LoadFailure } from '../load-failure'
import { useAppNavigation } from '../navigation'
import { usePull } from '../pull'
import { refuseGuest } from '../refuse-guest'
import { useStillHere } from '../still-here'
import { SceneExecutionUpdates } from './execution-updates'
import { FavoriteCard } from './favorite-card'
import { sceneIconOption } from './scene-icons'
import { sceneTargetName, sceneTargets } from './scene-targets'
import { useLightSwitches } from './use-light-switches'

/** Reads the scenes anew whenever they come into view. */
export function useScenesRefresh(isShown: boolean) {
  // The store itself, not a value from it: `read` takes the state that is current when it runs.
  const hub = useDevicesStore()
  const keepWatch = useStillHere()
  // Says that a read has ended, not that it succeeded. It stays true through later reads, so the
  // placeholder doesn't come back.
  const [isRead, setIsRead] = useState(false)

  async function read() {
    // Taken before the wait, so that the check afterwards covers the whole time of the read.
    const isStillHere = keepWatch()
    // A rejection is swallowed because the screen learns of failures from the hub's `error`.
    // Without the catch, `isRead` would stay false after a failed read and the placeholder would
    // never give way.
    await hub
      .getState()
      .refreshDevices()
      .catch(() => {})
    if (isStillHere()) setIsRead(true)
  }

  const { refreshing, pull } = usePull(read)

  // biome-ignore lint/correctness/useExhaustiveDependencies: read once for each time that they are shown
  const readWhenShown = useCallback(() => {
    // A change of `isShown` makes a new callback, which runs the focus effect again. So this reads
    // both when the screen gains focus and when the scenes are shown on a screen that already has
    // it.
    if (isShown) void read()
  }, [isShown])
  useFocusEffect(readWhenShown)

  return { isRead, refreshing, read, pull }
}

type CloudScenesHomeScreenProps = {
  /** Hidden, they neither load nor run. */
  active?: boolean
  /**
   * Made by the caller, so that what it returns, `pull` for instance, can also serve the view
   * around this list.
   */
  refresh: ReturnType<typeof useScenesRefresh>
}

export function CloudScenesHomeScreen({ active = true, refresh }: CloudScenesHomeScreenProps) {
  const t = useTx()
  const yardId = useCorvane(({ activeYard }) => activeYard?.id)
  const allScenes = useDevices((hub) => hub.cloudScenes)
  const hasFailed = useDevices((hub) => hub.error !== null)
  const lights = useLightSwitches()
  // The hub's list isn't limited to one garden, so the others' scenes are left out here.
  const scenes = allScenes.filter((scene) => scene.yardId === yardId)

  // The order of the cases matters. Scenes that are already there come first, so they stay in view
  // during a new read and after a failed one: with two scenes and an error, two cards appear and
  // no failure.
  function content() {
    if (scenes.length > 0)
      return scenes.map((scene) => (
        <SceneCard key={scene.id} scene={scene} onRun={() => lights.scene(scene)} />
      ))
    if (!refresh.isRead) return <Placeholder count={3} label={t('scenes.loadingCloud')} />
    // Reached once a read has ended without any scenes. An error must be ruled out first, or a
    // failed read would look like an empty garden.
    if (!hasFailed) return <NoScenes />
    return (
      <LoadFailure
        title={t('scenes.loadFailed')}
        body={t('scenes.loadFailedHint')}
        action="retry"
        onReload={refresh.read}
      />
    )
  }

  return (
    <Section title={t('scenes.mine')}>
      <SceneExecutionUpdates active={active} />
      {content()}
    </Section>
  )
}

function NoScenes() {
  const t = useTx()
  const navigation = useAppNavigation()
  const mayControl = useMayControl()
  // Without a target a scene could do nothing, so the message then leads to adding a device
  // instead of to the editor.
  const hasTargets = useDevices((hub) => sceneTargets(hub).length > 0)
  return (
    <Message
      icon={SunIcon}
      title={t('scenes.emptyCloud')}
      body={t(hasTargets ? 'scenes.cloudBody' : 'scenes.emptyHint')}
    >
      {mayControl &&
        (hasTargets ? (
          <PrimaryButton
            label={t('scenes.create')}
            icon={SparkleIcon}
            onPress={() => navigation.navigate('SceneEditor')}
          />
        ) : (
          <PrimaryButton
            label={t('scenes.addDeviceFirst')}
            icon={LightbulbIcon}
            onPress={() => navigation.navigate('AddDevice')}
          />
        ))}
    </Message>
  )
}

function SceneCard({ scene, onRun }: { scene: CloudScene; onRun: () => void }) {
  const t = useTx()
  const navigation = useAppNavigation()
  const mayControl = useMayControl()
  const notify = useToast((toasts) => toasts.notify)
  const isRunning = useSceneExecutions(({ runningIds }) => runningIds.has(scene.id))
  // Names are looked up in the hub at each render, so a renamed target shows its new name without
  // a change to the scene.
  const targets = useDevices((hub) =>
    scene.actions.map((action) => sceneTargetName(hub, action)).join(t('schedule.listJoin')),
  )
  const { Icon, picture, value } = sceneIconOption(scene.icon)

  // The card takes a guest's press too and answers it with a refusal, while the run button is
  // simply disabled.
  function open() {
    if (mayControl) navigation.navigate('SceneEditor', { sceneId: scene.id })
    else refuseGuest(notify)
  }

  return (
    <FavoriteCard
      name={scene.name}
      shortcutKey={homeShortcutKey({ kind: 'scene', id: scene.id })}
      side={
        <View style={styles.side}>
          <Picture source={picture} isLit={value !== '⏻'} shade="intoCard" style={StyleSheet.absoluteFill} />
          <View style={styles.glyph}>
            <Icon size={16} color={darkColors.textWarm} />
          </View>
        </View>
      }
      detail={targets}
      status={t('scenes.actionCount', { count: scene.actions.length })}
      onPress={open}
      control={
        <SmallButton
          label={t(isRunning ? 'scenes.running' : 'scenes.run')}
          icon={isRunning ? undefined : PlayIcon}
          aria-label={t('scenes.executeNamed', { name: scene.name })}
          disabled={!mayControl || isRunning}
          onPress={onRun}
        />
      }
    />
  )
}

const styles = StyleSheet.create({
  side: { width: 84, alignSelf: 'stretch' },
  glyph: {
    position: 'absolute',
    left: 8,
    bottom: 8,
    width: 26,
    height: 26,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 9,
    backgroundColor: 'rgba(14,22,29,0.62)',
  },
})
