/*
 * Shows one action of a scene as a card: the target's icon and name, and whether it is switched on
 * or off. With `canWrite` the body becomes a button for editing, with a delete button next to it;
 * otherwise the same content is plain. The card changes nothing itself but calls the owner, who
 * holds the list of actions.
 */
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { StyleSheet, View } from 'react-native'
import type { CloudSceneAction } from '../../domain'
import { useTx } from '../../i18n'
import { useDevices } from '../../state/devices'
import {
  darkColors,
  GlassCard,
  GroupIcon,
  IconButton,
  Pressable,
  radii,
  StripDeviceIcon,
  Text,
} from '../../ui'
import { sceneTargetName } from './scene-targets'

type SceneActionCardProps = {
  action: CloudSceneAction
  /**
   * Decides whether the buttons exist at all, whereas `disabled` leaves them in place and merely
   * stops them.
   */
  canWrite: boolean
  disabled: boolean
  onEdit: () => void
  onRemove: () => void
}

/** A target and what becomes of it. */
export function SceneActionCard({ action, canWrite, disabled, onEdit, onRemove }: SceneActionCardProps) {
  const t = useTx()
  // The action refers to its target, so the name is looked up in the hub and follows a renaming.
  const name = useDevices((hub) => sceneTargetName(hub, action))
  const state = t(action.on ? 'scenes.open' : 'scenes.close')
  // Everything that isn't a light group gets the icon of a strip.
  const TargetIcon = action.targetKind === 'light-group' ? GroupIcon : StripDeviceIcon
  // Built once for both forms of the card, so that they can't drift apart.
  const content = (
    <>
      <TargetIcon size={22} />
      <View style={styles.texts}>
        <Text kind="name" maxFontSizeMultiplier={1.5} numberOfLines={1} style={styles.name}>
          {name}
        </Text>
        <Text
          kind="label"
          isStrong
          color={action.on ? 'amberText' : 'mutedStrong'}
          style={[styles.state, action.on && styles.on]}
        >
          {state}
        </Text>
      </View>
    </>
  )

  // The delete button stands beside the pressable body, not inside it, so a press on it doesn't
  // open the editor as well. Its label includes the name, which tells several cards apart for a
  // screen reader.
  return (
    <GlassCard flat style={styles.card}>
      {canWrite ? (
        <>
          <Pressable
            role="button"
            aria-label={`${name} · ${state}`}
            disabled={disabled}
            onPress={onEdit}
            style={styles.body}
          >
            {content}
            <CaretRightIcon size={18} color={darkColors.muted} />
          </Pressable>
          <IconButton
            icon={TrashIcon}
            variant="plain"
            size={20}
            aria-label={`${t('common.delete')} · ${name}`}
            disabled={disabled}
            onPress={onRemove}
          />
        </>
      ) : (
        <View style={styles.body}>{content}</View>
      )}
    </GlassCard>
  )
}

/**
 * The name claims 100 and the gap 11, so a state 60 wide needs 171 to stay on the same line; with
 * less it wraps below. The negative outline offset draws the focus ring inside the body, clear of
 * the card's edge.
 */
const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'center', paddingRight: 6 },
  body: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 11,
    minHeight: 59,
    paddingVertical: 9,
    paddingLeft: 14,
    paddingRight: 6,
    outlineOffset: -7,
  },
  // With large text the state goes below.
  texts: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 11, rowGap: 4 },
  name: { flexGrow: 1, flexBasis: 100 },
  state: {
    paddingHorizontal: 10,
    paddingVertical: 3,
    borderRadius: radii.sm,
    overflow: 'hidden',
    backgroundColor: darkColors.cardSecondary,
  },
  on: { backgroundColor: darkColors.amberSoft },
})
