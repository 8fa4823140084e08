/*
 * Shows and saves the name, area and home visibility of a controller, and offers lamp import,
 * provisioning and removal beside them. The outer component finds the controller for the route and
 * holds on to its data during a removal; the inner one holds the form. Edits collect in shared
 * fields until they are saved, though in mock mode the switch and the area chips also reach the
 * device at once. Saving runs as a single action that locks the fields and, once it has succeeded,
 * leaves the page.
 */
import { LockSimpleIcon } from 'phosphor-react-native/src/icons/LockSimple'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useControllers } from '../../../state/controllers'
import { useGarden, useMayControl } from '../../../state/garden'
import type { DeviceMetaPatch, MultiChannelLightRouteSource } from '../../../state/lamps'
import { useToast } from '../../../state/toast'
import {
  CardSection,
  ChoiceChips,
  Field,
  GlassCard,
  Notice,
  Screen,
  ScreenHeader,
  SwitchRow,
  stillMissing,
} from '../../../ui'
import { useLeaveRemovedDevice } from '../../leave-gone'
import type { ScreenProps } from '../../navigation'
import { DeviceRemovalSection, EspTouchProvisioningSection } from '../../onboarding'
import { useOneAction, useRunning } from '../../one-action'
import { refuseGuest } from '../../refuse-guest'
import { SaveSharedFields } from '../../save-shared-fields'
import { useStillInFront } from '../../still-here'
import { useUnsavedWork } from '../../unsaved-work'
import { useSharedFields } from '../../use-shared-fields'
import { MissingPreviewState, PREVIEW_PAGE_PADDING } from '../kit'
import { useMultiChannelLightRouteSource } from '../source'
import { AttachedLamps } from './attached-lamps'
import { sharedControllerBasics } from './shared-controller-basics'

type SettingsScreenProps = ScreenProps<'MultiChannelLightSettings'>

/** What a controller is called, where it belongs, and which lamps are wired to it. */
export function MultiChannelLightSettingsScreen({ navigation, route }: SettingsScreenProps) {
  const { deviceId } = route.params
  const t = useTx()
  const newest = useMultiChannelLightRouteSource(deviceId)
  // The controller's data as it was when its removal began, or null when none is under way.
  const [removed, setRemoved] = useState<MultiChannelLightRouteSource | null>(null)
  // During a removal no id is passed, so that the page isn't left from here; `leave` does that
  // once the removal is done.
  useLeaveRemovedDevice(removed ? null : deviceId)
  // The source can hold another device than the one asked for, so the ids are compared. Once the
  // controller is gone, the kept copy goes on feeding the page; without either, the missing state
  // is shown.
  const api = newest.device.id === deviceId ? newest : removed
  return api ? (
    <ControllerSettings
      api={api}
      navigation={navigation}
      onRemoving={(isRemoving) => setRemoved(isRemoving ? api : null)}
    />
  ) : (
    <MissingPreviewState title={t('tidro.deviceSettings')} onBack={navigation.goBack} />
  )
}

type ControllerSettingsProps = Pick<SettingsScreenProps, 'navigation'> & {
  api: MultiChannelLightRouteSource
  /** The page stays as it is until it's left. */
  onRemoving: (isRemoving: boolean) => void
}

