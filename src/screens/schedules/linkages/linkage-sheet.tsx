/*
 * Shows a bottom sheet that edits one part of a linkage draft at a time, as told by the step. The
 * draft and the step belong to the caller: edits go out as partial drafts through onChange, and
 * moves between steps through onStep. Only the open state of the nested date-range sheet is kept
 * here. Filling the trigger or the action takes two steps: choosing a device also sets a first
 * function and moves on, and choosing a function closes the sheet.
 */
import { useState } from 'react'
import { type MessageKey, useTx } from '../../../i18n'
import { useGarden } from '../../../state/garden'
import { BottomSheet, PrimaryButton, useIsRoomy } from '../../../ui'
import { todayInTimezone } from '../editor/today'
import { ScheduleDateRangeEditor } from '../repeat/schedule-date-range-editor'
import { ScheduleRepeatEditor } from '../repeat/schedule-repeat-editor'
import { ActiveTimeRangeEditor } from './active-time-range-editor'
import { type EndName, functionsOf, type LinkageDraft, type LinkageEnd } from './linkage-draft'
import type { LinkageDeviceOption } from './linkage-options'
import { LinkageDevicePicker, LinkageFunctionPicker } from './linkage-pickers'

/**
 * The template type expands to four steps, such as "trigger-device" and "action-function". The
 * sheet finds the end by how the step starts, so a new step must not begin with "trigger" or
 * "action" unless it belongs to that end.
 */
export type LinkageStep = `${EndName}-${'device' | 'function'}` | 'repeat' | 'active-time'

type LinkageSheetProps = {
  isOpen: boolean
  step: LinkageStep
  onStep: (step: LinkageStep) => void
  onClose: () => void
  draft: LinkageDraft
  onChange: (change: Partial<LinkageDraft>) => void
  options: readonly LinkageDeviceOption[]
  onSetUpChannels: () => void
}

/** Edits one part of a linkage. */
export function LinkageSheet(props: LinkageSheetProps) {
  const { isOpen, step, onStep, onClose, draft, onChange, options, onSetUpChannels } = props
  const t = useTx()
  const timezone = useGarden(({ activeYard }) => activeYard.timezone)
  const [isDateRangeOpen, setIsDateRangeOpen] = useState(false)
  // Taken for the yard's timezone, as the phone may already be on another date.
  const today = todayInTimezone(timezone)
  const { repeatRule } = draft
  // Any other kind of rule opens the date editor on today for both ends. That alone stores
  // nothing: the rule turns into a date range when the editor reports a change.
  const range = repeatRule.kind === 'date-range' ? repeatRule : { startDate: today, endDate: today }
  const { title, hint } = stepTexts[step]
  // Wheels turn by themselves, so their sheet can't scroll: with little room they need all of it.
  const hasWheels = step === 'active-time'
  const isRoomy = useIsRoomy()

  // The nested sheet's flag outlives the closing, so without the reset the date range would be
  // open again the next time the sheet is shown.
  function close() {
    setIsDateRangeOpen(false)
    onClose()
  }

  return (
    <BottomSheet
      visible={isOpen}
      scrollable={!hasWheels}
      title={t(title)}
      subtitle={hasWheels && !isRoomy ? undefined : t(hint)}
      onClose={close}
      secondary={{
        visible: isDateRangeOpen,
        title: t('schedule.dateRangeHeading'),
        subtitle: t('schedule.dateRangeHint'),
        // Closes the date range only; the sheet with the repeat choices stays open beneath it.
        onClose: () => setIsDateRangeOpen(false),
        content: (
          <>
            <ScheduleDateRangeEditor
              today={today}
              startDate={range.startDate}
              endDate={range.endDate}
              onChange={(startDate, endDate) =>
                onChange({ repeatRule: { kind: 'date-range', startDate, endDate } })
              }
            />
            <PrimaryButton label={t('common.done')} onPress={() => setIsDateRangeOpen(false)} />
          </>
        ),
      }}
    >
      {step === 'repeat' && (
        <>
          <ScheduleRepeatEditor
            value={repeatRule}
            onChange={(rule) => onChange({ repeatRule: rule })}
            onOpenDateRange={() => setIsDateRangeOpen(true)}
            holidayCalendarAvailable={false}
            today={today}
          />
          <PrimaryButton label={t('common.done')} onPress={close} />
        </>
      )}
      {step === 'active-time' && (
        <ActiveTimeRangeEditor
          value={draft.activeTimeRange}
          onChange={(activeTimeRange) => onChange({ activeTimeRange })}
          onDone={close}
        />
      )}
      {(['trigger', 'action'] as const).map(
        (end) =>
          step.startsWith(end) && (
            <EndSteps
              key={end}
              end={end}
              isFunction={step === `${end}-function`}
              value={draft[end]}
              onChange={(value) => onChange({ [end]: value })}
              options={options}
              onStep={onStep}
              onDone={close}
              onSetUpChannels={() => {
                // Closing comes first so that the sheet is not still open when the user returns
                // from the channel settings.
                close()
                onSetUpChannels()
              }}
            />
          ),
      )}
    </BottomSheet>
  )
}

