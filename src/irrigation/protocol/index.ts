// What travels between the phone and an irrigation controller. Both ends are written here, so that a simulated
// controller speaks as a real one does.

export * from './device-command-factory'
export {
  type CommandType,
  commandTypeOf,
  type DecodedFrame,
  encodeFrame,
  messageIdOf,
  parseFrame,
  parseRequestHeaders,
  SHORTEST_FRAME,
  splitForBle,
} from './frame'
export * from './frame-stream'
export {
  fieldOf,
  fieldsOf,
  getKlvValues,
  isSameField,
  KLV,
  type KlvField,
  type KlvIdentity,
  PROGRAM_KLV,
  readField,
  SETTINGS_KLV,
} from './klv'
export * from './password'
export * from './program'
export * from './records'
export * from './runtime'
export * from './settings'
