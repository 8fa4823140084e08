// Every screen's route name, with the parameters that it is opened with.

import { type NavigatorScreenParams, type RouteProp, useNavigation } from '@react-navigation/native'
import type { NativeStackNavigationOptions, NativeStackNavigationProp } from '@react-navigation/native-stack'
import type { ComponentType } from 'react'
import type { ScheduleEndpointType, ScheduleTargetRef, ScheduleTargetSeed } from '../domain'

export type RootStackParamList = {
  // account
  Login: undefined
  Register: undefined
  AuthVerify: { purpose: 'register' | 'reset'; mode: 'email'; account: string }
  ForgotPassword: undefined
  ResetPassword: { account: string }
  LegalDocument: { document: 'privacyPolicy' | 'userAgreement' }
  Notifications: undefined
  AccountDetails: undefined
  InstallerProfile: undefined
  Settings: undefined

  Tabs: NavigatorScreenParams<TabParamList> | undefined

  // yard
  YardSwitch: { source?: 'management' } | undefined
  YardManagement: undefined
  YardProfile: undefined
  YardAreas: undefined
  YardAreaDetail: { area: string }
  YardMembers: undefined
  MemberDetail: { memberId: string }
  AddMember: undefined
  TransferYard: { account?: string } | undefined
  CreateYard: undefined

  // onboarding
  AddDevice: undefined
  ScanAddDevice: undefined
  DeviceManagement: undefined
  /** A channel is named by its number, as text. */
  DeviceArea: { kind: 'light' | 'channel' | 'local'; id: string }
  Controller: undefined
  ControllerSettings: undefined
  ChannelEditor: { channelId: number }

  // light
  LightDevice: LightParams
  LightColorControl: LightParams
  LightMusicControl: LightParams
  LightDoodleControl: LightParams
  LightDeviceSettings: LightParams
  LightLengthCalibration: LightParams
  LightFirmwareUpdate: LightParams
  LightMusicSettings: LightParams
  LightGroup: { groupId: string }
  LightGroupMembers: { groupId: string }
  /** Without a group it makes a new one. */
  GroupEditor: { groupId?: string } | undefined
  LightGroupEffectEditor: {
    groupId: string
    groupRevision: number
    effectId?: string
    kind?: 'recipe' | 'segment' | 'doodle'
  }

  // light-controls
  /** Without a kind it edits a recipe. */
  LightDiyEditor: { lightId: string; effectId?: string; kind?: 'recipe' | 'segment' | 'doodle' }
  LightSegmentEditor: LightParams

  // irrigation
  IrrigationDevice: DeviceParams & { tab?: 'control' | 'programs' }
  IrrigationSeasonSettings: DeviceParams
  IrrigationDeviceSettings: DeviceParams
  /** Sites count from 1. */
  IrrigationSiteDetail: { deviceId: string; siteNumber: number }
  IrrigationProgramEditor: { deviceId: string; slot: number }
  IrrigationProgramPreview: { deviceId: string; slot: number }
  IrrigationProgramBackups: DeviceParams

  // controller
  MultiChannelLightDevice: DeviceParams
  MultiChannelLightChannel: { deviceId: string; channelId: number }
  MultiChannelLightLamp: { deviceId: string; targetKind: 'group' | 'lamp'; targetId: string }
  MultiChannelLightSettings: DeviceParams
  /** Without a group it makes a new one, of `initialType` where that is offered. */
  MultiChannelLightGroupEditor: { deviceId: string; groupId?: string; initialType?: ScheduleEndpointType }

  // groups
  UnifiedGroupEditor: { kind?: 'strip' | 'controller'; groupId?: string } | undefined
  UnifiedGroup: { groupId: string }

  // scenes
  SceneEditor: { sceneId?: string } | undefined

  // schedules
  ScheduleEditor: {
    scheduleId?: string
    /** Where it was opened. */
    source: 'automation' | 'detail'
    kind?: 'fixed-time' | 'solar'
    target?: ScheduleTargetSeed
  }
  LinkageEditor: { linkageId?: string } | undefined
}

export type TabParamList = {
  Devices: undefined
  Scenes: { section?: 'groups' | 'scenes' } | undefined
  /** With a target, only its schedules are listed. */
  Automation: { target?: ScheduleTargetRef } | undefined
  Me: undefined
}

type LightParams = { lightId: string }
type DeviceParams = { deviceId: string }

export type RouteName = keyof RootStackParamList

export type AppNavigation = NativeStackNavigationProp<RootStackParamList>

/** The properties of a route's component. A screen of several routes takes `ScreenProps<'One' | 'Other'>`. */
export type ScreenProps<Name extends RouteName> = {
  navigation: AppNavigation
  route: Name extends RouteName ? RouteProp<RootStackParamList, Name> : never
}

/** The properties of a tab's component. It opens other tabs with `navigate('Tabs', { screen: 'Scenes' })`. */
export type TabScreenProps<Name extends keyof TabParamList> = {
  navigation: AppNavigation
  route: RouteProp<TabParamList, Name>
}

export const useAppNavigation = () => useNavigation<AppNavigation>()

/** Every route's screen and how it is presented. */
export type Routes = {
  [Name in RouteName]: { screen: ComponentType<ScreenProps<Name>>; options?: NativeStackNavigationOptions }
}

/** The routes that one area of the app has. */
export type AreaRoutes = Partial<Routes>

/** Not redrawn while covered. */
export const lightDeviceScreenOptions: NativeStackNavigationOptions = { freezeOnBlur: true }
