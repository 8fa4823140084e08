/*
 * Runs the screen for one lamp or group: it finds the subject named by the route, then shows its
 * switch, its lighting controls and, for a group, its members. The outer component deals with a
 * subject that is missing or gone; the page inside holds the rest. Changes take two paths. `send`
 * patches the device at once, for power and for what the controls pass to `onPatch`. `submit`
 * takes the whole draft from the panel and previews or saves it through the lighting memory, which
 * also decides when the controls may appear.
 */
import { useIsFocused } from '@react-navigation/native'
import { PencilSimpleIcon } from 'phosphor-react-native/src/icons/PencilSimple'
import { useRef, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { controllerTargetKey } from '../../../cloud-control'
import { useTx } from '../../../i18n'
import { SHOW_CONTROLLER_STRIP_PREVIEW } from '../../../platform/build-flags'
import { leftOutLamps, pressFeedback, useControllersStore } from '../../../state/controllers'
import { useMayControl } from '../../../state/garden'
import type { LampPatch, MultiChannelLightRouteSource } from '../../../state/lamps'
import { useToast } from '../../../state/toast'
import { Footer, IconButton, PrimaryButton, Screen, ScreenHeader, ViewOnlyNotice } from '../../../ui'
import { BothChangedSheet } from '../../both-changed-sheet'
import { useLeaveGone, useLeaveRemovedDevice } from '../../leave-gone'
import type { ScreenProps } from '../../navigation'
import { useOneAction, useRunning } from '../../one-action'
import { refuseGuest } from '../../refuse-guest'
import { useUnsavedWork } from '../../unsaved-work'
import { useControllerDetail } from '../device/use-controller-detail'
import { MissingPreviewState, PREVIEW_PAGE_PADDING } from '../kit'
import { controllerPreviewForPatch, useMultiChannelLightRouteSource } from '../source'
import { ControllerOperationStatus } from '../updates'
import { EndpointControlPanel, type EndpointControlPanelHandle } from './endpoint-control-panel'
import { LampHero } from './lamp-hero'
import { LampMembers } from './lamp-members'
import { findLampSubject, hasLighting, isMixed, type LampSubject, lampPermissions } from './lamp-subject'
import { LightingMemoryState, LightingMemoryStatus } from './lighting-memory-status'
import { MockLightStripControls } from './mock-light-strip-controls'
import { useControllerLightingMemory } from './use-controller-lighting-memory'

type LampScreenProps = ScreenProps<'MultiChannelLightLamp'>

/** The lighting of one lamp or group of a controller. */
export function MultiChannelLightLampScreen({ navigation, route }: LampScreenProps) {
  const { deviceId } = route.params
  const t = useTx()
  const api = useMultiChannelLightRouteSource(deviceId)
  const detail = useControllerDetail(deviceId, api.mode)
  // The source may still hold another device than the route asks for. Nothing is looked up in it
  // then.
  const isKnown = api.device.id === deviceId
  const subject = isKnown ? findLampSubject(api, route.params) : null
  // A group also needs the list of groups. Without this check, one that just hasn't been read yet
  // would pass for one that is gone.
  const isListKnown =
    isKnown && !detail.isMissing && (route.params.targetKind === 'lamp' || api.areGroupsKnown)
  useLeaveRemovedDevice(deviceId)
  // Gets null while the list isn't known, and undefined once it is known and the subject isn't in
  // it. It has to run before the early return, as hooks must.
  useLeaveGone(isListKnown ? subject?.title : null, navigation.goBack)
  if (!subject) {
    return <MissingPreviewState title={t('mcl.lamp')} detail={detail} onBack={navigation.goBack} />
  }

  // Another target gets a new page, so that no draft, running action or lighting memory carries
  // over to it.
  const key = controllerTargetKey(subject.target)
  return <LampPage key={key} api={api} subject={subject} navigation={navigation} />
}

type LampPageProps = Pick<LampScreenProps, 'navigation'> & {
  api: MultiChannelLightRouteSource
  subject: LampSubject
}

function LampPage({ api, subject, navigation }: LampPageProps) {
  const { group, appearance, target, title } = subject
  const { device } = api
  const isCloud = api.mode === 'cloud'
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const controllers = useControllersStore()
  const mayOperate = useMayControl()
  // The right to control only counts in the cloud; elsewhere everybody may.
  const mayControl = !isCloud || mayOperate
  const isFocused = useIsFocused()
  // Null while no panel is mounted, which is so before the lighting is ready and with the strip
  // controls. Those who read it must cope with that.
  const panel = useRef<EndpointControlPanelHandle>(null)
  // Keeps the page from scrolling while a finger turns the wheel.
  const [isTurningWheel, setIsTurningWheel] = useState(false)
  const action = useOneAction<'refresh' | 'preview' | 'save'>()
  const running = useRunning(action, (name) => name)

  // Where there is no lighting to keep, the memory gets neither target nor source, and the page is
  // ready at once.
  const keepsLighting = hasLighting(appearance)
  const memory = useControllerLightingMemory({
    api,
    controllerId: device.id,
    target: keepsLighting ? target : null,
    source: keepsLighting ? appearance : null,
    active: isFocused,
  })
  // What the memory holds goes before what the lamp reports. Panel, permissions and settings all
  // start from this same lamp.
  const shown = memory.source ?? appearance
  // Only lighting in the cloud has to be waited for.
  const isReady = !keepsLighting || !isCloud || memory.status === 'ready'
  const may = lampPermissions({ api, subject, shown, mayControl, isBusy: running !== null })

  // Reads the panel at the moment of the call. Without a patch there is nothing to compare, and
  // the answer is no.
  function hasDraft(): boolean {
    const patch = panel.current?.appearancePatch()
    return Boolean(patch) && memory.isUnsaved(controllerPreviewForPatch(shown, patch ?? {}))
  }
  const isBeingSent = running === 'preview' || running === 'save'
  // A draft that is just being previewed or saved doesn't count as unsaved. The function looks at
  // the draft itself when it is called, not only at the `dirty` flag.
  useUnsavedWork(memory.dirty && !isBeingSent, () => !hasDraft())

  // For changes that take effect at once, such as power. A group is patched as a whole, with one
  // call and not one for each member.
  async function send(patch: LampPatch) {
    if (!mayControl) return refuseGuest(notify)
    // Taken before the wait. An edit made while the patch is under way must not be counted as part
    // of it.
    const version = memory.submitVersion()
    const operation = await (group
      ? api.patchDeviceGroup(group.id, patch)
      : api.patchDeviceLamp(appearance.id, patch))
    memory.track(operation ?? null, version)
  }

  // Runs the work as the named action, which is what the buttons show as running. The work returns
  // the message for the user, or null for none, and that message is dropped if the user has left
  // by then. A failed preview is described from the controller as it is in the store at that
  // moment; other failures name the group or the device. All but a failed refresh are marked to be
  // told elsewhere too.
  const act = (name: 'refresh' | 'preview' | 'save', work: () => Promise<string | null>) =>
    void action.run(
      name,
      async (isStillHere) => {
        const outcome = await work()
        if (outcome && isStillHere()) notify(outcome)
      },
      (failure) => ({
        ...(name === 'preview'
          ? {
              // Also elsewhere: what is said of a press names the light itself.
              title: undefined,
              ...pressFeedback(controllers.getState().find(device.id), controllerTargetKey(target), failure),
            }
          : group
            ? { about: title }
            : { aboutDevice: title }),
        isMissedElsewhere: name !== 'refresh',
      }),
    )

  // Success needs no message, since the status line shows the result.
  const refreshSaved = () =>
    act('refresh', async () => {
      await memory.refreshSaved()
      return null
    })

  // Checks in order: a guest is refused, a locked or unready lighting gives a warning, and a
  // missing patch ends it silently. Only then does the action start.
  function submit(name: 'preview' | 'save') {
    if (!mayControl) return refuseGuest(notify)
    const patch = panel.current?.appearancePatch()
    // Saving and previewing have locks of their own, so one can be possible while the other isn't.
    const isRefused = name === 'save' ? may.isSaveLocked : may.isPlayLocked
    if (isRefused || !memory.canPersist) {
      return notify(t('controllerCloud.lightingUnavailable'), { variant: 'warning' })
    }
    if (!patch) return
    act(name, async () => {
      // Fills in the patch, read when the button was pressed, from the lamp shown at that time.
      const settings = controllerPreviewForPatch(shown, patch)
      if (name === 'preview') {
        await memory.preview(settings)
        // Read from the store after the preview, as the controller may have changed during the
        // wait. If lamps of the group were left out, that is said in place of the plain
        // confirmation.
        const leftOut = group && leftOutLamps(controllers.getState().find(device.id), group)
        return leftOut ?? t('controllerCloud.previewSent')
      }
      const saved = await memory.save(settings)
      // Without a saved result nothing is claimed.
      if (!saved) return null
      // Every status but `in_sync` is told as still pending.
      return t(
        saved.syncStatus === 'in_sync' ? 'controllerCloud.savedInSync' : 'controllerCloud.savedPending',
      )
    })
  }

  // In the cloud the brightness waits in the draft for one of the two footer buttons; elsewhere it
  // is sent when the slider is let go, and a single button applies the rest. While the lighting
  // isn't ready, its loading or error state takes the place of the controls and the footer stays
  // away. The pencil needs a group, the right to control and a controller that can handle groups.
  return (
    <>
      <ScreenHeader
        title={title}
        subtitle={device.name}
        onBack={navigation.goBack}
        right={
          group && mayControl && api.capabilities.groups ? (
            <IconButton
              icon={PencilSimpleIcon}
              variant="plain"
              diameter={44}
              aria-label={t('mcl.editGroup')}
              onPress={() =>
                navigation.navigate('MultiChannelLightGroupEditor', {
                  deviceId: device.id,
                  groupId: group.id,
                })
              }
            />
          ) : undefined
        }
      />
      <Screen scrollEnabled={!isTurningWheel} contentStyle={styles.content}>
        {!mayControl && <ViewOnlyNotice />}
        <LampHero api={api} subject={subject} disabled={!may.canSwitch} onPower={(on) => void send({ on })} />
        {isCloud && keepsLighting && (
          <View style={styles.status}>
            <ControllerOperationStatus api={api} target={target} />
            {isReady && memory.memory && (
              <LightingMemoryStatus
                dirty={memory.dirty}
                memory={memory.memory}
                saved={memory.saved}
                timedOut={memory.syncTimedOut}
                readFailed={memory.syncReadFailed}
                refreshing={running === 'refresh'}
                onRefresh={refreshSaved}
              />
            )}
          </View>
        )}
        {!isReady && (
          <LightingMemoryState failed={memory.status === 'error'} onRetry={() => void memory.retry()} />
        )}
        {isReady &&
          (SHOW_CONTROLLER_STRIP_PREVIEW && shown.type === 'light-strip' ? (
            <MockLightStripControls
              source={shown}
              isGroup={group !== null}
              mixed={isMixed(subject)}
              disabled={may.isPlayLocked}
              onPatch={(patch) => void send(patch)}
              onGestureChange={setIsTurningWheel}
            />
          ) : (
            <EndpointControlPanel
              // What the cloud had in place of the shown lighting begins a new draft.
              key={memory.takeovers}
              ref={panel}
              source={shown}
              disabled={may.isPanelLocked}
              mixed={isMixed(subject)}
              requiresVerifiedTemperatureRange={isCloud}
              deferBrightnessCommit={isCloud}
              onDraftChange={memory.edit}
              onPatch={(patch) => void send(patch)}
              onWheelGestureChange={setIsTurningWheel}
            />
          ))}
        {/* Below the controls. Above them they would jump away once those are there. */}
        {group && (isReady || memory.status === 'error') && (
          <LampMembers
            controllerId={device.id}
            groupId={group.id}
            members={subject.members}
            onOpen={(targetId) =>
              navigation.push('MultiChannelLightLamp', { deviceId: device.id, targetKind: 'lamp', targetId })
            }
          />
        )}
      </Screen>
      {isReady && hasLighting(shown) && (
        <Footer style={styles.footer}>
          {isCloud ? (
            <>
              <PrimaryButton
                kind="secondary"
                label={t(
                  running === 'preview' ? 'controllerCloud.previewing' : 'controllerCloud.previewLighting',
                )}
                isRunning={running === 'preview'}
                disabled={may.isPlayLocked || !memory.canPersist}
                onPress={() => submit('preview')}
                style={styles.button}
              />
              <PrimaryButton
                label={t(running === 'save' ? 'common.saving' : 'common.save')}
                isRunning={running === 'save'}
                disabled={may.isSaveLocked || !memory.canPersist}
                onPress={() => submit('save')}
                style={styles.button}
              />
            </>
          ) : (
            <PrimaryButton
              label={t('mcl.applyGroupAppearance')}
              disabled={may.isPlayLocked}
              onPress={() => panel.current?.applyAppearance()}
              style={styles.button}
            />
          )}
        </Footer>
      )}
      <BothChangedSheet {...memory.bothChanged} />
    </>
  )
}

/**
 * The negative margins take 8 from the gap of 12 on each side of the status, so its reserved
 * height doesn't push the cards too far apart.
 */
const styles = StyleSheet.create({
  content: { gap: 12, paddingTop: 12, paddingHorizontal: PREVIEW_PAGE_PADDING },
  // Room for two lines: what comes and goes must not move the controls below from under a finger.
  status: { justifyContent: 'center', minHeight: 56, marginVertical: -8 },
  footer: { paddingHorizontal: PREVIEW_PAGE_PADDING },
  button: { flexGrow: 1, flexShrink: 1, flexBasis: 130 },
})
