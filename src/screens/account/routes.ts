/*
 * Ties the route names of the account area to their screens, and gives the screen of one tab
 * separately. Except for the login screen, which is imported directly, each screen is wrapped in
 * `lazyScreen` with a function that imports its module.
 */
import { lazyScreen } from '../lazy-screen'
import type { AreaRoutes } from '../navigation'
import { LoginScreen } from './login-screen'

/**
 * The import stands inside a function, so it begins only when that is called. It gives the whole
 * module, from which the named component is picked.
 */
export const meTab = lazyScreen(async () => (await import('./me-home-screen')).MeHomeScreen)

/**
 * `satisfies` checks the map against `AreaRoutes` and still keeps its exact keys and types for
 * those who use it.
 */
export const accountRoutes = {
  Login: {
    // Most people's first picture: it comes with the app.
    screen: LoginScreen,
    options: { animation: 'none', gestureEnabled: false },
  },
  Register: { screen: lazyScreen(async () => (await import('./register-screen')).RegisterScreen) },
  AuthVerify: { screen: lazyScreen(async () => (await import('./auth-verify-screen')).AuthVerifyScreen) },
  ForgotPassword: {
    screen: lazyScreen(async () => (await import('./forgot-password-screen')).ForgotPasswordScreen),
  },
  ResetPassword: {
    screen: lazyScreen(async () => (await import('./reset-password-screen')).ResetPasswordScreen),
  },
  LegalDocument: {
    screen: lazyScreen(async () => (await import('./legal-document-screen')).LegalDocumentScreen),
  },
  Notifications: {
    screen: lazyScreen(async () => (await import('./notifications-screen')).NotificationsScreen),
  },
  AccountDetails: {
    screen: lazyScreen(async () => (await import('./account-details-screen')).AccountDetailsScreen),
  },
  InstallerProfile: {
    screen: lazyScreen(async () => (await import('./installer-profile-screen')).InstallerProfileScreen),
  },
  Settings: { screen: lazyScreen(async () => (await import('./settings-screen')).SettingsScreen) },
} satisfies AreaRoutes
