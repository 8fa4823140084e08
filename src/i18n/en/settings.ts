export const settings = {
  title: 'Settings',
  subtitle: 'Notifications, language, and privacy',
  notifications: 'Notifications',
  push: 'Push notifications',
  pushSubtitle: 'Device alerts and garden activity',
  general: 'General',
  language: 'Language',
  privacy: 'Privacy Policy',
  userAgreement: 'User Agreement',
  version: 'Version',
}
