/*
 * Draws the card at the top of a lamp's or a group's screen, with its name, what it belongs to and
 * the power buttons. Lamp and group arrive as the same kind of subject, and `group` decides
 * between them. A single lamp gets a line on whether it is online, a group in the cloud the status
 * of its lighting. Nothing is kept here: a press goes straight to `onPower`.
 */
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { endpointTypeLabel, isLit, type MultiChannelLightRouteSource } from '../../../state/lamps'
import { darkColors, GroupIcon, LightGroupHeroCard, LightingDeviceIcon, PowerPair, Text } from '../../../ui'
import { otherGroupOf } from '../group/group-draft'
import { ControllerGroupStatus } from '../updates'
import { hasLighting, type LampSubject } from './lamp-subject'

type LampHeroProps = {
  api: MultiChannelLightRouteSource
  subject: LampSubject
  disabled: boolean
  onPower: (on: boolean) => void
}

/** What the screen is about, and its switch. */
export function LampHero({ api, subject, disabled, onPower }: LampHeroProps) {
  const { group, members, appearance, title } = subject
  const t = useTx()
  // Without the controller nobody knows of its lamps.
  const { online = 'unknown' } = api.online === 'unknown' ? api : appearance
  // Decides on the hint in mock mode and, for a single strip, on the picture.
  const isStrip = appearance.type === 'light-strip'

  // May return null, which the filter then drops, so that no separator is left behind the type.
  function belonging() {
    if (group) return t('mcl.groupMembers', { count: members.length })
    const itsGroup = otherGroupOf(api.device, appearance.id)
    if (itsGroup) return t('mcl.inOtherGroup', { name: itsGroup.name })
    // That a lamp stands alone can only be said once the groups are known. Until then nothing is
    // said.
    return api.areGroupsKnown ? t('mcl.singleDevice') : null
  }

  // The card is lit as soon as one member is. The online line needs a state of the lamp's own, yet
  // shows `unknown` while that is the controller's: a lamp that says `online` gets the muted dot
  // then.
  return (
    <>
      {isStrip && api.mode === 'mock' && (
        <Text kind="detail" style={styles.shrinking}>
          {t('mcl.stripPreviewHint')}
        </Text>
      )}
      <LightGroupHeroCard
        title={title}
        meta={[endpointTypeLabel(appearance.type), belonging()].filter(Boolean).join(' · ')}
        isLit={members.some(isLit)}
        icon={group ? GroupIcon : LampIcon}
        image={
          isStrip && !group ? require('../../../assets/images/devices/sunset-strip-thumbnail.jpg') : undefined
        }
        action={<PowerPair name={title} disabled={disabled} onChange={onPower} />}
      >
        {!group && appearance.online && (
          <View style={styles.online}>
            <View style={[styles.dot, { backgroundColor: onlineColors[online] }]} />
            <Text kind="detail" style={styles.shrinking}>
              {t(`controllerCloud.online.${online}`)}
            </Text>
          </View>
        )}
        {group && api.mode === 'cloud' && hasLighting(appearance) && (
          <ControllerGroupStatus controllerId={api.device.id} groupId={group.id} />
        )}
      </LightGroupHeroCard>
    </>
  )
}

/**
 * Uses one icon for single lamps of whatever type; the card chooses size and colour.
 */
const LampIcon = (props: { size?: number; color?: string }) => <LightingDeviceIcon type="rgbtw" {...props} />

const onlineColors = { online: darkColors.success, offline: darkColors.danger, unknown: darkColors.muted }

const styles = StyleSheet.create({
  shrinking: { flexShrink: 1 },
  online: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  dot: { width: 6, height: 6, borderRadius: 3 },
})
