/*
 * Looks up the route's group in the device state and draws either the group or a placeholder for
 * one that can't be shown. The group's view puts a hero card with the power button above the
 * result of the last command, the shared light controls and the list of strips. Power, light
 * controls and refreshing share one commands object, which reports back through `showResult`. That
 * callback fills two pieces of state: the text of the result line and the ids of the strips that
 * failed, which the list then marks.
 */
import { useIsFocused } from '@react-navigation/native'
import { PencilSimpleIcon } from 'phosphor-react-native/src/icons/PencilSimple'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import type { YardLightGroup } from '../../../device-hub'
import { boundCloudDeviceId } from '../../../domain'
import { formatDayAndTime, useTx } from '../../../i18n'
import { nextLightGroupPower } from '../../../light-protocol'
import {
  useAreStripsSwitching,
  useDevices,
  useOldStripGroupPowerAt,
  useStripGroupPower,
} from '../../../state/devices'
import { useMayControl } from '../../../state/garden'
import {
  DevicePowerButton,
  IconButton,
  LightGroupHeroCard,
  LightGroupMembersCard,
  Message,
  Screen,
  ScreenHeader,
  Text,
  TextLink,
  useSpoken,
  ViewOnlyNotice,
} from '../../../ui'
import { useLeaveGone } from '../../leave-gone'
import type { ScreenProps } from '../../navigation'
import { UnknownDevices, useAreDevicesUnread } from '../../unknown-devices'
import { LightGroupLightControls } from './light-group-light-controls'
import { type GroupCommands, type ShowGroupResult, useGroupCommands } from './use-group-commands'
import { powerKey, useGroupStrips } from './use-group-strips'

type GroupScreenProps = ScreenProps<'LightGroup'>

/** The light strips of a group, switched and coloured as one. */
export function LocalLightGroupScreen({ navigation, route }: GroupScreenProps) {
  const { groupId } = route.params
  const group = useDevices(({ lightGroups }) => lightGroups.find(({ id }) => id === groupId))
  const areUnread = useAreDevicesUnread()
  // Three cases are told apart: the name of a group that is there, null while the devices are
  // unread and its absence proves nothing yet, and undefined once they are read and it isn't among
  // them.
  useLeaveGone(group?.name ?? (areUnread ? null : undefined), navigation.popToTop)
  // The key gives another group id a fresh component, so that the result text, the failed ids and
  // the hold of one group don't carry over to the next.
  return group ? (
    <LightGroup key={groupId} group={group} navigation={navigation} />
  ) : (
    <MissingGroup onBack={navigation.goBack} />
  )
}

/**
 * An unread device list and a group that really isn't there look alike to the lookup, so this asks
 * again which of the two it is. Only the second is told as a failure.
 */
function MissingGroup({ onBack }: { onBack: () => void }) {
  const t = useTx()
  const areUnread = useAreDevicesUnread()
  return (
    <>
      <ScreenHeader title={t(areUnread ? 'sceneHub.stripGroup' : 'groups.missing')} onBack={onBack} />
      <Screen contentStyle={styles.content}>
        {areUnread ? (
          <UnknownDevices />
        ) : (
          <Message icon={WarningCircleIcon} isFailure title={t('groups.missingBody')} />
        )}
      </Screen>
    </>
  )
}

type LightGroupProps = Pick<GroupScreenProps, 'navigation'> & { group: YardLightGroup }

