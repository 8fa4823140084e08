/*
 * Shows the settings: a note about push messages, the language, two legal documents and the
 * version of the app. The language row opens a sheet with the languages on offer, and a choice
 * there goes through `speak`, which closes the sheet and asks for the change. The current language
 * comes back through `useAppLanguage`, so the screen keeps no copy of it. Its only own state is
 * whether the sheet is open.
 */
import { BellIcon } from 'phosphor-react-native/src/icons/Bell'
import { FileTextIcon } from 'phosphor-react-native/src/icons/FileText'
import { InfoIcon } from 'phosphor-react-native/src/icons/Info'
import { ShieldCheckIcon } from 'phosphor-react-native/src/icons/ShieldCheck'
import { TranslateIcon } from 'phosphor-react-native/src/icons/Translate'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { APP_LANGUAGES, type AppLanguage, setAppLanguage, useAppLanguage, useTx } from '../../i18n'
import { buildConfig } from '../../platform/build-config'
import { useToast } from '../../state/toast'
import { BottomSheet, CardSection, ChoiceRow, Row, Screen, ScreenHeader } from '../../ui'
import type { ScreenProps } from '../navigation'

export function SettingsScreen({ navigation }: ScreenProps<'Settings'>) {
  const t = useTx()
  const language = useAppLanguage()
  const notify = useToast((toasts) => toasts.notify)
  const [isChoosing, setIsChoosing] = useState(false)

  // Closing doesn't wait for the language, which may have to be loaded first. If that fails, the
  // sheet stays closed and a toast tells of it.
  function speak(chosen: AppLanguage) {
    setIsChoosing(false)
    setAppLanguage(chosen).catch((failure: Error) => {
      // Only a language that couldn't be loaded is told to the user; any other failure ends here.
      if (failure.message !== 'language_not_loaded') return
      // The message names the language that was asked for, not the one in use.
      notify(t('settings.languageNotLoaded', { language: t(`language.${chosen}Name`) }), {
        variant: 'warning',
      })
    })
  }

  // Names of languages are looked up by a key built from their code: a code of `en` would give
  // `language.enName`, so each entry of `APP_LANGUAGES` needs such a message. The chosen mark in
  // the sheet follows `language` and not the tap, so it moves only once the change has taken
  // effect. The rows for push messages and the version have no `onPress`, as they only inform.
  return (
    <>
      <ScreenHeader
        title={t('settings.title')}
        subtitle={t('settings.subtitle')}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        <CardSection title={t('settings.notifications')}>
          <Row icon={BellIcon} title={t('settings.push')} subtitle={t('settings.noPushYet')} />
        </CardSection>
        <CardSection title={t('settings.general')}>
          <Row
            icon={TranslateIcon}
            title={t('settings.language')}
            value={t(`language.${language}Name`)}
            onPress={() => setIsChoosing(true)}
          />
          <Row
            icon={ShieldCheckIcon}
            title={t('settings.privacy')}
            onPress={() => navigation.navigate('LegalDocument', { document: 'privacyPolicy' })}
          />
          <Row
            icon={FileTextIcon}
            title={t('settings.userAgreement')}
            onPress={() => navigation.navigate('LegalDocument', { document: 'userAgreement' })}
          />
          <Row icon={InfoIcon} title={t('settings.version')} value={buildConfig.version} />
        </CardSection>
      </Screen>
      <BottomSheet visible={isChoosing} title={t('settings.language')} onClose={() => setIsChoosing(false)}>
        <View role="radiogroup" aria-label={t('settings.language')} style={styles.choices}>
          {APP_LANGUAGES.map((each) => (
            <ChoiceRow
              key={each}
              title={t(`language.${each}Name`)}
              isChosen={each === language}
              onPress={() => speak(each)}
            />
          ))}
        </View>
      </BottomSheet>
    </>
  )
}

/**
 * `content` spaces the sections of the page, `choices` the rows in the sheet.
 */
const styles = StyleSheet.create({ content: { gap: 24, paddingTop: 12 }, choices: { gap: 8 } })
