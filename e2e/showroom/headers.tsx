import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../src/i18n'
import { IconButton, ScreenHeader, Section } from '../../src/ui'

export function Headers() {
  const t = useTx()
  const add = <IconButton icon={PlusIcon} variant="plain" aria-label={t('common.add')} />
  const goBack = () => {}

  return (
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
        <ScreenHeader align="leading" title={t('home.manageGroupsScenes')} subtitle={t('home.oneTapScene')} />
      </View>
    </Section>
  )
}

const styles = StyleSheet.create({ frame: { gap: 14, marginHorizontal: -18 } })
