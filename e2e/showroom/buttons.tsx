/*
 * Shows the buttons of the app's interface in their variants, so that they can be looked at and
 * tried in a browser. One on/off state stands behind them all: presses flip it, and the first
 * power button and the labels of the power buttons show it. A press that gets through where it
 * should not is therefore visible in the labels. The other power buttons keep a fixed state, so
 * each look stays on show whatever is pressed.
 */
import { PlayIcon } from 'phosphor-react-native/src/icons/Play'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../src/i18n'
import { DevicePowerButton, IconButton, PowerPair, PrimaryButton, Section, SmallButton } from '../../src/ui'

export function Buttons() {
  const t = useTx()
  // Starts off, so the power buttons are first called by the text for turning on. The browser test
  // for disabled buttons relies on this.
  const [isOn, setIsOn] = useState(false)
  // Flips the value of the current render. Buttons that have nothing to do with power use it too,
  // which gives their presses a visible effect.
  const toggle = () => setIsOn(!isOn)
  // Names what a press will do, not how things are: while off, it is the text for turning on.
  const label = t(isOn ? 'power.turnOff' : 'power.turnOn')
  // Spread into each DevicePowerButton, so they share label and press and differ in state and
  // looks. A button fixed to "on" thus still carries the label for turning on while the shared
  // state is off.
  const power = { label, onPress: toggle }

  // Disabled, running and pending examples get a handler like the others. Without one, a test
  // could not tell a blocked press from one that has nothing to call. PowerPair reports the wanted
  // value itself, so it gets the setter and not the toggle.
  return (
    <>
      <Section title="PrimaryButton">
        <PrimaryButton label={t('home.createYard')} icon={PlusIcon} onPress={toggle} />
        <PrimaryButton label={t('home.chooseFavorites')} kind="secondary" icon={PlusIcon} onPress={toggle} />
        <PrimaryButton label={t('common.delete')} kind="danger" icon={TrashIcon} onPress={toggle} />
        <PrimaryButton label={t('home.chooseFavoritesHint')} onPress={toggle} />
        <PrimaryButton label={t('common.saving')} disabled onPress={toggle} />
        <PrimaryButton label={t('common.saving')} disabled kind="secondary" onPress={toggle} />
        <PrimaryButton label={t('common.saving')} isRunning icon={PlusIcon} onPress={toggle} />
      </Section>
      <Section title="SmallButton">
        <View style={styles.row}>
          <SmallButton label={t('common.execute')} icon={PlayIcon} onPress={toggle} />
          <SmallButton label={t('common.control')} onPress={toggle} />
          <SmallButton label={t('common.execute')} icon={PlayIcon} isRunning onPress={toggle} />
          <SmallButton label={t('common.control')} disabled onPress={toggle} />
        </View>
      </Section>
      <Section title="PowerPair">
        <View style={styles.row}>
          <PowerPair name={t('home.strip')} onChange={setIsOn} />
          <PowerPair name={t('home.strip')} pending onChange={setIsOn} />
        </View>
      </Section>
      <Section title="IconButton">
        <View style={styles.row}>
          <IconButton icon={PlusIcon} aria-label={t('common.add')} onPress={toggle} />
          <IconButton icon={PlusIcon} aria-label={t('common.add')} variant="plain" onPress={toggle} />
          <IconButton icon={PlusIcon} aria-label={t('common.add')} variant="amber" onPress={toggle} />
          <IconButton
            icon={TrashIcon}
            aria-label={t('common.delete')}
            size={17}
            diameter={32}
            onPress={toggle}
          />
        </View>
      </Section>
      <Section title="DevicePowerButton">
        <View style={styles.row}>
          <DevicePowerButton state={isOn ? 'on' : 'off'} {...power} />
          <DevicePowerButton state="on" {...power} />
          <DevicePowerButton state="mixed" {...power} />
          <DevicePowerButton state="unknown" {...power} />
          <DevicePowerButton state="on" pending {...power} />
          <DevicePowerButton state="off" disabled {...power} />
        </View>
        <View style={styles.row}>
          <DevicePowerButton state="off" circular {...power} />
          <DevicePowerButton state="on" circular {...power} />
          <DevicePowerButton state="off" circular elevated {...power} />
          <DevicePowerButton state="on" circular elevated scale={1.4} iconScale={1.2} {...power} />
        </View>
      </Section>
    </>
  )
}

/**
 * Wrapping lets a narrow phone show the whole row, as buttons that do not fit move to the next
 * line.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12, paddingVertical: 8 },
})
