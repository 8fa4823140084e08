/*
 * Draws a card with an avatar, a name and one address from the profile in the account store,
 * together with a badge and a detail that the caller may add. The content is built once and then
 * put into either a button or a plain view, depending on whether the caller gives `onPress`.
 */
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { UserIcon } from 'phosphor-react-native/src/icons/User'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { Badge, darkColors, GlassCard, Pressable, Text, withFacts } from '../../ui'

type ProfileCardProps = { badge?: string; detail?: string; onPress?: () => void }

/** Whose account this is. */
export function ProfileCard({ badge, detail, onPress }: ProfileCardProps) {
  const t = useTx()
  const profile = useCorvane((account) => account.profile)
  // With `||` an empty name gives way to the general word, just as a missing profile does.
  const name = profile?.displayName || t('yards.yardUsers')
  // The first one that isn't empty wins: an empty e-mail and a phone number show the phone number,
  // and neither of them shows the dash.
  const address = profile?.email || profile?.phone || '—'
  const content = (
    <>
      <View style={styles.avatar}>
        <UserIcon size={26} color={darkColors.amberText} />
      </View>
      <View style={styles.texts}>
        <View style={styles.title}>
          <Text kind="section" style={styles.name}>
            {name}
          </Text>
          {badge ? <Badge label={badge} /> : null}
        </View>
        <Text>{address}</Text>
        {detail ? <Text kind="detail">{detail}</Text> : null}
      </View>
    </>
  )

  // As a button the card is read out by its `aria-label` instead of the texts inside, so whatever
  // the content shows has to be in that label too. The caret comes only with the button.
  return (
    <GlassCard flat>
      {onPress ? (
        <Pressable
          role="button"
          aria-label={withFacts(t('yards.accountDetails'), name, badge, address, detail)}
          onPress={onPress}
          style={styles.card}
        >
          {content}
          <CaretRightIcon size={18} color={darkColors.muted} />
        </Pressable>
      ) : (
        <View style={styles.card}>{content}</View>
      )}
    </GlassCard>
  )
}

/**
 * The radius of 28 is half of 56, which makes the avatar a circle. `flexShrink` with `minWidth: 0`
 * lets a long name give way instead of pushing past the edge, and the negative `outlineOffset`
 * draws the outline inside the card.
 */
const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'center', gap: 14, padding: 14, outlineOffset: -7 },
  avatar: {
    width: 56,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 28,
    backgroundColor: darkColors.amberSoft,
  },
  texts: { flex: 1, gap: 2 },
  title: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8 },
  name: { flexShrink: 1, minWidth: 0 },
})
