/**
 * English labels for the settings screen. `languageNotLoaded` promises that the app switches once
 * the chosen language arrives, so the choice has to be remembered while it loads.
 */
export const settings = {
  title: 'Settings',
  subtitle: 'Notifications, language, and privacy',
  notifications: 'Notifications',
  push: 'Push notifications',
  noPushYet: 'There are none yet',
  general: 'General',
  language: 'Language',
  languageNotLoaded: "Couldn't load “{{language}}” yet. The app will switch to it as soon as it arrives.",
  privacy: 'Privacy Policy',
  userAgreement: 'User Agreement',
  version: 'Version',
}
