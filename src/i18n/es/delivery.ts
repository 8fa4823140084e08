/*
 * Spanish wording for taking back a garden that was handed over, from the question and progress
 * text to the result.
 */
import type { Catalog } from '../message-key'

/**
 * The name asked for is the one the garden had at handover, so a later rename doesn't change what
 * must be typed. rolesOnly limits the promise: roles come back, while other edits stay.
 */
export const delivery: Catalog['delivery'] = {
  revoke: 'Recuperar el jardín',
  revokeTitle: '¿Recuperar el jardín?',
  revokeFailed: 'No se pudo recuperar el jardín',
  revoking: 'Recuperando…',
  confirmRevoke: 'Recuperar',
  revoked: 'El jardín vuelve a ser tuyo',
  typeName: 'Escribe el nombre que tenía el jardín al entregarlo',
  rolesOnly: 'Solo se restauran los roles. Los demás cambios se conservan.',
}
