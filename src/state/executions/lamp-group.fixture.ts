/*
 * Opens the group store on the controllers of the local backend, with a lamp group saved and ready
 * to be switched. Only the controllers are real; strips and app groups reject whatever they are
 * asked.
 */
import { createStore } from 'zustand/vanilla'
import { createRequestId } from '../../cloud'
import { controllerId, lampGroup, openControllers } from '../controllers/controllers.fixture'
import { createGroupExecutionsStore } from './group-executions-store'
import { silentStrips } from './silent-strips.fixture'

export const neverAsked = () => Promise.reject(new Error('nobody should ask'))

/** On the local backend's controller, with a group of its two lamps. */
export async function openLampGroup() {
  const garden = await openControllers()
  const { store, start, account } = garden
  await start()
  // The group has to be listed before a press, since `watchDeletion` calls a group gone only if it
  // has seen it.
  await store.getState().saveGroup(controllerId, lampGroup, createRequestId())
  const groups = createGroupExecutionsStore({
    account,
    devices: createStore(() => ({
      ...silentStrips,
      executeLightGroupPower: neverAsked,
      getLightGroupStatus: neverAsked,
    })),
    unifiedGroups: createStore(() => ({ control: neverAsked, refreshRun: neverAsked })),
    controllers: store,
  })
  groups.start()
  const switchOn = () => groups.getState().controller({ id: controllerId }, lampGroup, true)
  return { ...garden, groups, switchOn }
}
