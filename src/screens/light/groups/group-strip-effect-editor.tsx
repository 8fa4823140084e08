import { StripEffectEditorBody } from '../../light-controls'
import type { ScreenProps } from '../../navigation'
import { useBluetoothGroupEffects } from './use-bluetooth-group-effects'

/** Makes an effect that a whole light group can play, or changes a saved one. */
export function GroupStripEffectEditor({ navigation, route }: ScreenProps<'LightGroupEffectEditor'>) {
  const { groupId, groupRevision, effectId } = route.params
  const { application, context } = useBluetoothGroupEffects(groupId, groupRevision)
  const { accountId, activeYard } = context.workspace

  return (
    <StripEffectEditorBody
      key={JSON.stringify([accountId, activeYard?.id, groupId, groupRevision, effectId])}
      navigation={navigation}
      params={route.params}
      targetKey={`group:${groupId}`}
      cloud={context}
      application={application}
      deviceTools={false}
    />
  )
}
