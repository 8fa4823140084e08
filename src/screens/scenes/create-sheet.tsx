import { SparkleIcon } from 'phosphor-react-native/src/icons/Sparkle'
import { SquaresFourIcon } from 'phosphor-react-native/src/icons/SquaresFour'
import { useTx } from '../../i18n'
import { BottomSheet, GlassCard, type Icon, Row } from '../../ui'
import { useAppNavigation } from '../navigation'

/** Asks what is to be made, and opens its editor. */
export function CreateSheet({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  const t = useTx()
  const navigation = useAppNavigation()
  function open(editor: 'UnifiedGroupEditor' | 'SceneEditor') {
    onClose()
    navigation.navigate(editor)
  }

  return (
    <BottomSheet visible={isOpen} scrollable title={t('sceneHub.create')} onClose={onClose}>
      <GlassCard flat>
        <SceneHubCreateOption
          icon={SquaresFourIcon}
          title={t('sceneHub.createGroup')}
          subtitle={t('unifiedGroup.createHint')}
          onPress={() => open('UnifiedGroupEditor')}
        />
        <SceneHubCreateOption
          icon={SparkleIcon}
          title={t('sceneHub.scenes')}
          subtitle={t('sceneHub.sceneHint')}
          onPress={() => open('SceneEditor')}
        />
      </GlassCard>
    </BottomSheet>
  )
}

type SceneHubCreateOptionProps = { icon: Icon; title: string; subtitle: string; onPress: () => void }

export const SceneHubCreateOption = (props: SceneHubCreateOptionProps) => (
  <Row {...props} aria-label={props.title} />
)
