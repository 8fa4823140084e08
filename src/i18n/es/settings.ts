/*
 * Spanish texts of the settings page.
 */
import type { Catalog } from '../message-key'

/**
 * `languageNotLoaded` fits `setAppLanguage`, which stores the choice, fails when the texts can't
 * be loaded, and still switches once they arrive.
 */
export const settings: Catalog['settings'] = {
  title: 'Ajustes',
  subtitle: 'Notificaciones, idioma y privacidad',
  notifications: 'Notificaciones',
  push: 'Notificaciones push',
  noPushYet: 'Todavía no hay',
  general: 'General',
  language: 'Idioma',
  languageNotLoaded: '“{{language}}” aún no se ha cargado. La app cambiará de idioma en cuanto esté listo.',
  privacy: 'Política de privacidad',
  userAgreement: 'Condiciones de uso',
  version: 'Versión',
}
