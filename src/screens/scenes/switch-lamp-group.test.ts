import { expect, test } from 'vitest'
import type { GroupRunResult } from '../../state/executions'
import { tellOfRun } from './switch-lamp-group'

const switched: GroupRunResult = {
  items: [{ id: 'group', name: 'Fence', kind: 'group', status: 'executed' }],
}

test.each([
  ['success', () => Promise.resolve(switched)],
  ['failure', () => Promise.reject(new Error('forbidden'))],
])('a %s is told only in the garden of the lamps', async (_, end) => {
  let garden = 'home'
  const told: string[] = []
  const tell = () => void told.push(garden)
  const keepWatch = () => {
    const begunIn = garden
    return () => garden === begunIn
  }
  const teller = { notify: tell, reportError: tell, keepWatch }
  await tellOfRun(teller, end())
  const late = tellOfRun(teller, end())
  garden = 'cabin'
  await late
  expect(told).toEqual(['home'])
})
