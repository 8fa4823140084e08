/*
 * Maps the route names of the yard area to their screens. Each dynamic import sits inside a
 * function handed to lazyScreen, so importing this table does not load the screen modules
 * themselves. The satisfies check holds the table to AreaRoutes while keeping its own exact type.
 */
import { lazyScreen } from '../lazy-screen'
import type { AreaRoutes } from '../navigation'

/**
 * YardSwitch is the one route with options: as a transparent modal with a transparent background,
 * it leaves the screen below it visible.
 */
export const yardRoutes = {
  YardSwitch: {
    screen: lazyScreen(async () => (await import('./yard-switch-screen')).YardSwitchScreen),
    options: {
      presentation: 'transparentModal',
      animation: 'none',
      contentStyle: { backgroundColor: 'transparent' },
    },
  },
  YardManagement: {
    screen: lazyScreen(async () => (await import('./yard-management-screen')).YardManagementScreen),
  },
  YardProfile: { screen: lazyScreen(async () => (await import('./yard-profile-screen')).YardProfileScreen) },
  YardAreas: { screen: lazyScreen(async () => (await import('./yard-areas-screen')).YardAreasScreen) },
  YardAreaDetail: {
    screen: lazyScreen(async () => (await import('./yard-area-detail-screen')).YardAreaDetailScreen),
  },
  YardMembers: { screen: lazyScreen(async () => (await import('./yard-members-screen')).YardMembersScreen) },
  MemberDetail: {
    screen: lazyScreen(async () => (await import('./member-detail-screen')).MemberDetailScreen),
  },
  AddMember: { screen: lazyScreen(async () => (await import('./add-member-screen')).AddMemberScreen) },
  TransferYard: {
    screen: lazyScreen(async () => (await import('./transfer-yard-screen')).TransferYardScreen),
  },
  CreateYard: { screen: lazyScreen(async () => (await import('./create-yard-screen')).CreateYardScreen) },
} satisfies AreaRoutes
