/*
 * Draws the schedule editor as a form with pages stacked over it. A hook supplies the editor,
 * which is state together with the methods that change it, and a view with what to show; the parts
 * read these two and report back through the editor's methods. The end of the editor's list of
 * pages decides which layer is in front and takes touches. The draft isn't held here: local state
 * is just the form's last uncovered content and two flags for gestures under way.
 */
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { type ReactNode, useState } from 'react'
import { Keyboard, StyleSheet, View } from 'react-native'
import { type MessageKey, useTx } from '../../../i18n'
import { Page } from '../../../platform/views/page'
import {
  CardSection,
  covered,
  darkColors,
  Field,
  Footer,
  PrimaryButton,
  Screen,
  ScreenHeader,
  Text,
  ViewOnlyNotice,
} from '../../../ui'
import { BothChangedSheet } from '../../both-changed-sheet'
import type { ScreenProps } from '../../navigation'
import { inAnyRole, perGarden } from '../../per-garden'
import { Warning } from '../form/labels'
import { ScheduleFormSection } from '../form/schedule-form-section'
import { ScheduleSolarControls } from '../form/schedule-solar-controls'
import type { ScheduleProblem } from '../model'
import { ScheduleRepeatCard } from '../repeat/schedule-repeat-card'
import { ActionPage } from './action-page'
import { ActionsSection } from './actions-section'
import type { ScheduleEditorState } from './contract'
import { CalendarNotice, ControllerCard, ControllerNotice, OnlyKeptNotice } from './delivery-notices'
import type { EditorView } from './editor-view'
import { EffectPage } from './effect-page'
import { solarTimeOf } from './first-draft'
import { ScheduleEditorPage } from './schedule-editor-page'
import { ScheduleTargetPicker } from './schedule-target-picker'
import { TargetCard } from './target-card'
import { TimeSheet } from './time-sheet'
import { useScheduleEditor } from './use-schedule-editor'
import { problemText, whyNotSave } from './why-not-save'

export const ScheduleEditorScreen = perGarden(ScheduleEditor, inAnyRole)

/**
 * The target page is drawn when it is on top, while the action page is drawn wherever it stands in
 * the list, because the effect page can open over it. The two sheets at the end lie outside that
 * list and are mounted throughout.
 */
function ScheduleEditor(props: ScreenProps<'ScheduleEditor'>) {
  const { editor, view, bothChanged } = useScheduleEditor(props)
  const { pages } = editor
  // Undefined for an empty list, which puts the form in front. For ['action', 'effect'] it is
  // 'effect': the action page stays mounted but inactive, and is there without a new fade when the
  // effect page closes.
  const topPage = pages.at(-1)

  return (
    <View style={styles.screen}>
      <Page
        isInFront={topPage === undefined}
        {...covered(topPage !== undefined)}
        style={[styles.screen, { pointerEvents: topPage ? 'none' : 'auto' }]}
      >
        <StillWhileCovered isCovered={topPage !== undefined}>
          <ScheduleForm editor={editor} view={view} onBack={props.navigation.goBack} />
        </StillWhileCovered>
      </Page>
      {topPage === 'target' && (
        <ScheduleEditorPage>
          <ScheduleTargetPicker
            options={view.options}
            selected={view.option}
            lacksSun={editor.kind === 'solar' && view.hasControllers}
            onConfirm={editor.chooseTarget}
            onCancel={editor.closePage}
          />
        </ScheduleEditorPage>
      )}
      {pages.includes('action') && (
        <ScheduleEditorPage active={topPage === 'action'}>
          <ActionPage editor={editor} view={view} />
        </ScheduleEditorPage>
      )}
      {pages.includes('effect') && (
        <ScheduleEditorPage>
          <EffectPage editor={editor} view={view} />
        </ScheduleEditorPage>
      )}
      <TimeSheet editor={editor} />
      <BothChangedSheet {...bothChanged} />
    </View>
  )
}

/** A finger on a page above changes the schedule many times a second: the form catches up once it is seen again. */
function StillWhileCovered({ isCovered, children }: { isCovered: boolean; children: ReactNode }) {
  // Holds the children from the last render in which the form was uncovered.
  const [seen, setSeen] = useState(children)
  // Setting state while rendering makes React run this component again before it goes on to the
  // children. The comparison ends that, since both are equal in the second run. While covered, the
  // same old element is returned, which lets React skip the form beneath it.
  if (!isCovered && seen !== children) setSeen(children)
  return isCovered ? seen : children
}

type ScheduleFormProps = {
  editor: ScheduleEditorState
  view: EditorView
  onBack: () => void
}

