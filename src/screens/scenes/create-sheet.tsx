/*
 * Offers a choice between a new group and a new scene, and leads to the matching editor. Either
 * option closes the sheet, reports the chosen section to the owner and then navigates. The owner
 * holds the open state and must clear it in `onClose`.
 */
import { SparkleIcon } from 'phosphor-react-native/src/icons/Sparkle'
import { SquaresFourIcon } from 'phosphor-react-native/src/icons/SquaresFour'
import { useTx } from '../../i18n'
import { BottomSheet, GlassCard, type Icon, Row } from '../../ui'
import { useAppNavigation } from '../navigation'

type ScenesSection = 'groups' | 'scenes'

type CreateSheetProps = { isOpen: boolean; onClose: () => void; onChoose: (section: ScenesSection) => void }

/** Asks what is to be made, and opens its editor. */
export function CreateSheet({ isOpen, onClose, onChoose }: CreateSheetProps) {
  const t = useTx()
  const navigation = useAppNavigation()
  // Closing comes first, so the sheet isn't still open when the user returns from the editor.
  // `onChoose` gets the section before the editor covers the screen, so the owner can already
  // switch to it.
  function open(section: ScenesSection) {
    onClose()
    onChoose(section)
    navigation.navigate(section === 'groups' ? 'UnifiedGroupEditor' : 'SceneEditor')
  }

  return (
    <BottomSheet visible={isOpen} scrollable title={t('sceneHub.create')} onClose={onClose}>
      <GlassCard flat>
        <SceneHubCreateOption
          icon={SquaresFourIcon}
          title={t('sceneHub.createGroup')}
          subtitle={t('unifiedGroup.createHint')}
          onPress={() => open('groups')}
        />
        <SceneHubCreateOption
          icon={SparkleIcon}
          title={t('scenes.newScene')}
          subtitle={t('sceneHub.sceneHint')}
          onPress={() => open('scenes')}
        />
      </GlassCard>
    </BottomSheet>
  )
}

type SceneHubCreateOptionProps = { icon: Icon; title: string; subtitle: string; onPress: () => void }

/**
 * Exported so that the same option row can be used outside the sheet.
 */
export const SceneHubCreateOption = (props: SceneHubCreateOptionProps) => <Row {...props} />