function ControllerSettings({ api, navigation, onRemoving }: ControllerSettingsProps) {
  const { device, mode, capabilities } = api
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const mayControl = useMayControl()
  // Undefined without an active garden, in which case the removal section isn't offered.
  const yardId = useCorvane(({ activeYard }) => activeYard?.id)
  const refreshAccount = useCorvane((account) => account.refresh)
  const refreshControllers = useControllers((controllers) => controllers.refresh)
  const action = useOneAction(useStillInFront())
  // The action is run under the name `true`, so `Boolean` gives true during a save and false
  // otherwise.
  const isSaving = useRunning(action, Boolean)

  const fields = useSharedFields({
    ...sharedControllerBasics(api),
    words: {
      name: [t('management.name')],
      area: [t('mcl.area')],
      homeVisible: [t('management.showOnHome')],
    },
  })
  const { form } = fields
  // Changes don't count as unsaved while they are being saved. The exits after a finished save or
  // removal go through `leaveSettled`, while the back button calls `goBack` directly.
  const leaveSettled = useUnsavedWork(fields.isChanged && !isSaving)
  // Two separate conditions: somebody who may control the garden can still lack the right to these
  // settings, and the notice at the top words the two cases differently.
  const canEdit = mayControl && capabilities.settings
  // Follows the form and not the device, so an area that was just chosen is sure to be among the
  // chips.
  const areaNames = useAreaNames(mode, form.area)

  // Used by the switch and the area chips. The name field calls `fields.change` itself, so in mock
  // mode a typed name isn't sent with each letter but waits for the save.
  function change(next: DeviceMetaPatch) {
    // Guests do get here: for them the area chips aren't disabled but refusing, so a tap is
    // answered with an explanation. The switch is disabled for them.
    if (!mayControl) return refuseGuest(notify)
    // It would not be saved any more.
    if (isSaving) return
    fields.change(next)
    // What can be tried without hardware changes at once.
    if (mode === 'mock') void api.patchDeviceMeta(next)
  }

  const save = () =>
    void action.run(
      true,
      async (isStillHere) => {
        const isSaved = await fields.save()
        // Without a successful save the page stays open with its edits. If it was left in the
        // meantime, there is no message and no second step back.
        if (!isSaved || !isStillHere()) return
        notify(t('mcl.saved'))
        leaveSettled(navigation.goBack)
      },
      { title: t('light.settings.saveFailed'), aboutDevice: device.name, isMissedElsewhere: true },
    )

  // Called after a removal. It returns to the device list instead of going one step back, so it
  // also passes any screens in between that were opened for the removed controller. The refreshes
  // aren't waited for, and a failure to refresh the controllers is ignored.
  function leave() {
    leaveSettled(() => navigation.popTo('Tabs', { screen: 'Devices' }))
    void refreshAccount()
    void refreshControllers().catch(() => {})
  }

  return (
    <>
      <ScreenHeader title={t('tidro.deviceSettings')} subtitle={device.model} onBack={navigation.goBack} />
      <Screen contentStyle={styles.content}>
        <View style={styles.basics}>
          {!canEdit && (
            <Notice
              tone="info"
              icon={LockSimpleIcon}
              title={t(mayControl ? 'controllerCloud.ownerSettingsOnly' : 'home.guestViewOnly')}
            />
          )}
          <GlassCard flat style={styles.name}>
            <Field
              label={t('management.name')}
              value={form.name}
              maxLength={100}
              editable={canEdit && !isSaving}
              onChangeText={(text) => fields.change({ name: text })}
            />
          </GlassCard>
          <GlassCard flat>
            <SwitchRow
              title={t('management.showOnHome')}
              subtitle={t('mcl.showOnHomeHint')}
              value={form.homeVisible}
              disabled={!canEdit || isSaving}
              onChange={(isVisible) => change({ homeVisible: isVisible })}
            />
          </GlassCard>
        </View>
        {areaNames.length > 0 && (
          <CardSection isPadded title={t('mcl.area')}>
            <ChoiceChips
              options={areaNames}
              value={form.area}
              disabled={isSaving || (mayControl && !canEdit)}
              isRefusing={!mayControl}
              onChange={(chosen) => change({ area: chosen })}
            />
          </CardSection>
        )}
        <EspTouchProvisioningSection canEdit={mayControl} />
        {capabilities.discoverAttached && <AttachedLamps controllerId={device.id} />}
        {mode === 'cloud' && yardId !== undefined && (
          <DeviceRemovalSection
            yardId={yardId}
            deviceId={device.id}
            deviceName={device.name}
            onRemoving={onRemoving}
            onRemoved={leave}
          />
        )}
      </Screen>
      <SaveSharedFields
        fields={fields}
        lack={stillMissing(!form.name.trim() && t('management.name'))}
        mayChange={canEdit}
        label="mcl.saveSettings"
        isSaving={isSaving}
        onSave={save}
        style={styles.footer}
      />
    </>
  )
}

/** The one that the controller is in stands first where the garden doesn't know it. */
function useAreaNames(mode: MultiChannelLightRouteSource['mode'], current: string): string[] {
  const t = useTx()
  const cloudAreas = useCorvane((account) => account.areas)
  const localAreas = useGarden(({ activeYard }) => activeYard.areas)
  // In cloud mode the translated word for "unassigned" stands before the garden's areas as a
  // choice of its own; otherwise the local areas are already plain names.
  const names = mode === 'cloud' ? [t('areas.unassigned'), ...cloudAreas.map(({ name }) => name)] : localAreas
  // The set keeps the first of equal names, so two areas of one name share a chip. With 'Pond' as
  // the current area and 'Patio', 'Patio', 'Lawn' as names, the result is 'Pond', 'Patio', 'Lawn'.
  return [...new Set(names.includes(current) ? names : [current, ...names])]
}

const styles = StyleSheet.create({
  content: { gap: 24, paddingTop: 12, paddingHorizontal: PREVIEW_PAGE_PADDING },
  basics: { gap: 12 },
  name: { padding: 14 },
  footer: { paddingHorizontal: PREVIEW_PAGE_PADDING },
})
