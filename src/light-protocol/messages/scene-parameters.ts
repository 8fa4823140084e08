/** The parameters of a built-in scene that may be changed, as bits. */
export const SceneParameterFlags = { speed: 1, intensity: 2, direction: 4, color: 8 } as const

export const SceneDirection = { forward: 0, reverse: 1, bounce: 2, center: 3 } as const
