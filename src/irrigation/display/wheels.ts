import { roundWithin } from '../../domain'

/** The nearest place on a wheel; an empty one stands at 0. */
export const clampWheelIndex = (index: number, valueCount: number) =>
  Number.isFinite(index) ? roundWithin(index, 0, Math.max(0, valueCount - 1)) : 0

export const normalizeWheelIndices = (
  columns: readonly { values: readonly unknown[]; selectedIndex: number }[],
): number[] => columns.map((column) => clampWheelIndex(column.selectedIndex, column.values.length))