function ScheduleForm({ editor, view, onBack }: ScheduleFormProps) {
  const t = useTx()
  // Set by the controls while a finger moves them. Scrolling is off meanwhile, so the drag can't
  // move the form, and saving waits until the gesture has ended. There are two flags so that the
  // end of one gesture doesn't clear the other.
  const [isSunMoving, setIsSunMoving] = useState(false)
  const [isRepeatMoving, setIsRepeatMoving] = useState(false)
  const { kind, draft, base, pending, isBusy } = editor
  const { option, controller, lightId, calendarObstacle } = view
  const isMoving = isSunMoving || isRepeatMoving
  const isSolar = kind === 'solar'
  // One warning fits under the repeat rule. If both of its problems are present, the one that
  // comes first in view.problems is shown.
  const repeatProblem = view.problems.find((problem) => repeatProblems.has(problem))

  return (
    <>
      <ScreenHeader align="leading" title={t(titleKey(isSolar, base !== null))} onBack={onBack} />
      <Screen scrollEnabled={!isMoving} contentStyle={styles.content}>
        <View style={[styles.form, { pointerEvents: isBusy ? 'none' : 'auto' }]}>
          <View style={styles.cards}>
            {view.mayControl ? (
              <>
                {calendarObstacle && calendarObstacle !== 'reading' && (
                  <CalendarNotice obstacle={calendarObstacle} onRetry={editor.readCalendar} />
                )}
                {controller && <ControllerNotice target={controller} editor={editor} />}
              </>
            ) : (
              <ViewOnlyNotice title={t('schedule.viewOnly')} />
            )}
            {controller && <ControllerCard target={controller} editor={editor} />}
            <TargetCard editor={editor} view={view} />
            {view.isOnlyKept && <OnlyKeptNotice option={option} />}
          </View>
          <View style={[styles.form, !view.mayControl && styles.locked]}>
            {isSolar && (
              <ScheduleFormSection title={t('schedule.triggerCondition')}>
                <ScheduleSolarControls
                  value={solarTimeOf(draft, pending)}
                  onChange={editor.setSolarTime}
                  maxOffsetMinutes={lightId ? 720 : 360}
                  onControlGestureChange={setIsSunMoving}
                />
              </ScheduleFormSection>
            )}
            <ScheduleFormSection title={t('schedule.repeat')}>
              <ScheduleRepeatCard
                key={option?.key ?? 'unselected'}
                value={draft?.repeatRule ?? pending.repeatRule}
                onChange={editor.setRepeat}
                today={view.today}
                weeklyOnly={controller !== null}
                dateRangeAllowed={!(isSolar && lightId)}
                warning={repeatProblem && problemText(repeatProblem)}
                onControlGestureChange={setIsRepeatMoving}
              />
            </ScheduleFormSection>
            <ActionsSection editor={editor} view={view} />
            <CardSection isPadded>
              <Field
                label={t('schedule.taskName')}
                value={draft?.name ?? pending.name}
                onChangeText={editor.rename}
                editable={!isBusy}
                returnKeyType="done"
              />
            </CardSection>
          </View>
          <Problems problems={view.problems} />
          {/* Above the form it would push everything down, and up again in the next moment. */}
          {view.mayControl && calendarObstacle === 'reading' && <Text>{t('schedule.calendarReading')}</Text>}
        </View>
      </Screen>
      <Footer>
        {base && view.mayControl && (
          <PrimaryButton
            kind="danger"
            label={t('schedule.deleteSchedule')}
            icon={TrashIcon}
            disabled={isBusy}
            onPress={editor.askToRemove}
            style={styles.button}
          />
        )}
        <PrimaryButton
          label={t(isBusy ? 'schedule.saving' : 'schedule.save')}
          isRunning={isBusy}
          disabled={!view.canSave || isMoving}
          whyNot={!isBusy && whyNotSave(view)}
          onPress={() => {
            Keyboard.dismiss()
            // The press doesn't wait for the result. While it runs, isBusy turns off the form's
            // touches and changes the button's label.
            void editor.save()
          }}
          style={styles.button}
        />
      </Footer>
    </>
  )
}

/**
 * A draft counts as stored once it has a base, so the title can change from create to edit while
 * the editor stays open.
 */
function titleKey(isSolar: boolean, isStored: boolean): MessageKey {
  if (isSolar) return isStored ? 'schedule.editSolar' : 'schedule.createSolar'
  return isStored ? 'schedule.editFixed' : 'schedule.createFixed'
}

/** What keeps the schedule from being saved, where the form itself doesn't show it. */
function Problems({ problems }: { problems: readonly ScheduleProblem[] }) {
  // Repeat problems are dropped here because the form shows them beside the rule. The problem
  // itself serves as the key, so each may occur once in the list.
  const shown = problems.filter((problem) => actionProblems.has(problem))
  if (shown.length === 0) return null
  return (
    <View>
      {shown.map((problem) => (
        <Warning key={problem}>{problemText(problem)}</Warning>
      ))}
    </View>
  )
}

const actionProblems = new Set<ScheduleProblem>(['light-state-required', 'duplicate-action-time'])

/** These stand under the repeat rule. */
const repeatProblems = new Set<ScheduleProblem>(['date-expired', 'holiday-calendar-unavailable'])

/**
 * In a style array the later entry wins: locked comes last and takes the touches from the sections
 * below the cards, while the target card above them can still be opened by guests.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: darkColors.ink950 },
  content: { paddingTop: 8 },
  form: { gap: 24 },
  cards: { gap: 12 },
  // Not as dim as a single control: guests come to read it.
  locked: { opacity: 0.8, pointerEvents: 'none' },
  button: { flexGrow: 1 },
})
