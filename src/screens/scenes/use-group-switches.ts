// Switches light groups of all three kinds, and says how it went.

import type { ControllerGroup, MultiChannelController } from '../../cloud-control'
import type { YardLightGroup } from '../../device-hub'
import { tx } from '../../i18n'
import { useDevicesStore } from '../../state/devices'
import { useErrorFeedback } from '../../state/error-feedback'
import { type GroupRunResult, groupExecutionFeedback, useGroupExecutionsStore } from '../../state/executions'
import { useGardenStore } from '../../state/garden'
import { homeShortcutKey } from '../../state/home-shortcut-favorites'
import { useToastStore } from '../../state/toast'
import { type AppLightGroup, useUnifiedGroupsStore } from '../../state/unified-groups'
import { type Turns, until } from '../in-turn'
import { switchLampGroup } from './switch-lamp-group'

/** The key of the scene, the group or the device that was pressed, and what it switches to; a scene has no side. */
export type Switching = { key: string; on: boolean | null }

export type GroupSwitches = ReturnType<typeof useGroupSwitches>

/** What may not be switched now is left alone, without a word: its button shows that already. */
export function useGroupSwitches(turns: Turns<Switching>) {
  const garden = useGardenStore()
  const hub = useDevicesStore()
  const unifiedGroups = useUnifiedGroupsStore()
  const groups = useGroupExecutionsStore()
  const { notify } = useToastStore().getState()
  const reportError = useErrorFeedback()
  const isPressed = (key: string) => turns.store.getState().pressed.has(key)

  async function run(
    switching: Switching,
    send: () => Promise<GroupRunResult>,
    afterwards?: () => Promise<void>,
  ) {
    await turns.run(
      switching,
      async (isStillHere) => {
        const { key, variant } = groupExecutionFeedback(await send())
        if (!isStillHere()) return
        notify(tx(key), { variant })
        await afterwards?.()
      },
      { fallbackMessage: tx('home.groupFailed') },
    )
  }

  return {
    async stripGroup(group: YardLightGroup, on: boolean) {
      if (!garden.getState().canControl) return
      await run(
        { key: homeShortcutKey({ kind: 'strip-group', id: group.id }), on },
        () => groups.getState().strip(group, on),
        () => hub.getState().refreshDevices(),
      )
    },

    async appGroup(group: AppLightGroup, on: boolean) {
      const key = homeShortcutKey({ kind: 'app-group', id: group.id })
      const isFree = () => unifiedGroups.getState().canControl(group.id, on)
      if (!isFree() && !isPressed(key)) return
      await run({ key, on }, async () => {
        await until(unifiedGroups, isFree)
        return groups.getState().app(group, on)
      })
    },

    controllerGroup: (controller: MultiChannelController, group: ControllerGroup, on: boolean) =>
      switchLampGroup({ groups, notify, reportError }, controller, group, on),
  }
}
