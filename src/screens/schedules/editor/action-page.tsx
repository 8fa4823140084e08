/*
 * Shows the page for one action over the schedule editor: the controller's outputs where the
 * target is a controller, then the form for the action itself. What it edits is the copy in
 * `editing`, so each change goes through the editor's operations and reaches the draft with
 * "Done". Going back runs `closePage`, which can ask before it throws changes away.
 */
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { CardSection, darkColors, Footer, PrimaryButton, Row, Screen, ScreenHeader, Text } from '../../../ui'
import { ScheduleActionEditor } from '../form/schedule-action-editor'
import { withZoneNames } from '../model'
import { actionKindKeys } from './action-texts'
import type { ScheduleEditorState } from './contract'
import type { ControllerTarget, EditorView } from './editor-view'

/** Everything about one action. */
export function ActionPage({ editor, view }: { editor: ScheduleEditorState; view: EditorView }) {
  const t = useTx()
  // True while a finger drags something in the form. Scrolling would then compete with the drag,
  // and "Done" could take a value that is still changing, so both are off meanwhile.
  const [isMoving, setIsMoving] = useState(false)
  const { draft, editing } = editor
  const { option, controller } = view
  // Can be missing, as `editing` is null once the editing has ended. The title then gets an empty
  // word and the content stays out.
  const action = editing?.action
  const title = t('schedule.sheetAction', { action: action ? t(actionKindKeys[action.kind]) : '' })

  return (
    <>
      <ScreenHeader align="leading" title={title} onBack={editor.closePage} />
      <Screen scrollEnabled={!isMoving} contentStyle={styles.content}>
        {draft && option && action && (
          <>
            <Text style={styles.target}>{withZoneNames(draft.targetName)}</Text>
            {controller && (
              <Outputs
                target={controller}
                chosenIds={action.outputIds ?? controller.outputIds}
                onToggle={editor.toggleOutput}
              />
            )}
            <CardSection isPadded>
              <ScheduleActionEditor
                target={option}
                automationKind={draft.kind}
                action={action}
                onChange={editor.editAction}
                onOpenAdvancedLight={editor.openLightOfAction}
                onGestureChange={setIsMoving}
              />
            </CardSection>
          </>
        )}
      </Screen>
      <Footer>
        <PrimaryButton
          label={t('common.done')}
          disabled={isMoving}
          onPress={editor.commitAction}
          style={styles.done}
        />
      </Footer>
    </>
  )
}

type OutputsProps = {
  target: ControllerTarget
  /**
   * The ids after the default was filled in: an action that names no outputs arrives here with all
   * of them, so each row has its check mark.
   */
  chosenIds: readonly string[]
  onToggle: (outputId: string) => void
}

/**
 * Holds no choice of its own. A press is reported, and the check mark moves once the new
 * `chosenIds` come back, so a press that would leave no output chosen changes nothing.
 */
function Outputs({ target, chosenIds, onToggle }: OutputsProps) {
  const t = useTx()
  return (
    <CardSection title={t('schedule.actionOutputs')}>
      {target.controller?.outputs.map(({ id, name }) => {
        const isChosen = chosenIds.includes(id)
        return (
          <Row
            key={id}
            title={withZoneNames(name)}
            value={isChosen ? t('common.selected') : undefined}
            right={isChosen ? <CheckIcon size={18} weight="bold" color={darkColors.amberText} /> : <View />}
            onPress={() => onToggle(id)}
          />
        )
      })}
    </CardSection>
  )
}

const styles = StyleSheet.create({
  content: { gap: 24, paddingTop: 8 },
  target: { marginBottom: -12 },
  done: { flex: 1 },
})
