/*
 * Builds the address of a legal document from its kind, the language and the host.
 */
import { buildConfig } from '../../platform/build-config'
import type { RootStackParamList } from '../navigation'

export type LegalDocument = RootStackParamList['LegalDocument']['document']

const names: Record<LegalDocument, string> = {
  privacyPolicy: 'privacy-policy',
  userAgreement: 'user-agreement',
}

/** The documents are written in Chinese and English. */
export function legalDocumentUrl(
  document: LegalDocument,
  language: string | undefined,
  host = buildConfig.documentHost,
): string {
  // "zh_TW" becomes "zh-tw" and " ZH " becomes "zh", so the check below needs one spelling only. A
  // missing language becomes an empty code and gets English.
  const code = (language ?? '').trim().toLowerCase().replaceAll('_', '-')
  const variant = code === 'zh' || code.startsWith('zh-') ? 'zh-CN' : 'en'
  return `https://${host}/rudidev/${names[document]}-${variant}.html`
}
