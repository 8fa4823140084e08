/*
 * Shows one brand image lit, unlit and with each of three shades, and below it a whole tab page
 * with a footer inside a box of fixed height. The shade that blends into a card sits on a flat
 * card, the others straight on the section. Pulling the page down raises a count that its subtitle
 * prints.
 */
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import brandIcon from '../../src/assets/brand-icon.png'
import { useTx } from '../../src/i18n'
import {
  Footer,
  GlassCard,
  IconButton,
  Picture,
  PrimaryButton,
  PullToRefresh,
  Section,
  TabPage,
  Text,
} from '../../src/ui'

export function Pictures() {
  const t = useTx()
  // The count is the only trace of a pull, because refreshing stays false and nothing is loaded:
  // after two pulls the subtitle ends in 2.
  const [refreshCount, setRefreshCount] = useState(0)
  return (
    <>
      <Section title="Picture">
        <View style={styles.row}>
          <Picture source={brandIcon} label={t('common.brandLogo')} style={styles.picture} />
          <Picture source={brandIcon} isLit={false} style={styles.picture} />
          <Picture source={brandIcon} shade="line" style={styles.picture} />
          <Picture source={brandIcon} shade="intoGround" style={styles.picture} />
        </View>
        <GlassCard flat>
          <Picture source={brandIcon} shade="intoCard" style={styles.picture} />
        </GlassCard>
      </Section>
      <Section title="TabPage">
        <View style={styles.phone}>
          <TabPage
            title={t('tabs.automation')}
            subtitle={`${t('home.myYard')} ${refreshCount}`}
            refreshControl={
              <PullToRefresh refreshing={false} onRefresh={() => setRefreshCount(refreshCount + 1)} />
            }
            right={<IconButton icon={PlusIcon} variant="plain" diameter={44} aria-label={t('common.add')} />}
          >
            <Text>{t('home.emptyBody')}</Text>
          </TabPage>
          <Footer>
            <PrimaryButton label={t('common.save')} style={styles.grow} />
            <PrimaryButton label={t('common.cancel')} kind="secondary" style={styles.grow} />
          </Footer>
        </View>
      </Section>
    </>
  )
}

/**
 * The fixed height bounds the tab page, which would otherwise have no screen to fill inside a
 * scrolling room. The negative margins make the box 36 wider than the content around it, 18 on
 * each side.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: 8 },
  picture: { width: 80, height: 96 },
  phone: { height: 320, marginHorizontal: -18 },
  grow: { flex: 1 },
})
