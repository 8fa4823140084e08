/*
 * Spanish texts for editing one irrigation program, whose changes are saved by themselves as a
 * draft on the phone. Saving and syncing are separate: an incomplete draft can't be synced until
 * it has a start time and a zone.
 */
import type { Catalog } from '../../message-key'

export const editorScreen: Catalog['tidro']['editorScreen'] = {
  readFailed: 'No se pudo leer el borrador: {{error}}',
  saveFailedNotify: 'No se pudo guardar el borrador: {{error}}',
  title: 'Programa {{tag}}',
  subtitleEdit: 'Los cambios se guardan solos como borrador local',
  subtitleReadOnly: 'Solo lectura',
  loading: 'Leyendo el borrador del programa',
  missing: 'No se encontró el programa',
  draftIncompleteTitle: 'El borrador está incompleto',
  draftIncompleteBody: 'Añade una hora de inicio y una zona para poder sincronizar el programa.',
  saveFailedTitle: 'No se pudo guardar el borrador',
  saving: 'Guardando borrador…',
  autoSaved: 'Los cambios se guardan solos en este teléfono',
}
