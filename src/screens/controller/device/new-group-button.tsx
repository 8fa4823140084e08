/*
 * Draws the small text button for a new group, while its caller decides whether it appears and
 * where a press leads.
 */
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { darkColors, Pressable, Text } from '../../../ui'

/**
 * The touch area reaches 12 beyond each edge, since an icon of 16 beside one line of text is a low
 * target.
 */
export const NewGroupButton = ({ disabled, onPress }: { disabled: boolean; onPress: () => void }) => {
  const t = useTx()
  return (
    <Pressable
      role="button"
      disabled={disabled}
      hitSlop={12}
      onPress={onPress}
      style={[styles.create, disabled && styles.disabled]}
    >
      <PlusIcon size={16} color={darkColors.amberText} />
      <Text color="amberText">{t('mcl.createGroup')}</Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  create: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  disabled: { opacity: 0.42 },
})
