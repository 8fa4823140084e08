/*
 * Lists a program's start times and lets the user add, change or delete one. The program itself
 * belongs to the parent: each edit builds a new one from value and hands it to apply, and the new
 * times come back through value. One piece of state, edited, decides whether the time wheel is
 * shown and whether its result is added or replaces an existing start. Deleting goes another way,
 * through a dialog that asks first.
 */
import { XIcon } from 'phosphor-react-native/src/icons/X'
import { useState } from 'react'
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import {
  addProgramStart,
  formatClock,
  MAX_PROGRAM_STARTS,
  PROGRAM_PROBLEM_TEXTS,
  removeProgramStart,
  replaceProgramStart,
} from '../../../irrigation'
import { CardSection, darkColors, Pressable, showDialog, Text, useErrorFeedback } from '../../../ui'
import { MiniButton, TidroWheelSheet, wheelNumbers } from '../kit'
import { FormLine } from './form-line'
import type { ProgramFormProps } from './program-editor'

/** At which times of a run day the program begins. */
export function StartTimes({ value, readOnly, apply }: ProgramFormProps) {
  const t = useTx()
  const reportError = useErrorFeedback()
  /** Seconds after midnight, or "new"; null while nobody chooses a time. */
  const [edited, setEdited] = useState<number | 'new' | null>(null)
  // Each start is a count of seconds after midnight and also serves as the key of its line, so the
  // same time must not occur twice.
  const starts = value.startTimesSeconds

  // The removal is worked out before anything is asked. If it can't be done, the reason is
  // reported and no confirmation appears.
  function remove(start: number) {
    const result = removeProgramStart(value, start)
    // removeProgramStart answers with a string when it refuses, and that string is the key to its
    // text in PROGRAM_PROBLEM_TEXTS. Anything else is the changed program.
    if (typeof result === 'string') {
      const message = t(PROGRAM_PROBLEM_TEXTS[result])
      reportError(undefined, { title: t('tidro.editor.cannotEdit'), message })
      return
    }
    // Until the delete button is pressed, the shortened program exists only in result. Cancelling
    // needs no undoing, since apply hasn't been called.
    showDialog({
      title: t('tidro.picker.removeStart', { time: formatClock(start) }),
      message: t('tidro.editor.confirmDeletion'),
      buttons: [
        { text: t('common.cancel'), style: 'cancel' },
        { text: t('common.delete'), style: 'destructive', onPress: () => apply(result) },
      ],
    })
  }

  // Turns the wheel positions into seconds after midnight: [6, 30] gives 6 * 3600 + 30 * 60 =
  // 23400. A missing column counts as 0.
  function confirm([hours = 0, minutes = 0]: number[]) {
    // The form may have become read-only while the wheel was open, so this is checked again here
    // and not just on the buttons. The check for null also narrows edited to a number or "new" for
    // the lines below.
    if (readOnly || edited === null) return false
    const start = hours * 3600 + minutes * 60
    // When replacing, edited is the old time and tells which start has to give way to the new one.
    apply(edited === 'new' ? addProgramStart(value, start) : replaceProgramStart(value, edited, start))
  }

  return (
    <CardSection
      title={t('tidro.editor.startTimes')}
      end={
        <MiniButton
          label={t('common.add')}
          aria-label={`${t('tidro.editor.startTimes')} · ${t('common.add')}`}
          active
          disabled={readOnly || starts.length >= MAX_PROGRAM_STARTS}
          onPress={() => setEdited('new')}
        />
      }
    >
      {starts.length === 0 && <Text style={styles.none}>{t('tidro.programs.noStartTimes')}</Text>}
      {starts.map((start, index) => (
        <FormLine key={start} isLast={index === starts.length - 1}>
          <Pressable
            role="button"
            aria-label={t('tidro.picker.editStart', { time: formatClock(start) })}
            disabled={readOnly}
            onPress={() => setEdited(start)}
            style={styles.time}
          >
            <Text kind="headline" style={styles.figures}>
              {formatClock(start)}
            </Text>
          </Pressable>
          <Pressable
            role="button"
            aria-label={t('tidro.picker.removeStart', { time: formatClock(start) })}
            disabled={readOnly}
            hitSlop={{ top: 10, bottom: 10, left: 8, right: 8 }}
            onPress={() => remove(start)}
            style={[styles.remove, readOnly && styles.disabled]}
          >
            <XIcon size={13} color={darkColors.mutedStrong} />
            <Text kind="label" isStrong>
              {t('common.delete')}
            </Text>
          </Pressable>
        </FormLine>
      ))}
      {edited !== null && (
        <TidroWheelSheet
          title={t('tidro.picker.startTime')}
          columns={startColumns(edited === 'new' ? 0 : edited, [
            t('tidro.picker.hour'),
            t('tidro.picker.minute'),
          ])}
          onClose={() => setEdited(null)}
          onConfirm={confirm}
        />
      )}
    </CardSection>
  )
}

/**
 * Splits a start into the two wheel positions, the reverse of confirm: 23400 gives hour 6, then
 * 23400 % 3600 = 1800 gives minute 30. A new start passes 0 and so opens at midnight. The
 * positions double as the values, which holds because the wheels are taken to count from 0. Odd
 * seconds are dropped, so confirming a start of 23410 unchanged yields 23400.
 */
const startColumns = (start: number, [hour, minute]: [string, string]) => [
  { key: 'hour', label: hour, values: wheelNumbers(24), selectedIndex: Math.floor(start / 3600) },
  {
    key: 'minute',
    label: minute,
    values: wheelNumbers(60),
    selectedIndex: Math.floor((start % 3600) / 60),
  },
]

const styles = StyleSheet.create({
  none: { padding: 14 },
  time: { flexGrow: 1, minHeight: 44, justifyContent: 'center' },
  figures: { fontVariant: ['tabular-nums'] },
  remove: { flexDirection: 'row', alignItems: 'center', gap: 6, minHeight: 32 },
  disabled: { opacity: 0.42 },
})
