/*
 * Puts one light controller on a page, with the master card, the zone rail and the filter tools in
 * the header of a single list whose rows are lamps and groups. The route's `deviceId` picks the
 * source `api`; its device becomes an inventory, and that becomes sections by type, scope and
 * search, worked out anew on each render. Switching goes through `guarded` to `api`, while opening
 * a row or the settings navigates. Whether the detail has been read is known apart from the
 * source: `detail.isMissing` hides the tools and decides what an empty list says.
 */
import { GearSixIcon } from 'phosphor-react-native/src/icons/GearSix'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { useMayControl } from '../../../state/garden'
import { endpointTypeLabel, hasTold, isAway, isLit } from '../../../state/lamps'
import { IconButton, ScreenHeader, SearchBox, Segments, Text, ViewOnlyNotice } from '../../../ui'
import { useLeaveRemovedDevice } from '../../leave-gone'
import type { ScreenProps } from '../../navigation'
import { MissingDetail, MissingPreviewState, ResourceRow } from '../kit'
import { AttachedLampsSheet } from '../settings/attached-lamps'
import { useMultiChannelLightRouteSource } from '../source'
import { ControllerDeviceScheduleSection, ControllerGroupRowStatus } from '../updates'
import {
  controllerInventory,
  countOfType,
  type EndpointType,
  type Resource,
  resourceSections,
  type Scope,
  shownType,
} from './inventory'
import { MasterCard } from './master-card'
import { NewGroupButton } from './new-group-button'
import { NoLamps } from './no-lamps'
import { ResourceList } from './resource-list'
import { TypeChoice } from './type-choice'
import { useControllerDetail } from './use-controller-detail'
import { useGuard } from './use-guard'
import { ZoneRail } from './zone-rail'

type DeviceScreenProps = ScreenProps<'MultiChannelLightDevice'>

