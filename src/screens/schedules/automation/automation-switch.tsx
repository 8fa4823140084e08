import { StyleSheet, View } from 'react-native'
import { useGarden } from '../../../state/garden'
import { GardenSwitch } from '../../../ui'

type AutomationSwitchProps = { name: string; isOn: boolean; onChange: (isOn: boolean) => void }

/** Guests see it dimmed. Their touch falls to the card beneath, which tells them why. */
export function AutomationSwitch({ name, isOn, onChange }: AutomationSwitchProps) {
  const canControl = useGarden((garden) => garden.canControl)
  return (
    <View style={!canControl && styles.untouchable}>
      <GardenSwitch value={isOn} aria-label={name} disabled={!canControl} onValueChange={onChange} />
    </View>
  )
}

const styles = StyleSheet.create({ untouchable: { pointerEvents: 'none' } })
