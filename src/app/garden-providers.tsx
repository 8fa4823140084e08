/*
 * Wraps its children in the garden's state providers, nested from one ordered list instead of by
 * hand. Build flags decide, when the module loads, whether three of them are in the list at all.
 */
import { type ComponentType, createElement, type ReactNode } from 'react'
import {
  SHOW_CONTROLLER_STRIP_PREVIEW,
  SHOW_SIMULATED_STRIP,
  SHOW_UNIFIED_GROUPS,
} from '../platform/build-flags'
import { AccountDeletionProvider } from '../state/account-deletion'
import { ControllerScheduleProvider } from '../state/controller-schedules'
import { ControllerProvider } from '../state/controllers'
import { DeviceProvider } from '../state/devices'
import { GroupExecutionProvider, SceneExecutionProvider } from '../state/executions'
import { GardenWorkspaceProvider } from '../state/garden'
import { MockLightStripProvider, MultiChannelLightProvider } from '../state/preview'
import { ScheduleProvider } from '../state/schedules'
import { UnifiedGroupsProvider } from '../state/unified-groups'

/**
 * Folding from the right wraps the children in the last provider first, so the list's first entry
 * ends up outermost: [A, B] gives A around B around the children. The list may stand below because
 * it is read only on rendering.
 */
export const GardenProviders = ({ children }: { children?: ReactNode }) =>
  providers.reduceRight((inner, Provider) => createElement(Provider, null, inner), children)

/** From the outermost to the innermost: each may use only those before it. */
const providers: ComponentType<{ children?: ReactNode }>[] = [
  GardenWorkspaceProvider,
  DeviceProvider,
  ...(SHOW_SIMULATED_STRIP ? [MockLightStripProvider] : []),
  ...(SHOW_CONTROLLER_STRIP_PREVIEW ? [MultiChannelLightProvider] : []),
  AccountDeletionProvider,
  ControllerProvider,
  ...(SHOW_UNIFIED_GROUPS ? [UnifiedGroupsProvider] : []),
  ControllerScheduleProvider,
  ScheduleProvider,
  SceneExecutionProvider,
  GroupExecutionProvider,
]
