/*
 * Shows a legal document from the web inside the app, in the variant that legalDocumentUrl picks
 * for the language. The web view's events move the page from loading to shown or failed, and a
 * retry starts again with a fresh view. Without a document host a message takes the place of the
 * page.
 */
import { FileXIcon } from 'phosphor-react-native/src/icons/FileX'
import { useState } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useAppLanguage, useTx } from '../../i18n'
import { buildConfig } from '../../platform/build-config'
import { WebDocument } from '../../platform/views/web-document'
import { darkColors, Message, Screen, ScreenHeader, Text } from '../../ui'
import { LoadFailure } from '../load-failure'
import type { ScreenProps } from '../navigation'
import { legalDocumentUrl } from './legal-documents'

/**
 * While loading, a spinner covers the web view; once shown, the cover goes; when failed, the web
 * view itself gives way to the retry message.
 */
type PageState = 'loading' | 'shown' | 'failed'

export function LegalDocumentScreen({ navigation, route }: ScreenProps<'LegalDocument'>) {
  const { document } = route.params
  const t = useTx()
  const insets = useSafeAreaInsets()
  const [state, setState] = useState<PageState>('loading')
  // Part of the web view's key. Going from 0 to 1 changes the key although the URL is the same, so
  // React mounts a new view, which loads the page again.
  const [attempt, setAttempt] = useState(0)
  const title = t(document === 'privacyPolicy' ? 'legal.privacyPolicyTitle' : 'legal.userAgreementTitle')
  const url = legalDocumentUrl(document, useAppLanguage())

  // In the failed state no web view is mounted whose events could change anything, so the state
  // has to be set back here to bring one in.
  function retry() {
    setState('loading')
    setAttempt(attempt + 1)
  }

  return (
    <View style={styles.page}>
      <ScreenHeader title={title} onBack={navigation.goBack} />
      {!buildConfig.documentHost ? (
        <Screen contentStyle={styles.failure}>
          <Message icon={FileXIcon} title={t('legal.noDocuments')} />
        </Screen>
      ) : state === 'failed' ? (
        <Screen contentStyle={styles.failure}>
          <LoadFailure
            title={t('legal.openFailedTitle')}
            body={t('legal.openFailedBody')}
            action="retry"
            onReload={retry}
          />
        </Screen>
      ) : (
        <View style={[styles.document, { marginBottom: insets.bottom }]}>
          <WebDocument
            key={`${url}:${attempt}`}
            url={url}
            title={title}
            // Without colours of its own a document is black on nothing.
            backgroundColor={darkColors.white}
            style={styles.document}
            onLoadStart={() => setState('loading')}
            // A page that failed ends loading too.
            onLoadEnd={() => setState((before) => (before === 'failed' ? before : 'shown'))}
            onFailed={() => setState('failed')}
          />
          {state === 'loading' && (
            <View role="status" style={styles.loading}>
              <ActivityIndicator aria-hidden size="large" color={darkColors.amberBright} />
              <Text>{t('legal.loading')}</Text>
            </View>
          )}
        </View>
      )}
    </View>
  )
}

/**
 * The loading layer lies over the web view and doesn't replace it, since the view must stay
 * mounted to load. Touches pass through the layer.
 */
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: darkColors.ink950 },
  failure: { paddingTop: 12 },
  document: { flex: 1 },
  loading: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 14,
    pointerEvents: 'none',
    backgroundColor: darkColors.ink950,
  },
})
