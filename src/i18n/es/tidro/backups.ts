/*
 * Spanish texts for listing backups of irrigation programs and importing one. An import replaces
 * the local drafts A–D and writes nothing to the device, which the question before it says
 * outright.
 */
import type { Catalog } from '../../message-key'

/**
 * `emptyBody` quotes the button “Guardar copia”, whose label is `saveBackup` in the programs
 * texts, so the two have to change together.
 */
export const backups: Catalog['tidro']['backups'] = {
  readFailed: 'No se pudieron leer las copias: {{error}}',
  guestCannotImport: 'Los invitados no pueden importar copias',
  importTitle: '¿Importar la copia de seguridad?',
  importBody: '“{{name}}” sustituirá los borradores locales A–D. No se escribirá nada en el dispositivo.',
  confirmImport: 'Importar',
  imported: 'Copia importada como borradores locales',
  importFailed: 'No se pudo importar la copia: {{error}}',
  title: 'Copias de seguridad',
  subtitle: 'Mismo jardín y mismo modelo',
  loading: 'Leyendo las copias de programas',
  emptyTitle: 'No hay copias para importar',
  emptyBody:
    'Cuando toques “Guardar copia” en la pestaña Programas, las copias aparecerán aquí, la más reciente primero.',
  readOnlyBody: 'Los invitados pueden ver las copias, pero no reemplazar los borradores locales.',
  currentSlot: 'Programa actual: {{slot}}',
  slotUnspecified: 'Sin especificar',
  programCount_one: 'Programas: {{count}}',
  programCount: 'Programas: {{count}}',
  importing: 'Importando',
  import: 'Importar',
}
