/** A tab on a light's screen. */
export type LightControlMode = 'color' | 'scenes' | 'doodle' | 'diy' | 'music'
