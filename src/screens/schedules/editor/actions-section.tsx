/*
 * Lists the draft's actions, each as a row with the operations that its target allows, and below
 * them the warnings and the row for adding another. What a row can do is told by which callbacks
 * it gets: one without a callback for the effect or for removing has that callback left undefined.
 * Nothing is edited here; the presses go to the editor with the action's index in the draft.
 */
import { PlusCircleIcon } from 'phosphor-react-native/src/icons/PlusCircle'
import { useState } from 'react'
import { View } from 'react-native'
import { useTx } from '../../../i18n'
import { useKeptFocus } from '../../../platform/views/kept-focus'
import { GlassCard, Row, SpokenText, Text } from '../../../ui'
import { Warning } from '../form/labels'
import { ScheduleActionRow } from '../form/schedule-action-row'
import { ScheduleFormSection } from '../form/schedule-form-section'
import { clockText, formatScheduleAction, unendedEvening } from '../model'
import { actionDetail, actionKindKeys } from './action-texts'
import type { ScheduleEditorState } from './contract'
import { type EditorView, maxLightActions } from './editor-view'
import { zoneClashText } from './why-not-save'

export function ActionsSection({ editor, view }: { editor: ScheduleEditorState; view: EditorView }) {
  const t = useTx()
  const { draft } = editor
  const { option, controller, hasMostActions, zoneClash } = view
  // What the target says about a kind of action, or undefined if it doesn't offer it or there is
  // no target yet.
  const offers = (kind: string) => option?.actions.find((action) => action.kind === kind)
  // Switching between on and off needs both, otherwise a press could choose a kind that the target
  // doesn't have.
  const canSwitch = Boolean(offers('power-on') && offers('power-off'))
  // The index of the action added last from here, so that its row can be marked as new. Null until
  // something is added.
  const [addedPlace, setAddedPlace] = useState<number | null>(null)
  const unended = draft && unendedEvening(draft, controller?.outputIds)

  return (
    <View {...useKeptFocus()}>
      <ScheduleFormSection title={t('schedule.actionsHeading')}>
        {draft?.actions.map((action, index) => {
          // For such a row the power kind can be changed in place, so its page is offered for a
          // controller alone, where the outputs are chosen. Other kinds get the page on any
          // target.
          const isSwitch = canSwitch && (action.kind === 'power-on' || action.kind === 'power-off')
          const hasLook = action.kind === 'power-on' && offers(action.kind)?.advancedLight
          return (
            <View key={action.id} role="group" aria-label={formatScheduleAction(action)}>
              <ScheduleActionRow
                action={action}
                solar={draft.kind === 'solar'}
                label={t(actionKindKeys[action.kind])}
                detail={actionDetail(action, view)}
                canSwitchPower={isSwitch}
                isNew={index === addedPlace}
                onPower={(kind) => editor.switchPower(index, kind)}
                onTime={() => editor.openTime(index)}
                onEffect={hasLook ? () => editor.openLight(index) : undefined}
                onConfigure={option && (controller || !isSwitch) ? () => editor.openAction(index) : undefined}
                onRemove={draft.actions.length > 1 ? () => editor.removeAction(index) : undefined}
              />
            </View>
          )
        })}
        {zoneClash && <Warning>{zoneClashText(zoneClash, controller)}</Warning>}
        {unended && (
          <SpokenText color="amberText">
            {t('schedule.staysOn', { on: clockText(unended.on), off: clockText(unended.off) })}
          </SpokenText>
        )}
        {!draft && (
          <GlassCard flat>
            <Row
              icon={PlusCircleIcon}
              title={t('schedule.addAction')}
              subtitle={t('schedule.chooseTarget')}
              onPress={editor.openTargets}
            />
          </GlassCard>
        )}
        {draft?.kind === 'fixed-time' && option?.allowsMultipleActions && (
          <GlassCard flat>
            <Row
              icon={PlusCircleIcon}
              title={t('schedule.addAction')}
              disabled={hasMostActions}
              onPress={() => {
                // The new action is appended, so its index is the length before adding: with two
                // actions it lands at index 2.
                setAddedPlace(draft.actions.length)
                editor.addAction()
              }}
            />
          </GlassCard>
        )}
        {hasMostActions && <Text>{t('schedule.actionLimitHint', { count: maxLightActions })}</Text>}
      </ScheduleFormSection>
    </View>
  )
}
