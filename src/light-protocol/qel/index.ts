export { decodeQelBody, Qel, type QelBody, type QelPath } from './body'
export {
  decodeQelRecipe,
  qelColorShowStart,
  qelColorShowStaticRanges,
  qelColorShowStop,
  type StaticColorRange,
} from './color-show'
export * from './messages'
export * from './recipe-scenes'
export {
  boolean,
  children,
  field,
  QelStatusError,
  type QelValue,
  signed,
  type TlvNode,
  tlv,
  uint,
} from './tlv'
