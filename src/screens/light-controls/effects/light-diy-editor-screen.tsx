import { useCorvane } from '../../../state/account'
import type { ScreenProps } from '../../navigation'
import { CloudStripEffectEditor } from './strip-effect-editor'

/** Another account, garden, light or effect is another editor: nothing of the last one stays. */
export function LocalLightDiyEditorScreen({ navigation, route }: ScreenProps<'LightDiyEditor'>) {
  const accountId = useCorvane((account) => account.accountId)
  const yardId = useCorvane((account) => account.activeYard?.id)
  const { lightId, effectId } = route.params
  return (
    <CloudStripEffectEditor
      key={JSON.stringify([accountId, yardId, lightId, effectId])}
      navigation={navigation}
      route={route}
    />
  )
}

/** A new painting of single segments. */
export const LightSegmentEditorScreen = ({ navigation, route }: ScreenProps<'LightSegmentEditor'>) => (
  <LocalLightDiyEditorScreen
    navigation={navigation}
    route={{
      key: route.key,
      name: 'LightDiyEditor',
      params: { lightId: route.params.lightId, kind: 'segment' },
    }}
  />
)
