/*
 * Turns session events into repository writes. Observations are queued by local device id and then
 * sent by category to the method that stores them; other events and categories are passed over.
 */
import type { TidroRepository, TidroSessionEvent } from '../../irrigation'
import { createQueues } from '../../platform/queue'

type Repository = Pick<
  TidroRepository,
  'saveSettings' | 'saveProgramConfirmed' | 'saveRunningProgram' | 'importRecords'
>

/**
 * Keeps on this phone what irrigation sessions learn. Each controller's news is written in the order in which it came;
 * what can't be written is left out.
 */
export function createTidroEventStore(repository: Repository) {
  const queueOf = createQueues()

  return (localDeviceId: string, event: TidroSessionEvent) => {
    if (event.type !== 'observation') return
    // The caller isn't kept waiting and never hears of a failed write. The catch also keeps the
    // rejection from going unhandled.
    queueOf(localDeviceId)(() => store(repository, localDeviceId, event.observation)).catch(() => {})
  }
}

type Observation = Extract<TidroSessionEvent, { type: 'observation' }>['observation']

async function store(repository: Repository, localDeviceId: string, observation: Observation) {
  const { category, observedAt } = observation
  if (category === 'settings') {
    await repository.saveSettings(localDeviceId, observation.settings, observedAt)
  } else if (category === 'program') {
    const { program } = observation
    // An acknowledged program counts as own without a flag, a reported one only with it. Any other
    // program, and null even when acknowledged, is saved as the running one.
    const isOwn =
      observation.quality === 'acknowledged' || (observation.quality === 'reported' && observation.isOwn)
    if (program && isOwn) {
      await repository.saveProgramConfirmed(localDeviceId, program, observedAt, { isOwn })
    } else await repository.saveRunningProgram(localDeviceId, program, observedAt)
  } else if (category === 'records') {
    await repository.importRecords(localDeviceId, observation.records)
  }
}
