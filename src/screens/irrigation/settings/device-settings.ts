// What the controller lets its user set: how each setting reads, and what its wheels offer. Only what the controller has
// reported or accepted is shown.

import { formatMonth, type MessageKey, tx } from '../../../i18n'
import {
  type DeviceSettingRow,
  formatEcSetting,
  formatSeasonValue,
  isDeviceSettingConfirmed,
  seasonValueFromPickerIndex,
  seasonValuePickerIndex,
  type TidroSettings,
  type TidroSettingsChanges,
  type TidroSettingsField,
  type TidroSettingsSnapshot,
} from '../../../irrigation'
import { type TidroWheelColumn, wheelNumbers } from '../kit/wheel-columns'

/**
 * Ties the reading and the writing of one row together. The places that change receives follow the
 * order of columns, and a string in return is a message to show, not something to write.
 */
export type DeviceSetting = {
  title: string
  /** What it does, for those who ask. */
  help?: string
  /**
   * Name each field that text and columns read, for only these are checked before a value counts
   * as reported.
   */
  fields: readonly TidroSettingsField[]
  text(settings: TidroSettings): string
  columns(settings: TidroSettings): TidroWheelColumn[]
  /** What to write for the places on the wheels, or what is wrong with them. */
  change(indices: readonly number[], settings: TidroSettings): TidroSettingsChanges | string
}

export const isReported = (
  settings: TidroSettingsSnapshot | null,
  { fields }: Pick<DeviceSetting, 'fields'>,
) => settings !== null && isDeviceSettingConfirmed(settings, fields)

/**
 * A snapshot can hold values that the controller hasn't confirmed, so having one isn't enough to
 * show its text.
 */
export const settingText = (settings: TidroSettingsSnapshot | null, setting: DeviceSetting): string =>
  settings && isReported(settings, setting) ? setting.text(settings) : tx('tidro.settings.notReported')

/** Those with wheels. The season adjustment has a page of its own. */
export function wheelSettings(): Partial<Record<DeviceSettingRow, DeviceSetting>> {
  // The titles are translated while these objects are made, so each call takes the texts as they
  // are at that moment.
  return {
    site1Mode: choice({
      title: 'tidro.settings.masterValve',
      help: 'tidro.settings.masterValveHint',
      field: 'site1Mode',
      options: [
        [2, 'tidro.picker.master'],
        [1, 'tidro.picker.normalValve'],
      ],
    }),
    rainSensor: choice({
      title: 'tidro.settings.rainSensor',
      help: 'tidro.settings.rainSensorHint',
      field: 'wiredRainSensorEnabled',
      options: onOrOff,
    }),
    soilThreshold: soilThreshold(),
    standby: choice({
      title: 'tidro.settings.standbyLimit',
      help: 'tidro.settings.standbyHint',
      field: 'standby',
      options: onOrOff,
    }),
    ecTiming: ecTiming(),
  }
}

/**
 * Also used by seasonValues to ask whether the mode has been reported.
 */
export const seasonMode = (): DeviceSetting =>
  choice({
    title: 'tidro.settings.seasonMode',
    field: 'seasonAdjustmentMode',
    options: [
      [0, 'tidro.settings.seasonAllYear'],
      [1, 'tidro.settings.seasonByMonth'],
    ],
  })

/** What goes with the mode; nothing while the mode isn't known. */
export function seasonValues(settings: TidroSettingsSnapshot | null): DeviceSetting[] {
  // Both a missing snapshot and an unconfirmed mode end here, as it would be unclear which rows
  // apply. Mode 1 then gives twelve rows, the other a single one for the year.
  if (!settings || !isReported(settings, seasonMode())) return []
  return settings.seasonAdjustmentMode === 1
    ? Array.from({ length: 12 }, (_, month) => ofMonth(month))
    : [ofYear()]
}

type ChoiceField = 'site1Mode' | 'wiredRainSensorEnabled' | 'standby' | 'seasonAdjustmentMode'

/**
 * The type parameter binds the options to the field's own type: standby takes only booleans, for
 * instance.
 */
type Choice<Field extends ChoiceField> = {
  title: MessageKey
  help?: MessageKey
  field: Field
  options: readonly (readonly [TidroSettings[Field], MessageKey])[]
}

const onOrOff = [
  [true, 'tidro.picker.on'],
  [false, 'tidro.picker.off'],
] as const

/**
 * Makes a row with one wheel from a list of values and labels. The wheel knows only places, so the
 * order of the options decides what is shown where, and the same order turns a place back into a
 * value.
 */
function choice<Field extends ChoiceField>({ title, help, field, options }: Choice<Field>): DeviceSetting {
  const labels = options.map(([, label]) => tx(label))
  // Gives -1 for a value that isn't among the options; the text is then empty.
  const indexOf = (settings: TidroSettings) => options.findIndex(([value]) => value === settings[field])
  return {
    title: tx(title),
    help: help && tx(help),
    fields: [field],
    text: (settings) => labels[indexOf(settings)] ?? '',
    columns: (settings) => [{ key: tx(title), values: labels, selectedIndex: indexOf(settings) }],
    // Writes the value at the chosen place, not the place itself: for site1Mode, place 0 writes 2
    // and place 1 writes 1.
    change: ([index = 0]) => ({ [field]: options[index]?.[0] }),
  }
}

