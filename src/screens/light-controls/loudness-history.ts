/** How loud it was, the newest first. */
export type Heard = { volumes: readonly number[]; at: number }

export const silence: Heard = { volumes: [], at: 0 }

/** Rings on screen. */
export const heardLength = 10

const msBetweenRings = 80

/** Sound is analysed more often than anybody could see. The loudest of what falls into one ring counts. */
export function hear(heard: Heard, volume: number, nowMs: number): Heard {
  const [newest = 0, ...older] = heard.volumes
  if (nowMs - heard.at < msBetweenRings) {
    return volume > newest ? { at: heard.at, volumes: [volume, ...older] } : heard
  }
  return { at: nowMs, volumes: [volume, ...heard.volumes].slice(0, heardLength) }
}
