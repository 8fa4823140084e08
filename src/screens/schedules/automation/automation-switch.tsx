import { StyleSheet, View } from 'react-native'
import { useMayControl } from '../../../state/garden'
import { GardenSwitch } from '../../../ui'

type AutomationSwitchProps = { name: string; isOn: boolean; onChange: (isOn: boolean) => void }

/** Guests see it dimmed. Their touch falls to the card beneath, which tells them why. */
export function AutomationSwitch({ name, isOn, onChange }: AutomationSwitchProps) {
  const mayControl = useMayControl()
  return (
    <View style={!mayControl && styles.untouchable}>
      <GardenSwitch value={isOn} aria-label={name} disabled={!mayControl} onValueChange={onChange} />
    </View>
  )
}

const styles = StyleSheet.create({ untouchable: { pointerEvents: 'none' } })
