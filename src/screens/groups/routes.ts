/*
 * Maps two route names to screens that load on demand, chosen by a build flag when the module is
 * evaluated. With the flag off, both names open the same substitute screen, so navigating to
 * either still works.
 */
import { SHOW_UNIFIED_GROUPS } from '../../platform/build-flags'
import { lazyScreen } from '../lazy-screen'
import type { AreaRoutes } from '../navigation'

const others = {
  screen: lazyScreen(async () => (await import('./other-group-editors')).OtherGroupEditorsScreen),
}

export const groupsRoutes = {
  UnifiedGroupEditor: SHOW_UNIFIED_GROUPS
    ? {
        screen: lazyScreen(
          async () => (await import('./unified-group-editor-screen')).UnifiedGroupEditorScreen,
        ),
      }
    : others,
  UnifiedGroup: SHOW_UNIFIED_GROUPS
    ? { screen: lazyScreen(async () => (await import('./unified-group-screen')).UnifiedGroupScreen) }
    : others,
} satisfies AreaRoutes
