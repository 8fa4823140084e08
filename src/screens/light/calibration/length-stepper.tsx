/*
 * Lets the user set a length in cut units, by typing or in single steps. The parent owns the
 * length and also calls useTypedLength, whose result it passes in. The hook keeps the typed text
 * beside the length, so the field can show something invalid while the last valid length stands.
 * New lengths leave through onChange.
 */
import { MinusIcon } from 'phosphor-react-native/src/icons/Minus'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { useState } from 'react'
import { Keyboard, StyleSheet, TextInput, View } from 'react-native'
import { useTx } from '../../../i18n'
import { darkColors, IconButton, radii, Text } from '../../../ui'
import type { LengthConfiguration } from './light-length-calibration'
import { parseStripCutUnits } from './strip-length'

/** What the field says, which may be no length at all. It counts until the length is changed by other means. */
export function useTypedLength(draftCutUnits: number, configuration: LengthConfiguration | null) {
  // The text together with the draft it belongs to; null when nothing typed counts.
  const [typed, setTyped] = useState<{ text: string; cutUnits: number } | null>(null)
  // Typed text holds only as long as its length equals the draft. After "012" the field keeps
  // saying "012" at a draft of 12; once a refresh makes the draft 20, it says "20", with no effect
  // needed to reset it.
  const text = typed?.cutUnits === draftCutUnits ? typed.text : String(draftCutUnits)
  return {
    text,
    isValid: configuration !== null && parseStripCutUnits(text, configuration) !== null,
    /** Gives the length that it now says, if it says one. */
    type(newText: string): number | null {
      // All but digits is dropped before parsing, so "-3" becomes "3" and "2.5" becomes "25".
      const digits = newText.replace(/\D/g, '')
      const cutUnits = configuration && parseStripCutUnits(digits, configuration)
      // Text that is no length is tied to the present draft and so stays visible: at a draft of
      // 10, an emptied field stays empty and invalid. A valid length is stored before the draft
      // follows, so the caller has to pass it on, or the text is dropped.
      setTyped({ text: digits, cutUnits: cutUnits ?? draftCutUnits })
      return cutUnits
    },
    forget: () => setTyped(null),
  }
}

type LengthStepperProps = {
  typed: ReturnType<typeof useTypedLength>
  cutUnits: number
  maxCutUnits: number
  disabled: boolean
  onChange: (cutUnits: number) => void
}

export function LengthStepper(props: LengthStepperProps) {
  const { typed, cutUnits, maxCutUnits, disabled, onChange } = props
  const t = useTx()

  function step(delta: number) {
    Keyboard.dismiss()
    // Otherwise a refused text could come back: emptied at 10, stepped to 11 and back to 10, the
    // field would be empty again.
    typed.forget()
    // Starts from the last valid length, not from a refused text. The buttons are disabled at 1
    // and at maxCutUnits, which keeps the sum in range.
    onChange(cutUnits + delta)
  }

  return (
    <View style={styles.labelled}>
      <View style={styles.stepper}>
        <IconButton
          icon={MinusIcon}
          variant="amber"
          diameter={48}
          aria-label={t('light.calibration.shorten')}
          disabled={disabled || cutUnits <= 1}
          style={(disabled || cutUnits <= 1) && styles.disabled}
          onPress={() => step(-1)}
        />
        <TextInput
          aria-label={t('light.calibration.cutUnitInput')}
          aria-invalid={!typed.isValid}
          value={typed.text}
          editable={!disabled}
          inputMode="numeric"
          maxLength={5}
          selectTextOnFocus
          selectionColor={darkColors.amber}
          onChangeText={(text) => {
            // Each keystroke that makes a length is passed on at once, so typing 12 sets 1 and
            // then 12. Null leaves the draft alone.
            const typedUnits = typed.type(text)
            if (typedUnits !== null) onChange(typedUnits)
          }}
          style={[styles.input, !typed.isValid && styles.refused]}
        />
        <IconButton
          icon={PlusIcon}
          variant="amber"
          diameter={48}
          aria-label={t('light.calibration.lengthen')}
          disabled={disabled || cutUnits >= maxCutUnits}
          style={(disabled || cutUnits >= maxCutUnits) && styles.disabled}
          onPress={() => step(1)}
        />
      </View>
      <Text kind="label" aria-hidden style={styles.centered}>
        {t('light.calibration.cutUnitInput')}
      </Text>
    </View>
  )
}

const styles = StyleSheet.create({
  labelled: { gap: 6 },
  stepper: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 14 },
  disabled: { opacity: 0.42 },
  input: {
    flexShrink: 1,
    width: 150,
    minWidth: 0,
    minHeight: 56,
    paddingVertical: 6,
    paddingHorizontal: 10,
    borderWidth: 1,
    borderColor: 'transparent',
    borderRadius: radii.md,
    fontSize: 28,
    fontWeight: '600',
    fontVariant: ['tabular-nums'],
    textAlign: 'center',
    color: darkColors.text,
    backgroundColor: darkColors.input,
  },
  refused: { borderColor: darkColors.danger },
  centered: { textAlign: 'center' },
})