/**
 * Off is stored as -1 and stands at place 0, so places run one ahead of percentages: 30% is at
 * place 31, and choosing that writes 30 again. 0% is a limit of its own at place 1, not another
 * way to say off.
 */
function soilThreshold(): DeviceSetting {
  const title = tx('tidro.settings.soilThreshold')
  const off = tx('tidro.picker.off')
  return {
    title,
    help: tx('tidro.picker.soilHint'),
    fields: ['soilSensorThreshold'],
    text: ({ soilSensorThreshold }) => (soilSensorThreshold >= 0 ? `${soilSensorThreshold}%` : off),
    columns: ({ soilSensorThreshold }) => [
      {
        key: title,
        values: [off, ...Array.from({ length: 100 }, (_, percent) => `${percent}%`)],
        selectedIndex: soilSensorThreshold + 1,
      },
    ],
    change: ([index = 0]) => ({ soilSensorThreshold: index - 1 }),
  }
}

/**
 * Holds for the open and the close time alike.
 */
const shortestEcSeconds = 5

function ecTiming(): DeviceSetting {
  // Splits one time over two wheels: 95 seconds stand at 1 and 35. The keys use the untranslated
  // label to tell the two pairs apart, and the spoken label names the time meant, since both
  // wheels for seconds look the same.
  const minutesAndSeconds = (seconds: number, label: MessageKey, spoken: MessageKey): TidroWheelColumn[] => [
    {
      key: `${label} minutes`,
      label: tx(label),
      spokenLabel: `${tx(spoken)} · ${tx('tidro.picker.minute')}`,
      values: wheelNumbers(60),
      selectedIndex: Math.floor(seconds / 60),
    },
    {
      key: `${label} seconds`,
      label: tx('tidro.picker.second'),
      spokenLabel: `${tx(spoken)} · ${tx('tidro.picker.second')}`,
      values: wheelNumbers(60),
      selectedIndex: seconds % 60,
    },
  ]
  return {
    title: tx('tidro.picker.ecTiming'),
    fields: ['ecOpenSeconds', 'ecCloseSeconds'],
    text: ({ ecOpenSeconds, ecCloseSeconds }) => formatEcSetting(ecOpenSeconds, ecCloseSeconds),
    // A time of 0 starts the wheels at five seconds, because change would refuse the 0. The text
    // above still gets the value as reported.
    columns: ({ ecOpenSeconds, ecCloseSeconds }) => [
      ...minutesAndSeconds(
        ecOpenSeconds || shortestEcSeconds,
        'tidro.picker.openMinute',
        'tidro.settings.ecOpen',
      ),
      ...minutesAndSeconds(
        ecCloseSeconds || shortestEcSeconds,
        'tidro.picker.closeMinute',
        'tidro.settings.ecClose',
      ),
    ],
    // Takes the four places in the order in which columns lays them out; swapping the pairs there
    // would swap the two times here.
    change([openMinutes = 0, openSeconds = 0, closeMinutes = 0, closeSeconds = 0]) {
      const ecOpenSeconds = openMinutes * 60 + openSeconds
      const ecCloseSeconds = closeMinutes * 60 + closeSeconds
      // The shorter time decides for both: 1:35 with 0:04 gives 95 and 4, so the message comes
      // back and neither is written.
      const isTooShort = Math.min(ecOpenSeconds, ecCloseSeconds) < shortestEcSeconds
      return isTooShort ? tx('tidro.picker.ecRange') : { ecOpenSeconds, ecCloseSeconds }
    },
  }
}

const ofYear = (): DeviceSetting => ({
  title: tx('tidro.settings.seasonAllPercent'),
  fields: ['seasonAdjustmentAll'],
  text: ({ seasonAdjustmentAll }) => formatSeasonValue(seasonAdjustmentAll),
  columns: ({ seasonAdjustmentAll }) => [seasonWheel(seasonAdjustmentAll)],
  change: ([index = 0]) => ({ seasonAdjustmentAll: seasonValueFromPickerIndex(index) }),
})

/** The controller takes all months at once, so the others go along as they are. */
const ofMonth = (month: number): DeviceSetting => ({
  title: tx('tidro.settings.monthN', { n: month + 1, name: formatMonth(month + 1) }),
  fields: ['seasonAdjustmentMonths'],
  text: ({ seasonAdjustmentMonths }) => formatSeasonValue(seasonAdjustmentMonths[month] ?? 0),
  columns: ({ seasonAdjustmentMonths }) => [seasonWheel(seasonAdjustmentMonths[month] ?? 0)],
  // Always gives twelve values. For March, month is 2 and only that entry takes the wheel's value;
  // an entry that is absent from the settings goes along as 0.
  change: ([index = 0], { seasonAdjustmentMonths }) => ({
    seasonAdjustmentMonths: Array.from({ length: 12 }, (_, other) =>
      other === month ? seasonValueFromPickerIndex(index) : (seasonAdjustmentMonths[other] ?? 0),
    ),
  }),
})

/**
 * The labels go through the same conversion as the change does, so what a place reads is what it
 * writes.
 */
const seasonWheel = (percent: number): TidroWheelColumn => ({
  key: tx('tidro.editor.seasonAdj'),
  values: Array.from({ length: 200 }, (_, index) => formatSeasonValue(seasonValueFromPickerIndex(index))),
  selectedIndex: seasonValuePickerIndex(percent),
})
