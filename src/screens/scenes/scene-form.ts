// What can be changed of a scene.

import type { CloudScene } from '../../cloud'
import type { CloudSceneAction } from '../../domain'
import { type MessageKey, tx } from '../../i18n'
import type { BothChanged } from '../both-changed-sheet'
import type { Dispute } from '../merge-edits'
import { sceneIconOption } from './scene-icons'
import { sceneTargetName, type Targets } from './scene-targets'

export type SceneForm = Pick<CloudScene, 'name' | 'icon'> & { actions: readonly CloudSceneAction[] }

export const sceneFormOf = ({ name, icon, actions }: CloudScene): SceneForm => ({ name, icon, actions })

/** A scene switches each target once. */
export const sceneActionKey = ({ targetKind, deviceId }: CloudSceneAction) => `${targetKind}:${deviceId}`

export function describeSceneDispute(dispute: Dispute<SceneForm>, targets: Targets): BothChanged {
  const words = (title: string, mine: string, theirs: string) => ({ title, mine, theirs })
  switch (dispute.field) {
    case 'name':
      return words(tx('scenes.name'), dispute.mine ?? '', dispute.theirs ?? '')
    case 'icon': {
      const nameOf = (icon = '') => tx(sceneIconOption(icon).nameKey)
      return words(tx('scenes.icon'), nameOf(dispute.mine), nameOf(dispute.theirs))
    }
    case 'actions': {
      const { mine, theirs } = dispute
      const target = mine ?? theirs
      const name = target ? sceneTargetName(targets, target) : ''
      return words(name, tx(powerKey(mine)), tx(powerKey(theirs)))
    }
  }
}

function powerKey(action: CloudSceneAction | undefined): MessageKey {
  if (!action) return 'feedback.bothChanged.removed'
  return action.on ? 'scenes.open' : 'scenes.close'
}
