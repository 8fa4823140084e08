/*
 * Lists a group's strips with their area, model and connection, and leads to the screen of each.
 * The group is looked up in the store at each change, so a renamed or removed group shows here at
 * once. Without the group just a header with a way back remains. Whoever may control the garden
 * also gets a button to the group's editor.
 */
import { GearSixIcon } from 'phosphor-react-native/src/icons/GearSix'
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { isOnlineInCloud, useDevices, useStripConnection } from '../../../state/devices'
import { useMayControl } from '../../../state/garden'
import { GlassCard, IconButton, LightRow, LongRows, Screen, ScreenHeader } from '../../../ui'
import type { ScreenProps } from '../../navigation'
import { UnknownDevices, useAreDevicesUnread } from '../../unknown-devices'
import { LightConnectionSummary, lightConnection } from '../connection-status'
import { powerKey, type StripOfGroup, useGroupStrips } from './use-group-strips'

/**
 * Lets useGroupStrips run even without a group, since hooks must be called in the same order at
 * each render. Being defined outside the component, it's the same object each time.
 */
const noGroup = { name: '', memberIds: [] }

/** The light strips of a group, and how each can be reached. */
export function LocalLightGroupMembersScreen({ navigation, route }: ScreenProps<'LightGroupMembers'>) {
  const { groupId } = route.params
  const t = useTx()
  const mayControl = useMayControl()
  const group = useDevices(({ lightGroups }) => lightGroups.find(({ id }) => id === groupId))
  const strips = useGroupStrips(group ?? noGroup)
  const areUnread = useAreDevicesUnread()
  // An absent group is called missing once the devices have been read; before that it may still
  // arrive, so the title stays general.
  if (!group) {
    return (
      <ScreenHeader
        title={t(areUnread ? 'sceneHub.stripGroup' : 'groups.missing')}
        onBack={navigation.goBack}
      />
    )
  }

  // The title counts the ids that the group holds, not the rows below, so the two can differ while
  // strips are unread. The message about unread devices replaces the list when there's no row at
  // all; strips that are already known are shown even if others are still to come.
  return (
    <>
      <ScreenHeader
        title={t('groups.members', { count: group.memberIds.length })}
        subtitle={group.name}
        onBack={navigation.goBack}
        right={
          mayControl && (
            <IconButton
              icon={GearSixIcon}
              variant="plain"
              diameter={44}
              aria-label={t('mcl.editGroup')}
              onPress={() => navigation.navigate('GroupEditor', { groupId })}
            />
          )
        }
      />
      <Screen contentStyle={styles.content}>
        {strips.length === 0 && areUnread ? (
          <UnknownDevices />
        ) : (
          <GlassCard flat>
            <LongRows
              items={strips}
              keyOf={({ strip }) => strip.id}
              renderItem={(member) => (
                <MemberRow
                  {...member}
                  onPress={() => navigation.navigate('LightDevice', { lightId: member.strip.id })}
                />
              )}
            />
          </GlassCard>
        )}
      </Screen>
    </>
  )
}

/**
 * Power is told for a connected strip alone, so one out of reach shows its area and model and
 * isn't lit, whatever was last heard of it. Comparing with true keeps a connected strip dark while
 * its power is unknown. The end of the row takes the direct connection and the cloud's view
 * separately, as a strip may be reachable by one and not the other.
 */
function MemberRow({ strip, areaName, on, isConnected, onPress }: StripOfGroup & { onPress: () => void }) {
  const t = useTx()
  const connection = useStripConnection(strip.id)
  const isOnline = useDevices((hub) => isOnlineInCloud(hub, strip))
  return (
    <LightRow
      type="light-strip"
      name={strip.displayName}
      details={[`${areaName} · ${strip.model}`, ...(isConnected ? [t(powerKey(on))] : [])]}
      isLit={isConnected && on === true}
      end={<LightConnectionSummary state={lightConnection(connection)} cloudOnline={isOnline} />}
      onPress={onPress}
    />
  )
}

const styles = StyleSheet.create({ content: { paddingTop: 12 } })
