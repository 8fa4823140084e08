import { randomBytes, randomUuid } from '../platform/random'

/** The prefix, the time and ten random characters, such as "scene-mb1x2y3z-4k0q9wz7ab". */
export function createLocalId(prefix: string, now = Date.now()): string {
  const suffix = Array.from(randomBytes(10), (byte) => (byte % 36).toString(36)).join('')
  return `${prefix}-${now.toString(36)}-${suffix}`
}

export const createLocalUuid = randomUuid
