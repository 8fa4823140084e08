/*
 * Shows the kinds of text with the same words, so that only the style differs, and then the screen
 * header in several combinations of alignment, subtitle, back button and action on the right.
 */
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../src/i18n'
import { IconButton, ScreenHeader, Section, Text } from '../../src/ui'

/**
 * `as const` keeps the literal types, so each entry is checked against the kinds that `Text`
 * accepts instead of widening to `string`.
 */
const textKinds = ['headline', 'title', 'section', 'name', 'body', 'label', 'detail', 'badge'] as const

export function Headers() {
  const t = useTx()
  const add = <IconButton icon={PlusIcon} variant="plain" aria-label={t('common.add')} />
  // Does nothing when pressed. The headers that leave `onBack` out show the layout without it.
  const goBack = () => {}

  return (
    <>
      <Section title="Text">
        {textKinds.map((kind) => (
          <Text key={kind} kind={kind}>
            {t('home.myYard')}
          </Text>
        ))}
      </Section>
      <Section title="ScreenHeader">
        <View style={styles.frame}>
          <ScreenHeader title={t('home.myYard')} onBack={goBack} right={add} />
          <ScreenHeader title={t('home.addToYard')} subtitle={t('home.addToYardSubtitle')} onBack={goBack} />
          <ScreenHeader
            title={t('home.manageGroupsScenes')}
            subtitle={t('home.manageGroupsScenesHint')}
            right={add}
          />
          <ScreenHeader title={t('home.chooseFavorites')} onBack={goBack} right={add} />
          <ScreenHeader align="leading" title={t('home.myYard')} onBack={goBack} right={add} />
          <ScreenHeader
            align="leading"
            title={t('home.manageGroupsScenes')}
            subtitle={t('home.oneTapScene')}
          />
        </View>
      </Section>
    </>
  )
}

/**
 * The negative margin lets the headers reach 18 further out on both sides than the section's other
 * content.
 */
const styles = StyleSheet.create({ frame: { gap: 14, marginHorizontal: -18 } })
