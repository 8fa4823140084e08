// Schedules as they are edited, without anything drawn.

export * from './light-capabilities'
export * from './light-state'
export * from './schedule-draft'
export * from './schedule-texts'
export * from './schedule-update-state'
export * from './target-key'
export * from './target-options'
export * from './target-seeds'
export * from './unended-evening'
export * from './zone-clash'
export * from './zone-names'
