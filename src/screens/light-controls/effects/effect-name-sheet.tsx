import { useState } from 'react'
import { useTx } from '../../../i18n'
import { BottomSheet, Field, PrimaryButton } from '../../../ui'

type EffectNameSheetProps = {
  visible: boolean
  name: string
  /** It gets another name; else its first one, and is saved with it. */
  isSaved: boolean
  onClose: () => void
  onDone: (name: string) => void
}

const maxLength = 32

export const EffectNameSheet = ({ visible, isSaved, onClose, ...content }: EffectNameSheetProps) => {
  const t = useTx()
  return (
    <BottomSheet
      visible={visible}
      scrollable
      title={t(isSaved ? 'light.diy.editName' : 'light.diy.saveTitle')}
      onClose={onClose}
    >
      <NameField isSaved={isSaved} {...content} />
    </BottomSheet>
  )
}

/** Mounted with the sheet, so that every opening starts from the effect's name. */
function NameField({ name, isSaved, onDone }: Pick<EffectNameSheetProps, 'name' | 'isSaved' | 'onDone'>) {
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
        label={t(isSaved ? 'common.done' : 'light.diy.saveProgram')}
        disabled={!isUsable}
        onPress={finish}
      />
    </>
  )
}
