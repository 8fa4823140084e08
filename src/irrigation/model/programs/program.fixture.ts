// For the tests of anything that works with watering programs.

import type { TidroProgram, TidroProgramParameters } from './program'

type Changes = Partial<Omit<TidroProgram, 'parameters'>> & { parameters?: Partial<TidroProgramParameters> }

/** Program A, which waters site 1 for 10 minutes every day at 6:00. */
export const wateringProgram = ({ parameters, ...changes }: Changes = {}): TidroProgram => ({
  slot: 1,
  tag: 'A',
  startTimesSeconds: [6 * 3600],
  siteDurationsSeconds: { 1: 600 },
  lastDownloadedAt: null,
  ...changes,
  parameters: {
    repeatMode: 1,
    weekdays: '1111111',
    intervalDays: 1,
    evenOdd: 2,
    skipDays: '0000000',
    ecEnabled: false,
    seasonalAdjustmentEnabled: false,
    ...parameters,
  },
})
