// The app doesn't use this yet.

import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { useState } from 'react'
import { Keyboard, StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { useUnifiedGroups } from '../../state/unified-groups'
import {
  Footer,
  Notice,
  Pressable,
  PrimaryButton,
  Screen,
  ScreenHeader,
  Text,
  TextLink,
  ViewOnlyNotice,
} from '../../ui'
import type { ScreenProps } from '../navigation'
import { inAnyRole, perGarden } from '../per-garden'
import { DevicesStep } from './devices-step'
import type { SavedGroup } from './group-save'
import { OtherGroupEditorsScreen } from './other-group-editors'
import { SettingsStep } from './settings-step'
import { type UnifiedGroupEditorState, useUnifiedGroupEditor } from './use-unified-group-editor'

type EditorProps = ScreenProps<'UnifiedGroupEditor'>

/**
 * Each branch is a component of its own, so the hooks of one editor never mix with those of the
 * other. If the availability changes while the screen is open, React unmounts the one and mounts
 * the other, and what was entered in the first is gone.
 */
export function UnifiedGroupEditorScreen(props: EditorProps) {
  const isAvailable = useUnifiedGroups((groups) => groups.isAvailable)
  return isAvailable ? <EditorOfGarden {...props} /> : <OtherGroupEditorsScreen {...props} />
}

/**
 * Wrapped once, outside of any component: a wrapper made during drawing would be a new component
 * type each time, and React would throw away the step and the draft.
 */
const EditorOfGarden = perGarden(UnifiedGroupEditor, inAnyRole)

/** First which lights, then how they are called and how they light up. */
function UnifiedGroupEditor({ navigation, route }: EditorProps) {
  const t = useTx()
  // A route without params means a new group. Then both are undefined, and the missing groupId is
  // what makes the title, the saver and the way out treat it as creating.
  const { kind, groupId } = route.params ?? {}
  const [step, setStep] = useState<'devices' | 'settings'>('devices')
  // Scrolling is switched off while this is set, so that a finger dragging on the colour wheel
  // doesn't move the page as well.
  const [isTurningWheel, setIsTurningWheel] = useState(false)

  const editor = useUnifiedGroupEditor({ kind, groupId, onSaved: leave })
  const { canWrite, inventory, selection, name } = editor
  // Reasons are tried from left to right and the first wins: missing lights, then no lights, then
  // an empty name. With one light chosen and the name "  " the devices step gives no reason, while
  // the settings step asks for the name. Without the right to write, or while lights are still
  // loading, it is false and no reason shows.
  const whyNot =
    canWrite &&
    !inventory.isLoading &&
    ((selection.isMissing && t('unifiedGroup.missingDevices')) ||
      (selection.members.length === 0 && t('unifiedGroup.selectTitle')) ||
      (step === 'settings' && !name.trim() && t('common.stillMissing', { what: t('unifiedGroup.name') })))

  // An edited group goes back to the screen it was opened from. A new one takes the editor's place
  // in the stack, so going back from it doesn't lead into the finished form. The kind here is that
  // of the saved group, not the one from the route.
  function leave({ kind, id }: SavedGroup) {
    if (groupId) navigation.goBack()
    else navigation.replace(kind === 'strip-group' ? 'LightGroup' : 'UnifiedGroup', { groupId: id })
  }

  // The wheel flag is reset because leaving the settings step removes the wheel, perhaps in the
  // middle of a gesture whose end is then never told; scrolling would stay locked.
  function goTo(next: typeof step) {
    Keyboard.dismiss()
    setIsTurningWheel(false)
    setStep(next)
  }
  // The header's back button does nothing during a save. From the settings it returns to the
  // lights, and the draft survives because it lives in the editor hook above both steps.
  function goBack() {
    if (editor.isSaving) return
    if (step === 'settings') goTo('devices')
    else navigation.goBack()
  }

  return (
    <>
      <ScreenHeader title={t(groupId ? 'unifiedGroup.edit' : 'sceneHub.createGroup')} onBack={goBack} />
      <Screen scrollEnabled={!isTurningWheel} contentStyle={styles.content}>
        <Notices editor={editor} />
        <View style={[styles.step, editor.isSaving && styles.untouchable]}>
          {step === 'devices' ? (
            <DevicesStep editor={editor} />
          ) : (
            <SettingsStep editor={editor} onWheelGestureChange={setIsTurningWheel} />
          )}
        </View>
      </Screen>
      <Footer>
        <Summary
          editor={editor}
          action={t(step === 'devices' ? 'unifiedGroup.clear' : 'unifiedGroup.changeDevices')}
          onPress={() => {
            // In the first step the button empties the choice, and the step change after it just
            // closes the keyboard and frees scrolling. In the second step the choice is kept.
            if (step === 'devices') editor.clear()
            goTo('devices')
          }}
        />
        {step === 'devices' ? (
          <PrimaryButton
            key="next"
            label={t('unifiedGroup.next')}
            disabled={!editor.canContinue}
            whyNot={whyNot}
            onPress={() => goTo('settings')}
            style={styles.primary}
          />
        ) : (
          <PrimaryButton
            key="save"
            label={t(editor.isSaving ? 'common.saving' : 'unifiedGroup.save')}
            isRunning={editor.isSaving}
            disabled={!editor.canSave}
            whyNot={whyNot}
            onPress={() => {
              Keyboard.dismiss()
              void editor.save()
            }}
            style={styles.primary}
          />
        )}
      </Footer>
    </>
  )
}

/**
 * The last two notices exclude each other: a group counts as not found only when the inventory was
 * read completely.
 */
function Notices({ editor: { canWrite, inventory, isNotFound } }: { editor: UnifiedGroupEditorState }) {
  const t = useTx()
  return (
    <>
      {!canWrite && <ViewOnlyNotice />}
      {inventory.isPartial && (
        <Notice title={t('unifiedGroup.partialInventory')}>
          <TextLink label={t('common.retry')} onPress={inventory.retry} />
        </Notice>
      )}
      {isNotFound && <Notice icon={WarningCircleIcon} title={t('unifiedGroup.notFound')} />}
    </>
  )
}

type SummaryProps = { editor: UnifiedGroupEditorState; action: string; onPress: () => void }

/** How many lights are chosen, and the way back from it. */
function Summary({ editor: { selection, isSaving }, action, onPress }: SummaryProps) {
  const t = useTx()
  const count = selection.members.length
  return (
    <Pressable role="button" disabled={isSaving || count === 0} onPress={onPress} style={styles.summary}>
      <Text kind="name">{t('unifiedGroup.selectedCount', { count })}</Text>
      {count > 0 && (
        <Text kind="label" color="amberText">
          {action}
        </Text>
      )}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  content: { gap: 14, paddingTop: 18 },
  step: { gap: 14 },
  untouchable: { pointerEvents: 'none' },
  summary: { flex: 1, justifyContent: 'center', minHeight: 49 },
  primary: { flex: 1 },
})
