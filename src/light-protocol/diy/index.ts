// Saved programs are kept by `LightDiyRepository`, in a file of its own so that editing needs no database.

export * from './diy-compatibility-plan'
export * from './diy-layer-program'
export { validateDiyProgram } from './diy-layer-validation'
export * from './diy-protocol-status'
export * from './diy-recipe-program'
export * from './diy-serialization'
export * from './diy-topology-remap'
export * from './diy-upload'
export * from './light-diy-editor'
export { encodeRecipeBase64 } from './recipe-base64'
export { selectionFor, snakeVisualIndexes } from './segment-selection'
export * from './static-diy-colors'
