/*
 * Shows one output of a controller: a card with its power switch, the groups and lamps on it, and
 * in cloud mode its schedules. The route gives two ids, by which the channel is found in the
 * source that `useMultiChannelLightRouteSource` returns. Scope, type and search are local state
 * and only narrow what `channelSections` lists. Switching goes the other way, from a row or the
 * card through `guarded` to the source, and what is shown is read from the source again.
 */
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { useMayControl } from '../../../state/garden'
import {
  channelPowerState,
  endpointTypeLabel,
  groupMembers,
  type LampChannel,
  type MultiChannelLightRouteSource,
  powerStatusLabel,
  ungroupedLamps,
} from '../../../state/lamps'
import {
  ChipRow,
  DevicePowerButton,
  GlassCard,
  ScreenHeader,
  SearchBox,
  Segments,
  StatusDot,
  Text,
  ViewOnlyNotice,
} from '../../../ui'
import type { ScreenProps } from '../../navigation'
import { MissingPreviewState, PREVIEW_CARD_PADDING, PREVIEW_PAGE_PADDING, ResourceRow } from '../kit'
import { useMultiChannelLightRouteSource } from '../source'
import { ControllerDeviceScheduleSection } from '../updates'
import { type ChannelScope, canFormGroup, channelSections, channelTypes } from './channel-inventory'
import type { EndpointType, Resource } from './inventory'
import { NewGroupButton } from './new-group-button'
import { ResourceList } from './resource-list'
import { useGuard } from './use-guard'

type ChannelScreenProps = ScreenProps<'MultiChannelLightChannel'>

/** One output of a controller, with what hangs on it. */
export function MultiChannelLightChannelScreen({ navigation, route }: ChannelScreenProps) {
  const { deviceId, channelId } = route.params
  const t = useTx()
  const api = useMultiChannelLightRouteSource(deviceId)
  // Looked up on each render, so the page shows the channel as the source has it now.
  const channel = api.device.channels.find(({ id }) => id === channelId)
  // The id of the device is compared as well, because a channel id says nothing about which
  // controller it belongs to. If either doesn't fit, a page with a way back stands in.
  return api.device.id === deviceId && channel ? (
    <ChannelPage api={api} channel={channel} navigation={navigation} />
  ) : (
    <MissingPreviewState title={t('mcl.channel')} onBack={navigation.goBack} />
  )
}

/**
 * The channel is handed over as found, so the page never has to deal with a missing one.
 */
type ChannelPageProps = Pick<ChannelScreenProps, 'navigation'> & {
  api: MultiChannelLightRouteSource
  channel: LampChannel
}

/**
 * A component of its own, so that its hooks run only where there is a channel. The filters are
 * lost when the channel goes missing and comes back, as the page is then mounted anew.
 */
