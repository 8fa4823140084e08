export { InlineWheelPicker } from './inline-wheel-picker'
export type { WheelColumnDescription } from './wheel-column'
