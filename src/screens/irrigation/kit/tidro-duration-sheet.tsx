/*
 * Lets a duration be chosen on three wheels and passes it on in seconds. The given seconds are
 * split into a place on each wheel, and `confirm` puts the places together again. That works
 * without a lookup because each wheel counts from 0 in steps of one, so a place is also its
 * number.
 */
import { useTx } from '../../../i18n'
import { formatDuration } from '../rules'
import { type ConfirmResult, TidroWheelSheet } from './tidro-wheel-sheet'
import { wheelNumbers } from './wheel-columns'

type TidroDurationSheetProps = {
  title: string
  seconds: number
  minimum?: number
  maximum?: number
  onClose: () => void
  onConfirm: (seconds: number) => ConfirmResult
}

/** Hours, minutes and seconds. What lies outside the bounds never reaches `onConfirm`. */
export function TidroDurationSheet(props: TidroDurationSheetProps) {
  // The default maximum of 35_999 gives the hour wheel 35_999 / 3600, rounded down, plus 1 = 10
  // values, 0 to 9, and 9:59:59 is just within it. With a maximum of 5_400 the hours are 0 and 1,
  // yet 1:59:00 can still be chosen; `confirm` turns it down.
  const { title, seconds, minimum = 1, maximum = 35_999, onClose, onConfirm } = props
  const t = useTx()

  // Places 1, 30 and 15 make 3600 + 1800 + 15 = 5415 seconds. Both bounds are allowed values. The
  // text returned for a duration outside them keeps the sheet open and is shown in it, while the
  // result of `onConfirm` is passed on for the sheet to await.
  function confirm([hours = 0, minutes = 0, rest = 0]: number[]) {
    const total = hours * 3600 + minutes * 60 + rest
    if (total >= minimum && total <= maximum) return onConfirm(total)
    return t('tidro.picker.durationRange', { min: formatDuration(minimum), max: formatDuration(maximum) })
  }

  return (
    <TidroWheelSheet
      title={title}
      columns={[
        {
          key: 'hour',
          label: t('tidro.picker.durationHour'),
          values: wheelNumbers(Math.floor(maximum / 3600) + 1),
          selectedIndex: Math.floor(seconds / 3600),
        },
        {
          key: 'minute',
          label: t('tidro.picker.minute'),
          values: wheelNumbers(60),
          selectedIndex: Math.floor((seconds % 3600) / 60),
        },
        {
          key: 'second',
          label: t('tidro.picker.second'),
          values: wheelNumbers(60),
          selectedIndex: seconds % 60,
        },
      ]}
      onClose={onClose}
      onConfirm={confirm}
    />
  )
}
