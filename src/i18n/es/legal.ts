/*
 * Spanish titles for the privacy policy and terms of use, with the loading, failure and
 * no-documents texts.
 */
import type { Catalog } from '../message-key'

export const legal: Catalog['legal'] = {
  privacyPolicyTitle: 'Política de privacidad',
  userAgreementTitle: 'Condiciones de uso',
  loading: 'Cargando el documento…',
  openFailedTitle: 'No se pudo abrir el documento',
  openFailedBody: 'Hubo un problema al abrirlo. Inténtalo de nuevo.',
  noDocuments: 'Esta versión no incluye documentos legales',
}
