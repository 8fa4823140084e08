/*
 * Draws the two lists used to fill one end of a linkage: first the devices, then the functions of
 * the chosen device. Both are plain radio lists without state; they mark what the caller says is
 * selected and report a press. The device list turns into a message with a way to the channel
 * settings when it has nothing to offer, and the function list has a button to go back to the
 * devices.
 */
import { DropIcon } from 'phosphor-react-native/src/icons/Drop'
import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { LightningIcon } from 'phosphor-react-native/src/icons/Lightning'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { ChoiceRow, GlassCard, Message, PrimaryButton, Row } from '../../../ui'
import { Label } from '../form/labels'
import { functionLabel, type LinkageDeviceOption } from './linkage-options'

const icons = { light: LightbulbIcon, channel: DropIcon, scene: LightningIcon }

type LinkageDevicePickerProps = {
  options: readonly LinkageDeviceOption[]
  selectedId: string | null
  onSelect: (option: LinkageDeviceOption) => void
  /** Offered while there is nothing to choose. */
  onSetUpChannels: () => void
}

export function LinkageDevicePicker(props: LinkageDevicePickerProps) {
  const { options, selectedId, onSelect, onSetUpChannels } = props
  const t = useTx()
  // The caller may have filtered the options, so this also shows when a yard has devices but none
  // that suit this end.
  if (options.length === 0) {
    return (
      <Message icon={LightbulbIcon} title={t('automation.noDevicesYet')} body={t('automation.onlyChannels')}>
        <PrimaryButton label={t('management.channelSettings')} onPress={onSetUpChannels} />
      </Message>
    )
  }
  // No row is marked when the selected id is null or belongs to a device that is not in the list.
  return (
    <View role="radiogroup" style={styles.rows}>
      {options.map((option) => (
        <ChoiceRow
          key={option.id}
          icon={icons[option.kind]}
          title={option.name}
          subtitle={option.detail}
          isChosen={option.id === selectedId}
          onPress={() => onSelect(option)}
        />
      ))}
    </View>
  )
}

type LinkageFunctionPickerProps = {
  option: LinkageDeviceOption
  /**
   * The stored Chinese words. Only the row titles are translated, so both the comparison with the
   * selected value and what onSelect receives stay in stored form.
   */
  values: readonly string[]
  selected: string
  label: string
  onSelect: (value: string) => void
  onChooseOther: () => void
}

export function LinkageFunctionPicker(props: LinkageFunctionPickerProps) {
  const { option, values, selected, label, onSelect, onChooseOther } = props
  const t = useTx()
  return (
    <>
      <GlassCard flat>
        <Row icon={icons[option.kind]} title={option.name} subtitle={option.detail} />
      </GlassCard>
      <Label>{label}</Label>
      <View role="radiogroup" aria-label={label} style={styles.rows}>
        {values.map((value) => (
          <ChoiceRow
            key={value}
            title={functionLabel(value)}
            isChosen={value === selected}
            onPress={() => onSelect(value)}
          />
        ))}
      </View>
      <PrimaryButton kind="secondary" label={t('automation.rechoose')} onPress={onChooseOther} />
    </>
  )
}

const styles = StyleSheet.create({ rows: { gap: 8 } })
