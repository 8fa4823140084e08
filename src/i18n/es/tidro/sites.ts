/*
 * Spanish texts for the zones of an irrigation device: turning them on or off, hiding the disabled
 * ones and showing the next waterings. Where the device doesn't report its times, they are
 * described as based on what this phone sent.
 */
import type { Catalog } from '../../message-key'

/**
 * `hiddenBody` quotes the label in `showDisabled`, so both must keep the same wording.
 */
export const sites: Catalog['tidro']['sites'] = {
  configTitle: 'Configuración de zonas · {{count}}',
  showDisabled: 'Mostrar desactivadas',
  enableZone: 'Activar zona',
  disableZone: 'Desactivar zona',
  viewDetail: 'Ver detalles de la zona',
  viewDetailA11y: 'Ver detalles de {{name}}',
  actionsA11y: 'Acciones de {{name}}',
  disabled: 'Desactivada',
  noNextRun: 'Sin riegos previstos',
  noKnownRun: 'Este teléfono no conoce los próximos riegos',
  writtenHereTitle: 'Horas según lo enviado desde este teléfono',
  writtenHereBody:
    'Este dispositivo no las indica. Si otro teléfono sincronizó un programa o se cortó la corriente, vuelve a sincronizar el tuyo.',
  nextRun: 'Próximo: {{time}}',
  manual: 'Manual: {{duration}}',
  later: 'Después: {{times}}',
  hiddenTitle: 'Las zonas desactivadas están ocultas',
  hiddenBody: 'Activa “Mostrar desactivadas” para volver a usarlas.',
  offlineTitle: 'Dispositivo sin conexión',
  offlineBody: 'Puedes editar nombres y fotos. Para activar o desactivar zonas, conecta el dispositivo.',
}
