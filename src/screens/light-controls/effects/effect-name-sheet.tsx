import { useState } from 'react'
import { useTx } from '../../../i18n'
import { BottomSheet, Field, PrimaryButton } from '../../../ui'

type EffectNameSheetProps = {
  visible: boolean
  name: string
  /** It gets another name; else its first one, and is saved with it. */
  isNamed: boolean
  onClose: () => void
  onDone: (name: string) => void
}

const maxLength = 32

export const EffectNameSheet = ({ visible, isNamed, onClose, ...content }: EffectNameSheetProps) => {
  const t = useTx()
  // The sheet stays as it is on its way out.
  const [wasNamed, setWasNamed] = useState(isNamed)
  if (visible && wasNamed !== isNamed) setWasNamed(isNamed)

  return (
    <BottomSheet
      visible={visible}
      scrollable
      title={t(wasNamed ? 'light.diy.editName' : 'light.diy.saveTitle')}
      onClose={onClose}
    >
      <NameField isNamed={wasNamed} {...content} />
    </BottomSheet>
  )
}

/** Mounted with the sheet, so that every opening starts from the effect's name. */
function NameField({ name, isNamed, onDone }: Pick<EffectNameSheetProps, 'name' | 'isNamed' | 'onDone'>) {
  const t = useTx()
  const [draft, setDraft] = useState(name)
  const trimmed = draft.trim()
  const isUsable = trimmed !== '' && trimmed.length <= maxLength
  const finish = () => isUsable && onDone(trimmed)

  return (
    <>
      <Field
        label={t('light.diy.nameA11y')}
        value={draft}
        onChangeText={setDraft}
        maxLength={maxLength}
        autoFocus
        selectTextOnFocus
        returnKeyType="done"
        onSubmitEditing={finish}
      />
      <PrimaryButton
        label={t(isNamed ? 'common.done' : 'light.diy.saveProgram')}
        whyNot={!isUsable && t('common.stillMissing', { what: t('light.diy.nameA11y') })}
        onPress={finish}
      />
    </>
  )
}
