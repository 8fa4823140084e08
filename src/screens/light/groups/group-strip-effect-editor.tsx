import { useState } from 'react'
import { useDevices } from '../../../state/devices'
import { StripEffectEditorBody } from '../../light-controls'
import type { ScreenProps } from '../../navigation'
import { perGarden } from '../../per-garden'
import { useBluetoothGroupEffects } from './use-bluetooth-group-effects'

/** Makes an effect that a whole light group can play, or changes a saved one. */
export const GroupStripEffectEditor = perGarden(
  EffectEditor,
  ({ accountId, yardId }, { route: { params } }) => [
    accountId,
    yardId,
    params.groupId,
    params.groupRevision,
    params.effectId,
  ],
)

function EffectEditor({ navigation, route }: ScreenProps<'LightGroupEffectEditor'>) {
  const { groupId, groupRevision } = route.params
  const revision = useDevices(({ lightGroups }) => lightGroups.find(({ id }) => id === groupId)?.revision)
  // Whoever changes the group from now on doesn't take an effect out of the hands of its maker.
  const [isTheOneChosen] = useState(revision === groupRevision)
  const { application, context } = useBluetoothGroupEffects(
    groupId,
    isTheOneChosen ? revision : groupRevision,
  )

  return (
    <StripEffectEditorBody
      navigation={navigation}
      params={route.params}
      targetKey={`group:${groupId}`}
      cloud={context}
      application={application}
      deviceTools={false}
    />
  )
}
