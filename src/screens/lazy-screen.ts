import { type ComponentType, lazy } from 'react'
import { wait } from '../platform/wait'

/** A screen whose code is loaded when it is first opened, so that the app starts sooner. */
export const lazyScreen = <Props extends object>(load: () => Promise<ComponentType<Props>>) =>
  lazy(async () => ({ default: await loadPatiently(load) }))

/** In a browser the network may be gone for a moment. */
async function loadPatiently<Result>(load: () => Promise<Result>, tries = 15): Promise<Result> {
  try {
    return await load()
  } catch (failure) {
    if (tries === 1) throw failure
    await wait(2000)
    return loadPatiently(load, tries - 1)
  }
}
