// Switches light groups of all three kinds, and says how it went.

import type { ControllerGroup, MultiChannelController } from '../../cloud-control'
import type { YardLightGroup } from '../../device-hub'
import { tx } from '../../i18n'
import { useCorvaneStore } from '../../state/account'
import { canSwitchControllerGroup } from '../../state/controllers'
import { useDevicesStore } from '../../state/devices'
import { type GroupRunResult, groupExecutionFeedback, useGroupExecutionsStore } from '../../state/executions'
import { useGardenStore } from '../../state/garden'
import { homeShortcutKey } from '../../state/home-shortcut-favorites'
import { useToastStore } from '../../state/toast'
import { type AppLightGroup, useUnifiedGroupsStore } from '../../state/unified-groups'
import type { OneAction } from '../one-action'

/** The key of the scene, the group or the device that is at work, and what it switches to; a scene has no side. */
export type Switching = { key: string; on: boolean | null }

export type GroupSwitches = ReturnType<typeof useGroupSwitches>

/** What may not be switched now is left alone, without a word: its button shows that already. */
export function useGroupSwitches(action: OneAction<Switching>) {
  const account = useCorvaneStore()
  const garden = useGardenStore()
  const hub = useDevicesStore()
  const unifiedGroups = useUnifiedGroupsStore()
  const groups = useGroupExecutionsStore()
  const { notify } = useToastStore().getState()
  const role = () => account.getState().activeYard?.role ?? 'guest'

  async function run(
    switching: Switching,
    send: () => Promise<GroupRunResult>,
    afterwards?: () => Promise<void>,
  ) {
    await action.run(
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
      if (!unifiedGroups.getState().canControl(group.id, on)) return
      await run({ key: homeShortcutKey({ kind: 'app-group', id: group.id }), on }, () =>
        groups.getState().app(group, on),
      )
    },

    async controllerGroup(controller: MultiChannelController, group: ControllerGroup, on: boolean) {
      if (!canSwitchControllerGroup(controller, group, role())) return
      const key = homeShortcutKey({ kind: 'controller-group', id: group.id, controllerId: controller.id })
      await run({ key, on }, () => groups.getState().controller(controller, group, on))
    },
  }
}
