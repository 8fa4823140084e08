/**
 * English titles and states for the legal documents: loading, failure to open, and a version that
 * has none.
 */
export const legal = {
  privacyPolicyTitle: 'Privacy Policy',
  userAgreementTitle: 'User Agreement',
  loading: 'Loading document…',
  openFailedTitle: "Couldn't open the document",
  openFailedBody: 'Something went wrong while opening it. Please try again.',
  noDocuments: 'This version has no legal documents',
}
