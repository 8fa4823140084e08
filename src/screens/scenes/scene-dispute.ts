/*
 * Puts a scene's contents into words for the sheet that appears when two people have changed it. A
 * dispute over a field becomes a title with both versions, and `sceneFacts` lists the whole scene.
 * Both use the same names for icons and power states.
 */
import type { CloudSceneAction } from '../../domain'
import { type MessageKey, tx } from '../../i18n'
import type { BothChanged } from '../both-changed-sheet'
import type { Dispute } from '../merge-edits'
import type { SceneForm } from './scene-form'
import { sceneIconOption } from './scene-icons'
import { sceneTargetName, type Targets } from './scene-targets'

/** What the user and somebody else have changed of a scene. */
export function describeSceneDispute(dispute: Dispute<SceneForm>, targets: Targets): BothChanged {
  const words = (title: string, mine: string, theirs: string) => ({ title, mine, theirs })
  switch (dispute.field) {
    case 'name':
      return words(tx('scenes.name'), dispute.mine ?? '', dispute.theirs ?? '')
    case 'icon': {
      return words(tx('scenes.icon'), iconName(dispute.mine), iconName(dispute.theirs))
    }
    case 'actions': {
      const { mine, theirs } = dispute
      // Either side may have removed the action, so the name comes from whichever still has it. If
      // mine is gone and theirs is on, the title is their target, with 'removed' against
      // 'scenes.open'.
      const target = mine ?? theirs
      const name = target ? sceneTargetName(targets, target) : ''
      return words(name, tx(powerKey(mine)), tx(powerKey(theirs)))
    }
  }
}

/** What a scene is, for somebody who knows it as it was before. */
export const sceneFacts = ({ icon, actions }: SceneForm, targets: Targets): string[] => [
  iconName(icon),
  ...actions.map((action) =>
    tx('common.titled', { title: sceneTargetName(targets, action), text: tx(powerKey(action)) }),
  ),
]

const iconName = (icon = '') => tx(sceneIconOption(icon).nameKey)

/**
 * No action means that this side has removed it, which is different from switching it off.
 */
function powerKey(action: CloudSceneAction | undefined): MessageKey {
  if (!action) return 'feedback.bothChanged.removed'
  return action.on ? 'scenes.open' : 'scenes.close'
}
