/*
 * Holds the conditions for removing a device and the inputs with which the owner meets them.
 * RemovalChecks keeps no state: it shows the proof it is given and hands a changed copy back to
 * its parent, which can pass that to mayRemove.
 */
import { type DeviceRemovalPreview, deviceRemovalBlockers } from '../../../domain'
import { useTx } from '../../../i18n'
import { Field, GlassCard, SwitchRow } from '../../../ui'
import { isTypedName } from '../../typed-name'

/** What the owner has to give before a device is removed. */
export type RemovalProof = { typedName: string; isDisconnected: boolean }

/**
 * Needs three things at once: no blockers in the preview, the typed name matching the preview's
 * name, and the switch turned on. A matching name doesn't outweigh a single blocker.
 */
export const mayRemove = (preview: DeviceRemovalPreview, { typedName, isDisconnected }: RemovalProof) =>
  deviceRemovalBlockers(preview).length === 0 && isTypedName(typedName, preview.name) && isDisconnected

type RemovalChecksProps = {
  name: string
  proof: RemovalProof
  isLocked: boolean
  onChange: (proof: RemovalProof) => void
}

export function RemovalChecks({ name, proof, isLocked, onChange }: RemovalChecksProps) {
  const t = useTx()
  return (
    <>
      <Field
        label={t('deviceRemoval.typeName', { name })}
        value={proof.typedName}
        onChangeText={(typedName) => onChange({ ...proof, typedName })}
        autoCapitalize="none"
        autoCorrect={false}
        editable={!isLocked}
      />
      <GlassCard flat>
        <SwitchRow
          title={t('deviceRemoval.isDisconnected')}
          value={proof.isDisconnected}
          disabled={isLocked}
          onChange={(isDisconnected) => onChange({ ...proof, isDisconnected })}
        />
      </GlassCard>
    </>
  )
}