function ChannelPage({ api, channel, navigation }: ChannelPageProps) {
  const { device, mode, capabilities } = api
  const { id: channelId, name, lamps, groups } = channel
  const t = useTx()
  const mayControl = useMayControl()
  // Whatever switches something is handed to this as a function, so no request starts before the
  // guard calls it.
  const guarded = useGuard(mayControl)
  const [scope, setScope] = useState<ChannelScope>('all')
  const [search, setSearch] = useState('')
  const [type, setType] = useState<EndpointType | 'all'>('all')
  // Only a missing display number falls back to the id; a 0 would be shown as it is.
  const number = channel.displayNumber ?? channelId
  const types = channelTypes(channel)
  const standalone = ungroupedLamps(channel).length
  // These count what the list shows without a search or a type. With 2 groups and 5 lamps, 3 of
  // them in groups, `ungrouped` is 2 and `all` is 4, while the subtitle above speaks of 5 lamps.
  // The numbers don't change while somebody types.
  const counts = { all: groups.length + standalone, groups: groups.length, ungrouped: standalone }

  // Groups and lamps open the same route, so the kind has to go along with the id to tell them
  // apart.
  const open = (targetKind: 'group' | 'lamp', targetId: string) =>
    navigation.navigate('MultiChannelLightLamp', { deviceId: device.id, targetKind, targetId })

  function renderRow(resource: Resource) {
    if (resource.kind === 'group') {
      const { group } = resource
      // Counted from the channel's lamps by `groupMembers`, as the row shows only how many there
      // are.
      const count = groupMembers(channel, group).length
      // No `isOn` is passed for a group, unlike for a lamp. The row is disabled both for those who
      // may only look and where the source can't handle groups.
      return (
        <ResourceRow
          kind="group"
          title={group.name}
          badge={t('mcl.groupBadge')}
          meta={`${endpointTypeLabel(group.type)} · ${t('mcl.groupMembers', { count })}`}
          disabled={!mayControl || !capabilities.groups}
          onOpen={() => open('group', group.id)}
          onPower={(on) => guarded(() => api.patchGroup(channelId, group.id, { on }))}
        />
      )
    }
    // Groups have returned above, so TypeScript knows that this is a lamp.
    const { lamp } = resource
    // The brightness is named only while the lamp is on. One whose state isn't known reads as off,
    // in line with the strict comparison for `isOn` below.
    const state = lamp.on ? t('mcl.brightnessMeta', { brightness: lamp.brightness }) : t('mcl.lightOff')
    return (
      <ResourceRow
        kind={lamp.type}
        title={lamp.name}
        badge={t('mcl.singleBadge')}
        meta={`${endpointTypeLabel(lamp.type)} · ${state}`}
        isOn={lamp.on === true}
        disabled={!mayControl || !capabilities.childPower}
        onOpen={() => open('lamp', lamp.id)}
        onPower={(on) => guarded(() => api.patchLamp(channelId, lamp.id, { on }))}
      />
    )
  }

  // The card and the filters are the header of the list, so they scroll with it. The button for a
  // new group needs three things: the right to control, a source that offers creating groups, and
  // two lamps of one type. It takes the chosen type along, but for `all` the spread of false adds
  // no `initialType`. The chips appear only from two types on, since with one there is nothing to
  // choose. The schedule section takes the output as a string, hence the conversion.
  return (
    <>
      <ScreenHeader
        title={name}
        subtitle={t('mcl.channelSubtitle', { id: number, count: lamps.length })}
        onBack={navigation.goBack}
      />
      <ResourceList
        sections={channelSections(channel, { type, scope, search })}
        header={
          <View style={styles.header}>
            <View style={styles.top}>
              {!mayControl && <ViewOnlyNotice />}
              <ChannelCard
                api={api}
                channel={channel}
                disabled={!mayControl || !api.canControlChannel(channelId)}
                onPress={() => guarded(() => api.toggleChannelPower(channelId))}
              />
            </View>
            <View style={styles.toolbar}>
              {mayControl && capabilities.groupCreation && canFormGroup(channel) && (
                <View style={styles.create}>
                  <NewGroupButton
                    disabled={!capabilities.groups}
                    onPress={() =>
                      navigation.navigate('MultiChannelLightGroupEditor', {
                        deviceId: device.id,
                        ...(type !== 'all' && { initialType: type }),
                      })
                    }
                  />
                </View>
              )}
              <Segments
                options={[
                  { value: 'all', label: t('mcl.filterAll', { count: counts.all }) },
                  { value: 'groups', label: t('mcl.filterGroups', { count: counts.groups }) },
                  { value: 'ungrouped', label: t('mcl.filterStandalone', { count: counts.ungrouped }) },
                ]}
                value={scope}
                onChange={setScope}
              />
              <SearchBox placeholder={t('mcl.searchDevices')} value={search} onChange={setSearch} />
              {types.length > 1 && (
                <ChipRow
                  label={t('mcl.deviceTypes')}
                  margin={PREVIEW_PAGE_PADDING}
                  options={[
                    { value: 'all', label: t('mcl.allTypes') },
                    ...types.map((value) => ({ value, label: endpointTypeLabel(value) })),
                  ]}
                  value={type}
                  onChange={setType}
                />
              )}
            </View>
          </View>
        }
        footer={
          mode === 'cloud' ? (
            <ControllerDeviceScheduleSection
              controllerId={device.id}
              outputId={String(channelId)}
              navigation={navigation}
            />
          ) : null
        }
        renderRow={renderRow}
      />
    </>
  )
}

/**
 * Whether the card may be used is decided by the page, which knows the user's rights, so it comes
 * in as a plain flag.
 */
type ChannelCardProps = {
  api: MultiChannelLightRouteSource
  channel: LampChannel
  disabled: boolean
  onPress: () => void
}

function ChannelCard({ api, channel, disabled, onPress }: ChannelCardProps) {
  const { mode, online } = api
  const t = useTx()
  // Worked out from the channel for the whole output; the light of the card, the dot, the words
  // and the button all go by this one value.
  const power = channelPowerState(channel)
  // In mock mode the words are fixed. Otherwise the value of `online` becomes part of the key, so
  // each value it can take needs a message of its own.
  const connection = t(mode === 'mock' ? 'mcl.mockOnline' : `controllerCloud.online.${online}`)
  // The card is lit only when the power is `on`, while the dot and the button's label ask whether
  // it's `off`. Any state besides these two therefore shows an active dot on an unlit card, and
  // the button offers to turn off.
  return (
    <GlassCard flat isLit={power === 'on'} style={styles.card}>
      <View style={styles.texts}>
        <Text kind="detail">{`${t('mcl.zone')} ${channel.displayNumber ?? channel.id}`}</Text>
        <Text kind="title" maxFontSizeMultiplier={1.5}>
          {t('mcl.channelControl')}
        </Text>
        <View style={styles.status}>
          <StatusDot size={6} active={power !== 'off'} />
          <Text kind="detail">{`${powerStatusLabel(power)} · ${connection}`}</Text>
        </View>
        <Text kind="detail">
          {t('mcl.channelComposition', {
            groups: t('mcl.groupsCounted', { count: channel.groups.length }),
            standalone: t('mcl.ungroupedCounted', { count: ungroupedLamps(channel).length }),
          })}
        </Text>
      </View>
      <DevicePowerButton
        circular
        state={power}
        label={`${channel.name} · ${t(power === 'off' ? 'power.turnOn' : 'power.turnOff')}`}
        pending={api.isSwitching(channel.id)}
        isReversible
        disabled={disabled}
        onPress={onPress}
      />
    </GlassCard>
  )
}

/**
 * `flex: 1` on `texts` gives them the width that the button leaves, so long words wrap instead of
 * pushing it out of the card.
 */
const styles = StyleSheet.create({
  header: { gap: 24 },
  top: { gap: 12 },
  toolbar: { gap: 10 },
  create: { alignItems: 'flex-end' },
  card: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: PREVIEW_CARD_PADDING },
  texts: { flex: 1, gap: 2 },
  status: { flexDirection: 'row', alignItems: 'center', gap: 6 },
})
