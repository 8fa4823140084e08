import { type ComponentType, lazy } from 'react'

/** A screen whose code is loaded when it is first opened, so that the app starts sooner. */
export const lazyScreen = <Props extends object>(load: () => Promise<ComponentType<Props>>) =>
  lazy(async () => ({ default: await load() }))
