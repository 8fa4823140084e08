/*
 * Lets the user rename the controller in a bottom sheet. The form takes the current name and the
 * rename action from the device values, and keeps only what was typed. The sheet closes itself
 * once the rename has succeeded.
 */
import { useState } from 'react'
import { useTx } from '../../../i18n'
import { BottomSheet, Field, PrimaryButton } from '../../../ui'
import { useTidroDevice } from '../device'

type NameSheetProps = { visible: boolean; onClose: () => void }

export function NameSheet({ visible, onClose }: NameSheetProps) {
  const t = useTx()
  return (
    <BottomSheet
      visible={visible}
      title={t('tidro.settings.deviceName')}
      subtitle={t('tidro.settings.nameLocalOnly')}
      scrollable
      onClose={onClose}
    >
      <NameForm onSaved={onClose} />
    </BottomSheet>
  )
}

/**
 * While nothing was typed, the field follows the stored name, even if that changes.
 */
function NameForm({ onSaved }: { onSaved: () => void }) {
  const t = useTx()
  const displayName = useTidroDevice(({ device }) => device?.displayName ?? '')
  const canEdit = useTidroDevice((device) => device.canEdit)
  const busy = useTidroDevice((device) => device.busy)
  const onRename = useTidroDevice((device) => device.onRename)
  /** Null until somebody types: then it is the controller's own. */
  const [typedName, setTypedName] = useState<string | null>(null)
  // An emptied field is "" and not null, so it stays empty instead of jumping back to the stored
  // name. " Garden " is compared and saved as "Garden".
  const name = (typedName ?? displayName).trim()

  async function save() {
    // If the rename gives false, the sheet stays open with the typed name still in it.
    if (await onRename(name)) onSaved()
  }

  return (
    <>
      <Field
        label={t('tidro.settings.deviceName')}
        value={typedName ?? displayName}
        onChangeText={setTypedName}
        editable={canEdit}
        maxLength={40}
        autoFocus
      />
      <PrimaryButton
        label={t('tidro.settings.saveName')}
        isRunning={busy}
        disabled={!canEdit || name === displayName}
        whyNot={canEdit && name === '' && t('common.stillMissing', { what: t('tidro.settings.deviceName') })}
        onPress={save}
      />
    </>
  )
}
