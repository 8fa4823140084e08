/*
 * Spanish texts for watering by hand, for one zone or a selection, with the time that remains.
 */
import type { Catalog } from '../../message-key'

/**
 * `open` and `close` are states here, "Abierta" and "Cerrada"; the matching actions are `openZone`
 * and `closeZone`. Swapping them would make a button read like a status.
 */
export const control: Catalog['tidro']['control'] = {
  manualTitle: 'Riego manual · Zonas: {{count}}',
  selectAll: 'Seleccionar todo',
  noZonesTitle: 'No hay zonas que controlar',
  noZonesBody: 'Vuelve a activar zonas en la pestaña Zonas.',
  openSelected: 'Regar selección',
  closeSelected: 'Detener el riego',
  selectSite: 'Seleccionar {{name}}',
  commandBusy: 'Comando en curso',
  masterFollow: 'Válvula maestra · sigue a las zonas de riego',
  irrigating: 'Regando · quedan {{remaining}}',
  zoneClosed: 'Zona {{n}} · cerrada',
  open: 'Abierta',
  close: 'Cerrada',
  remainingTotal: 'Quedan {{remaining}} de {{total}}',
  manualDuration: 'Duración manual',
  manualDurationA11y: 'Duración manual de {{name}}',
  openName: 'Regar {{name}}',
  closeName: 'Dejar de regar {{name}}',
  openZone: 'Abrir zona',
  closeZone: 'Cerrar zona',
}