/** A light controller: its outputs, and everything that hangs on it. */
export function MultiChannelLightDeviceScreen({ navigation, route }: DeviceScreenProps) {
  const { deviceId } = route.params
  const t = useTx()
  const api = useMultiChannelLightRouteSource(deviceId)
  const [scope, setScope] = useState<Scope>('all')
  const [search, setSearch] = useState('')
  const [chosenType, setChosenType] = useState<EndpointType>('light-strip')
  const [isFindingLamps, setIsFindingLamps] = useState(false)
  const mayOperate = useMayControl()
  // Mock mode lets everyone operate; otherwise the garden's permission decides. Without it the
  // switches are disabled and the notice above the master card shows.
  const mayControl = api.mode === 'mock' || mayOperate
  const guarded = useGuard(mayControl)
  const detail = useControllerDetail(deviceId, api.mode)
  useLeaveRemovedDevice(deviceId)

  const { device, capabilities } = api
  const inventory = controllerInventory(device)
  // What is shown can differ from what was chosen: with only 'tw' lamps and the initial
  // 'light-strip', `type` is 'tw'. The code below goes by `type`, since `chosenType` may be one
  // the controller has nothing of.
  const type = shownType(inventory.types, chosenType)
  // Looks at the whole inventory, not at the filtered sections. A search without hits leaves this
  // false, so the search box stays and can be cleared.
  const isEmpty = inventory.lamps.length === 0 && inventory.groups.length === 0
  const sections = resourceSections(inventory, { type, scope, search, areGroupsKnown: api.areGroupsKnown })
  // A source whose device has another id than the route asked for counts as not found. This return
  // has to stay below the hooks, because React needs them called alike in each render.
  if (device.id !== deviceId) return <MissingPreviewState title={t('mcl.title')} onBack={navigation.goBack} />

  function chooseType(next: EndpointType) {
    setChosenType(next)
    // `resourceSections` gives no groups for 'other', and the segment for them is disabled then.
    // Keeping 'groups' would leave the list empty, so it becomes 'all'; 'devices' can stay.
    if (next === 'other' && scope === 'groups') setScope('all')
    // Words typed for the type before would otherwise go on filtering the new one.
    setSearch('')
  }
  const open = (targetKind: 'group' | 'lamp', targetId: string) =>
    navigation.navigate('MultiChannelLightLamp', { deviceId, targetKind, targetId })
  const openSettings = () => navigation.navigate('MultiChannelLightSettings', { deviceId })
  // Tells apart why there are no rows, in this order: the detail or the groups aren't known,
  // nothing hangs on the controller, or the filters match nothing. The unknown must come first,
  // since an inventory that hasn't been read can look empty too. Undefined leaves the words for
  // the last case to `ResourceList`.
  function emptyList() {
    const isUnknown = detail.isMissing || (scope === 'groups' && !api.areGroupsKnown)
    if (isUnknown) return <MissingDetail {...detail} />
    if (!isEmpty) return undefined
    return <NoLamps onFind={capabilities.discoverAttached ? () => setIsFindingLamps(true) : undefined} />
  }
  // Guests look at lamps, too.
  const canOpenLamps = capabilities.childPower || capabilities.childAppearance || !mayControl
  // Takes two lamps of the shown type, counted over the whole inventory: a single 'tw' lamp brings
  // no button, and a search doesn't take it away. `groupCreation` decides whether the button is
  // there, `groups` only whether it's enabled.
  const canGroup =
    mayControl && capabilities.groupCreation && type !== 'other' && countOfType(inventory.lamps, type) > 1

  // Both kinds of row pass on the wanted `on` value instead of toggling. A group's row is given no
  // on-state, but a status of its own in cloud mode.
  const renderRow = (resource: Resource) => {
    if (resource.kind === 'group') {
      const { id, name, memberIds } = resource.group
      return (
        <ResourceRow
          kind="group"
          title={name}
          meta={t('mcl.groupMembers', { count: memberIds.length })}
          status={api.mode === 'cloud' && <ControllerGroupRowStatus controllerId={device.id} groupId={id} />}
          disabled={!mayControl || !capabilities.groups}
          onOpen={() => open('group', id)}
          onPower={(on) => guarded(() => api.patchDeviceGroup(id, { on }))}
        />
      )
    }
    const { lamp } = resource
    // Without a default, the translation key in `state` could be built from undefined.
    const { id, name, type: kind, online = 'online', brightness } = lamp
    // The order matters: a lamp that is away says so even if it still carries a brightness of 40,
    // and one that hasn't told its state shows no number either. For 'other' there is only a line
    // about power.
    function state() {
      if (isAway(lamp)) return t(`controllerCloud.online.${online}`)
      if (!hasTold(lamp)) return t('power.unknown')
      return kind === 'other' ? t('mcl.rs485PowerOnly') : t('mcl.brightnessMeta', { brightness })
    }
    return (
      <ResourceRow
        kind={kind}
        title={name}
        meta={state()}
        isOn={isLit(lamp)}
        disabled={!mayControl || !capabilities.childPower}
        onOpen={canOpenLamps ? () => open('lamp', id) : undefined}
        onPower={(isOn) => guarded(() => api.patchDeviceLamp(id, { on: isOn }))}
      />
    )
  }

  // The tools need a known detail and at least one lamp or group. The sheet for finding lamps
  // stands beside the list and stays mounted as long as the capability is there; `isFindingLamps`
  // only opens and closes it.
  return (
    <>
      <ScreenHeader
        title={device.name}
        subtitle={device.model}
        onBack={navigation.goBack}
        right={
          <IconButton
            icon={GearSixIcon}
            variant="plain"
            diameter={44}
            aria-label={t('tidro.deviceSettings')}
            onPress={openSettings}
          />
        }
      />
      <ResourceList
        sections={sections}
        empty={emptyList()}
        header={
          <View style={styles.header}>
            <View style={styles.top}>
              {!mayControl && <ViewOnlyNotice />}
              <MasterCard
                api={api}
                areLampsKnown={!detail.isMissing}
                disabled={!mayControl || !capabilities.master}
                onPress={() => guarded(api.toggleDevicePower)}
              />
            </View>
            <ZoneRail
              channels={device.channels}
              canSwitch={(id) => mayControl && api.canControlChannel(id)}
              isSwitching={api.isSwitching}
              onToggle={(id) => guarded(() => api.toggleChannelPower(id))}
            />
            {!detail.isMissing && !isEmpty && (
              <View style={styles.toolbar}>
                <SearchBox
                  placeholder={t('mcl.searchCurrentType', { type: endpointTypeLabel(type) })}
                  value={search}
                  onChange={setSearch}
                />
                <View style={styles.line}>
                  <Text kind="label" isStrong>
                    {t('mcl.deviceTypes')}
                  </Text>
                  {canGroup && (
                    <NewGroupButton
                      disabled={!capabilities.groups}
                      onPress={() =>
                        navigation.navigate('MultiChannelLightGroupEditor', { deviceId, initialType: type })
                      }
                    />
                  )}
                </View>
                <TypeChoice inventory={inventory} type={type} onChange={chooseType} />
                <Segments
                  isFitted
                  options={(['all', 'groups', 'devices'] as const).map((value) => ({
                    value,
                    label: t(`mcl.scope.${value}`),
                    disabled: value === 'groups' && type === 'other',
                  }))}
                  value={scope}
                  onChange={setScope}
                />
              </View>
            )}
          </View>
        }
        footer={
          api.mode === 'cloud' ? (
            <ControllerDeviceScheduleSection controllerId={device.id} navigation={navigation} />
          ) : null
        }
        renderRow={renderRow}
      />
      {capabilities.discoverAttached && (
        <AttachedLampsSheet
          controllerId={device.id}
          isOpen={isFindingLamps}
          onClose={() => setIsFindingLamps(false)}
        />
      )}
    </>
  )
}

/**
 * `line` wraps, so with large text the group button can go below its label.
 */
const styles = StyleSheet.create({
  header: { gap: 24 },
  top: { gap: 12 },
  toolbar: { gap: 10 },
  line: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    // As with the button, which only some types have.
    minHeight: 20,
  },
})
