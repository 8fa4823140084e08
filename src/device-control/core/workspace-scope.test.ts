/*
 * Checks when a captured scope stops being current. Each row captures a scope, replays some
 * updates and then asks whether that scope still holds; the last test covers having no yard at
 * all.
 */
import { expect, test } from 'vitest'
import { type Workspace, WorkspaceScopeGeneration } from './workspace-scope'

const roses: Workspace = { accountId: 'account', yardId: 'roses', role: 'user' }

// Going to the pond and back raises the generation from 1 to 3, so the scope captured at 1 stays
// outdated although its key matches again.
test.each<[string, (Workspace | null)[], boolean]>([
  ['the same yard again', [{ ...roses }], true],
  ['another role', [{ ...roses, role: 'guest' }], false],
  ['another yard and back', [{ ...roses, yardId: 'pond' }, roses], false],
  ['signing out and in again', [null, roses], false],
])('%s', (_, updates, isStillCurrent) => {
  const workspace = new WorkspaceScopeGeneration()
  workspace.update(roses)
  const scope = workspace.capture()
  for (const update of updates) workspace.update(update)

  expect(workspace.isCurrent(scope)).toBe(isStillCurrent)
  if (isStillCurrent) expect(workspace.confirm(scope)).toEqual(scope)
  else expect(() => workspace.confirm(scope)).toThrow('workspace_scope_changed')
})

test('without a yard there is no scope, and staying without one changes no generation', () => {
  const workspace = new WorkspaceScopeGeneration()
  workspace.update(null)
  expect(() => workspace.capture()).toThrow('active_workspace_required')
  expect(workspace.key()).toBeNull()
  workspace.update(roses)
  // Going from no yard to no yard didn't count, so the first yard gets generation 1.
  expect(workspace.capture()).toEqual({ ...roses, key: 'account:roses', generation: 1 })
})
