import { openURL } from 'expo-linking'
import { type StyleProp, View, type ViewStyle } from 'react-native'
import { WebView } from 'react-native-webview'

export type WebDocumentProps = {
  /** An https address. */
  url: string
  /** Names the page for those who hear the screen. */
  title: string
  backgroundColor: string
  style?: StyleProp<ViewStyle>
  onLoadStart?(): void
  onLoadEnd?(): void
  /** The page can't be reached, or its host answers with a failure. */
  onFailed?(): void
}

/**
 * Shows one page without scripts, storage or cookies. Links to https pages load in it, mail and telephone links go to the
 * system, all others do nothing. A new `key` loads it from scratch.
 */
export function WebDocument({
  url,
  title,
  backgroundColor,
  style,
  onLoadStart,
  onLoadEnd,
  onFailed,
}: WebDocumentProps) {
  const background = { backgroundColor }
  return (
    <WebView
      source={{ uri: url }}
      accessibilityLabel={title}
      style={[background, style]}
      // What isn't listed here would go to the system's browser, so `mayLoad` decides about everything.
      originWhitelist={everything}
      onShouldStartLoadWithRequest={mayLoad}
      javaScriptEnabled={false}
      domStorageEnabled={false}
      thirdPartyCookiesEnabled={false}
      sharedCookiesEnabled={false}
      setSupportMultipleWindows={false}
      allowsBackForwardNavigationGestures
      pullToRefreshEnabled
      renderError={() => <View style={[{ flex: 1 }, background]} />}
      onLoadStart={onLoadStart}
      onLoadEnd={onLoadEnd}
      onError={onFailed}
      onHttpError={({ nativeEvent }) => {
        if (nativeEvent.statusCode >= 400) onFailed?.()
      }}
    />
  )
}

const everything = ['*']

function mayLoad({ url }: { url: string }): boolean {
  if (/^(mailto|tel):/i.test(url)) openURL(url).catch(() => {})
  return /^https:\/\//i.test(url)
}
