// A light controller and its lamps as screens show and edit them, whether they are real or there to be tried.

export * from './lamp'
export * from './lamp-color'
export * from './multi-channel-device'
export type * from './multi-channel-light-source'
export * from './scheduled-light-state'
