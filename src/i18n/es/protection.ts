/*
 * Spanish texts for a garden that is protected after its handover, which blocks member changes and
 * another handover.
 */
import type { Catalog } from '../message-key'

/**
 * The 24 hours in `immediate` are fixed text, not a placeholder.
 */
export const protection: Catalog['protection'] = {
  active: 'Protegido',
  alertTitle: 'Protegido tras la entrega',
  cannotMembers: 'No puedes cambiar los miembros mientras el jardín esté protegido.',
  cannotDeliver: 'No puedes volver a entregar este jardín mientras esté protegido.',
  immediate: 'Se aplica al instante. Tienes 24 horas para deshacerlo.',
}