type EndStepsProps = {
  end: EndName
  /** The device is chosen: now for what it does. */
  isFunction: boolean
  value: LinkageEnd
  onChange: (value: LinkageEnd) => void
  options: readonly LinkageDeviceOption[]
  onStep: (step: LinkageStep) => void
  onDone: () => void
  onSetUpChannels: () => void
}

function EndSteps(props: EndStepsProps) {
  const { end, isFunction, value, onChange, options, onStep, onDone, onSetUpChannels } = props
  const t = useTx()
  const option = options.find(({ id }) => id === value.deviceId)
  // The device list also stands in for the function step when the chosen device is not found,
  // since there would be no functions to show. It offers only devices that have a function at this
  // end, so scenes appear for the action but not for the trigger.
  if (!isFunction || !option) {
    return (
      <LinkageDevicePicker
        options={options.filter((candidate) => functionsOf(candidate, end).length > 0)}
        selectedId={value.deviceId}
        onSelect={(chosen) => {
          // Device and function go out in one change, so the function of the previous device can't
          // stay behind with the new one. Choosing a gate as the trigger sets "打开" at once, and
          // this end is complete even if the sheet is closed now.
          onChange({ deviceId: chosen.id, function: functionsOf(chosen, end)[0] ?? '' })
          onStep(`${end}-function`)
        }}
        onSetUpChannels={onSetUpChannels}
      />
    )
  }
  return (
    <LinkageFunctionPicker
      option={option}
      values={functionsOf(option, end)}
      selected={value.function}
      label={t(end === 'trigger' ? 'automation.triggerFn' : 'automation.actionFn')}
      onSelect={(chosen) => {
        onChange({ ...value, function: chosen })
        onDone()
      }}
      onChooseOther={() => onStep(`${end}-device`)}
    />
  )
}

/**
 * The Record type makes the compiler ask for texts whenever a step is added.
 */
const stepTexts: Record<LinkageStep, { title: MessageKey; hint: MessageKey }> = {
  'trigger-device': { title: 'automation.pickTriggerDevice', hint: 'automation.pickDeviceThenFn' },
  'trigger-function': { title: 'automation.pickTriggerFn', hint: 'automation.pickTriggerChange' },
  repeat: { title: 'automation.effectiveDate', hint: 'automation.effectiveDateHint' },
  'active-time': { title: 'automation.activeTime', hint: 'automation.activeTimeHint' },
  'action-device': { title: 'automation.pickActionDevice', hint: 'automation.pickDeviceThenFn' },
  'action-function': { title: 'automation.pickActionFn', hint: 'automation.pickActionFnHint' },
}
