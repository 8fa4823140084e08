// Android sends five requests at a time to the backend, and lets all others wait in the order in which they came, a press as
// well. So what the app asks for each strip, controller or garden leaves places free. Nothing that a press waits for is asked so.

import { createPlaces } from '../../platform/queue'
import { system } from '../../platform/system'

const inPlace = createPlaces(3)

export const askAsOneOfMany = <Answer>(ask: () => Promise<Answer>): Promise<Answer> =>
  system.platform === 'android' ? inPlace(ask) : ask()
