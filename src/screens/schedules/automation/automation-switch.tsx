import { StyleSheet, View } from 'react-native'
import { useMayControl } from '../../../state/garden'
import { GardenSwitch } from '../../../ui'

type AutomationSwitchProps = {
  name: string
  isOn: boolean
  /** False for what is only kept: its switch promises nothing. */
  runs: boolean
  onChange: (isOn: boolean) => void
}

/** Guests see it dimmed. Their touch falls to the card beneath, which tells them why. */
export function AutomationSwitch({ name, isOn, runs, onChange }: AutomationSwitchProps) {
  const mayControl = useMayControl()
  return (
    <View style={!mayControl && styles.untouchable}>
      <GardenSwitch
        value={isOn}
        isIdle={!runs}
        aria-label={name}
        disabled={!mayControl}
        onValueChange={onChange}
      />
    </View>
  )
}

const styles = StyleSheet.create({ untouchable: { pointerEvents: 'none' } })
