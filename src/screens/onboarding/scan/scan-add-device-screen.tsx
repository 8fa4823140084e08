/*
 * Puts the scanner, the form for typing a serial number and the candidate sheet on one screen, all
 * working on a single scan flow. Codes and typed numbers go into the flow, and its store decides
 * what is shown. The flow is told when the screen is watched or the workspace changes, and is left
 * when the screen goes away. After a handoff the scanner and the form give way to a message, while
 * the setup runs in the sheet.
 */
import { CheckCircleIcon } from 'phosphor-react-native/src/icons/CheckCircle'
import { useEffect, useState } from 'react'
import { StyleSheet } from 'react-native'
import { useStore } from 'zustand'
import { getCorvaneClient } from '../../../cloud'
import { useTx } from '../../../i18n'
import { useCorvane, useCorvaneStore } from '../../../state/account'
import { workspaceKey } from '../../../state/active-workspace'
import { useControllersStore } from '../../../state/controllers'
import { useDevicesStore } from '../../../state/devices'
import { useToastStore } from '../../../state/toast'
import { Message, Screen, ScreenHeader, useErrorFeedback, ViewOnlyNotice } from '../../../ui'
import { useFreshGarden } from '../../fresh-garden'
import { type ScreenProps, useAppNavigation } from '../../navigation'
import { useIsWatched } from '../use-is-watched'
import { CandidateSheet } from './candidate-sheet'
import { createScanFlow } from './scan-flow'
import { Scanner } from './scanner'
import { SerialNumberForm } from './serial-number-form'

export function ScanAddDeviceScreen({ navigation }: ScreenProps<'ScanAddDevice'>) {
  const t = useTx()
  const yardName = useCorvane(({ activeYard }) => activeYard?.name)
  const isOwner = useCorvane(({ activeYard }) => activeYard?.role === 'owner')
  const isWatched = useIsWatched()
  // The flow stays the same object between renders; subscribing to its store is what makes the
  // screen follow it.
  const flow = useScanFlow(isWatched)
  const state = useStore(flow.store)
  useFreshGarden()

  return (
    <>
      <ScreenHeader
        title={t('management.scanAddTitle')}
        subtitle={yardName ?? t('management.addCloudDevice')}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        {state.handoff ? (
          <Message icon={CheckCircleIcon} title={t('management.stripSetupAdded')} />
        ) : (
          <>
            {!isOwner && <ViewOnlyNotice title={t('deviceErrors.cloud_binding_owner_required.title')} />}
            <Scanner
              isWatched={isWatched}
              isLookingUp={state.lookingUp}
              isScanning={!state.lookingUp && !state.binding && !state.candidate}
              onReadCode={flow.readCode}
            />
            <SerialNumberForm flow={flow} state={state} />
          </>
        )}
      </Screen>
      <CandidateSheet flow={flow} state={state} isWatched={isWatched} />
    </>
  )
}

/**
 * Creates the flow once and ties it to the life of the screen.
 */
function useScanFlow(isWatched: boolean) {
  const navigation = useAppNavigation()
  const account = useCorvaneStore()
  const hub = useDevicesStore()
  const controllers = useControllersStore()
  const { notify, clearToast } = useToastStore().getState()
  const reportError = useErrorFeedback()
  // The initializer runs for the first render and its closures are kept. That is why the stores
  // are passed as getState functions: a snapshot taken here would still show the old garden after
  // a change.
  const [flow] = useState(() =>
    createScanFlow({
      account: account.getState,
      hub: hub.getState,
      controllers: controllers.getState,
      cloud: getCorvaneClient,
      notify,
      clearToast,
      reportError,
      // These replace the scan screen instead of covering it, so going back from the device
      // doesn't lead into a finished scan.
      openController: (deviceId) => navigation.replace('MultiChannelLightDevice', { deviceId }),
      openLight: (lightId) => navigation.replace('LightDevice', { lightId }),
      openDeviceList: () => navigation.replace('DeviceManagement'),
    }),
  )

  // Stands in the effect's dependencies without being used in its body: a change of workspace
  // calls watch again even though isWatched is the same.
  const workspace = useCorvane(workspaceKey)
  // biome-ignore lint/correctness/useExhaustiveDependencies(workspace): another garden begins anew.
  useEffect(() => flow.watch(isWatched), [flow, isWatched, workspace])
  // Returns leave as the cleanup instead of calling it, so it runs when the screen unmounts. It
  // has an effect of its own because a change of isWatched must not end the flow.
  useEffect(() => flow.leave, [flow])
  return flow
}

const styles = StyleSheet.create({ content: { gap: 24, paddingTop: 14 } })
