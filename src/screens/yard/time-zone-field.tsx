/*
 * Lets somebody pick a time zone from a bottom sheet. The value belongs to the caller: a choice
 * goes out through onChange and comes back as value, while the field itself only remembers whether
 * the sheet is open. The options are built on each render from the common zones, the phone's zone
 * and the saved one.
 */
import { CaretDownIcon } from 'phosphor-react-native/src/icons/CaretDown'
import { GlobeIcon } from 'phosphor-react-native/src/icons/Globe'
import { useState } from 'react'
import { Keyboard, StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { BottomSheet, ChoiceRow, darkColors, Pressable, radii, Text, withFacts } from '../../ui'
import { type TimeZoneOption, yardTimezoneOptions } from './time-zones'

type TimeZoneFieldProps = {
  value: string
  phoneZone: string
  /** The garden's own: whoever has chosen another one may go back to it. */
  savedZone?: string
  /** What the field says of the phone's own zone. */
  phoneNote: string
  /** Below the sheet's title. */
  hint: string
  /**
   * Disables the button and takes away its caret; the zone can still be read.
   */
  isLocked?: boolean
  onChange: (zone: string) => void
}

export function TimeZoneField(props: TimeZoneFieldProps) {
  // Without a savedZone the current value takes its place, so a zone outside the common list still
  // gets an option of its own.
  const { value, phoneZone, savedZone = value, phoneNote, hint, isLocked = false, onChange } = props
  const t = useTx()
  const [isChoosing, setIsChoosing] = useState(false)
  const options = yardTimezoneOptions(t, phoneZone, savedZone)
  const chosen = options.find((option) => option.value === value)
  const label = chosen?.label ?? value
  // The phone's zone is described by the caller's note, another one by its option's region.
  const note = value === phoneZone ? phoneNote : chosen?.region
  // A common zone has a translated label, so its IANA name goes in front of the note, as in
  // 'Asia/Tokyo · ' and its region. Another zone is its own label, and the name would stand there
  // twice.
  const detail = label === value ? note : `${value} · ${note}`

  function choose(option: TimeZoneOption) {
    onChange(option.value)
    setIsChoosing(false)
  }
  // The second line of a choice. For a zone without a translated label the region already tells
  // whether it is the phone's or the saved one, so the phone suffix is only added to common zones.
  function describe({ value: zone, label, region }: TimeZoneOption) {
    if (label === zone) return region
    return `${region} · ${zone}${zone === phoneZone ? t('yards.phoneTimezone') : ''}`
  }
  function open() {
    // The form around this field may have the keyboard open, which would otherwise compete with
    // the sheet for room.
    Keyboard.dismiss()
    setIsChoosing(true)
  }

  return (
    <View style={styles.field}>
      <Text kind="label" isStrong aria-hidden>
        {t('yards.timezone')}
      </Text>
      <Pressable
        role="button"
        aria-label={withFacts(`${t('yards.timezone')} · ${label}`, detail)}
        disabled={isLocked}
        onPress={open}
        style={styles.box}
      >
        <GlobeIcon size={20} color={darkColors.muted} />
        <View style={styles.texts}>
          <Text kind="name" isStrong={false}>
            {label}
          </Text>
          <Text kind="detail">{detail}</Text>
        </View>
        {!isLocked && <CaretDownIcon size={18} color={darkColors.muted} />}
      </Pressable>
      <BottomSheet
        visible={isChoosing}
        title={t('yards.timezone')}
        subtitle={hint}
        scrollable
        contentStyle={styles.options}
        onClose={() => setIsChoosing(false)}
      >
        {options.map((option) => (
          <ChoiceRow
            key={option.value}
            icon={GlobeIcon}
            title={option.label}
            subtitle={describe(option)}
            isChosen={option.value === value}
            onPress={() => choose(option)}
          />
        ))}
      </BottomSheet>
    </View>
  )
}

const styles = StyleSheet.create({
  field: { gap: 8 },
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: 58,
    paddingVertical: 8,
    paddingHorizontal: 14,
    borderRadius: radii.md,
    backgroundColor: darkColors.input,
  },
  texts: { flex: 1 },
  options: { gap: 8 },
})
