/*
 * Shows the saved effects with a button for a new one above them. Both rest on the same hook's
 * result for this group and revision: the list plays through it, and the button asks it which kind
 * can be made. Editing is handed to the caller, with an effect's id from the list or a kind from
 * the button.
 */
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { PrimaryButton } from '../../../ui'
import { type StripEffectKind, StripEffectLibrary } from '../../light-controls'
import { useBluetoothGroupEffects } from './use-bluetooth-group-effects'

export type GroupStripLibraryProps = {
  groupId: string
  revision: number
  /** Without an effect's id a new one is made, of that kind. */
  onEdit?: (effectId?: string, kind?: StripEffectKind) => void
}

/**
 * The order matters: a new effect gets the first of these kinds that can be created.
 */
const kinds: readonly StripEffectKind[] = ['recipe', 'segment', 'doodle']

/** The garden's saved effects, to play on all strips of a group. */
export function GroupStripLibrary({ groupId, revision, onEdit }: GroupStripLibraryProps) {
  const t = useTx()
  const { application, context } = useBluetoothGroupEffects(groupId, revision)
  // Undefined when no kind can be created, or when the hook offers no canCreate; the button is
  // disabled then.
  const newKind = kinds.find((kind) => application.canCreate?.(kind))

  return (
    <View style={styles.library}>
      <PrimaryButton
        kind="secondary"
        icon={PlusIcon}
        label={t('light.diy.newProgram')}
        disabled={!newKind || !onEdit}
        onPress={() => onEdit?.(undefined, newKind)}
      />
      <StripEffectLibrary
        cloud={context}
        application={application}
        targetKey={`group:${groupId}`}
        deviceTools={false}
        onEdit={(effectId) => onEdit?.(effectId)}
      />
    </View>
  )
}

const styles = StyleSheet.create({ library: { gap: 12 } })
