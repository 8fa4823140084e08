import type { CSSProperties } from 'react'
import { View } from 'react-native'
import type { WebDocumentProps } from './web-document'

export type * from './web-document'

/** A browser doesn't say whether a foreign page was found, and shows its own page when it wasn't. */
export function WebDocument({ url, title, backgroundColor, style, onLoadEnd }: WebDocumentProps) {
  return (
    <View style={[{ flex: 1, backgroundColor }, style]}>
      {/* Keeps plain http links from opening in the frame. */}
      <meta httpEquiv="Content-Security-Policy" content="frame-src https:" />
      <iframe
        {...withoutCredentials}
        src={url}
        title={title}
        sandbox=""
        referrerPolicy="no-referrer"
        style={frame}
        onLoad={onLoadEnd}
      />
    </View>
  )
}

// Isolated pages, such as this one, take foreign pages only without their cookies. React doesn't know the attribute.
const withoutCredentials = { credentialless: '' }

const frame: CSSProperties = { width: '100%', height: '100%', border: 'none' }
