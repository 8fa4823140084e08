import { type ComponentType, createElement, lazy } from 'react'
import { wait } from '../platform/wait'

/** Thrown where a screen would be drawn whose code couldn't be loaded. */
export class ScreenNotLoaded extends Error {
  /** React keeps the failure. After this call, whoever draws the screen anew loads it anew. */
  readonly forget: () => void

  constructor(cause: unknown, forget: () => void) {
    super('screen_not_loaded', { cause })
    this.forget = forget
  }
}

/** A screen whose code is loaded when it is first opened, so that the app starts sooner. */
export function lazyScreen<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  const loadAnew = () =>
    lazy(async () => {
      try {
        return { default: await loadPatiently(load) }
      } catch (cause) {
        throw new ScreenNotLoaded(cause, () => {
          Screen = loadAnew()
        })
      }
    })
  let Screen = loadAnew()
  return (props: Props) => createElement(Screen, props)
}

/** In a browser the network may be gone for a moment. */
async function loadPatiently<Result>(load: () => Promise<Result>, tries = 5): Promise<Result> {
  try {
    return await load()
  } catch (failure) {
    if (tries === 1) throw failure
    await wait(2000)
    return loadPatiently(load, tries - 1)
  }
}
