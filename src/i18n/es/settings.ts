import type { Catalog } from '../message-key'

export const settings: Catalog['settings'] = {
  title: 'Ajustes',
  subtitle: 'Notificaciones, idioma y privacidad',
  notifications: 'Notificaciones',
  push: 'Notificaciones push',
  pushSubtitle: 'Alertas de dispositivos y actividad del jardín',
  general: 'General',
  language: 'Idioma',
  languageNotLoaded: 'Aún no se pudo cargar “{{language}}”. La app cambiará de idioma en cuanto llegue.',
  privacy: 'Política de privacidad',
  userAgreement: 'Condiciones de uso',
  version: 'Versión',
}
