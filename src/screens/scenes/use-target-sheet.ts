/*
 * Keeps what a sheet for one scene action shows: whether it is open, the chosen target and whether
 * that is to be on. Adding and editing both go through open, which sets all three.
 */
import { useState } from 'react'
import { Keyboard } from 'react-native'
import type { CloudSceneAction } from '../../domain'
import { useDevicesStore } from '../../state/devices'
import { isSameTarget, type SceneTarget, sceneTargetName, sceneTargets } from './scene-targets'

export type TargetSheet = ReturnType<typeof useTargetSheet>

/** The sheet first asks for the target, unless it changes an action that is there. */
export function useTargetSheet() {
  const hub = useDevicesStore()
  const [isOpen, setIsOpen] = useState(false)
  const [target, setTarget] = useState<SceneTarget | null>(null)
  const [on, setOn] = useState(true)

  function open(target: SceneTarget | null, on: boolean) {
    Keyboard.dismiss()
    setTarget(target)
    setOn(on)
    setIsOpen(true)
  }

  return {
    isOpen,
    // Target and state are left as they were; the next opening overwrites them.
    close: () => setIsOpen(false),
    target,
    setTarget,
    on,
    setOn,
    add: () => open(null, true),
    edit(action: CloudSceneAction) {
      const { deviceId: id, targetKind: kind } = action
      // A target that is no longer offered is rebuilt from the action itself, without a model, so
      // that its action can still be edited.
      const known = sceneTargets(hub.getState()).find((one) =>
        isSameTarget({ deviceId: one.id, targetKind: one.kind }, action),
      )
      open(known ?? { id, kind, name: sceneTargetName(hub.getState(), action), model: null }, action.on)
    },
  }
}
