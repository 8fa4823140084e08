/*
 * Draws the form for making or editing a scene: its name, its icon, a card per action, and a
 * footer to save or delete it. The draft belongs to useSceneEditor; the parts here show its values
 * and hand changes straight back to it. The target sheet has separate state from useTargetSheet
 * and passes a finished action to editor.setAction. Two things hold input back throughout, a
 * missing right to control the garden and a busy editor.
 */
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { Keyboard, StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { useMayControl } from '../../state/garden'
import {
  CardSection,
  Field,
  Footer,
  IconButton,
  LargeSectionHeader,
  PrimaryButton,
  radii,
  Screen,
  ScreenHeader,
  stillMissing,
  ViewOnlyNotice,
} from '../../ui'
import { BothChangedSheet } from '../both-changed-sheet'
import type { ScreenProps } from '../navigation'
import { inAnyRole, perGarden } from '../per-garden'
import { SceneActionCard } from './scene-action-card'
import { SceneIconChoice } from './scene-icon-choice'
import { SceneTargetSheet } from './scene-target-sheet'
import { type SceneEditor, useSceneEditor } from './use-scene-editor'
import { useTargetSheet } from './use-target-sheet'

/**
 * Wrapping the component above its declaration works because function declarations are hoisted. As
 * a const arrow function it would throw while the module loads.
 */
export const CloudSceneEditorScreen = perGarden(CloudSceneEditor, inAnyRole)

function CloudSceneEditor({ navigation, route }: ScreenProps<'SceneEditor'>) {
  const t = useTx()
  const mayControl = useMayControl()
  // Without a sceneId in the route the hook gets undefined. It also gets goBack, since apart from
  // the header's back button nothing in this component leaves the screen.
  const editor = useSceneEditor(route.params?.sceneId, navigation.goBack)
  // The fields and the add button need just this one flag. The action cards and the footer take
  // its two halves apart, so keep both in step when adding a control.
  const isLocked = !mayControl || editor.isBusy
  const sheet = useTargetSheet()

  return (
    <>
      <ScreenHeader
        align="leading"
        title={t(editor.scene ? 'scenes.edit' : 'scenes.newScene')}
        subtitle={t('scenes.cloudPowerOnly')}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        {!mayControl && <ViewOnlyNotice />}
        <CardSection isPadded title={t('scenes.info')}>
          <Field
            label={t('scenes.name')}
            maxLength={100}
            value={editor.name}
            onChangeText={editor.setName}
            editable={!isLocked}
            returnKeyType="done"
          />
          <SceneIconChoice value={editor.icon} onChange={editor.setIcon} disabled={isLocked} />
        </CardSection>
        <View style={styles.actions}>
          <LargeSectionHeader label={t('scenes.actionsCount', { count: editor.actions.length })} />
          {editor.actions.map((action) => (
            <SceneActionCard
              key={`${action.targetKind}:${action.deviceId}`}
              action={action}
              canWrite={mayControl}
              disabled={editor.isBusy}
              onEdit={() => sheet.edit(action)}
              onRemove={() => editor.removeAction(action)}
            />
          ))}
          <PrimaryButton
            kind="secondary"
            label={t('scenes.addAction')}
            icon={PlusIcon}
            disabled={isLocked}
            onPress={sheet.add}
          />
        </View>
      </Screen>
      <EditorFooter editor={editor} canWrite={mayControl} />
      <SceneTargetSheet sheet={sheet} onConfirm={editor.setAction} />
      <BothChangedSheet {...editor.bothChanged} />
    </>
  )
}

function EditorFooter({ editor, canWrite }: { editor: SceneEditor; canWrite: boolean }) {
  const t = useTx()
  const { scene, isBusy, isSaving, save, askToRemove } = editor
  // Names the first thing that keeps the scene from being saved, the name before the actions. The
  // ?? moves on only when stillMissing gives null or undefined. For "Evening" without actions the
  // result is the add-action label; with an action as well it is false, so there is nothing to
  // tell.
  const lack =
    stillMissing(!editor.name.trim() && t('scenes.name')) ??
    (editor.actions.length === 0 && t('scenes.addAction'))

  return (
    <Footer>
      <PrimaryButton
        label={t(isSaving ? 'common.saving' : 'scenes.save')}
        isRunning={isSaving}
        disabled={!canWrite || isBusy}
        whyNot={canWrite && lack}
        onPress={() => {
          Keyboard.dismiss()
          // The promise is dropped on purpose, as onPress has no use for it. Progress comes back
          // through isSaving and isBusy, which disable the button against a second press.
          void save()
        }}
        style={styles.save}
      />
      {scene && (
        <IconButton
          icon={TrashIcon}
          variant="danger"
          diameter={49}
          aria-label={t('scenes.deleteScene')}
          disabled={!canWrite || isBusy}
          onPress={() => {
            // The delete button exists just for a stored scene, so askToRemove can't be reached
            // from here while a new one is being made.
            Keyboard.dismiss()
            askToRemove()
          }}
          style={[styles.remove, (!canWrite || isBusy) && styles.disabled]}
        />
      )}
    </Footer>
  )
}

const styles = StyleSheet.create({
  content: { gap: 24, paddingTop: 8 },
  actions: { gap: 8 },
  save: { flexGrow: 1, flexBasis: 120 },
  remove: { borderRadius: radii.md },
  disabled: { opacity: 0.42 },
})
