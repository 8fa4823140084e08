// The cloud's product keys, and how a controller's outputs are numbered.

export const CONTROLLER_PRODUCT_KEY = 'K7QF4TW8LNB'

export const CONTROLLER_PRODUCTS = Object.freeze({
  [CONTROLLER_PRODUCT_KEY]: 'multi-channel-controller',
  K7QH6VY3JRC: 'tw-light',
  K7QJ8ZB5GSD: 'rgbtw-light',
} as const)

/** The light strip is no controller product; its key is kept here beside theirs. */
export const lightStripProductKey = 'K7QD2RX9MAP'

export type ControllerLampKind = 'tw-light' | 'rgbtw-light'
export type ControllerProductKind = 'multi-channel-controller' | ControllerLampKind

export const controllerLampKinds: readonly ControllerLampKind[] = Object.freeze([
  'tw-light',
  'rgbtw-light',
] as const)
export const controllerProductKinds: readonly ControllerProductKind[] = Object.freeze([
  'multi-channel-controller',
  ...controllerLampKinds,
] as const)

export type ControllerOutputId = '1' | '2' | '3'

export const controllerOutputIds: readonly ControllerOutputId[] = Object.freeze(['1', '2', '3'] as const)

/** The device endpoint that carries each output. */
export const CONTROLLER_OUTPUT_ENDPOINTS: Readonly<Record<ControllerOutputId, string>> = Object.freeze({
  '1': '2',
  '2': '3',
  '3': '4',
})

export function controllerProductKind(productKey: unknown): ControllerProductKind | null {
  const product = Object.entries(CONTROLLER_PRODUCTS).find(([key]) => key === productKey)
  return product ? product[1] : null
}