function LightGroup({ group, navigation }: LightGroupProps) {
  // The revision seen here travels with the route to the effect editor, together with the group
  // id.
  const { id: groupId, name, revision: groupRevision } = group
  const t = useTx()
  const mayControl = useMayControl()
  const strips = useGroupStrips(group)
  // The hook stands left of `&&` so that it runs on each render, as hooks must. One known strip is
  // enough to draw the controls and the list, even while the devices count as unread.
  const areStripsUnread = useAreDevicesUnread() && strips.length === 0
  // Null means that no result has been told yet; the row then shows a muted placeholder instead.
  const [result, setResult] = useState<string | null>(null)
  // True while a light control is being dragged or held. The screen doesn't scroll during that
  // time, so the finger moves the control and not the page.
  const [isHeld, setIsHeld] = useState(false)
  // What becomes of a strip on its own screen isn't told here.
  const isFocused = useIsFocused()
  const [failedIds, setFailedIds] = useState<readonly string[]>([])
  // State is set during render here, which React answers with another render straight away. The
  // length check is what ends this: each `[]` is a new array, so setting it unconditionally would
  // render forever.
  if (!isFocused && failedIds.length > 0) setFailedIds([])
  // Leaving out the ids clears the earlier ones, so a new result never stands beside the failures
  // of an older command.
  const showResult: ShowGroupResult = (text, newlyFailedIds = []) => {
    setResult(text)
    setFailedIds(newlyFailedIds)
  }
  const commands = useGroupCommands(name, showResult)
  useSpoken(result ?? '')

  return (
    <>
      <ScreenHeader
        title={name}
        subtitle={t('sceneHub.stripGroup')}
        onBack={navigation.goBack}
        right={
          mayControl && (
            <IconButton
              icon={PencilSimpleIcon}
              variant="plain"
              diameter={44}
              aria-label={t('mcl.editGroup')}
              onPress={() => navigation.navigate('GroupEditor', { groupId })}
            />
          )
        }
      />
      <Screen scrollEnabled={!isHeld} contentStyle={styles.content}>
        {!mayControl && <ViewOnlyNotice />}
        <Hero group={group} canControl={mayControl} commands={commands} />
        {areStripsUnread ? (
          <UnknownDevices />
        ) : (
          <>
            <View style={styles.result}>
              <Text color={result !== null ? 'text' : 'mutedStrong'} role="status" style={styles.shrinking}>
                {result ?? t('groups.controlResult')}
              </Text>
              <TextLink
                label={t('groups.refreshResult')}
                aria-label={t('groups.checkCloudResult')}
                disabled={commands.isAsking || !mayControl}
                onPress={() => void commands.queryLatest(groupId)}
              />
            </View>
            <LightGroupLightControls
              group={group}
              members={strips.map(({ strip }) => strip)}
              canControl={mayControl}
              onControlGestureChange={setIsHeld}
              run={commands.run}
              onEditEffect={(effectId, kind) =>
                navigation.navigate('LightGroupEffectEditor', { groupId, groupRevision, effectId, kind })
              }
            />
            <LightGroupMembersCard
              scopeKey={groupId}
              members={strips.map(({ strip, areaName, on, isConnected }) => {
                const { id, displayName } = strip
                // Failures are matched by the cloud's id for a strip where it has one, and by its
                // local id otherwise.
                const hasFailed = failedIds.includes(boundCloudDeviceId(strip) ?? id)
                // A failed command outranks a lost connection. With either, the subtitle names the
                // trouble and `on` becomes null, so the card claims neither on nor off. With
                // neither, this is false and the subtitle falls through to the power text.
                const trouble = hasFailed ? 'groups.noResponse' : !isConnected && 'connection.disconnected'
                return {
                  id,
                  type: 'light-strip',
                  name: displayName,
                  subtitle: `${areaName} · ${t(trouble || powerKey(on))}`,
                  on: trouble ? null : on,
                  onPress: () => navigation.navigate('LightDevice', { lightId: id }),
                }
              })}
            />
          </>
        )}
      </Screen>
    </>
  )
}

type HeroProps = {
  group: YardLightGroup
  canControl: boolean
  commands: GroupCommands
}

/**
 * Everything shown comes from the member ids: the joint power, whether a switch is still under
 * way, and the time of the reading if it is an old one. A group that is partly on counts as lit.
 */
function Hero({ group: { id, name, memberIds }, canControl, commands: { run } }: HeroProps) {
  const t = useTx()
  const isSwitching = useAreStripsSwitching(memberIds)
  const power = useStripGroupPower(memberIds)
  const oldAt = useOldStripGroupPowerAt(memberIds)
  // Three values: true switches on, false switches off, null means that there is nothing sensible
  // to send. Hence the comparisons with null below; a plain truth test would drop the command to
  // switch off.
  const next = nextLightGroupPower(power)
  const action = next === null ? 'power.unknown' : next ? 'power.turnOn' : 'power.turnOff'

  return (
    <LightGroupHeroCard
      title={name}
      meta={[
        t('mcl.types.light-strip'),
        t('mcl.groupMembers', { count: memberIds.length }),
        t(`power.${power}`),
        ...(oldAt === null ? [] : [t('connection.asOf', { time: formatDayAndTime(oldAt) })]),
      ].join(' · ')}
      isLit={power === 'on' || power === 'mixed'}
      action={
        <DevicePowerButton
          state={power}
          label={`${name} · ${t(action)}`}
          pending={isSwitching}
          isReversible
          disabled={!canControl || next === null}
          onPress={() =>
            next !== null && void run((hub) => hub.executeLightGroupPower(id, next), 'home.groupFailed')
          }
        />
      }
    />
  )
}

/**
 * `shrinking` lets a long result text break within the row's width instead of running past it, and
 * wrapping moves the link to the next line when both don't fit.
 */
const styles = StyleSheet.create({
  content: { gap: 12, paddingTop: 12 },
  result: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    columnGap: 12,
    minHeight: 28,
  },
  shrinking: { flexShrink: 1 },
})
