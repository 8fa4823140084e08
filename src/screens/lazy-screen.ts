import { type ComponentType, createElement, lazy } from 'react'
import { loadPatiently } from '../platform/wait'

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
