/*
 * Both screens end in one editor wrapped by perGarden, which gets a list of account, yard, light
 * and effect ids; a new segment painting passes no effectId, so the fourth entry is undefined.
 */
import type { ScreenProps } from '../../navigation'
import { perGarden } from '../../per-garden'
import { CloudStripEffectEditor } from './strip-effect-editor'

export const LocalLightDiyEditorScreen = perGarden(
  CloudStripEffectEditor,
  ({ accountId, yardId }, { route: { params } }) => [accountId, yardId, params.lightId, params.effectId],
)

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
