// The app doesn't use this yet.

import { useFocusEffect } from '@react-navigation/native'
import { PencilSimpleIcon } from 'phosphor-react-native/src/icons/PencilSimple'
import { SquaresFourIcon } from 'phosphor-react-native/src/icons/SquaresFour'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { useCallback, useState } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { nextLightGroupPower } from '../../light-protocol'
import { useControllers, useControllersStore } from '../../state/controllers'
import { groupExecutionFeedback, useGroupExecutionsStore } from '../../state/executions'
import { useMayControl } from '../../state/garden'
import { useToast } from '../../state/toast'
import { type AppLightGroup, useUnifiedGroups, useUnifiedGroupsStore } from '../../state/unified-groups'
import {
  BottomSheet,
  DevicePowerButton,
  darkColors,
  GlassCard,
  IconButton,
  LightGroupHeroCard,
  LightGroupMembersCard,
  Message,
  PrimaryButton,
  PullToRefresh,
  Screen,
  ScreenHeader,
  Section,
  Text,
  useErrorFeedback,
} from '../../ui'
import { type ScreenProps, useAppNavigation } from '../navigation'
import { type OneAction, useOneAction, useRunning } from '../one-action'
import { perGarden } from '../per-garden'
import { GroupExecutionUpdates } from '../scenes'
import { useStillHere } from '../still-here'

export const UnifiedGroupScreen = perGarden(UnifiedGroup)

/**
 * The group is looked up in the store by its id with each change, so edits and removals show up
 * here without being passed along. While it isn't there, a message stands in its place, with a
 * spinner as long as the groups are being read.
 */
function UnifiedGroup({ navigation, route }: ScreenProps<'UnifiedGroup'>) {
  const t = useTx()
  const { groupId } = route.params
  const mayControl = useMayControl()
  const group = useUnifiedGroups(({ groups }) => groups.find(({ id }) => id === groupId))
  const isReading = useUnifiedGroups(({ loading }) => loading)
  const { refreshing, refresh } = useGroupRefresh(group)
  // One action is shared by the power button and the removal: while either runs, both are
  // disabled.
  const action = useOneAction<'power' | 'remove'>()
  // The kind makes the editor look for this id among the app's groups instead of the groups of
  // strips.
  const edit = () => navigation.navigate('UnifiedGroupEditor', { kind: 'controller', groupId })

  return (
    <>
      <ScreenHeader
        title={group?.name ?? t('sceneHub.groups')}
        onBack={navigation.goBack}
        right={
          group &&
          mayControl && (
            <IconButton
              icon={PencilSimpleIcon}
              variant="plain"
              diameter={44}
              aria-label={t('unifiedGroup.edit')}
              onPress={edit}
            />
          )
        }
      />
      <Screen
        contentStyle={styles.content}
        refreshControl={<PullToRefresh refreshing={refreshing} onRefresh={refresh} />}
      >
        <GroupExecutionUpdates />
        {group ? (
          <>
            <Hero group={group} action={action} />
            <Lighting group={group} onAdjust={mayControl ? edit : null} />
            <Members group={group} />
            {mayControl && <Removal group={group} action={action} />}
          </>
        ) : (
          <Message icon={SquaresFourIcon} title={t('unifiedGroup.notFound')}>
            {isReading && (
              <ActivityIndicator color={darkColors.mutedStrong} aria-label={t('common.loading')} />
            )}
          </Message>
        )}
      </Screen>
    </>
  )
}

