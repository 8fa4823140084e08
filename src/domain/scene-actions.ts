// What an app scene does: it switches devices and light groups on or off.

import { hasExactKeys, isPlainRecord } from './plain-values'
import { isUuidText } from './text-forms'

export type CloudSceneAction = {
  /** For a light group, the group's id. */
  deviceId: string
  targetKind: 'device' | 'light-group'
  on: boolean
}

/** Gives copies of the actions; the first faulty one decides the error. */
export function validateAppSceneActions(actions: unknown): CloudSceneAction[] {
  if (!Array.isArray(actions) || actions.length === 0) throw new Error('scene_actions_invalid')

  const targets = new Set<string>()
  return actions.map((action: unknown) => {
    if (!isSceneAction(action)) throw new Error('scene_actions_invalid')
    const { deviceId, targetKind, on } = action
    const target = `${targetKind}:${deviceId.toLowerCase()}`
    if (targets.has(target)) throw new Error('scene_actions_duplicate')
    targets.add(target)
    return { deviceId, targetKind, on }
  })
}

function isSceneAction(action: unknown): action is CloudSceneAction {
  return (
    isPlainRecord(action) &&
    hasExactKeys(action, ['deviceId', 'targetKind', 'on']) &&
    isUuidText(action.deviceId) &&
    (action.targetKind === 'device' || action.targetKind === 'light-group') &&
    typeof action.on === 'boolean'
  )
}
