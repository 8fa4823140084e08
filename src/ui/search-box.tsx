/*
 * Wraps the shared text field as a search input whose text the parent holds: each edit goes out
 * through the change callback and comes back as the value. A clear button stands at the field's
 * end while there is text that may be edited.
 */
import { MagnifyingGlassIcon } from 'phosphor-react-native/src/icons/MagnifyingGlass'
import { XIcon } from 'phosphor-react-native/src/icons/X'
import { StyleSheet } from 'react-native'
import { useTx } from '../i18n'
import { IconButton } from './buttons'
import { Field } from './field'
import { darkColors } from './theme'

type SearchBoxProps = {
  placeholder: string
  value: string
  /**
   * False also takes away the clear button, even when there is text.
   */
  editable?: boolean
  /** What screen readers say of the button that empties it. */
  clearLabel?: string
  /**
   * Gets the empty string when the clear button is pressed, just as when the user deletes the last
   * letter.
   */
  onChange: (text: string) => void
}

/** Above a list on the bare page. */
export function SearchBox(props: SearchBoxProps) {
  const { placeholder, value, editable = true, clearLabel, onChange } = props
  const t = useTx()
  return (
    <Field
      hidesLabel
      label={placeholder}
      placeholder={placeholder}
      placeholderTextColor={darkColors.mutedStrong}
      icon={MagnifyingGlassIcon}
      value={value}
      editable={editable}
      onChangeText={onChange}
      autoCapitalize="none"
      autoCorrect={false}
      returnKeyType="search"
      style={styles.box}
      end={
        value && editable ? (
          <IconButton
            icon={XIcon}
            size={18}
            diameter={44}
            variant="plain"
            aria-label={clearLabel ?? t('common.clear')}
            onPress={() => onChange('')}
          />
        ) : null
      }
    />
  )
}

const styles = StyleSheet.create({ box: { backgroundColor: darkColors.cardPrimary } })