/** Reads the group, and the controllers that its lamps hang on. */
function useGroupRefresh(group: AppLightGroup | undefined) {
  const t = useTx()
  const unifiedGroups = useUnifiedGroupsStore()
  const controllers = useControllersStore()
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()
  const keepWatch = useStillHere()
  const [refreshing, setRefreshing] = useState(false)
  // Each controller is listed once, as text that can be compared by content: two lamps on "box"
  // give ["box"]. Without a group it is an empty list, and then just the groups are read.
  const controllerIds = JSON.stringify([...new Set(group?.members.map(({ controllerId }) => controllerId))])

  async function refresh() {
    // Taken before the first await, so that it speaks for the visit in which the reading began.
    const isStillHere = keepWatch()
    const ids: string[] = JSON.parse(controllerIds)
    setRefreshing(true)
    // Waits for all reads even when one fails, so an unreachable controller doesn't keep the
    // others from being updated.
    const steps = await Promise.allSettled([
      unifiedGroups.getState().refresh(),
      ...ids.map((id) => controllers.getState().refreshDetail(id)),
    ])
    if (!isStillHere()) return
    // One warning covers however many reads failed. With two controllers there are three steps,
    // and one rejected among them is enough.
    if (steps.some(({ status }) => status === 'rejected')) {
      notify(t('unifiedGroup.detailRefreshFailed'), { variant: 'warning' })
    }
    setRefreshing(false)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: other members may hang on other controllers
  const refreshWhenShown = useCallback(() => {
    refresh().catch((failure) => reportError(failure))
  }, [controllerIds])
  // Runs when the screen gains focus and also when the callback changes while it is focused. That
  // second case matters when the group arrives late: the list of controllers goes from empty to
  // filled, and their details are then read.
  useFocusEffect(refreshWhenShown)

  return { refreshing, refresh }
}

type Action = { action: OneAction<'power' | 'remove'> }

function Hero({ group, action }: Action & { group: AppLightGroup }) {
  const t = useTx()
  const executions = useGroupExecutionsStore()
  const notify = useToast((toasts) => toasts.notify)
  const { id, name, type, members } = group
  const power = useUnifiedGroups((groups) => groups.power(id))
  // What a press would do: true turns on, false turns off, and null means the power gives no
  // direction to go.
  const next = nextLightGroupPower(power)
  // Null is ruled out first, so the store is asked just about a real direction. A group with a
  // request pending in the store is blocked too, even if this screen didn't start it.
  const mayAct = useUnifiedGroups(
    ({ canControl, pendingIds }) => next !== null && canControl(id, next) && !pendingIds.has(id),
  )
  // The mark of the running action, or null. Power shows its own spinner, while a removal merely
  // disables the button.
  const running = useRunning(action, (mark) => mark)
  const label = next === null ? 'power.unknown' : next ? 'power.turnOn' : 'power.turnOff'

  function toggle() {
    // The button is disabled in this case as well; the check also narrows the type for the call
    // inside the action.
    if (next === null) return
    void action.run('power', async (isStillHere) => {
      // The outcome of the execution picks both text and colour of the toast. It is left out when
      // the user has gone elsewhere in the meantime.
      const { key, variant } = groupExecutionFeedback(await executions.getState().app(group, next))
      if (isStillHere()) notify(t(key), { variant })
    })
  }

  return (
    <LightGroupHeroCard
      title={name}
      meta={[type.toUpperCase(), t('mcl.groupMembers', { count: members.length }), t(`power.${power}`)].join(
        ' · ',
      )}
      isLit={power === 'on' || power === 'mixed'}
      action={
        <DevicePowerButton
          state={power}
          label={`${name} · ${t(label)}`}
          pending={running === 'power'}
          disabled={!mayAct || running !== null}
          onPress={toggle}
        />
      }
    />
  )
}

/**
 * Without the right to control, onAdjust is null and the button is absent, while the look can
 * still be read.
 */
function Lighting({
  group: { lighting },
  onAdjust,
}: {
  group: AppLightGroup
  onAdjust: (() => void) | null
}) {
  const t = useTx()
  // White light is told by its temperature, such as "3000 K"; the other modes are told by their
  // number of colours.
  const look =
    lighting.mode === 'cct'
      ? `${lighting.kelvin} K`
      : t('unifiedGroup.colorsValue', { count: lighting.colors.length })
  return (
    <Section title={t('unifiedGroup.lighting')}>
      <GlassCard flat style={styles.card}>
        <View>
          <Text kind="name">{t(`unifiedGroup.mode.${lighting.mode}`)}</Text>
          <Text>{`${t('unifiedGroup.brightnessValue', { value: lighting.brightness })} · ${look}`}</Text>
        </View>
        <Text kind="detail">{t('unifiedGroup.lightingHint')}</Text>
        {onAdjust && (
          <PrimaryButton kind="secondary" label={t('unifiedGroup.adjustSettings')} onPress={onAdjust} />
        )}
      </GlassCard>
    </Section>
  )
}

/**
 * A group stores just ids, so names and states are joined in from the controllers. A lamp or
 * controller that isn't known yet shows its id instead of a name, and the row stays.
 */
function Members({ group: { id, type, members } }: { group: AppLightGroup }) {
  const t = useTx()
  const navigation = useAppNavigation()
  const controllers = useControllers(({ devices }) => devices)

  return (
    <LightGroupMembersCard
      scopeKey={id}
      members={members.map(({ controllerId, childDeviceId }) => {
        const controller = controllers.find((one) => one.id === controllerId)
        const lamp = controller?.endpoints.find((one) => one.id === childDeviceId)
        // Just the last report of a lamp that is online counts. A lamp that went offline while on
        // gives null and reads as unknown, not as on; a missing report ends in null too.
        const on = (lamp?.cloud?.online === 'online' ? lamp.cloud.reported?.light?.on.value : null) ?? null
        const power = on === null ? 'power.unknown' : on ? 'power.on' : 'power.off'
        return {
          id: `${controllerId}:${childDeviceId}`,
          type,
          name: lamp?.name ?? childDeviceId,
          subtitle: `${controller?.name ?? controllerId} · ${t(power)}`,
          on,
          onPress: () =>
            navigation.navigate('MultiChannelLightLamp', {
              deviceId: controllerId,
              targetKind: 'lamp',
              targetId: childDeviceId,
            }),
        }
      })}
    />
  )
}

/**
 * The first button merely opens the sheet, and the one inside removes the group. The sheet's close
 * request is answered with false while an action runs, so it stays up until the outcome is known.
 */
function Removal({ group: { id }, action }: Action & { group: AppLightGroup }) {
  const t = useTx()
  const navigation = useAppNavigation()
  const unifiedGroups = useUnifiedGroupsStore()
  // Covers work on this group that the store has pending but that didn't start from this screen's
  // action.
  const isPending = useUnifiedGroups(({ pendingIds }) => pendingIds.has(id))
  const running = useRunning(action, (mark) => mark)
  const [isAsking, setIsAsking] = useState(false)

  // The sheet closes and the screen goes back only after the store has removed the group. A
  // rejection skips both steps, so the sheet stays open for another try.
  const remove = () =>
    action.run('remove', async (isStillHere) => {
      await unifiedGroups.getState().remove(id)
      // If the user has already left, going back now would close some other screen.
      if (!isStillHere()) return
      setIsAsking(false)
      navigation.goBack()
    })

  return (
    <>
      <PrimaryButton
        kind="danger"
        label={t('unifiedGroup.remove')}
        icon={TrashIcon}
        disabled={running !== null || isPending}
        onPress={() => setIsAsking(true)}
      />
      <BottomSheet
        visible={isAsking}
        title={t('unifiedGroup.remove')}
        onRequestClose={() => running === null}
        onClose={() => setIsAsking(false)}
      >
        <Text>{t('unifiedGroup.removeHint')}</Text>
        <PrimaryButton
          kind="danger"
          label={t('common.confirm')}
          isRunning={running === 'remove'}
          disabled={running !== null}
          onPress={remove}
        />
      </BottomSheet>
    </>
  )
}

const styles = StyleSheet.create({
  content: { gap: 14, paddingTop: 18 },
  card: { gap: 12, padding: 14 },
})
