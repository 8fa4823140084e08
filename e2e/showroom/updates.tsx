/*
 * Shows ExecutionUpdates with made-up issues and a refresh that only waits and then shortens the
 * list. The component gets its navigation from a context, which is replaced here so that a button
 * can play the user leaving the screen. Another button changes the scope key. Both act after a
 * delay, which leaves time to open the sheet.
 */
import { NavigationContext, type NavigationProp, type ParamListBase } from '@react-navigation/native'
import { useState } from 'react'
import type { ExecutionIssue, ExecutionIssueAction } from '../../src/state/executions'
import { ExecutionUpdates, PrimaryButton, Section } from '../../src/ui'

/**
 * The name also serves as key and scene id, so it has to be unique within an issue. Actions switch
 * on unless rest says otherwise, as for "Good night".
 */
const action = (
  name: string,
  status: ExecutionIssueAction['status'],
  rest: Partial<ExecutionIssueAction> = {},
): ExecutionIssueAction => ({ key: name, sceneId: name, name, status, on: true, ...rest })

/**
 * Stands apart from the list because it is also what the first refresh leaves over.
 */
const waiting: ExecutionIssue = {
  key: 'path',
  name: 'Path',
  kind: 'device',
  pending: true,
  status: 'pending',
  related: [action('Good night', 'accepted', { on: false })],
}

/**
 * The browser tests count on these names, statuses and numbers of actions.
 */
const issues: ExecutionIssue[] = [
  {
    key: 'wall',
    name: 'Pond wall',
    kind: 'device',
    pending: false,
    status: 'failed',
    related: [
      action('Evening welcome', 'not_sent'),
      action('Dinner outside', 'ambiguous'),
      action('Morning', 'queued'),
    ],
  },
  {
    key: 'steps',
    name: 'Front steps',
    kind: 'group',
    pending: false,
    status: 'ambiguous',
    related: [action('Garden tour', 'ambiguous'), action('Late walk', 'ambiguous')],
  },
  {
    key: 'night',
    name: 'Night',
    kind: 'scene',
    pending: false,
    status: 'ambiguous',
    related: [
      action('Night', 'unavailable'),
      action('Nightly', 'unavailable', { message: 'No network' }),
      action('Noon', 'failed'),
    ],
  },
  waiting,
]

/** As much of a screen's navigation as tells whether the user has left the screen. */
function createLeaving() {
  const hear = new Set<() => void>()
  // The event's name is ignored: whatever a listener was added for, leave calls it. The returned
  // function takes it out again.
  const addListener = (_: string, listener: () => void) => {
    hear.add(listener)
    return () => hear.delete(listener)
  }
  // The cast hides that only these two members exist; a component that calls any other would fail
  // at run time.
  return {
    leave: () => hear.forEach((listener) => void listener()),
    navigation: { addListener, isFocused: () => true } as unknown as NavigationProp<ParamListBase>,
  }
}

/** Long enough to open the sheet first. */
const soon = (happen: () => void) => () => void setTimeout(happen, 5000)

/** A refresh takes a second; the first finds all but one light, the second finds that too. */
export function Updates() {
  const [shown, setShown] = useState(issues)
  const [refreshing, setRefreshing] = useState(false)
  const [scopeKey, setScopeKey] = useState('home')
  // Created once by the initializer, so listeners added in one render are still there when leave
  // is called after another.
  const [{ leave, navigation }] = useState(createLeaving)

  async function refresh() {
    setRefreshing(true)
    await new Promise((resolve) => setTimeout(resolve, 1000))
    setRefreshing(false)
    // Four issues become the waiting one, and that one becomes an empty list.
    setShown((before) => (before.length > 1 ? [waiting] : []))
  }

  const updates = {
    scopeKey,
    issues: shown,
    isConfirmed: true,
    refreshing,
    refreshUnchanged: shown.length > 1 ? 0 : 1,
    refresh,
  }
  return (
    <Section title="ExecutionUpdates">
      <NavigationContext value={navigation}>
        <ExecutionUpdates updates={updates} prefix="executionUpdates" />
      </NavigationContext>
      <PrimaryButton kind="secondary" label="Leave soon" onPress={soon(leave)} />
      <PrimaryButton kind="secondary" label="Change garden soon" onPress={soon(() => setScopeKey('other'))} />
    </Section>
  )
}
