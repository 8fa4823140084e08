/*
 * Gives each kind of automation its icon and the keys of its texts, so that the segments, the
 * create sheet and the empty state draw on one table. The keys are not yet translated; whoever
 * shows them passes them through t. `as const` keeps them as literal types.
 */
import { BellRingingIcon } from 'phosphor-react-native/src/icons/BellRinging'
import { ClockIcon } from 'phosphor-react-native/src/icons/Clock'
import { SunHorizonIcon } from 'phosphor-react-native/src/icons/SunHorizon'
import type { AutomationKind } from './shown-automations'

/** In the order in which they are offered. */
export const automationKinds = [
  {
    kind: 'fixed-time',
    icon: ClockIcon,
    label: 'automation.fixedTimeTab',
    count: 'automation.fixedTimeCount',
    empty: 'automation.emptyFixedTime',
    emptyBody: 'automation.emptyFixedTimeBody',
    create: 'automation.createFixedTime',
  },
  {
    kind: 'solar',
    icon: SunHorizonIcon,
    label: 'automation.solarTab',
    count: 'automation.solarCount',
    empty: 'automation.emptySolar',
    emptyBody: 'automation.emptySolarBody',
    create: 'automation.createSolar',
  },
  {
    kind: 'state-change',
    icon: BellRingingIcon,
    label: 'automation.stateChangeTab',
    count: 'automation.stateChangeCount',
    empty: 'automation.emptyStateChange',
    emptyBody: 'automation.emptyStateChangeBody',
    create: 'automation.createStateChange',
  },
] as const

/**
 * Falls back to the first entry, fixed-time, for a kind that isn't in the table, so callers
 * needn't handle undefined.
 */
export const wordsOf = (kind: AutomationKind) =>
  automationKinds.find((candidate) => candidate.kind === kind) ?? automationKinds[0]
