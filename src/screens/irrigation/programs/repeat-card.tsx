/*
 * Lets the user choose on which days a program runs. The card holds no copy of the parameters: it
 * shows what it is given and reports each change through `onChange`, and the new values come back
 * as props. Its own state is just which wheel sheet is open. Weekdays are toggled in place, while
 * the mode, the interval and the parity are picked from a sheet.
 */
import { CalendarDotsIcon } from 'phosphor-react-native/src/icons/CalendarDots'
import { RepeatIcon } from 'phosphor-react-native/src/icons/Repeat'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import {
  isWeekdayMask,
  MAX_INTERVAL_DAYS,
  type TidroProgramParameters,
  toggleWeekday,
} from '../../../irrigation'
import { darkColors, GlassCard, Row, Text, WeekdayRow } from '../../../ui'
import { TidroWheelSheet, wheelNumbers } from '../kit'
import { weekdayNames } from './program-texts'

type RepeatCardProps = {
  parameters: TidroProgramParameters
  readOnly: boolean
  /**
   * Takes just the fields that change. The boolean it returns is handed on to the wheel sheet when
   * a choice is confirmed there.
   */
  onChange: (changes: Partial<TidroProgramParameters>) => boolean
}

/**
 * Names the sheets, and serves as the key into `sheets` below, so each value needs an entry there.
 */
type Parameter = 'repeat' | 'interval' | 'oddEven'

/** On which days the program runs. Each way of repeating keeps its own days. */
export function RepeatCard({ parameters, readOnly, onChange }: RepeatCardProps) {
  const t = useTx()
  const [openSheet, setOpenSheet] = useState<Parameter | null>(null)
  const { repeatMode, intervalDays, evenOdd } = parameters
  // The order counts: mode 1 is at index 0, so reading subtracts 1 and picking adds it back.
  const modes = [
    t('tidro.editor.repeatWeekly'),
    t('tidro.editor.repeatInterval'),
    t('tidro.editor.repeatOddEven'),
  ]
  const parities = [t('tidro.editor.evenDays'), t('tidro.editor.oddDays')]
  // For a reader the row gets no press handler at all, so no sheet can open.
  const opener = (parameter: Parameter) => (readOnly ? undefined : () => setOpenSheet(parameter))

  const sheets = {
    repeat: {
      title: t('tidro.editor.repeatMode'),
      values: modes,
      selectedIndex: repeatMode - 1,
      // Index 0 gives mode 1, 1 gives 2, and 2 gives 3. Spelled out because `index + 1` would be a
      // plain number, which the type of the field doesn't accept. Only the mode is sent, so the
      // days chosen for another mode stay.
      change: (index: number) => onChange({ repeatMode: index === 0 ? 1 : index === 1 ? 2 : 3 }),
    },
    interval: {
      title: t('tidro.editor.intervalDays'),
      values: wheelNumbers(MAX_INTERVAL_DAYS + 1),
      selectedIndex: intervalDays,
      // No shift here, unlike the other two sheets: 0 is a valid interval, so the wheel position
      // is the value itself, and the wheel needs one entry more than the largest interval.
      change: (index: number) => onChange({ intervalDays: index }),
    },
    oddEven: {
      title: t('tidro.editor.evenOdd'),
      values: parities,
      selectedIndex: evenOdd - 1,
      // Even is 1 and odd is 2, in the order of `parities`.
      change: (index: number) => onChange({ evenOdd: index === 0 ? 1 : 2 }),
    },
  }
  // Null while no sheet is open. Since it is looked up on each render, an open sheet always gets
  // the current parameters.
  const sheet = openSheet && sheets[openSheet]

  return (
    <GlassCard flat>
      <Row
        icon={RepeatIcon}
        title={t('tidro.editor.repeatMode')}
        value={modes[repeatMode - 1] ?? modes[0]}
        onPress={opener('repeat')}
      />
      {repeatMode === 1 ? (
        <WeekdayEditor
          title={t('tidro.editor.runWeekdays')}
          value={parameters.weekdays}
          readOnly={readOnly}
          onChange={(weekdays) => onChange({ weekdays })}
        />
      ) : (
        <WeekdayEditor
          title={t('tidro.editor.skipDays')}
          value={parameters.skipDays}
          readOnly={readOnly}
          onChange={(skipDays) => onChange({ skipDays })}
        />
      )}
      {repeatMode !== 1 && <View style={styles.separator} />}
      {repeatMode === 2 && (
        <Row
          icon={CalendarDotsIcon}
          title={t('tidro.editor.intervalDays')}
          subtitle={t('tidro.editor.intervalHint', { count: intervalDays + 1 })}
          value={String(intervalDays)}
          onPress={opener('interval')}
        />
      )}
      {repeatMode === 3 && (
        <Row
          icon={CalendarDotsIcon}
          title={t('tidro.editor.evenOdd')}
          value={parities[evenOdd - 1] ?? parities[1]}
          onPress={opener('oddEven')}
        />
      )}
      {sheet && (
        <TidroWheelSheet
          key={openSheet}
          title={sheet.title}
          columns={[{ key: sheet.title, values: sheet.values, selectedIndex: sheet.selectedIndex }]}
          onClose={() => setOpenSheet(null)}
          onConfirm={([index = 0]) => sheet.change(index)}
        />
      )}
    </GlassCard>
  )
}

type WeekdayEditorProps = {
  title: string
  /** A mask of seven characters, Monday first. */
  value: string
  readOnly: boolean
  onChange: (mask: string) => void
}

/**
 * Serves both masks, the days to run and the days to skip; the title and the handler make the
 * difference.
 */
function WeekdayEditor({ title, value, readOnly, onChange }: WeekdayEditorProps) {
  // A malformed mask is shown as no day chosen. The next toggle starts from these seven zeros, so
  // what is reported then has the proper form again.
  const mask = isWeekdayMask(value) ? value : '0000000'
  return (
    <View role="group" aria-label={title} style={styles.days}>
      <Text kind="label" isStrong>
        {title}
      </Text>
      <WeekdayRow
        labels={weekdayNames()}
        isChosen={(day) => mask[day - 1] === '1'}
        onToggle={(day) => onChange(toggleWeekday(mask, day - 1))}
        disabled={readOnly}
      />
    </View>
  )
}

const styles = StyleSheet.create({
  days: { gap: 10, padding: 14, paddingTop: 10 },
  separator: { height: StyleSheet.hairlineWidth, backgroundColor: darkColors.lineStrong },
})
