/*
 * Checks the addresses of both documents for a list of language codes. The host is passed in, so
 * the build's own setting plays no part.
 */
import { expect, test } from 'vitest'
import { legalDocumentUrl } from './legal-documents'

// "zhx" begins like Chinese but is another code, so it must end in English.
test.each([
  ['zh', 'zh-CN'],
  [' ZH ', 'zh-CN'],
  ['zh_TW', 'zh-CN'],
  ['zh-Hant', 'zh-CN'],
  ['zhx', 'en'],
  ['es', 'en'],
  ['', 'en'],
  [undefined, 'en'],
])('with the language %j the documents are in %s', (language, variant) => {
  expect(legalDocumentUrl('privacyPolicy', language, 'documents.example')).toBe(
    `https://documents.example/rudidev/privacy-policy-${variant}.html`,
  )
  expect(legalDocumentUrl('userAgreement', language, 'documents.example')).toBe(
    `https://documents.example/rudidev/user-agreement-${variant}.html`,
  )
})
