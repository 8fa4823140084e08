import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { StyleSheet, Text } from 'react-native'
import { useTx } from '../../../i18n'
import { darkColors, Pressable } from '../../../ui'

export const NewGroupButton = ({ disabled, onPress }: { disabled: boolean; onPress: () => void }) => {
  const t = useTx()
  return (
    <Pressable
      role="button"
      disabled={disabled}
      hitSlop={12}
      onPress={onPress}
      style={({ pressed }) => [styles.create, disabled && styles.disabled, pressed && styles.pressed]}
    >
      <PlusIcon size={16} color={darkColors.amberText} />
      <Text style={styles.createText}>{t('mcl.createGroup')}</Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  create: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  createText: { fontSize: 13, lineHeight: 20, color: darkColors.amberText },
  disabled: { opacity: 0.42 },
  pressed: { opacity: 0.72 },
})
